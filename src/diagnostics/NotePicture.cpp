#include "diagnostics/NotePicture.h"

#include "base/AppIdentity.h"
#include "diagnostics/EditorProbe.h"
#include "tools/NoteOperand.h"
#include "ui/theme/Appearance.h"

#include <QAbstractScrollArea>
#include <QCoreApplication>
#include <QFileInfo>
#include <QPixmap>

using namespace Qt::StringLiterals;

bool NotePicture::write(const QString &note, const QString &picture)
{
    const auto text = NoteOperand::read(note);
    if (!text)
        return false;
    Appearance::shared().force({.dark = AppIdentity::environment(u"DARK"_s) == u"1"});

    EditorProbe probe(*text, {0, 0}, SyntaxReveal::Mode::Hidden, QFileInfo(note).absolutePath());
    QAbstractScrollArea *area = probe.editor().editorScrollView();
    area->resize(900, 1400);
    for (const QString &place : AppIdentity::environment(u"CARET"_s).value_or(QString()).split(u'|', Qt::SkipEmptyParts)) {
        if (const qsizetype offset = text->indexOf(place); offset >= 0)
            probe.view().setSelectedRange({offset, 0});
        QCoreApplication::processEvents();
    }
    QCoreApplication::processEvents();
    return area->grab().save(picture, "PNG");
}
