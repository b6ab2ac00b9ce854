#include "tools/NoteOperand.h"

#include "base/TextDecoding.h"
#include "core/notes/NoteEncoding.h"

#include <QFile>

std::optional<QString> NoteOperand::read(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray bytes = file.readAll();
    return TextDecoding::decode(bytes, TextDecoding::Encoding::Utf8) ? NoteEncoding::decode(bytes) : std::nullopt;
}
