#pragma once

#include "tests/base/SystemCalls.h"

#include <QByteArray>
#include <QFile>
#include <QMap>
#include <QString>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <mutex>

/// What a power cut would surely leave of all that is written while this lives: a file has the text that it had when it was brought to
/// the disk last, and the name that its folder gave it when that was.
class PowerCut {
public:
    PowerCut()
    {
        SystemCalls::onDisk = [this](int file) { keep(file); };
    }
    ~PowerCut() { SystemCalls::onDisk = nullptr; }

    /// The texts in a folder, by their names; null for a file that may be empty.
    QMap<QString, QByteArray> leaves(const QString &folder) const
    {
        const std::lock_guard lock(m_mutex);
        QMap<QString, QByteArray> files;
        for (const auto &[name, inode] : m_names.value(folder).asKeyValueRange())
            files.insert(name, m_texts.value(inode));
        return files;
    }

private:
    void keep(int file)
    {
        const std::string opened = "/proc/self/fd/" + std::to_string(file);
        const std::filesystem::path path = std::filesystem::read_symlink(opened);
        const std::lock_guard lock(m_mutex);
        if (!std::filesystem::is_directory(path)) {
            std::ifstream text(opened, std::ios::binary);
            m_texts.insert(inodeOf(path), QByteArray::fromStdString({std::istreambuf_iterator<char>(text), {}}));
            return;
        }
        QMap<QString, ino_t> &names = m_names[QFile::decodeName(path.c_str())];
        names.clear();
        for (const auto &entry : std::filesystem::directory_iterator(path))
            names.insert(QFile::decodeName(entry.path().filename().c_str()), inodeOf(entry.path()));
    }
    static ino_t inodeOf(const std::filesystem::path &path)
    {
        struct stat status = {};
        ::fstatat(AT_FDCWD, path.c_str(), &status, AT_SYMLINK_NOFOLLOW);
        return status.st_ino;
    }

    mutable std::recursive_mutex m_mutex;
    QMap<ino_t, QByteArray> m_texts;
    QMap<QString, QMap<QString, ino_t>> m_names; ///< by folder
};
