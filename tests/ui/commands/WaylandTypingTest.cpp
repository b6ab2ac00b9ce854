/*
 * Plays the desktop's messages to WaylandTyping and checks what ends up in the focused line edit.
 * The desktop's compose and insert are each followed by done, while commit comes from the field's
 * side. Before each test, init leaves 日本 composed but not yet written.
 */
#include "ui/commands/WaylandTyping.h"

#include <QInputMethodEvent>
#include <QLineEdit>
#include <QTest>

using namespace Qt::StringLiterals;

struct Field : QLineEdit {
    void inputMethodEvent(QInputMethodEvent *event) override
    {
        composed = event->preeditString();
        QLineEdit::inputMethodEvent(event);
    }
    QString composed;
};

/// The desktop says things in an order of its own; what people have composed is neither lost nor written twice.
class WaylandTypingTest : public QObject {
    Q_OBJECT

private slots:
    void init()
    {
        m_field.clear();
        m_field.show();
        m_field.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&m_field));
        compose("日本");
        QCOMPARE(m_field.composed, u"日本"_s);
        QCOMPARE(m_field.text(), QString());
    }

    void itIsInserted()
    {
        m_typing.insert("日本");
        m_typing.done(0);
        m_typing.commit();
        QCOMPARE(m_field.text(), u"日本"_s);
    }

    void aClickKeepsWhatTheDesktopForgot()
    {
        compose(nullptr);
        // Comes before the field has lost its composition, so the text can still be kept. The next
        // test waits until the field shows none, and then commit writes nothing.
        m_typing.commit(); // as fields do when they are clicked
        QTest::qWait(50);
        QCOMPARE(m_field.text(), u"日本"_s);
    }

    void escapeForgets()
    {
        compose(nullptr);
        QTRY_COMPARE(m_field.composed, QString());
        m_typing.commit();
        QCOMPARE(m_field.text(), QString());
    }

    void whatIsInsertedHereIsNotInsertedAgain()
    {
        m_typing.commit();
        // Repeats what commit has just written and is dropped. That happens once: the same insert
        // further down counts as new typing.
        m_typing.insert("日本");
        m_typing.done(0);
        QCOMPARE(m_field.text(), u"日本"_s);
        m_typing.insert("日本"); // typed once more
        m_typing.done(0);
        QCOMPARE(m_field.text(), u"日本日本"_s);
    }

private:
    void compose(const char *text)
    {
        m_typing.compose(text, 0, 0);
        m_typing.done(0);
    }

    Field m_field;
    WaylandTyping m_typing;
};

QTEST_MAIN(WaylandTypingTest)
#include "WaylandTypingTest.moc"
