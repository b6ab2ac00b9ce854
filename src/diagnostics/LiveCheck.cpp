#include "diagnostics/LiveCheck.h"

#include "base/AppIdentity.h"
#include "core/session/DocumentSession.h"
#include "core/session/EditorEngine.h"
#include "core/workspace/Workspace.h"
#include "tools/PrintLine.h"
#include "ui/app/Application.h"
#include "ui/editor/EditorView.h"
#include "ui/navigation/NoteListView.h"
#include "ui/text/TextSurface.h"

#include <QApplication>
#include <QFileInfo>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

QString described(const NoteListView &list)
{
    const QModelIndexList rows = list.selectionModel()->selectedRows();
    const QString colour = rows.isEmpty() ? u"なし"_s : list.hasFocus() && list.isActiveWindow() ? u"濃い色"_s : u"薄い色"_s;
    return u"行 %1 件・選んでいる行 %2（%3）"_s.arg(list.model()->rowCount()).arg(rows.isEmpty() ? -1 : rows.first().row()).arg(colour);
}

void tell(Application &application, const QString &moment)
{
    const DocumentSession *note = application.workspace().openNotes().active();
    if (!note)
        return printLine(u"LIVE %1: エディタが見つからない"_s.arg(moment));
    QStringList lists;
    for (const NoteListView *list : application.window().findChildren<NoteListView *>())
        lists.append(u'"' + described(*list) + u'"');
    const QWidget *input = application.window().focusWidget();
    printLine(u"LIVE %1: %2 / 一覧 [%3] / 未保存 %4 / 入力を受けている部品 %5 / メモ %6"_s.arg(
        moment, EditorEngine::usesNext() ? u"新しいエディタ"_s : u"今のエディタ"_s, lists.join(u", "_s), note->isDirty() ? u"true"_s : u"false"_s,
        input ? QString::fromLatin1(input->metaObject()->className()) : u"なし"_s, QFileInfo(note->file()).fileName()));
}

void type(Application &application, const QString &text)
{
    DocumentSession *note = application.workspace().openNotes().active();
    const auto *editor = note ? dynamic_cast<EditorView *>(&note->editor()) : nullptr;
    if (!editor)
        return;
    TextSurface *surface = editor->textSurface();
    surface->takeInput();
    surface->setSelectedRange({surface->text().size(), 0});
    surface->type(text);
}

} // namespace

void LiveCheck::startIfRequested(Application &application)
{
    if (!AppIdentity::isTestBuild() || AppIdentity::environment(u"NEXT_LIVE"_s) != u"type")
        return;
    const auto at = [&application](int milliseconds, auto step) { QTimer::singleShot(milliseconds, &application.window(), step); };
    const auto tells = [&](int milliseconds, const QString &moment) { at(milliseconds, [&application, moment] { tell(application, moment); }); };
    const auto types = [&](int milliseconds, const QString &text) { at(milliseconds, [&application, text] { type(application, text); }); };
    tells(4000, u"打つ前"_s);
    types(4200, u"あいう"_s);
    tells(4600, u"打った直後"_s);
    tells(7500, u"保存のあと（3秒後）"_s);
    types(7700, u"\nえお"_s);
    tells(10'500, u"もう一度打って保存のあと"_s);
    at(10'800, [&application] { application.quit(); });
}
