// Opens a text file in a bare text surface, to try by hand how it feels. Nothing is saved.
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QApplication>
#include <QFile>

using namespace Qt::StringLiterals;

namespace {

// Styles lines that start with `#` as headings and leaves the others plain. The store must outlive
// it.
class PlainClient : public FlowClient {
public:
    explicit PlainClient(TextStore &store) : m_store(store) {}

    StyledParagraph paragraph(TextRange line) override
    {
        const QString text = m_store.view(line).toString();
        // How many units to hide at the start: 3 for `## Title`, up to and including the first
        // space. A line such as `#title` has no space, so -1 + 1 gives 0 and it stays plain.
        const qsizetype marks = text.startsWith(u'#') ? text.indexOf(u' ') + 1 : 0;
        QFont font(u"Noto Sans CJK JP"_s);
        font.setPixelSize(marks ? 24 : 16);
        font.setBold(marks);
        StyledParagraph paragraph(text, {font, QColor(0x22, 0x22, 0x22)});
        paragraph.style.font = font;
        paragraph.style.lineHeight = marks ? 40 : 28;
        if (marks)
            paragraph.hide({0, marks});
        return paragraph;
    }

private:
    TextStore &m_store;
};

} // namespace

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    // Declared before the scroll area, so that they outlive the surface that works on them.
    // Without a path the store stays empty.
    TextStore store;
    PlainClient client(store);
    TextFlow flow(store, client);
    if (argc > 1) {
        QFile file(QString::fromLocal8Bit(argv[1]));
        if (!file.open(QIODevice::ReadOnly))
            qFatal("%s: %s", argv[1], qPrintable(file.errorString()));
        store.setText(QString::fromUtf8(file.readAll()));
    }
    TextScrollArea area;
    auto *surface = new TextSurface(store, flow);
    surface->setColors({Qt::white, QColor(0x22, 0x22, 0x22), QColor(0x2a, 0x6f, 0xdb), QColor(0xc5, 0xda, 0xf8), {}});
    surface->setTextMargins({48, 32, 48, 200});
    area.setSurface(surface);
    area.resize(800, 900);
    area.setWindowTitle(u"Text"_s);
    area.show();
    // Lays out the whole text before the event loop starts, so a long file delays the first
    // picture but not the scrolling.
    flow.ensureAll();
    surface->takeInput();
    return application.exec();
}
