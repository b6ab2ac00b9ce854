/*
 * Puts random edits, undos, folds and width changes through one text store with a long-lived
 * layout, and checks that this layout ends up equal to one built anew from the same store. A
 * Fuzzer owns the store, the client that styles lines, and the layout; a round changes something
 * and then queries the layout. The random choices come from a seeded generator, so a failing seed
 * can be run again. Comparing works only as long as the client's answers depend on nothing but the
 * store's text and its fold attribute.
 */
#include "ui/text/TextFlow.h"

#include <QElapsedTimer>
#include <QImage>
#include <QPainter>
#include <QRandomGenerator>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

/// Styles by the line's own text, so that any two layouts of it must agree: hidden marks, fonts, objects, folds.
class Client : public FlowClient {
public:
    TextStore &store;
    explicit Client(TextStore &store)
        : store(store)
    {
    }
    // Only the attribute at the line's first unit counts, so a fold that begins further on leaves
    // the line shown. The value is ignored: the 0 that batch() sets folds as well as true.
    bool includes(TextRange line) override { return !store.attribute(u"fold"_s, line.location).isValid(); }
    StyledParagraph paragraph(TextRange line) override
    {
        const QString text = store.view(line).toString();
        QFont font(u"Noto Sans CJK JP"_s);
        font.setPixelSize(14);
        StyledParagraph paragraph(text, {font, Qt::black});
        if (!text.contains(u'@'))
            paragraph.style.lineHeight = text.startsWith(u'#') ? 31.7 : 20;
        paragraph.style.headIndent = text.startsWith(u'-') ? 17 : 0;
        paragraph.style.tabStops = {30};
        paragraph.style.tabInterval = 25;
        for (qsizetype i = 0; i < text.size(); ++i) {
            const TextRange unit{i, 1};
            if (text[i] == u'*')
                paragraph.hide(unit);
            if (text[i] == u'@')
                paragraph.restyle(unit, [this](CharStyle &style) { style.attachment = object; });
            if (text[i] == u'#')
                paragraph.restyle({i, 4}, [](CharStyle &style) { style.unbroken = true; });
            if (text[i] == u'~')
                paragraph.restyle({i, 3}, [](CharStyle &style) {
                    style.font.setBold(true);
                    style.color = Qt::blue;
                });
            if (text[i] == u'^')
                paragraph.restyle(unit, [](CharStyle &style) {
                    style.hidden = true;
                    style.kern = 7;
                });
        }
        return paragraph;
    }

private:
    struct Object : TextAttachment {
        QSizeF size() const override { return {33, 41}; }
        qreal descent() const override { return 3; }
        void paint(QPainter &painter, const QRectF &rect) const override { painter.fillRect(rect, Qt::green); }
    };
    std::shared_ptr<Object> object = std::make_shared<Object>();
};

class Fuzzer {
public:
    explicit Fuzzer(quint32 seed)
        : m_random(seed)
        , m_isLong(seed % 4 == 0)
    {
        m_flow.setWidth(120);
        // Filled with replace and not setText, because undoAll expects undo to lead back to an
        // empty text. 500 lines of three units make 1500.
        if (m_isLong)
            m_store.replace({0, 0}, u"*a\n"_s.repeated(500));
    }

    void round()
    {
        switch (m_random.bounded(12)) {
        case 0: m_store.setAttribute(u"fold"_s, true, range()); break;
        case 1: m_store.removeAttribute(u"fold"_s, {0, m_store.length()}); break;
        case 2: m_store.undo(); break;
        case 3: m_store.redo(); break;
        case 4: m_flow.setWidth(40 + m_random.bounded(200)); break;
        case 5: m_flow.setVisibleBand(m_random.bounded(200), 200 + m_random.bounded(200)); break;
        case 6: m_flow.invalidate({range()}); break;
        case 7: compose(); break;
        case 8: batch(); break;
        case 9: editAndBack(); break;
        default: m_store.replace(range(), text(), m_random.bounded(2) ? TextStore::EditKind::Typing : TextStore::EditKind::Step);
        }
        query();
    }

    /// What the incremental layout shows is what a fresh one shows.
    void compare()
    {
        TextFlow fresh(m_store, m_client);
        fresh.setWidth(m_flow.width());
        fresh.ensureAll();
        m_flow.ensureAll();
        QCOMPARE(frames(m_flow), frames(fresh));
        QCOMPARE(m_flow.height(), fresh.height());
        // May be a fraction; picture() rounds it down for both layouts. With everything folded the
        // height can be 0, and then the top is 0.
        const qreal top = fresh.height() > 0 ? m_random.bounded(fresh.height()) : 0;
        QCOMPARE(picture(m_flow, top), picture(fresh, top));
        const TextCaret caret{offset(), m_random.bounded(2) == 1};
        QCOMPARE(m_flow.caretRect(caret), fresh.caretRect(caret));
        const TextRange selected = range();
        QCOMPARE(m_flow.selectionRects(selected, 0, 1e9), fresh.selectionRects(selected, 0, 1e9));
    }

    /// Undo leads back to the start, and redo to the end.
    void undoAll()
    {
        m_store.unmarkText();
        // The rounds may have stopped amid undone steps, so the end of the history has to be
        // reached before its text is noted.
        while (m_store.canRedo())
            m_store.redo();
        const QString last = m_store.text();
        while (m_store.canUndo())
            m_store.undo();
        QCOMPARE(m_store.text(), QString());
        while (m_store.canRedo())
            m_store.redo();
        QCOMPARE(m_store.text(), last);
    }

private:
    qsizetype offset() { return m_random.bounded(int(m_store.length()) + 1); }
    TextRange range()
    {
        const qsizetype start = offset();
        // Seven times in eight 0 to 5 units, else up to 59, or 899 in a long text. The rest of the
        // text caps it: at 8 of 10 units, a drawn 5 becomes 2.
        const int longest = m_random.bounded(8) ? 6 : m_isLong ? 900 : 60;
        return {start, std::min<qsizetype>(m_random.bounded(longest), m_store.length() - start)};
    }
    QString text()
    {
        // Holds single surrogate halves as well as \r and \n on their own, so that pieces landing
        // side by side can form a pair across an edit's border.
        static const QStringList pieces{
            u"あいう"_s, u"漢字、"_s, u"。"_s, u"word "_s, u"fi"_s, u" "_s, u"\n"_s, u"\n"_s, u"\r"_s, u"\r\n"_s, u"\u2028"_s,
            u"\u2029"_s, u"\t"_s, u"*"_s, u"**"_s, u"@"_s, u"#tag"_s, u"~"_s, u"^"_s, u"- "_s, u"\ufffc"_s, u"\u00a0"_s, QString(QChar(0)),
            QString(QChar(0xd83d)), QString(QChar(0xde00)), u"👨‍👩‍👧"_s, u"か\u3099"_s, u"葛\U000e0100"_s, u"مرحبا "_s, u"שלום"_s,
            u"e\u0301"_s, u"\u200d"_s, u"1\ufe0f\u20e3"_s, u"नमस्ते"_s};
        QString result;
        // Counts down to 0 inclusive, so there is at least one piece: up to 3, or up to 40 once in
        // ten times.
        for (int i = m_random.bounded(m_random.bounded(10) ? 3 : 40); i >= 0; --i)
            result += pieces[m_random.bounded(int(pieces.size()))];
        if (m_isLong && m_random.bounded(6) == 0)
            result = (result + u'\n').repeated(100);
        // Beyond the limit only an empty string goes out, which turns replacements into deletions
        // until the text is short again.
        return m_store.length() > (m_isLong ? 4000 : 600) ? QString() : result;
    }
    void compose()
    {
        m_store.setMarkedText(m_store.markedRange().value_or(range()), text());
        if (m_random.bounded(3) == 0)
            m_store.commitMarkedText(text());
    }
    void batch()
    {
        m_store.beginUndoGroup();
        m_store.beginEditing();
        for (int i = 0; i < 4; ++i) {
            m_store.replace(range(), text());
            m_store.setAttribute(u"fold"_s, i, range());
        }
        m_store.endEditing();
        m_store.endUndoGroup();
    }
    /// The same as one after the other, from the end.
    void replaceMany()
    {
        QList<TextStore::Replacement> places;
        for (qsizetype at = 0; places.size() < 6; at = places.last().range.end()) {
            // Starts at or behind the end of the last place and at most halfway into what is left,
            // so the places are in order, don't overlap and leave room for more. With 100 units
            // the first start is 0 to 50.
            const qsizetype start = at + m_random.bounded(int(m_store.length() - at) / 2 + 1);
            places.append({{start, std::min<qsizetype>(m_random.bounded(5), m_store.length() - start)}, text()});
        }
        QString all = m_store.text();
        for (qsizetype i = places.size() - 1; i >= 0; --i)
            all.replace(places[i].range.location, places[i].range.length, places[i].text);
        m_store.replace(places);
        QCOMPARE(m_store.text(), all);
    }
    void editAndBack()
    {
        m_store.unmarkText();
        const auto state = [this] { return std::pair(m_store.text(), m_store.runs(u"fold"_s, {0, m_store.length()})); };
        const auto before = state();
        m_store.beginUndoGroup();
        m_store.replace(range(), text());
        replaceMany();
        m_store.endUndoGroup();
        const auto after = state();
        // With the text unchanged, the group may not have left a step of its own, and undo would
        // then reach for an earlier one.
        if (before.first == after.first)
            return;
        m_store.undo();
        QVERIFY(state() == before);
        m_store.redo();
        QVERIFY(state() == after);
    }
    void query()
    {
        const QPointF point(m_random.bounded(250), m_random.bounded(400));
        const TextCaret caret = m_flow.caretAt(point);
        QVERIFY(caret.offset >= 0 && caret.offset <= m_store.length());
        // The results of these three aren't checked; the calls only have to get through wherever
        // the point is, also right of the text or below it.
        m_flow.characterAt(point);
        m_flow.below(caret, point.x());
        m_flow.above(caret, point.x());
        QVERIFY(TextRange(0, m_store.length()).contains(m_flow.visualLine(caret)));
    }
    static QList<std::tuple<TextRange, qreal, qreal>> frames(const TextFlow &flow)
    {
        QList<std::tuple<TextRange, qreal, qreal>> frames;
        flow.visitFrames([&](TextRange line, qreal top, qreal height) { frames.append({line, top, height}); });
        return frames;
    }
    static QImage picture(TextFlow &flow, qreal top)
    {
        QImage image(int(flow.width()), 100, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::white);
        QPainter painter(&image);
        painter.translate(0, -std::floor(top));
        flow.paintText(painter, QRectF(0, std::floor(top), flow.width(), 100));
        return image;
    }

    QRandomGenerator m_random;
    bool m_isLong = false; ///< Many short lines.
    // Declared before the client and the layout, which are constructed from it and destroyed
    // before it.
    TextStore m_store;
    Client m_client{m_store};
    TextFlow m_flow{m_store, m_client};
};

} // namespace

/// Random edits; a longer run with VANTU_FUZZ_SECONDS, others than the last time with VANTU_FUZZ_SEED.
class TextFuzzTest : public QObject {
    Q_OBJECT
private slots:
    void incrementalEqualsFresh()
    {
        const qint64 limit = qEnvironmentVariableIntValue("VANTU_FUZZ_SECONDS") * 1000;
        QElapsedTimer timer;
        timer.start();
        const quint32 first = std::max(1, qEnvironmentVariableIntValue("VANTU_FUZZ_SEED"));
        // Eight seeds at least, 1 to 8 by default, of which 4 and 8 start with the long text; more
        // follow while time is left.
        for (quint32 seed = first; seed < first + 8 || timer.elapsed() < limit; ++seed) {
            Fuzzer fuzzer(seed);
            // A failing QCOMPARE or QVERIFY only returns from the function it stands in, so the
            // loop has to ask.
            for (int i = 0; i < 60 && !QTest::currentTestFailed(); ++i) {
                fuzzer.round();
                // Two rounds in three go uncompared, so that changes pile up before the layout is
                // completed.
                if (i % 3 == 0)
                    fuzzer.compare();
            }
            fuzzer.undoAll();
            if (QTest::currentTestFailed())
                QFAIL(qPrintable(u"with seed %1"_s.arg(seed)));
        }
    }
};

QTEST_MAIN(TextFuzzTest)
#include "TextFuzzTest.moc"
