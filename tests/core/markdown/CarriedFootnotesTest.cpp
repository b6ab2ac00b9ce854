/*
 * Checks how footnotes travel with a piece of text: citedIn collects the notes that a piece cites
 * from the text it is taken from, and fitted then renames marks and notes so that they don't clash
 * with those of the text they go into.
 */
#include "core/markdown/CarriedFootnotes.h"

#include <QtTest>

using namespace Qt::StringLiterals;

class CarriedFootnotesTest : public QObject {
    Q_OBJECT

private slots:
    void goAlongWithWhatCitesThem()
    {
        // Note 1 cites note 3, so a piece that cites the first needs both. A mark inside a code
        // span cites nothing, and a note that the piece already defines isn't collected again.
        const QString text = u"a[^1] b[^x] c[^2]\n\n| d[^4] |\n|---|\n\n[^1]: one[^3]\n\n    more\n[^2]: two\n[^3]: three\n[^4]: four\n[^x]: ex"_s;
        QCOMPARE(CarriedFootnotes::citedIn(u"a", text), QString());
        QCOMPARE(CarriedFootnotes::citedIn(u"a[^1] `[^2]`", text), u"[^1]: one[^3]\n\n    more\n[^3]: three"_s);
        QCOMPARE(CarriedFootnotes::citedIn(u"| d[^4] |\n|---|", text), u"[^4]: four"_s);
        QCOMPARE(CarriedFootnotes::citedIn(u"c[^2]\n\n[^2]: two", text), QString());
    }

    void fitIntoOtherNotes_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("notes");
        QTest::addColumn<QString>("into");
        QTest::addColumn<QString>("fittedText");
        QTest::addColumn<QString>("fittedNotes");
        const auto row = [](const char *name, const QString &text, const QString &notes, const QString &into, const QString &fittedText, const QString &fittedNotes) {
            QTest::newRow(name) << text << notes << into << fittedText << fittedNotes;
        };
        row("free names stay", u"a[^1]"_s, u"[^1]: one"_s, u"b"_s, u"a[^1]"_s, u"[^1]: one"_s);
        // The mark within the first note has to follow the renaming of x to x-2, while the one in
        // the code span stays.
        row("taken names change, also in other notes", u"a[^1] b[^x] `[^1]`"_s, u"[^1]: one[^x]\n[^x]: ex"_s, u"c[^1] d[^x]\n\n[^1]: other\n[^x]: another"_s,
            u"a[^3] b[^x-2] `[^1]`"_s, u"[^3]: one[^x-2]\n[^x-2]: ex"_s);
        // Notes are matched by their content, whatever spaces surround it, and not by name. The
        // names 1 and 2 swap here, so they have to be replaced in one go; one after the other,
        // both marks would end up the same.
        row("what is there isn't added again", u"a[^1] b[^2]"_s, u"[^1]: one\n[^2]: two"_s, u"c[^1] d[^2]\n\n[^1]: two\n[^2]:  one\n"_s, u"a[^2] b[^1]"_s, QString());
        row("the text's own notes go to the end", u"a[^1]\n\n[^1]: one\n\nb\n"_s, QString(), u"c[^1]\n\n[^1]: other"_s, u"a[^2]\n\n\nb\n"_s, u"[^2]: one"_s);
        row("the last ones leave no gap", u"a[^1]\n\n[^1]: one\n"_s, QString(), QString(), u"a[^1]\n"_s, u"[^1]: one"_s);
        // With no mark in the text, the definitions stay where they are and keep their names,
        // although 1 is cited in the target.
        row("notes that nothing cites are text", u"[^1]: one\n[^2]: two"_s, QString(), u"a[^1]"_s, u"[^1]: one\n[^2]: two"_s, QString());
        row("marks without notes stay", u"a[^1]"_s, QString(), u"b[^1]\n\n[^1]: one"_s, u"a[^1]"_s, QString());
    }
    void fitIntoOtherNotes()
    {
        QFETCH(QString, text);
        QFETCH(QString, notes);
        QFETCH(QString, into);
        const CarriedFootnotes::Fitted fitted = CarriedFootnotes::fitted(text, notes, into);
        QTEST(fitted.text, "fittedText");
        QTEST(fitted.notes, "fittedNotes");
    }
};

QTEST_GUILESS_MAIN(CarriedFootnotesTest)
#include "CarriedFootnotesTest.moc"
