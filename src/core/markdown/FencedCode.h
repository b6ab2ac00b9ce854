#pragma once

#include "core/markdown/CodeFence.h"

/// Which lines are code, told line by line. A block between fences can stand in a list's item or in a quote; there it ends
/// with the item or the quote, whether or not a fence closes it.
class FencedCode {
public:
    struct Line {
        enum Type : quint8 { Text, Opens, Code, Closes };
        Type type = Text;
        bool isQuoted = false;
        bool beginsItem = false; ///< an opening fence behind a list marker
        qsizetype start = 0;     ///< of the text or the fence, behind blanks, quote markers and list markers
        qsizetype info = 0;      ///< behind the marks of an opening fence
    };

    /// Reads the next line. `closesWithText`: text behind a closing fence doesn't matter.
    Line read(QStringView line, bool closesWithText = false);
    /// Whether the next line is code, if it goes on with the same item or quote.
    bool isOpen() const { return m_fence.count > 0; }

    friend bool operator==(const FencedCode &, const FencedCode &) = default;

private:
    struct Place;
    Place afterQuotes(QStringView line, int most) const;
    void enterItems(Place &place);

    CodeFence m_fence{.count = 0};
    int m_column = 0;          ///< where the code of the open block begins
    int m_quotes = 0;          ///< how many quote markers the line above has
    quint64 m_items = 0;       ///< a bit for each column where the text of an item begins that the next line can go on with
    quint64 m_quotedItems = 0; ///< those inside the quote
};
