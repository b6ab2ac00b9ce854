/*
 * Gives each test a fresh folder with five notes, a Workspace that has finished loading it, and
 * short helpers that take paths relative to that folder. Tests type through m_editor and read the
 * files directly, so they see what really reached the drive.
 */
#pragma once

#include "base/Settings.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "tests/base/ScratchFile.h"
#include "tests/base/SystemCalls.h"
#include "tests/core/session/MemoryEditor.h"

#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

/// A folder of a few notes, which are opened, written and left, while "other programs" write, move and delete the same files.
class OpenFolder : public QObject {
protected:
    void openFolder()
    {
        // Set before the workspace exists. Even one after the other they make 600 ms, which the
        // tests' waits of a second or more outlast.
        LateVersions::arrival = std::chrono::milliseconds(200), LateVersions::patience = std::chrono::milliseconds(400);
        // Settings are shared between tests, and a path left by the last one would name a deleted
        // folder.
        for (const QString &key : {u"workspace.rootPath"_s, u"workspace.lastNote"_s})
            Settings::shared().remove(key);
        m_folder = std::make_unique<QTemporaryDir>();
        for (const QString &name : {u"a"_s, u"b"_s, u"c"_s, u"資料/d"_s})
            write(name + u".md"_s, u"# "_s + QFileInfo(name).fileName() + u"\n本文\n"_s);
        write(u"無題のメモ.md"_s, u"# x\n#ProjectX\n"_s);
        m_workspace = std::make_unique<Workspace>(m_nobody);
        // Has to be in place before the first note is opened, or the tests would have no editor to
        // type into.
        notes().editorFactory = MemoryEditor::factory(m_editor);
        QVERIFY(m_workspace->openFolder(m_folder->filePath(u"notes"_s)));
        QTRY_VERIFY(!m_workspace->library().isLoading());
    }

    QString path(const QString &name) const { return m_folder->filePath(u"notes/"_s + name); }
    void write(const QString &name, const QString &text) const { writeScratchFile(path(name), text.toUtf8()); }
    QString read(const QString &name) const
    {
        QFile file(path(name));
        // A missing file reads as "(none)", so that it can't be mistaken for an empty one.
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : u"(none)"_s;
    }
    OpenNotes &notes() const { return m_workspace->openNotes(); }
    QString active() const { return notes().active() ? NotePaths::relative(notes().active()->file(), m_workspace->root()) : QString(); }
    // Returns whichever note is active afterwards: if the file can't be opened, that is still the
    // previous one.
    DocumentSession *open(const QString &name) const
    {
        notes().open(path(name));
        return notes().active();
    }

    // Members are destroyed from the last to the first, so the workspace goes before m_nobody,
    // which it was given, and before the folder.
    std::unique_ptr<QTemporaryDir> m_folder;
    NoQuestions m_nobody;
    std::unique_ptr<Workspace> m_workspace;
    MemoryEditor *m_editor = nullptr; ///< of the note that was opened last for the first time
};
