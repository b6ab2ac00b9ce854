#include "core/notes/NoteFile.h"

#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileError.h"
#include "base/FolderBounds.h"

#include <cerrno>

namespace {

constexpr qsizetype step = 1 << 14;
constexpr qsizetype keptBytes = 1 << 20; ///< What a very big note took is given back.

/// Nearly every note comes with one call into memory that the last one has used: that counts when there are thousands.
bool readBytes(int file, QByteArray &bytes, NoteFile::End wanted)
{
    qsizetype size = 0, end = -1;
    while (size <= FileContents::mostBytes) {
        bytes.resize(size + step);
        const ssize_t got = ::read(file, bytes.data() + size, size_t(step));
        if (got < 0)
            return false;
        size += got;
        if (got == 0) {
            if (wanted == NoteFile::End::AsTold || size == end || !FileContents::goesOn(file, size)) {
                bytes.resize(size);
                return true;
            }
            end = size;
        }
    }
    bytes = {};
    errno = EFBIG;
    return false;
}

} // namespace

std::optional<NoteFile> NoteFile::read(const QString &path, End end)
{
    if (FolderBounds::isBeyond(path)) {
        errno = FileError::LeadsOutside;
        return {};
    }
    const FileDescriptor file = FileContents::open(path);
    const FileTime modified = file ? FileDates::modified(*file) : FileTime();
    thread_local QByteArray bytes;
    if (!file || !readBytes(*file, bytes, end))
        return {};
    const auto note = NoteEncoding::read(bytes);
    if (bytes.capacity() > keptBytes)
        bytes = {};
    if (note)
        return NoteFile{note->text, modified, note->encoding};
    errno = 0;
    return {};
}
