/*
 * Times the letters typed into a text widget, and takes two baselines from Qt itself: a
 * QPlainTextEdit that gets the same letters, and the bare line breaking of a whole text with
 * QTextLayout. type() works on whatever widget it is given; typeInPlainTextEdit() builds an editor
 * with the cursor in the middle and hands it over. An application object has to exist first, since
 * events are sent and processed here.
 */
#pragma once

#include "tools/Stopwatch.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QTextLayout>

#include <algorithm>

/// How long a text view takes, and what Qt alone takes for the same text. All in milliseconds.
namespace TypingTimes {

struct Times {
    double median = 0;
    double p95 = 0;
    double longest = 0;
};

inline Times summary(QList<double> times)
{
    std::sort(times.begin(), times.end());
    // The 190 times that type() hands over give the sorted elements 95 and 180. The list must not
    // be empty.
    return {times[times.size() / 2], times[times.size() * 95 / 100], times.last()};
}

/// From the key event to the painted picture, and whatever else the turn brings.
inline Times type(QWidget *view)
{
    using namespace Qt::StringLiterals;
    QList<double> times;
    for (int i = 0; i < 200; ++i) {
        // Even rounds send あ without a key code, odd ones a plain a, so the two scripts alternate.
        QKeyEvent press(QEvent::KeyPress, i % 2 ? Qt::Key_A : 0, Qt::NoModifier, i % 2 ? u"a"_s : u"あ"_s);
        times.append(Stopwatch::milliseconds([&] {
            QApplication::sendEvent(view, &press);
            QApplication::processEvents();
        }));
    }
    // Drops the first 10 of the 200, which may carry the cost of a first use.
    return summary(times.mid(10));
}

inline Times typeInPlainTextEdit(const QString &text, const QFont &font, QSize size)
{
    QPlainTextEdit edit;
    edit.setFont(font);
    edit.resize(size);
    edit.setPlainText(text);
    edit.show();
    QTextCursor cursor(edit.document());
    // The end of a line near the middle. The text needs a line break in its second half, or
    // indexOf() gives -1.
    cursor.setPosition(int(text.indexOf(u'\n', text.size() / 2)));
    edit.setTextCursor(cursor);
    edit.centerCursor();
    QApplication::processEvents();
    return type(&edit);
}

inline double bareLayouts(const QString &text, const QFont &font, qreal width)
{
    return Stopwatch::milliseconds([&] {
        for (const QString &line : text.split(u'\n')) {
            QTextLayout layout(line, font);
            layout.beginLayout();
            // createLine() gives an invalid row once the text is used up. Each row needs its width
            // before the next is made, since that decides where the next begins.
            for (QTextLine row = layout.createLine(); row.isValid(); row = layout.createLine())
                row.setLineWidth(width);
            layout.endLayout();
        }
    });
}

} // namespace TypingTimes
