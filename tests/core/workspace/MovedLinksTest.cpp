/*
 * Feeds a note's text and a list of moves to MovedLinks and compares the text that comes back. The
 * table test goes through followed(), which lays out scratch files as they lie after the moves,
 * builds a MovedLinks over them and asks it once. The other tests build the object themselves
 * where they need more than that: a second round with shared former texts, links that are already
 * half changed, a folder that is still empty, or a drive that is gone. The moves are only
 * described to MovedLinks, so each test has to put the files in their final places first.
 */
#include "core/workspace/FormerTexts.h"
#include "core/workspace/MovedLinks.h"
#include "tests/base/ScratchFile.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class MovedLinksTest : public QObject {
    Q_OBJECT

    QList<FileMover::Moved> moves(const QString &root, const QString &written)
    {
        // Splits "a > b then b > c" into the pairs a, b and b, c under the root, in the order they
        // happened. Each part needs its " > ", since names[1] is read unchecked.
        QList<FileMover::Moved> moves;
        for (const QString &move : written.split(u" then "_s)) {
            const QStringList names = move.split(u" > "_s);
            moves.append({root + u'/' + names[0], root + u'/' + names[1]});
        }
        return moves;
    }
    /// What the note says after the moves. `files` lie where they lie now; notes among them are known by name.
    QString followed(const QStringList &files, const QString &written, const QString &note, const QString &text, MovedLinks::Follow follow = MovedLinks::Follow::AllLinks)
    {
        // New for each call and deleted with it, so no row can find the files of another.
        const QTemporaryDir folder;
        const QString root = folder.path();
        QList<NoteSummary> notes;
        for (const QString &file : files) {
            writeScratchFile(root + u'/' + file, "x");
            // Pictures and other files aren't in the list of notes, so MovedLinks can learn of
            // them only from the disk.
            if (file.endsWith(u".md"))
                notes.append(NoteSummary::make(root + u'/' + file, u"x"_s, {}, {}, root));
        }
        // No value counts as unchanged text, so rows that expect no change pass either way.
        return MovedLinks(root, Journey(moves(root, written)), notes).followed(text, root + u'/' + note, follow).value_or(text);
    }

private slots:
    void linksLeadWhereTheyLed_data()
    {
        QTest::addColumn<QStringList>("files");
        QTest::addColumn<QString>("moves");
        QTest::addColumn<QString>("note");
        QTest::addColumn<QString>("before");
        QTest::addColumn<QString>("after");
        const auto row = [](const char *name, const QStringList &files, const QString &moves, const QString &note, const QString &before, const QString &after) {
            QTest::newRow(name) << files << moves << note << before << after;
        };
        const QStringList files{u"pic.png"_s, u"_Attachments/far.png"_s, u"Other.md"_s, u"a b.pdf"_s, u"sub/n.md"_s};
        const QString move = u"n.md > sub/n.md"_s;
        // Only the path gets its "../": the query, the page and the heading behind it stay as they
        // are.
        row("the note went", files, move, u"sub/n.md"_s, u"![](pic.png) [a](Other.md#part) [b](a%20b.pdf?x#page=2) [o](Other)"_s,
            u"![](../pic.png) [a](../Other.md#part) [b](../a%20b.pdf?x#page=2) [o](../Other)"_s);
        // The embed far.png names no folder and is found in _Attachments from anywhere, so it
        // stays. pic.png lay beside the note and now needs the way up.
        row("embeds", files, move, u"sub/n.md"_s, u"![[pic.png|300]] ![[far.png]] ![[gone.png]] [[Other]]"_s, u"![[../pic.png|300]] ![[far.png]] ![[gone.png]] [[Other]]"_s);
        // From _Archive/a/b three steps up lead to the root and then down to a/b/p.png. Back in
        // a/b the picture is the note's neighbour, so the bare name is enough.
        row("embeds of a note that comes back", {u"a/b/p.png"_s}, u"_Archive/a/b/n.md > a/b/n.md"_s, u"a/b/n.md"_s, u"![[../../../a/b/p.png]]"_s, u"![[p.png]]"_s);
        row("every way", files, move, u"sub/n.md"_s, u"[![](pic.png)](<a b.pdf>) <img alt=\"\" src='pic.png'>\n[p]: pic.png \"x\"\n[o]: <a b.pdf>"_s,
            u"[![](../pic.png)](<../a b.pdf>) <img alt=\"\" src='../pic.png'>\n[p]: ../pic.png \"x\"\n[o]: <../a b.pdf>"_s);
        // Code, a missing file, a heading of the note itself, a path from the root and other
        // schemes don't depend on the note's folder or lead to no file.
        row("not these", files, move, u"sub/n.md"_s, u"`[a](pic.png)`\n```\n[a](pic.png)\n```\n[a](gone.png) [b](#a) [c](/pic.png) [d](mailto:a@b) [e](https://a.b/pic.png)"_s,
            u"`[a](pic.png)`\n```\n[a](pic.png)\n```\n[a](gone.png) [b](#a) [c](/pic.png) [d](mailto:a@b) [e](https://a.b/pic.png)"_s);

        const QStringList pictures{u"img/A.png"_s, u"img/b c.png"_s};
        const QString rename = u"img/a.png > img/b c.png"_s;
        // The space becomes %20 and the leading "./" is kept. img/A.png stays because a file with
        // exactly that name exists, though it differs from the moved one only in case.
        row("a file got another name", pictures, rename, u"n.md"_s, u"![](img/a.png#page=2) ![](./img/a.png) ![](img/A.png) ![](x/a.png)"_s,
            u"![](img/b%20c.png#page=2) ![](./img/b%20c.png) ![](img/A.png) ![](x/a.png)"_s);
        // Here no file is called A.PNG, so the name is matched regardless of case. The spaces
        // around a name go when it is replaced.
        row("embeds of a file", {u"_Attachments/b c.png"_s}, u"_Attachments/a.png > _Attachments/b c.png"_s, u"n.md"_s, u"![[ a.png |300]] [[A.PNG]] [[a.png#page=2]] ![[a2.png]]"_s,
            u"![[b c.png|300]] [[b c.png]] [[b c.png#page=2]] ![[a2.png]]"_s);
        // "]" and "|" would end the name inside double brackets, so the embed turns into a
        // Markdown link. The width 300 moves into the alternative text, and a plain link shows its
        // old name.
        row("a name that no embed can have", {u"_Attachments/b [1]|2.png"_s}, u"_Attachments/a.png > _Attachments/b [1]|2.png"_s, u"n.md"_s,
            u"![[a.png]] ![[a.png|300]] [[a.png]] ![](_Attachments/a.png)"_s,
            u"![](_Attachments/b%20[1]%7C2.png) ![300](_Attachments/b%20[1]%7C2.png) [a.png](_Attachments/b%20[1]%7C2.png) ![](_Attachments/b%20[1]%7C2.png)"_s);
        row("a folder went", {u"x/a/Trip.md"_s, u"x/a/b/T.md"_s, u"x/a/p.png"_s}, u"a > x/a"_s, u"n.md"_s, u"---\nbanner: a/p.png\n---\n[t](a/Trip.md#top) [t](A/b/T.md) <img src=\"a/p.png\">"_s,
            u"---\nbanner: x/a/p.png\n---\n[t](x/a/Trip.md#top) [t](x/a/b/T.md) <img src=\"x/a/p.png\">"_s);
        row("both went", {u"x/a/Trip.md"_s, u"x/a/i.md"_s}, u"a > x/a"_s, u"x/a/i.md"_s, u"[t](Trip.md)"_s, u"[t](Trip.md)"_s);
        // The moved name has an e with a combining accent, the link a percent-encoded capital
        // letter with the accent built in, and both must count as one name.
        row("written otherwise", {u"x/t.md"_s}, u"a/tre\u0301.md > x/t.md"_s, u"x/n.md"_s, u"[t](../A/TR%C3%89.md)"_s, u"[t](t.md)"_s);

        const QStringList fields{u"Maths/Field.md"_s, u"Field.md"_s, u"n.md"_s};
        row("names with folders", fields, u"Math > Maths"_s, u"n.md"_s, u"[[Math/Field]] [[Field]] [[math/field.md#x|y]]"_s, u"[[Maths/Field]] [[Field]] [[Maths/Field.md#x|y]]"_s);
        // [[Key]] led to a/Key.md. Now b/Key.md lies beside the note and would win, so the folder
        // has to be written.
        row("another note of that name came near", {u"a/Key.md"_s, u"b/Key.md"_s, u"b/n.md"_s}, u"c/Key.md > b/Key.md"_s, u"b/n.md"_s, u"[[Key]]"_s, u"[[a/Key]]"_s);
        // The note meant is in the root and has no folder that could tell it from b/Key.md, so
        // only a Markdown link is left. The escaped bar of a table cell goes with the brackets.
        row("no name is enough", {u"Key.md"_s, u"b/Key.md"_s, u"b/n.md"_s}, u"c/Key.md > b/Key.md"_s, u"b/n.md"_s, u"[[Key#x|y]] | [[Key\\|y]]"_s, u"[y](../Key.md#x) | [y](../Key.md)"_s);
        row("back from the trash", {u"a/Key.md"_s, u"b/Key.md"_s, u"b/n.md"_s}, u".trash/b/Key.md > b/Key.md"_s, u"b/n.md"_s, u"[[Key]]"_s, u"[[Key]]"_s);
        row("back beside a namesake of another folder", {u"p.png"_s, u"_Attachments/p.png"_s}, u".trash/p.png > p.png"_s, u"n.md"_s, u"![[p.png]]"_s, u"![[p.png]]"_s);
        row("both in the trash", {u"a/Key.md"_s, u"Key.md"_s, u".trash/b/Key.md"_s, u".trash/b/n.md"_s}, u"Old.md > Key.md"_s, u".trash/b/n.md"_s, u"[[Key]]"_s, u"[[Key]]"_s);
        // A note in the trash counts as if it were back in its folder: .trash/b/Key.md would be
        // b/Key.md, nearer to b/n.md than a/Key.md.
        row("it will be nearer once it is back", {u"a/Key.md"_s, u".trash/b/Key.md"_s, u"b/n.md"_s}, u".trash/b/Old.md > .trash/b/Key.md"_s, u"b/n.md"_s, u"[[Key]]"_s, u"[[a/Key]]"_s);
        row("no name will be enough once it is back", {u"Key.md"_s, u".trash/b/Key.md"_s, u"b/n.md"_s}, u"a/Key.md > Key.md"_s, u"b/n.md"_s, u"[[a/Key]]"_s, u"[Key](../Key.md)"_s);
        row("two belong in one place", {u"IT/Key.md"_s, u".trash/b/Key.md"_s, u"b/n.md"_s}, u"_Archive/b/Key.md > IT/Key.md"_s, u"b/n.md"_s, u"[[Key]]"_s, u"[[IT/Key]]"_s);
        row("back where another one belongs, too", {u"b/Key.md"_s, u"_Archive/b/Key.md"_s, u"n.md"_s}, u".trash/b/Key.md > b/Key.md"_s, u"n.md"_s, u"[[Key]]"_s, u"[[Key]]"_s);
        row("renamed while a namesake is in the trash", {u"a/New.md"_s, u".trash/b/Key.md"_s, u"b/n.md"_s}, u"a/Key.md > a/New.md"_s, u"b/n.md"_s, u"[[Key]] [[b/Key]]"_s, u"[[New]] [[b/Key]]"_s);
        // In the front matter only the quoted link, which is a property's value, follows. The bare
        // line there, the code span and the fenced block stay.
        row("all names of a note", {u"New.md"_s, u"n.md"_s}, u"Old.md > New.md"_s, u"n.md"_s,
            u"---\nrelated: \"[[Old]]\"\n[[Old]]\n---\n![[Old]] ![[Old#x]] [[old\\|y]] `[[Old]]`\n```toml\n[[Old]]\n```"_s,
            u"---\nrelated: \"[[New]]\"\n[[Old]]\n---\n![[New]] ![[New#x]] [[New\\|y]] `[[Old]]`\n```toml\n[[Old]]\n```"_s);
        row("itself", {u"New.md"_s}, u"Old.md > New.md"_s, u"New.md"_s, u"[[Old#x]] [x](Old.md#x)"_s, u"[[New#x]] [x](New.md#x)"_s);
        row("only in case", {u"New.md"_s, u"n.md"_s}, u"new.md > New.md"_s, u"n.md"_s, u"[[new]] [x](new.md)"_s, u"[[New]] [x](New.md)"_s);

        row("put away stays as written", {u".trash/a/b.md"_s, u"_Archive/p.png"_s}, u"a/b.md > .trash/a/b.md then p.png > _Archive/p.png"_s, u"n.md"_s, u"[b](a/b.md) [[b]] ![](p.png)"_s,
            u"[b](a/b.md) [[b]] ![](p.png)"_s);
        // Only the note moves here. Its link keeps leading to the picture's place in the root,
        // where nothing lies now, and not into the trash.
        row("the linking note goes on meanwhile", {u".trash/p.png"_s, u"x/n.md"_s}, u"n.md > x/n.md"_s, u"x/n.md"_s, u"![](p.png)"_s, u"![](../p.png)"_s);
        row("renamed while the linking note is away", {u".trash/n.md"_s, u"New.md"_s}, u"Old.md > New.md"_s, u".trash/n.md"_s, u"[[Old]] [x](../Old.md)"_s, u"[[New]] [x](../New.md)"_s);
        // _Archive had a p.png already, so leaving the link as written would show that other
        // picture once the note is there, too.
        row("it got a number there", {u"_Archive/p 2.png"_s, u"_Archive/p.png"_s, u"_Archive/n.md"_s}, u"p.png > _Archive/p 2.png then n.md > _Archive/n.md"_s, u"_Archive/n.md"_s,
            u"![](p.png)"_s, u"![](p%202.png)"_s);
        // The order counts: the link means the first p.png, which is in the archive now, while the
        // p.png in the root was q.png.
        row("another took the place of what was put away", {u"_Archive/p.png"_s, u"p.png"_s, u"x/n.md"_s}, u"p.png > _Archive/p.png then q.png > p.png then n.md > x/n.md"_s, u"x/n.md"_s,
            u"![](p.png)"_s, u"![](../_Archive/p.png)"_s);
        row("one after the other", {u"c.md"_s, u"n.md"_s}, u"a.md > b.md then b.md > c.md"_s, u"n.md"_s, u"[[a]] [x](a.md)"_s, u"[[c]] [x](c.md)"_s);
    }
    void linksLeadWhereTheyLed()
    {
        QFETCH(QStringList, files);
        QFETCH(QString, moves);
        QFETCH(QString, note);
        QFETCH(QString, before);
        QTEST(followed(files, moves, note, before), "after");
    }

    /// A note that was opened while links followed is looked at again: there is nothing left to change, also in what was typed since.
    void undoingGivesBackWhatASecondLookFound()
    {
        const QTemporaryDir folder;
        const QString root = folder.path(), note = root + u"/n.md"_s;
        writeScratchFile(root + u"/new/a.md"_s, "x");
        const auto former = std::make_shared<FormerTexts>();
        // Both rounds share one FormerTexts, and start() comes before the links of a round are
        // built. The two calls with unused results are the second looks, which mustn't spoil what
        // it remembers.
        const auto follow = [&](const QString &written, const QString &text) {
            former->start(moves(root, written));
            const MovedLinks links(root, Journey(moves(root, written)), {}, {}, former);
            const QString followed = links.followed(text, note).value_or(text);
            links.followed(followed, note);
            links.followed(followed + u" and more"_s, note);
            return followed;
        };
        // new/b.md leads nowhere from the start. After the first round it looks like a link into
        // the moved folder, so undoing by paths alone would turn it into old/b.md.
        const QString text = u"[a](old/a.md) [?](new/b.md)"_s;
        const QString followed = follow(u"old > new"_s, text);
        QCOMPARE(followed, u"[a](new/a.md) [?](new/b.md)"_s);
        // The second round needs the files where the undone move leaves them.
        QVERIFY(QDir(root).rename(u"new"_s, u"old"_s));
        QCOMPARE(follow(u"new > old"_s, followed), text);
    }

    /// Where the program ended in the middle, nobody knows whether a note's links have followed already.
    void linksOfAnUnfinishedMoveFollowOnce()
    {
        const QStringList files{u"new/a.md"_s, u"new/b.md"_s, u"old/c.md"_s, u"d.md"_s, u"e.png"_s};
        // Both went into one folder: the first one from the root.
        const auto again = [&](const QString &text) { return followed(files, u"a.md > new/a.md then old/b.md > new/b.md"_s, u"new/a.md"_s, text, MovedLinks::Follow::DeadLinks); };
        const QString before = u"[b](old/b.md) [c](old/c.md) [d](d.md) [?](f.md) ![[e.png]]"_s;
        const QString after = u"[b](b.md) [c](../old/c.md) [d](../d.md) [?](f.md) ![[../e.png]]"_s;
        QCOMPARE(again(before), after);
        QCOMPARE(again(after), after);
        QCOMPARE(again(u"[b](b.md) [d](d.md)"_s), u"[b](b.md) [d](../d.md)"_s);
    }

    /// People make a folder and then name it: that mustn't have all notes read.
    void anEmptyFolderConcernsNoLinks()
    {
        const QTemporaryDir folder;
        // Built anew for each question, with no notes given, so the answer can come only from what
        // is in the folder at that time.
        const auto concernOthers = [&] { return MovedLinks(folder.path(), Journey(moves(folder.path(), u"old > new"_s)), {}).concernOthers(); };
        QVERIFY(QDir(folder.path()).mkdir(u"new"_s));
        QVERIFY(!concernOthers());
        writeScratchFile(folder.filePath(u"new/a.md"_s), "x");
        QVERIFY(concernOthers());
    }

    /// Somebody types on while the drive is slow.
    void whatWasLookedAtIsKnownWithoutTheDrive()
    {
        QTemporaryDir folder;
        const QString root = folder.path(), note = root + u"/sub/n.md"_s;
        for (const QString &file : {u"p.png"_s, u"q.png"_s, u"x/r.png"_s, u"sub/n.md"_s})
            writeScratchFile(root + u'/' + file, "x");
        const MovedLinks links(root, Journey(moves(root, u"n.md > sub/n.md"_s)), {});
        // Must happen while the folder is still there, like the first look at the links below it.
        links.getReady();
        QCOMPARE(links.followed(u"![](p.png) ![](gone.png)"_s, note), u"![](../p.png) ![](gone.png)"_s);
        QVERIFY(folder.remove());
        const auto remembered = [&](const QString &text) { return links.remembered(text, note, MovedLinks::Follow::AllLinks); };
        // q.png was in no text before, but it lies in the root like p.png. x/r.png is in a folder
        // that no link has led to, so nothing can be said about it.
        QVERIFY(remembered(u"typed ![](p.png) ![](q.png)"_s).isKnown);
        QCOMPARE(remembered(u"typed ![](p.png) ![](q.png)"_s).followed, u"typed ![](../p.png) ![](../q.png)"_s);
        QVERIFY(!remembered(u"![](x/r.png)"_s).isKnown);
        QVERIFY(remembered(u"[](/mnt/nas/r.pdf)"_s).isKnown); // nobody asks that drive
    }
};

QTEST_GUILESS_MAIN(MovedLinksTest)
#include "MovedLinksTest.moc"
