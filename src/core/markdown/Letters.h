#pragma once

#include "core/markdown/InlineSpan.h"

#include <vector>

/// A paragraph as letters, and what lies around each of them: styles, a link with its address, code, a backslash.
///
/// Edits change letters; `LetterMarks` writes them back with marks around what is left. So no edit has to know what stands beside it.
struct Letters {
    /// Of letters that share it, it lies around all of them together.
    struct Mark {
        InlineSpan::Kind kind = InlineSpan::Kind::Bold;
        QString open;
        QString close;
        qsizetype span = -1; ///< tells it from others: where it began in the text that was read
    };
    using Marks = QList<Mark>; ///< outermost first

    /// A UTF-16 unit that shows.
    struct Letter {
        char16_t unit = 0;
        Marks marks;
        qsizetype place = -1;  ///< in the text that was read; new letters have none
        qsizetype before = 0;  ///< how long the marks before it are there
        bool isKept = false;   ///< the same marks lie around it as there
    };

    /// How the text is read.
    struct Rules {
        enum Marks { All, Code, None };
        bool underscores = true; ///< they are marks, too
        Marks marks = All;       ///< `Code`: all others are letters, but for backslashes
    };

    /// The letters of a part of a text: of lines that one style can run over, without the markers that they begin with. The text must
    /// outlive them.
    static Letters read(QStringView text, TextRange part, Rules rules);
    /// The spans that they are read from.
    static QList<InlineSpan> spans(QStringView text, TextRange part, Rules rules);

    /// The first letter that stands at a place of the text or behind it.
    size_t indexAt(qsizetype place) const;
    /// What lies around a place of the text, which may be one among marks.
    Marks marksAt(qsizetype place) const;
    /// Whether other letters say the same and look alike.
    bool sayTheSame(const Letters &other) const;

    QStringView text;
    TextRange part;
    Rules rules;
    std::vector<Letter> letters;
    qsizetype behind = 0; ///< how long the marks behind the last letter are in the text
};

/// The marks between two letters.
struct LetterJoint {
    struct Place {
        qsizetype offset = 0;
        Letters::Marks marks; ///< that lie around it
    };
    /// `crosses`: a style may end within another one.
    LetterJoint(const Letters::Marks &before, const Letters::Marks &behind, bool (*areOne)(const Letters::Mark &, const Letters::Mark &), bool crosses = false);

    QString text;
    QList<Place> places; ///< where a caret can stand
    std::vector<char> ends;   ///< of the marks before, which end there
    std::vector<char> begins; ///< of those behind
};

/// Rules on single marks.
namespace LetterRules {

/// Bold, italic and the like, which any letters can have.
bool isStyle(InlineSpan::Kind kind);
/// Whether a letter has such a mark around it.
bool isIn(const Letters::Letter &letter, InlineSpan::Kind kind);
/// Blanks look alike in any style, and no mark holds beside them.
bool isBlank(char16_t unit);
/// Whether two marks are one where the letters in them meet.
bool areOne(const Letters::Mark &one, const Letters::Mark &other);
/// Whether they are one in the text that was read.
bool areOneAsRead(const Letters::Mark &one, const Letters::Mark &other);

} // namespace LetterRules
