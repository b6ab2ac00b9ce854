#include "ui/app/NoteExporter.h"

#include "base/FileWriter.h"
#include "base/InterfaceText.h"
#include "base/PortableName.h"
#include "base/ProgramFiles.h"
#include "base/SerialQueue.h"
#include "core/interchange/HtmlRenderer.h"
#include "core/session/DocumentSession.h"
#include "ui/app/ProgressSheet.h"
#include "ui/app/WindowQuestions.h"
#include "ui/print/PagePictures.h"
#include "ui/print/PaperPrinting.h"
#include "ui/print/PdfLayout.h"
#include "ui/theme/FilePanel.h"

#include <QApplication>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QPointer>

#include <atomic>

using namespace Qt::StringLiterals;

namespace {

const QString failure = u"書き出せませんでした"_s;

/// What a note says when its export begins.
struct Page {
    explicit Page(DocumentSession &note)
    {
        note.saveNow();
        const QFileInfo file(note.file());
        title = file.completeBaseName();
        folder = file.absolutePath();
        html = HtmlRenderer::document(title, note.editor().committedMarkdownText());
    }

    QString title;
    QString folder;
    QString html;
    QPointer<QWidget> window = QApplication::activeWindow(); ///< later, it may not be active yet after a question
};

/// The file, with another name where its drive refuses this one. Only odd names are tried.
QString nameThere(const QString &file)
{
    if (portableName(FileNames::fileName(file)) == FileNames::fileName(file) || QFileInfo::exists(file))
        return file;
    const auto tried = FileWriter::create(file, {}, NameTaken::Fail);
    if (tried)
        QFile::remove(tried->file);
    return tried ? file : portableInstead(file, tried.error().code).value_or(file);
}

/// The panel has only asked about the name as it was typed.
bool mayReplace(const QString &file, QWidget *window)
{
    return !QFileInfo::exists(file)
        || WindowQuestions(window).ask({.message = interfaceText(u"「%1」はすでにあります。置き換えますか？").arg(QFileInfo(file).fileName()),
                                        .detail = interfaceText(u"置き換えると、今の内容は失われます。"),
                                        .buttons = {interfaceText(u"置き換える"), interfaceText(u"キャンセル")},
                                        .destructive = 0})
        == 0;
}

QString askForFile(QWidget *window, const QString &folder, const QString &name, const QMimeType &type)
{
    const FilePanel panel(new QFileDialog(window, {}, panelFolder(folder)));
    panel->setAcceptMode(QFileDialog::AcceptSave);
    panel->setMimeTypeFilters({type.name()});
    panel->selectFile(name);
    return panel->exec() ? panel->selectedFiles().value(0) : QString();
}

/// Beside the note unless the user wants otherwise; empty when the panel is cancelled.
QString chooseFile(const Page &page, const QString &mimeType)
{
    const QMimeType type = QMimeDatabase().mimeTypeForName(mimeType);
    QFileInfo file(page.folder, page.title + u'.' + type.preferredSuffix());
    while (true) {
        const QString chosen = askForFile(page.window, file.path(), file.fileName(), type);
        if (chosen.isEmpty())
            return chosen;
        const bool hasEnding = type.suffixes().contains(QFileInfo(chosen).suffix().toLower());
        file.setFile(nameThere(hasEnding ? chosen : chosen + u'.' + type.preferredSuffix()));
        if (file.filePath() == chosen || mayReplace(file.filePath(), page.window))
            return file.filePath();
    }
}

void tellFailure(QWidget *window, const QString &what = failure)
{
    const QString reason = ProgramFiles::areReplaced() ? interfaceText(u"Vantu が更新されています。終了して、もう一度開くと書き出せます。") : QString();
    WindowQuestions(window).ask({.message = interfaceText(what), .detail = reason, .buttons = {interfaceText(u"OK")}});
}

/// An export that goes on while people write, with a sheet over the window that it was asked for in.
struct Work {
    Work(const Page &page, const QString &title)
        : object(new QObject(qApp)), sheet(new ProgressSheet(page.title, page.window)), window(page.window)
    {
        sheet->setAttribute(Qt::WA_ShowWithoutActivating);
        sheet->tell(interfaceText(title));
        QObject::connect(sheet, &ProgressSheet::stopped, object, [object = object, isStopped = isStopped] {
            *isStopped = true;
            object->deleteLater();
        });
        QObject::connect(object, &QObject::destroyed, sheet, &QObject::deleteLater);
    }

    void end() const
    {
        if (sheet)
            sheet->end();
        object->deleteLater();
    }

    QObject *object; ///< lasts as long as the work, and ends with it when somebody stops that
    QPointer<ProgressSheet> sheet;
    QPointer<QWidget> window;
    std::shared_ptr<std::atomic_bool> isStopped = std::make_shared<std::atomic_bool>(false);
};

/// Writes what `make` gives, and ends the work. Pictures and drives take their time; the program ends only when all is written.
void write(const Work &work, const QString &file, const std::function<QByteArray()> &make)
{
    static SerialQueue queue(u"NoteExporter"_s);
    queue.async([file, make, isStopped = work.isStopped]() -> FileResult<FileTime> {
        const QByteArray data = make();
        if (*isStopped)
            return FileTime();
        const auto written = FileWriter::write(file, data);
        const auto portable = written ? std::nullopt : portableInstead(file, written.error().code);
        if (!portable)
            return written;
        const auto created = FileWriter::create(*portable, data, NameTaken::Number); // nobody has agreed to replace one of that name
        return created ? FileResult<FileTime>(created->modified) : written;
    }, work.object, [work](const FileResult<FileTime> &written) {
        work.end();
        if (!written)
            WindowQuestions(work.window).tell(failure, written.error());
    });
}

/// Goes on once the note lies on paper, unless somebody stops it: `then` ends the work. Answers the work's object.
QObject *layOut(const Page &page, const PdfLayout::Paper &paper, const QString &title, std::function<void(const Work &work, const QByteArray &pdf)> then)
{
    const Work work(page, title);
    PdfLayout::start(page.html, page.folder, paper, work.object, [work, then = std::move(then)](const std::optional<QByteArray> &pdf) {
        if (pdf)
            return then(work, *pdf);
        work.end();
        tellFailure(work.window);
    });
    return work.object;
}

} // namespace

void NoteExporter::exportHtml(DocumentSession &note)
{
    const Page page(note);
    const QString file = chooseFile(page, u"text/html"_s);
    if (file.isEmpty())
        return;
    const Work work(page, u"HTML を書き出しています…"_s);
    write(work, file, [page, isStopped = work.isStopped] { return PagePictures::embedded(page.html, page.folder, isStopped.get()).toUtf8(); });
}

void NoteExporter::exportPdf(DocumentSession &note)
{
    const Page page(note);
    if (const QString file = chooseFile(page, u"application/pdf"_s); !file.isEmpty())
        layOut(page, {}, u"PDF を書き出しています…"_s, [file](const Work &work, const QByteArray &pdf) { write(work, file, [pdf] { return pdf; }); });
}

void NoteExporter::print(DocumentSession &note)
{
    static QPointer<QObject> running;
    if (running) // somebody is impatient
        return;
    const Page page(note);
    const auto choice = PaperPrinting::ask(page.title, page.window);
    if (!choice)
        return;
    running = layOut(page, choice->paper, u"プリントしています…"_s, [choice = *choice](const Work &work, const QByteArray &pdf) {
        if (!choice.file.isEmpty())
            return write(work, choice.file, [pdf] { return pdf; });
        work.end();
        PaperPrinting::send(pdf, choice, [window = work.window](bool isSent) {
            if (!isSent)
                tellFailure(window, u"プリントできませんでした"_s);
        });
    });
}

void NoteExporter::finish()
{
    PdfLayout::finish(*qApp);
    PaperPrinting::finish();
}
