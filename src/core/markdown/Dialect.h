#pragma once

#include <QtGlobal>

/// How much of its markup a note is read with.
enum class Dialect : quint8 {
    Full,
    /// Callouts are quotes, and quotes aren't nested; footnotes, tags of HTML and signs behind a backslash are text; front
    /// matter is made of lines like any other. Of files, only pictures, films and PDFs show, and only in the usual size.
    Classic,
    /// No markup at all: lines of text.
    Plain,
};
