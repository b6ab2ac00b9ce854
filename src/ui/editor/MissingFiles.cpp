/*
 * Remembers for each target which file is missing, or that none is, so that at() resolves a path
 * and asks the disk just once.
 */
#include "ui/editor/MissingFiles.h"

#include "core/markdown/LinkPath.h"

bool MissingFiles::setFolder(const QString &folder)
{
    m_known.clear();
    return std::exchange(m_folder, folder) != folder;
}

bool MissingFiles::lookAgain()
{
    // Asks anew for the targets known so far and compares the answers.
    const auto before = std::exchange(m_known, {});
    for (auto known = before.cbegin(); known != before.cend(); ++known)
        at(known.key());
    return m_known != before;
}

std::optional<MissingFile> MissingFiles::at(const QString &target) const
{
    const auto known = m_known.constFind(target);
    if (known != m_known.cend())
        return *known;
    const auto path = LinkPath::resolve(target, m_folder);
    return *m_known.insert(target, path ? MissingFile::at(*path, {}) : std::nullopt);
}
