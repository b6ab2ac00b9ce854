#pragma once

#include "base/KeptBytes.h"

#include <QString>

/// A text that is kept for thousands of notes and shown of a few: in about two thirds of a QString's room.
class PackedText {
public:
    PackedText() = default;
    PackedText(const QString &text);
    /// As an index keeps it.
    static PackedText fromBytes(QByteArrayView bytes);

    operator QString() const;
    QByteArrayView bytes() const { return m_bytes.view(); }
    bool isEmpty() const { return bytes().isEmpty(); }

    friend bool operator==(const PackedText &, const PackedText &) = default;

private:
    KeptBytes m_bytes;
};
