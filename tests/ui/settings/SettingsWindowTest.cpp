/*
 * Checks that the settings window and the stored settings follow each other, and that the window
 * has a fitting place and height. Controls are found by what the user sees or hears of them, then
 * moved or clicked; the result is read from AppSettings, or the other way round. The settings are
 * shared by the tests, so what one stores can reach the next.
 */
#include "base/AppSettings.h"
#include "core/workspace/Workspace.h"
#include "ui/desktop/WindowFrame.h"
#include "ui/settings/SettingsWindow.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QSlider>
#include <QtTest>

using namespace Qt::StringLiterals;

class SettingsWindowTest : public QObject {
    Q_OBJECT

    NoQuestions m_nobody;

    // The first match among the children at any depth, or null. The callers use the result
    // unchecked, so a renamed control ends the run with a crash.
    template <typename Control>
    static Control *control(const QWidget &window, const QString &name)
    {
        for (Control *control : window.findChildren<Control *>()) {
            if (control->accessibleName() == name)
                return control;
        }
        return nullptr;
    }
    static QAbstractButton *button(const QWidget &window, const QString &text)
    {
        for (QAbstractButton *button : window.findChildren<QAbstractButton *>()) {
            if (button->text() == text)
                return button;
        }
        return nullptr;
    }

private slots:
    void storesAndShows()
    {
        // Must come before the window is made: the reset button starts disabled only if nothing of
        // the editor's is stored.
        for (const SettingEntry &setting : SettingEntry::all())
            Settings::shared().remove(setting.key);
        Workspace workspace(m_nobody);
        SettingsWindow window(workspace, nullptr);
        QAbstractButton *reset = button(window, u"初期値に戻す"_s);
        QVERIFY(!reset->isEnabled());

        auto *size = control<QSlider>(window, u"文字サイズ"_s);
        size->setValue(size->value() + 4);
        QCOMPARE(AppSettings::fontSize.value(), 20.0);
        size->setValue(size->value() - 4);
        QVERIFY(reset->isEnabled()); // it is the user's choice, though it is the usual size
        AppSettings::markdownSymbols.set(MarkdownSymbols::Always); // from a menu
        // The box follows a change that was made outside the window.
        QCOMPARE(control<QComboBox>(window, u"Markdownの記号"_s)->currentText(), Choices::label(MarkdownSymbols::Always));
        AppSettings::pasteStyle.set(LinkPasteStyle::Address);
        reset->click();
        QVERIFY(!reset->isEnabled());
        QVERIFY(!AppSettings::fontSize.isStored());
        QCOMPARE(AppSettings::pasteStyle.value(), LinkPasteStyle::Address); // not the editor's

        button(window, u"ダーク"_s)->click();
        QCOMPARE(AppSettings::appearance.value(), AppearanceMode::Dark);
        // Leaves the usual look for the tests that follow.
        AppSettings::appearance.reset();
    }

    void itsTitleBarIsOnTheScreen()
    {
        Workspace workspace(m_nobody);
        QWidget main;
        main.setGeometry(100, 0, 600, 300); // lower than the settings, at the upper edge
        main.show();
        SettingsWindow window(workspace, &main);
        window.show();
        // geometry() leaves out the frame, so the title bar needs its height above this top.
        // Centred on the main window, settings 500 high would begin at 150 - 250 = -100.
        QVERIFY2(window.geometry().top() >= WindowFrame::titleBar, qPrintable(QString::number(window.geometry().top())));
    }

    /// The row that brings back the usual folder comes and goes.
    void isAsHighAsItsPage()
    {
        AppSettings::settingsPage.set(SettingsPage::Files);
        Workspace workspace(m_nobody);
        SettingsWindow window(workspace, nullptr);
        window.show();
        const int height = window.height();
        AppSettings::attachmentsFolder.set(u"a"_s);
        // The window may take its new height only once events have run, so both changes are waited
        // for.
        QTRY_VERIFY(window.height() > height);
        AppSettings::attachmentsFolder.reset();
        QTRY_COMPARE(window.height(), height);
    }
};

QTEST_MAIN(SettingsWindowTest)
#include "SettingsWindowTest.moc"
