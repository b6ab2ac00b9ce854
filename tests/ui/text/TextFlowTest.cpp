#include "tests/core/markdown/LinearTime.h"
#include "ui/text/TextFlow.h"
#include "ui/text/TextMeasure.h"
#include "ui/text/WholeSigns.h"

#include <QImage>
#include <QPainter>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// Sizes are in pixels, so widths don't depend on the screen's resolution: a full-width letter is
// as wide as the size given.
QFont font(int pixels)
{
    QFont font(u"Noto Sans CJK JP"_s);
    font.setPixelSize(pixels);
    return font;
}

/// Hides asterisks, leaves out lines that start with "-", shows "@" as an object and keeps words with "#" whole.
class Client : public FlowClient {
public:
    TextStore store;

    bool includes(TextRange line) override { return showsAll || !store.view(line).startsWith(u'-'); }
    bool showsAll = false;
    StyledParagraph paragraph(TextRange line) override
    {
        ++asked;
        const QString text = store.view(line).toString();
        StyledParagraph paragraph(text, {font(16), Qt::black});
        // With the space after it, a paragraph of one line takes 28, the unit of most heights
        // below.
        paragraph.style.lineHeight = 24;
        paragraph.style.spaceAfter = 4;
        paragraph.style.tabInterval = 40;
        for (qsizetype i = 0; i < text.size(); ++i) {
            if (text[i] == u'*')
                paragraph.hide({i, 1});
            if (text[i] == u'@')
                paragraph.restyle({i, 1}, [this](CharStyle &style) { style.attachment = object; });
            if (text[i] == u'#') {
                // Without a blank behind the sign indexOf gives -1; the maximum then leaves a
                // range of one character instead of a negative one.
                const qsizetype end = std::max(i + 1, text.indexOf(u' ', i));
                paragraph.restyle(TextRange::between(i, end), [](CharStyle &style) { style.unbroken = true; });
            }
        }
        // Runs last, so that a test's own styles win over those set above.
        change(paragraph);
        return paragraph;
    }

    // Grows with each paragraph that is styled; tests set it to 0 and then see how much was laid
    // out again.
    int asked = 0;
    std::function<void(StyledParagraph &)> change = [](StyledParagraph &) {};
    struct Object : TextAttachment {
        QSizeF size() const override { return {50, 70}; }
    };
    std::shared_ptr<Object> object = std::make_shared<Object>();
};

struct Note {
    Client client;
    // Made from the client's store, so it has to be declared behind the client.
    TextFlow flow{client.store, client};

    Note(const QString &text, qreal width = 400)
    {
        flow.setWidth(width);
        client.store.setText(text);
        flow.ensureAll();
    }
    // The layout counts from the start of its paragraph; shifting makes these offsets in the whole
    // text. The band up to 1e9 reaches beyond any height used here.
    QList<TextRange> visualLines()
    {
        QList<TextRange> lines;
        flow.visitLines(0, 1e9, [&](const TextFlow::PlacedLine &line) {
            for (const auto &visual : line->lines())
                lines.append(visual.range.shifted(line.range.location));
            return true;
        });
        return lines;
    }
    QStringList wrapped()
    {
        QStringList lines;
        for (const TextRange line : visualLines())
            lines.append(client.store.view(line).toString());
        return lines;
    }
};

// As high as one line with its space, so it shows the first line alone, and that up to 250 from
// the left.
QImage picture(Note &note)
{
    QImage image(250, 28, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::white);
    QPainter painter(&image);
    note.flow.paintText(painter, image.rect());
    return image;
}

} // namespace

class TextFlowTest : public QObject {
    Q_OBJECT
private slots:
    void runsCutAheadAreStyledTheSame()
    {
        const QList<TextRange> hidden{{6, 1}, {0, 2}, {8, 1}, {3, 2}};
        StyledParagraph each(u"**あ** *b*"_s, {});
        StyledParagraph ahead = each;
        // These are the starts and ends of the hidden ranges, with -3 outside the text and 2 given
        // twice. Cutting in advance must not change what is styled afterwards.
        ahead.cut({6, 7, 0, 2, 8, 9, 3, 5, -3, 2}); // in any order; what lies outside is nobody's matter
        for (TextRange range : hidden) {
            each.hide(range);
            ahead.hide(range);
        }
        QString marks[2];
        for (qsizetype offset = 0; offset < each.text().size(); ++offset) {
            marks[0] += each.styleAt(offset).hidden ? u'-' : u'a';
            marks[1] += ahead.styleAt(offset).hidden ? u'-' : u'a';
        }
        QCOMPARE(marks[1], marks[0]);
        QCOMPARE(marks[1], u"--a--a-a-"_s);
    }

    void linesAndFramesTile()
    {
        Note note(u"a\r\nb\rc\u2029-gone\nd\u0085\u2028e\n"_s);
        QList<TextRange> ranges;
        qreal bottom = 0;
        note.flow.visitLines(0, 1e9, [&](const TextFlow::PlacedLine &line) {
            // QCOMPARE returns without a value when it fails, which a visitor that returns bool
            // can't do, hence the inner function.
            [&] { QCOMPARE(line.top, bottom); }();
            ranges.append(line.range);
            bottom = line.frame().bottom();
            return true;
        });
        QCOMPARE(ranges, (QList<TextRange>{{0, 3}, {3, 2}, {5, 2}, {13, 5}, {18, 0}}));
        QCOMPARE(bottom, note.flow.height());
        // Five paragraphs make six lines, as the fourth has a line break inside.
        QCOMPARE(bottom, 6 * 24 + 5 * 4.0);
        QVERIFY(!note.flow.lineFor(9));
        // A place in a line that isn't shown falls to the end of the line before it, behind "c".
        QCOMPARE(note.flow.caretRect({9}), note.flow.caretRect({6}));
        QVERIFY(!note.flow.lineAt(bottom));
        note.flow.invalidateAll();
        QCOMPARE(note.flow.height(), bottom);
        note.client.showsAll = true;
        note.flow.invalidate({{8, 3}});
        // The line that now shows takes 84 to 112, and the point asked for is 164 - 1 - 56 = 107.
        QCOMPARE(note.flow.lineAt(bottom - 1 - 2 * 28)->range, (TextRange{7, 6}));
        QVERIFY(!note.flow.lineAt(-1));
    }

    /// The same breaks, places and picture as if the hidden characters weren't there.
    void hiddenCharactersChangeNothing_data()
    {
        QTest::addColumn<QString>("text");
        QTest::newRow("before a full stop") << u"あいうえおかきくけこさしすせそ**け字**。つぎ"_s;
        QTest::newRow("in a word") << u"one two thr**ee** fo**u**r five six seven"_s;
        QTest::newRow("arabic") << u"مر**حبا بال**عالم مرحبا"_s;
        QTest::newRow("all") << u"***"_s;
    }
    void hiddenCharactersChangeNothing()
    {
        QFETCH(QString, text);
        // Many widths, so that the breaks fall before, behind and between the hidden signs.
        for (int width = 30; width < 330; width += 7) {
            Note marked(text, width);
            Note plain(QString(text).remove(u'*'), width);
            QStringList lines = marked.wrapped();
            for (QString &line : lines)
                line.remove(u'*');
            QCOMPARE(lines, plain.wrapped());
            QCOMPARE(marked.flow.height(), plain.flow.height());
            qsizetype shown = 0;
            for (qsizetype i = 0; i < text.size(); ++i) {
                // A caret has no width but a height, so a null rectangle would mean that the place
                // wasn't found. Hidden characters must have one too.
                QCOMPARE(marked.flow.caretRect({i}).isNull(), false);
                // "shown" counts along in the text without asterisks, so the same letter is
                // compared in both notes.
                if (text[i] != u'*')
                    QCOMPARE(marked.flow.caretRect({i}), plain.flow.caretRect({shown++}));
            }
        }
    }

    void objectsGapsAndTabs()
    {
        Note note(u"ab@cd\tx\n*f"_s);
        note.client.change = [](StyledParagraph &paragraph) {
            paragraph.style.firstLineIndent = 10;
            paragraph.style.tabStops = {200};
            // The asterisk is hidden, but the kern given to it still opens a gap of 13 before "f".
            if (paragraph.text().startsWith(u'*'))
                paragraph.restyle({0, 1}, [](CharStyle &style) { style.kern = 13; });
        };
        note.flow.invalidateAll();
        const auto x = [&](qsizetype offset) { return note.flow.caretRect({offset}).x(); };
        QCOMPARE(x(0), 10.0);
        QCOMPARE(x(3) - x(2), 50.0);
        QCOMPARE(x(6), 200.0);
        QCOMPARE(x(9) - x(8), 13.0);
        // Measuring without a flow must agree with the layout.
        QCOMPARE(TextMeasure::width(u"ab"_s, font(16)), x(2) - x(0));

        // Objects stay at the Hebrew word that they follow.
        Note hebrew(u"אב@ cd\nab גד@ הו"_s);
        const auto rect = [&hebrew](qsizetype offset) { return hebrew.flow.textRects({offset, 1}).first(); };
        // Hebrew runs to the left, so what follows a word touches its left side, in a line that
        // begins with Hebrew and in one that begins with Latin letters.
        QCOMPARE(rect(2).right(), rect(1).left());
        QCOMPARE(rect(12).right(), rect(11).left());

        // Without a fixed height the line is as high as the object.
        note.client.change = [](StyledParagraph &paragraph) { paragraph.style.lineHeight.reset(); };
        note.client.store.setText(u"@"_s);
        QCOMPARE(note.flow.caretRect({0}).height(), 70.0);
    }

    void tagsStayWhole()
    {
        Note note(u"短い文のあとの #長いタグの名前 と続き"_s, 180);
        // Seven letters take 112 of the 180. The tag needs more than 112 itself, so it moves down
        // in one piece.
        QCOMPARE(note.wrapped(), (QStringList{u"短い文のあとの "_s, u"#長いタグの名前 と続き"_s}));
        note.flow.setWidth(60);
        QVERIFY(note.wrapped().size() > 4); // Longer than a line: it breaks after all.
    }

    void caretsAtSoftWraps()
    {
        // Four letters fit on a line, with 2 to spare.
        Note note(u"あいうえおかきくけこ\n*a*"_s, 16 * 4 + 2);
        QCOMPARE(note.visualLines().first(3), (QList<TextRange>{{0, 4}, {4, 4}, {8, 3}}));
        // Offset 4 has two places: the start of the second line, and with true the end of the
        // first, at 4 * 16 = 64.
        QCOMPARE(note.flow.caretRect({4}).top(), 24.0);
        QCOMPARE(note.flow.caretRect({4, true}), QRectF(64, 0, 0, 24));
        QCOMPARE(note.flow.caretAt({500, 5}), (TextCaret{4, true}));
        QCOMPARE(note.flow.caretAt({0, 30}), (TextCaret{4, false}));
        QCOMPARE(note.flow.visualLine({4, true}), (TextRange{0, 4}));
        QCOMPARE(note.flow.visualLine({10}), (TextRange{8, 2}));
        // The side is kept on the way down: from the end of the first line to the end of the
        // second, not to the start of the third.
        QCOMPARE(note.flow.below({4, true}, 64), (TextCaret{8, true}));
        // Offset 11 is the hidden asterisk; the caret lands behind it, before "a".
        QCOMPARE(note.flow.below({9}, 0), (TextCaret{12, false}));
        QCOMPARE(note.flow.above({12}, 20), (TextCaret{9, false}));
        QVERIFY(!note.flow.above({1}, 0));
        QVERIFY(!note.flow.below({14}, 0));
        // Where a line wraps at a blank, its end is before that.
        Note words(u"wie die anderen"_s, 60);
        QCOMPARE(words.wrapped().first(), u"wie die "_s);
        QCOMPARE(words.flow.caretAt({500, 5}), (TextCaret{7, false}));
        QCOMPARE(words.flow.visualLine({2}), (TextRange{0, 7}));
        // The blank at the wrap is selected as well, but it must not leave a second piece on the
        // next line.
        QCOMPARE(words.flow.selectionRects({0, 8}, 0, 1e9).size(), 1);
        // A point beside the letter chooses the side of the hidden mark.
        QCOMPARE(note.flow.caretAt({1, 85}).offset, 12);
        QCOMPARE(note.flow.caretAt({60, 85}).offset, 14);
        QCOMPARE(note.flow.characterAt({1, 85}), std::optional<qsizetype>(12));
        QVERIFY(!note.flow.characterAt({60, 85}));

        Note hebrew(u"אבג דהו זחט"_s, 70);
        // In a line that runs to the left, the left edge is its end, which is before the blank at
        // 7.
        QCOMPARE(hebrew.flow.caretAt({0, 5}), (TextCaret{7, false}));
        QVERIFY(hebrew.flow.caretRect({8, true}).x() <= hebrew.flow.textRects({6, 1}).first().left());
        // Without the flag, the same offset starts the second line, at the right edge.
        QCOMPARE(hebrew.flow.caretRect({8}).topLeft(), QPointF(70, 24));
    }

    void selectionFillsWholeLines()
    {
        Note note(u"あいう\nえお\n\nか"_s);
        const auto rects = note.flow.selectionRects({1, 8}, 0, 1e9);
        // A selected line break fills the line to the right edge and takes in the space below it.
        // The last line has none selected, so it ends behind its letter and is 24 high.
        QCOMPARE(rects, (QList<QRectF>{{16, 0, 384, 28}, {0, 28, 400, 28}, {0, 56, 400, 28}, {0, 84, 16, 24}}));
        QCOMPARE(note.flow.selectionRects({0, 2}, 0, 1e9), (QList<QRectF>{{0, 0, 32, 24}}));
        // Letters have all kinds of widths: behind the last one nothing stays open.
        Note latin(u"a\nab\nabc\nabcf\nWide AV\nx"_s);
        for (const int size : {13, 15, 17, 21}) {
            latin.client.change = [size](StyledParagraph &paragraph) {
                paragraph.restyle({0, paragraph.text().size()}, [size](CharStyle &style) { style.font = font(size); });
            };
            latin.flow.invalidateAll();
            // Six lines must give six rectangles; a sliver left open behind a last letter would
            // add more.
            QCOMPARE(latin.flow.selectionRects({0, latin.client.store.length()}, 0, 1e9).size(), 6);
        }
        // Nor between the mark of an Arabic or Hebrew item and its text.
        Note tabs(u"1\tשלום\tab\t\nab\tשלום\n"_s);
        QCOMPARE(tabs.flow.selectionRects({0, tabs.client.store.length()}, 0, 1e9).size(), 2);
    }

    /// Whatever face of the list has them.
    void accentsStandOnTheirLetters()
    {
        // The local name hides the function, hence the two colons.
        QFont font = ::font(16);
        font.setFamilies({font.family(), u"Noto Sans"_s});
        // The first face has this accent, but can't put it upon a letter.
        const auto faces = WholeSigns::fonts(u"x\u0304", font);
        QVERIFY(faces.size() == 1 && faces.first().format.font().families().first() == u"Noto Sans"_s);

        // Any number of accents can stand on one letter.
        QVERIFY(costsLinearTime([&font](int divisor) { WholeSigns::fonts(u'x' + QString(60'000 / divisor, u'\u0304'), font); }));

        // Only letters with accents: a name keeps its old kanji.
        QCOMPARE(WholeSigns::composed(u"fu\u0308r \ufa10 x\u0304 e\u0302\u0301"_s), u"für \ufa10 x\u0304 ế"_s);

        Note note(u"fu\u0308r Tie\u0302\u0301ng\nfür Tiếng\nx\u0304y\nxy"_s);
        note.client.change = [&font](StyledParagraph &paragraph) {
            paragraph.restyle({0, paragraph.text().size()}, [&font](CharStyle &style) { style.font = font; });
        };
        note.flow.invalidateAll();
        const auto width = [&note](qsizetype line) { return note.flow.lineFor(line)->layout->lines().first().bounds.width(); };
        // The lines begin at 0, 13, 23 and 27. Written with separate accents or with whole
        // letters, the words must be equally wide.
        QVERIFY2(qAbs(width(0) - width(13)) < 0.1, qPrintable(u"%1 %2"_s.arg(width(0)).arg(width(13))));
        QVERIFY2(qAbs(width(23) - width(27)) < 2, qPrintable(u"%1 %2"_s.arg(width(23)).arg(width(27)))); // a letter of another face
        // Offsets still count the separate accent: "r" is character 3, so the place behind it is
        // 4.
        QCOMPARE(note.flow.caretAt({note.flow.caretRect({4}).x(), 5}).offset, 4); // behind "r"
        QVERIFY(note.flow.caretRect({3}).x() > note.flow.caretRect({1}).x());
    }

    /// A Japanese face has them in squares.
    void signsBetweenLatinLettersHaveNoGaps()
    {
        QFont font = ::font(16);
        font.setFamilies({font.family(), u"Noto Sans"_s});
        Note note(u"§§ 5\n第§条"_s);
        note.client.change = [&font](StyledParagraph &paragraph) {
            paragraph.restyle({0, paragraph.text().size()}, [&font](CharStyle &style) { style.font = font; });
        };
        note.flow.invalidateAll();
        const auto width = [&note](qsizetype sign) { return note.flow.textRects({sign, 1}).first().width(); };
        // Beside another such sign and a number it takes its narrow form; between kanji, below, it
        // fills the square of 16.
        QCOMPARE_LT(width(1), 10);
        QCOMPARE(width(6), 16);
    }

    void indentsAreWhereTheTextBegins()
    {
        Note note(u"שלום\t\tעולם\n12"_s);
        note.client.change = [](StyledParagraph &paragraph) {
            paragraph.style.firstLineIndent = 10;
            paragraph.style.tabStops = {200};
            paragraph.style.direction = ParagraphStyle::Direction::TextOrRightToLeft;
        };
        note.flow.invalidateAll();
        QCOMPARE(note.flow.caretRect({0}).x(), 390.0);
        // Tab stops count from the right here: 400 - 200 = 200. The second tab finds no further
        // stop and goes on to the next multiple of 40, which is 240 from the right, at 160.
        QCOMPARE(note.flow.caretRect({5}).x(), 200.0);
        QCOMPARE(note.flow.caretRect({6}).x(), 160.0);
        // Digits alone give no direction, so the paragraph's setting decides and they stand on the
        // right, 10 from the edge.
        QCOMPARE(note.flow.textRects({11, 2}).first().right(), 390.0);
    }

    /// Most Han text is laid out without shaping; not what needs it.
    void charactersThatJoinKeepTheirShape()
    {
        for (const QString &text : {u"漢〳〵字〴〵"_s, u"葛\U000e0100城"_s, u"漢か\u309a字"_s, u"漢1\ufe0f\u20e3字"_s, u"漢한글字"_s, u"漢\u31ef字"_s}) {
            Note note(text);
            // A sign that was laid out apart from the one it joins would make the line wider or
            // narrower than the measured text.
            QVERIFY2(qAbs(note.flow.lineFor(0)->layout->lines().first().bounds.width() - TextMeasure::width(text, font(16))) < 0.1, qPrintable(text));
        }
        // The first word of a Hebrew line stands on its right.
        Note hebrew(u"אבג abc"_s);
        QVERIFY(hebrew.flow.textRects({0, 1}).first().left() > hebrew.flow.textRects({4, 1}).first().right());
        // Brackets around a Japanese word open and close as the text runs: the other note has the same signs in the order of the screen.
        Note brackets(u"אב (東京)「町」 גד"_s, 250), asSeen(u"\u202dדג 「町」(東京) בא"_s, 250);
        QCOMPARE(picture(brackets), picture(asSeen));
    }

    /// Whatever way the letters run, those are covered that are selected, also where the selection goes on above or below.
    void selectionCoversItsLetters()
    {
        const QString line = u"אבג, דה abc וזח טיכ 12 למנ סעפ"_s;
        for (const auto &[text, width] : {std::pair(line + u'\n' + line + u'\n' + line, 100), {u"abc "_s + line + u"\nabc אבג\nאבג abc"_s, 400},
                                          {u"אבגדהוזח: (abc) 12"_s, 100}}) {
            Note note(text, width);
            for (qsizetype start = 0; start < text.size(); ++start) {
                // Taken together, the two cover the text from each starting place on, and up to
                // it.
                for (const TextRange &selected : {TextRange::between(start, text.size()), TextRange{0, start}}) {
                    const auto rects = note.flow.selectionRects(selected, 0, 1e9);
                    for (qsizetype i = 0; i < text.size(); ++i) {
                        const auto letter = note.flow.textRects({i, 1});
                        if (text[i].isSpace() || letter.isEmpty())
                            continue;
                        const auto covering = std::count_if(rects.begin(), rects.end(), [&](const QRectF &rect) {
                            return rect.contains(letter.first().center());
                        });
                        // The count is compared with true or false: a selected letter lies in
                        // exactly one rectangle, so overlapping ones fail too, and other letters
                        // lie in none.
                        QVERIFY2(covering == selected.contains(i), qPrintable(u"%1 of %2...%3"_s.arg(i).arg(selected.location).arg(selected.end())));
                    }
                }
            }
        }
    }

    /// Without `ensureAll`, painting and looking up lay out what they come across.
    void laysOutOnDemand()
    {
        // Made by hand, because Note would lay out everything at once.
        Client client;
        TextFlow flow(client.store, client);
        flow.setWidth(400);
        client.store.setText(u"a\nb\nc"_s);
        QCOMPARE(flow.lineAt(0)->range, (TextRange{0, 2}));
        QCOMPARE(flow.lineAt(30)->range, (TextRange{2, 2}));
        // Far below the text, the end of the last line is meant, which needs the lines above it
        // laid out.
        QCOMPARE(flow.caretAt({100, 1000}).offset, 5);
        QCOMPARE(flow.height(), 3 * 28.0);
    }

    void anEditCostsItsLine()
    {
        QString text;
        for (int i = 0; i < 500; ++i)
            text += u"line\n"_s;
        Note note(text);
        // The edit at 200 * 28 = 5600 is far below this band, and still it has to be reported.
        note.flow.setVisibleBand(0, 300);
        note.client.asked = 0;
        QList<std::pair<qreal, qreal>> damage;
        connect(&note.flow, &TextFlow::damaged, this, [&](qreal top, qreal bottom) { damage.append({top, bottom}); });
        note.client.store.replace({1000, 0}, u"x");
        note.flow.ensureAll();
        QCOMPARE(note.client.asked, 1);
        QCOMPARE(damage.size(), 1);
        QCOMPARE(damage.first(), (std::pair<qreal, qreal>(200 * 28 - 8, 201 * 28 + 8)));
        note.client.store.replace({1000, 0}, u"\n");
        note.flow.ensureAll();
        // One more than before: the break makes a new empty line, and the line pushed down keeps
        // its layout.
        QCOMPARE(note.client.asked, 2);
        // 500 lines, the new one and the empty one behind the last break.
        QCOMPARE(note.flow.height(), 502 * 28.0);
    }

    void highlightsStayOnStruckOutText()
    {
        Note note(u"some words"_s);
        note.client.change = [](StyledParagraph &paragraph) {
            paragraph.restyle({0, paragraph.text().size()}, [](CharStyle &style) { style.strike = true; });
        };
        note.flow.invalidateAll();
        const QImage plain = picture(note);
        note.flow.setHighlights({{{5, 3}, Qt::yellow, Qt::red}});
        const QImage marked = picture(note);
        const QRect hit = note.flow.textRects({5, 3}).first().toAlignedRect();
        // The comparison stops 1 before the marked letters, as their smoothed edges may reach
        // over.
        QCOMPARE(marked.copy(0, 0, hit.left() - 1, 28), plain.copy(0, 0, hit.left() - 1, 28));
        QCOMPARE(marked.copy(hit.right() + 2, 0, 100, 28), plain.copy(hit.right() + 2, 0, 100, 28));
        note.flow.setHighlights({{{0, 10}, Qt::yellow, Qt::red}});
        // Behind the text the highlight must leave the ground as it was; from 150 on, the plain
        // picture shows nothing but that.
        QCOMPARE(picture(note).copy(int(note.flow.textRects({0, 10}).first().right()) + 2, 0, 100, 28), plain.copy(150, 0, 100, 28));
    }

    void highlightsNeedNoLayout()
    {
        Note note(u"あ*い*う"_s);
        const auto picture = [&] { return ::picture(note); };
        const QImage plain = picture();
        note.client.asked = 0;
        note.flow.setHighlights({{{1, 2}, Qt::yellow, Qt::red}});
        const QImage marked = picture();
        // The range begins with a hidden asterisk, which has no width, so "あ" up to 16 stays
        // untouched and the yellow begins there.
        QCOMPARE(marked.copy(0, 0, 16, 28), plain.copy(0, 0, 16, 28));
        QCOMPARE(marked.pixelColor(17, 1), QColor(Qt::yellow));
        // The letter stands where it stood, in another colour.
        for (int y = 0; y < 28; ++y) {
            for (int x = 17; x < 31; ++x) {
                // Pixels on a letter's edge mix its colour with the ground, so the fully black
                // ones alone can be expected to be fully red.
                if (plain.pixelColor(x, y) == QColor(Qt::black))
                    QCOMPARE(marked.pixelColor(x, y), QColor(Qt::red));
            }
        }
        QCOMPARE(note.client.asked, 0);
        note.client.store.replace({0, 0}, u"x");
        // Text put in before a highlight moves it along: from 1 to 2, with its length unchanged.
        QCOMPARE(note.flow.highlights({0, 4}).first().range, (TextRange{2, 2}));
    }
};

QTEST_MAIN(TextFlowTest)
#include "TextFlowTest.moc"
