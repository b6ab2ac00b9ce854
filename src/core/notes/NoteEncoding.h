#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

struct DecodedNote;

/// How a note's text stands in its file. It is written back as it was found; only the old encodings become UTF-8.
struct NoteEncoding {
    enum class LineEnd : quint8 { Lf, CrLf, Cr };

    LineEnd lineEnd = LineEnd::Lf; ///< the most frequent one
    bool hasOtherLineEnds = false;
    bool hasMark = false;          ///< a byte order mark before UTF-8
    /// Nothing proves which old encoding it is, so some letters may be others than were written.
    bool isGuess = false;

    /// The bytes of a text with line feeds only. `before` is what the file holds: lines above and below a change end as they did.
    QByteArray encode(const QString &text, const QByteArray &before = {}) const;

    /// The text comes without a byte order mark, and with line feeds only. Reads UTF-8, UTF-16 with its mark, the old Japanese
    /// encodings and Windows-1252; nothing when the bytes are no text: no character is ever lost.
    static std::optional<DecodedNote> read(const QByteArray &bytes);
    /// The text alone.
    static std::optional<QString> decode(const QByteArray &bytes);

    friend bool operator==(const NoteEncoding &, const NoteEncoding &) = default;
};

struct DecodedNote {
    QString text;
    NoteEncoding encoding;
};
