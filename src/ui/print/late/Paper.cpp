#include "core/interchange/HtmlAddresses.h"
#include "ui/print/PagePictures.h"
#include "ui/theme/Fonts.h"

#include <QFile>
#include <QFileInfo>
#include <QFontInfo>
#include <QGuiApplication>
#include <QPageLayout>
#include <QPageRanges>
#include <QTimer>
#include <QWebEnginePage>
#include <QWebEngineProfile>
#include <QWebEngineSettings>

#include <unistd.h>

// vantu-paper PAGE.html FOLDER FILE.pdf PAGES WIDTH HEIGHT LEFT TOP RIGHT BOTTOM
//
// Lays a web page that belongs into the folder out on paper of that size, with those margins, in points; no pages are all pages. A
// program of its own: the web engine crashes when it is loaded late, and slows every start when it is loaded early.

namespace {

/// Pictures from the web may take their time; when nothing more has come for so long, the rest is left out.
constexpr int patience = 10'000;

/// The page gets pictures that the engine can show, each in a file beside it.
void bringPictures(const QString &page, const QString &folder)
{
    QFile file(page);
    if (!file.open(QIODevice::ReadWrite))
        return;
    int number = 0;
    const auto store = [&](const QByteArray &data, const QString &) {
        const QString name = QStringLiteral("picture-%1").arg(++number);
        QFile picture(QFileInfo(page).path() + QLatin1Char('/') + name);
        return picture.open(QIODevice::WriteOnly) && picture.write(data) == data.size() ? name : QString();
    };
    const QString placed = HtmlAddresses::absolute(QString::fromUtf8(file.readAll()), folder);
    const QByteArray html = PagePictures::replaced(placed, {}, PagePictures::paper, store).toUtf8();
    file.resize(0);
    file.seek(0);
    file.write(html);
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
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--disable-gpu --disable-background-networking");
    QGuiApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() != 11)
        return 2;

    QWebEngineProfile profile; // keeps nothing
    QWebEnginePage page(&profile);
    page.settings()->setAttribute(QWebEngineSettings::JavascriptEnabled, false);
    page.settings()->setAttribute(QWebEngineSettings::LocalContentCanAccessRemoteUrls, true);
    // Left alone, the engine finds no bold type for Japanese: it thickens the regular one until its strokes run together.
    page.settings()->setFontFamily(QWebEngineSettings::SansSerifFont, QFontInfo(Fonts::font(Fonts::Face::System, 16)).family());

    bool isPrinting = false;
    const auto print = [&] {
        if (!std::exchange(isPrinting, true))
            page.printToPdf(arguments[3], layout(arguments.sliced(5)), QPageRanges::fromString(arguments[4]));
    };
    QTimer silence;
    silence.setSingleShot(true);
    QObject::connect(&silence, &QTimer::timeout, print);
    QObject::connect(&page, &QWebEnginePage::loadProgress, &silence, [&silence] { silence.start(patience); });
    QObject::connect(&page, &QWebEnginePage::loadFinished, print);
    QObject::connect(&page, &QWebEnginePage::renderProcessTerminated, [] { QCoreApplication::exit(1); });
    QObject::connect(&page, &QWebEnginePage::pdfPrintingFinished,
                     [](const QString &, bool isWritten) { QCoreApplication::exit(isWritten ? 0 : 1); });
    bringPictures(arguments[1], arguments[2]);
    silence.start(patience);
    page.load(QUrl::fromLocalFile(arguments[1]));
    return application.exec();
}
