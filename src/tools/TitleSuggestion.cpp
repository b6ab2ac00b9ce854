/*
 * Prints the title that the first line of a note's text gives, then the one the suggester finds,
 * with the seconds it took. A local event loop holds the function until that answer or for 30
 * seconds, and its exit code is the result.
 */
#include "tools/TitleSuggestion.h"

#include "core/markdown/TitleLine.h"
#include "core/session/TitleSuggester.h"
#include "tools/NoteOperand.h"
#include "tools/PrintLine.h"

#include <QElapsedTimer>
#include <QEventLoop>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

/// What stands below the note's title. Nothing of a file that can't be read.
QString body(const QString &path)
{
    const QString text = NoteOperand::read(path).value_or(QString());
    const auto title = TitleLine::locate(text, TitleLine::frontMatterEnd(text));
    return title ? text.sliced(title->line.end()) : text;
}

} // namespace

int TitleSuggestion::run(const QStringList &operands)
{
    const QString none = u"なし"_s, text = body(operands[0]);
    printLine(u"モデル: 使えない / 本文 %1 字 / 最初の文の案: %2"_s.arg(TitleSuggester::bodyLength(text)).arg(TitleSuggester::firstLineTitle(text).value_or(none)));

    QEventLoop answer;
    QElapsedTimer time;
    time.start();
    TitleSuggester::suggest(text, &answer, [&](const std::optional<QString> &title) {
        printLine(u"題の案: %1（%2 秒）"_s.arg(title.value_or(none)).arg(double(time.elapsed()) / 1000, 0, 'f', 1));
        // An answer without a title ends with 0 as well; 1 means that the time ran out.
        answer.exit(0);
    });
    QTimer::singleShot(30'000, &answer, [&answer] { answer.exit(1); });
    return answer.exec();
}
