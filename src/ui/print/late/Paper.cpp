#include "core/interchange/HtmlAddresses.h"
#include "core/interchange/PaperBlocks.h"
#include "ui/print/PagePictures.h"
#include "ui/theme/Fonts.h"

#include <QBuffer>
#include <QFile>
#include <QFontInfo>
#include <QGuiApplication>
#include <QPageLayout>
#include <QPageRanges>
#include <QTimer>
#include <QWebEnginePage>
#include <QWebEngineProfile>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestJob>
#include <QWebEngineUrlScheme>
#include <QWebEngineUrlSchemeHandler>

#include <cstdio>
#include <unistd.h>

// vantu-paper FOLDER PAGES WIDTH HEIGHT LEFT TOP RIGHT BOTTOM
//
// Reads a web page that belongs into the folder, and writes it as a PDF on paper of that size, with those margins, in points; no pages
// are all pages. A program of its own: the web engine crashes when it is loaded late, and slows every start when it is loaded early.

namespace {

/// Pictures from the web may take their time; when nothing more has come for so long, the rest is left out.
constexpr int patience = 10'000;

/// The page and its pictures. No file holds them, so that none is left when the work is broken off.
class Contents : public QWebEngineUrlSchemeHandler {
public:
    static constexpr char scheme[] = "vantu-page";

    /// Answers the address.
    QString add(const QByteArray &data, const QString &type)
    {
        const QString path = QStringLiteral("/%1").arg(m_parts.size());
        m_parts.insert(path, {data, type.toLatin1()});
        return QLatin1String(scheme) + QLatin1Char(':') + path;
    }
    void requestStarted(QWebEngineUrlRequestJob *job) override
    {
        const auto part = m_parts.constFind(job->requestUrl().path());
        if (part == m_parts.cend())
            return job->fail(QWebEngineUrlRequestJob::UrlNotFound);
        auto *data = new QBuffer;
        connect(job, &QObject::destroyed, data, &QObject::deleteLater);
        data->setData(part->first);
        job->reply(part->second, data);
    }

private:
    QHash<QString, std::pair<QByteArray, QByteArray>> m_parts; ///< with their types
};

/// The address of the page, with pictures that the engine can show.
QUrl pageFrom(QFile &input, const QString &folder, Contents &contents)
{
    const QString page = PaperBlocks::withBlanksInTasks(HtmlAddresses::withoutLocalLinks(QString::fromUtf8(input.readAll())));
    const auto store = [&contents](const QByteArray &data, const QString &type) { return contents.add(data, type); };
    const QString shown = PaperBlocks::withNamesAbove(PagePictures::replaced(page, folder, PagePictures::paper, store));
    return QUrl(contents.add(shown.toUtf8(), QStringLiteral("text/html")));
}

QPageLayout layout(const QStringList &lengths)
{
    const auto length = [&lengths](int index) { return lengths[index].toDouble(); };
    const QSizeF size(length(0), length(1));
    const bool isWide = size.width() > size.height();
    const QPageSize paper(isWide ? size.transposed() : size, QPageSize::Point);
    return {paper, isWide ? QPageLayout::Landscape : QPageLayout::Portrait, QMarginsF(length(2), length(3), length(4), length(5)), QPageLayout::Point};
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // The engine refuses to start its sandbox as root.
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    // Containers have little shared memory: pictures for which there is no room would be missing.
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--disable-gpu --disable-background-networking --disable-dev-shm-usage");
    QWebEngineUrlScheme scheme(Contents::scheme);
    scheme.setSyntax(QWebEngineUrlScheme::Syntax::Path);
    QWebEngineUrlScheme::registerScheme(scheme);
    QGuiApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() != 9)
        return 2;

    Contents contents;
    QWebEngineProfile profile; // keeps nothing
    profile.installUrlSchemeHandler(Contents::scheme, &contents);
    QWebEnginePage page(&profile);
    page.settings()->setAttribute(QWebEngineSettings::JavascriptEnabled, false);
    // Left alone, the engine finds no bold type for Japanese: it thickens the regular one until its strokes run together.
    page.settings()->setFontFamily(QWebEngineSettings::SansSerifFont, QFontInfo(Fonts::font(Fonts::Face::System, 16)).family());

    bool isPrinting = false;
    const auto write = [](const QByteArray &pdf) {
        QFile output;
        const bool isWritten = !pdf.isEmpty() && output.open(stdout, QIODevice::WriteOnly) && output.write(pdf) == pdf.size() && output.flush();
        QCoreApplication::exit(isWritten ? 0 : 1);
    };
    const auto print = [&] {
        if (!std::exchange(isPrinting, true))
            page.printToPdf(write, layout(arguments.sliced(3)), QPageRanges::fromString(arguments[2]));
    };
    QTimer silence;
    silence.setSingleShot(true);
    QObject::connect(&silence, &QTimer::timeout, print);
    QObject::connect(&page, &QWebEnginePage::loadProgress, &silence, [&silence] { silence.start(patience); });
    QObject::connect(&page, &QWebEnginePage::loadFinished, print);
    QObject::connect(&page, &QWebEnginePage::renderProcessTerminated, [] { QCoreApplication::exit(1); });
    QFile input;
    if (!input.open(stdin, QIODevice::ReadOnly))
        return 1;
    const QUrl address = pageFrom(input, arguments[1], contents);
    silence.start(patience);
    page.load(address);
    return application.exec();
}
