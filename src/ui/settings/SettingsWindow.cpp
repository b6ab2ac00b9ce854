/*
 * Shows three pages of settings as tabs in a dialog whose size the user can't change. The
 * constructor builds all pages once; addPage() puts each into a scroll area and watches it for
 * layout changes. Changes of tab, page content or screen end in fitPage(), which sets the size
 * anew and keeps the lower edge on the screen. Controls write to AppSettings directly, but the
 * folder for notes goes through the workspace, and a folder for attachments is stored only after
 * askDrive() has brought an answer.
 */
#include "ui/settings/SettingsWindow.h"

#include "base/AskDrive.h"
#include "base/FileNames.h"
#include "base/InterfaceText.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/OCRStore.h"
#include "core/workspace/Workspace.h"
#include "ui/commands/WindowKeys.h"
#include "ui/desktop/SteadySize.h"
#include "ui/desktop/WindowFrame.h"
#include "ui/settings/AppearanceCard.h"
#include "ui/settings/SettingsForm.h"
#include "ui/theme/EditorTheme.h"
#include "ui/theme/FilePanel.h"
#include "ui/theme/KnobScroller.h"
#include "ui/theme/SymbolIcon.h"
#include "ui/theme/ThemedLabel.h"

#include <QButtonGroup>
#include <QDir>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QTabBar>
#include <QTabWidget>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

constexpr int windowWidth = 480;

/// A path that gives way in its middle.
class PathLabel : public ThemedLabel {
public:
    PathLabel() : ThemedLabel({}, Fonts::interface())
    {
        setMinimumWidth(60);
        setMaximumWidth(200);
        setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    }
    void showPath(const QString &path)
    {
        setToolTip(path);
        // Measured against the maximum width and not the present one, so the result is right even
        // before the label has been laid out. The tool tip keeps the whole path.
        setText(fontMetrics().elidedText(path, Qt::ElideMiddle, maximumWidth()));
    }
};

/// What "初期値に戻す" brings back.
bool isEditorStandard()
{
    // Has to ask about everything that resetEditor() changes. A setting missing here would leave
    // the button disabled while there is something to bring back; one missing there would leave it
    // enabled after a reset.
    const EditorTheme theme = EditorTheme::current();
    return theme.design == EditorTheme::Design::System && !AppSettings::fontSize.isStored() && !AppSettings::lineHeight.isStored()
        && AppSettings::maxTextWidth.value() == AppSettings::maxTextWidth.standard && !theme.spellCheck
        && theme.imageSize == EditorTheme::ImageSize::Medium && EditorTheme::currentMarkdownSymbols() == EditorTheme::MarkdownSymbols::Hidden;
}

void resetEditor()
{
    AppSettings::fontDesign.set(AppSettings::fontDesign.standard);
    // reset() and not set() for these two, because isEditorStandard() asks whether they are
    // stored, not which value they have.
    AppSettings::fontSize.reset();
    AppSettings::lineHeight.reset();
    AppSettings::maxTextWidth.set(AppSettings::maxTextWidth.standard);
    AppSettings::spellCheck.set(false);
    AppSettings::imageSize.set(AppSettings::imageSize.standard);
    AppSettings::markdownSymbols.set(MarkdownSymbols::Hidden);
}

} // namespace

SettingsWindow::SettingsWindow(Workspace &workspace, QWidget *parent) : QDialog(parent, Qt::Window), m_workspace(workspace), m_pages(new QTabWidget)
{
    setWindowTitle(interfaceText(u"設定"));
    addWindowKeys(*this);
    // A tab's index is cast to SettingsPage and back, so the order of these calls has to match the
    // values of the enum.
    addPage(SettingsPage::General, u"gearshape"_s, generalPage());
    addPage(SettingsPage::Editor, u"textformat"_s, editorPage());
    addPage(SettingsPage::Files, u"folder"_s, filesPage());
    m_pages->setCurrentIndex(int(AppSettings::settingsPage.value()));
    m_pages->setDocumentMode(true);
    auto *edge = new QLabel; // the first tab stands above the edge of the groups
    edge->setFixedWidth(SettingsForm::padding - 2);
    m_pages->setCornerWidget(edge, Qt::TopLeftCorner);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 8, 0, 0);
    layout->addWidget(m_pages);
    // Connected only now, because adding the first tab and restoring the last page also emit
    // currentChanged, which would store a page nobody chose.
    connect(m_pages, &QTabWidget::currentChanged, this, [this](int page) {
        AppSettings::settingsPage.set(SettingsPage(page));
        fitPage();
    });
    // Push buttons in a dialog are auto-default, and Return would press one without the keyboard
    // on it. This has to follow the layout, which makes the pages children of the window; a button
    // added later isn't covered.
    for (QPushButton *button : findChildren<QPushButton *>())
        button->setAutoDefault(false);
    fitPage();
    new SteadySize(*this);
}

void SettingsWindow::addPage(SettingsPage name, const QString &symbol, QWidget *page)
{
    auto *area = new QScrollArea; // the screen may have less room than the page needs
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setWidgetResizable(true);
    area->setWidget(page);
    area->viewport()->setAutoFillBackground(false);
    // setWidget() turns this on, so it has to be turned off afterwards.
    page->setAutoFillBackground(false);
    // Qt posts a LayoutRequest to the page when something in it is shown, hidden or changes its
    // size hint, which is how eventFilter() learns of it.
    page->installEventFilter(this);
    KnobScroller::install(area);
    m_pages->addTab(area, SymbolIcon::icon(symbol), Choices::label(name));
}

bool SettingsWindow::eventFilter(QObject *watched, QEvent *event)
{
    // The event is passed on, since the page's own layout needs it too. A page in the background
    // may send it as well; fitPage() measures the current one in any case.
    if (event->type() == QEvent::LayoutRequest) // rows come and go
        fitPage();
    return QDialog::eventFilter(watched, event);
}

/// Return presses the button that has the keyboard, and no other.
void SettingsWindow::keyPressEvent(QKeyEvent *event)
{
    // With auto-default off, a push button leaves Return unhandled and the key arrives here. Other
    // keys go to QDialog, which closes on Escape.
    auto *button = qobject_cast<QPushButton *>(focusWidget());
    if (button && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        button->click();
    else
        QDialog::keyPressEvent(event);
}

bool SettingsWindow::event(QEvent *event)
{
    // Looks idle, but an explicit move marks the window as placed, and QDialog then doesn't choose
    // a position again on the next show. Spontaneous events come from the window system, as when
    // minimizing, and are left alone.
    if (event->type() == QEvent::Hide && !event->spontaneous())
        move(pos()); // where it opens again
    if (event->type() == QEvent::Show && !event->spontaneous()) {
        // QDialog places the window while it handles this event, so the position is compared
        // before and after. The early return keeps the event from being handled twice.
        const QPoint unplaced = pos();
        const bool isDone = QDialog::event(event);
        if (pos() != unplaced) // Qt found the place, not the desktop, and leaves no room for the title bar
            WindowFrame::keepOnScreen(*this, size(), *screen());
        return isDone;
    }
    // Put off until this event has been dealt with. The window is the timer's context, so nothing
    // runs if it is gone by then.
    if (event->type() == QEvent::ScreenChangeInternal) // the other one may have less room
        QTimer::singleShot(0, this, &SettingsWindow::fitPage);
    return QDialog::event(event);
}

void SettingsWindow::fitPage()
{
    // The cast is unchecked and relies on addPage() having put a scroll area into every tab.
    const QWidget *const page = static_cast<QScrollArea *>(m_pages->currentWidget())->widget();
    // Wrapped notes make the height depend on the width. heightForWidth() is -1 for a page without
    // such content, and then the size hint wins.
    const int content = std::max(page->heightForWidth(windowWidth), page->sizeHint().height());
    // This runs again and again; UniqueConnection keeps it at one connection for each screen. It
    // works with a member function, but wouldn't with a lambda.
    connect(screen(), &QScreen::availableGeometryChanged, this, &SettingsWindow::fitPage, Qt::UniqueConnection);
    const QRect room = WindowFrame::room(*screen());
    // The 8 is the layout's top margin. Tabs of 30 and content of 500 make 542; with room for only
    // 520 the window gets 520 and the page scrolls.
    setFixedSize(windowWidth, std::min(8 + m_pages->tabBar()->sizeHint().height() + content + 4, room.height()));
    // A window grows downwards, so it is moved up by as much as it hangs over: a bottom of 1100
    // with room down to 1060 means 40. Before it is shown, its place isn't settled yet.
    if (const int below = geometry().bottom() - room.bottom(); isVisible() && below > 0)
        move(x(), y() - below);
}

QWidget *SettingsWindow::generalPage()
{
    auto *form = new SettingsForm;
    form->addGroup(interfaceText(u"外観"));
    auto *cards = new QWidget;
    auto *row = new QHBoxLayout(cards);
    row->setContentsMargins(0, 4, 0, 4);
    row->setSpacing(12);
    auto *modes = new QButtonGroup(cards);
    for (const Choice<AppearanceMode> &choice : choices<AppearanceMode>) {
        auto *card = new AppearanceCard(choice.value);
        card->setChecked(AppSettings::appearance.value() == choice.value);
        // clicked comes from the user and not from setChecked() above, so showing the stored mode
        // doesn't store it. The reference is to the entry in `choices`, not to something that ends
        // with the loop.
        connect(card, &QAbstractButton::clicked, card, [&choice] { AppSettings::appearance.set(choice.value); });
        // A button group is exclusive unless told otherwise: checking one card unchecks the
        // others.
        modes->addButton(card);
        row->addWidget(card);
    }
    form->addWidget(cards);

    form->addGroup(interfaceText(u"タイトル"));
    form->addToggle(interfaceText(u"タイトルを自動で付ける"), AppSettings::suggestsTitles);
    form->addNote(interfaceText(u"タイトルを書かずに本文を50文字ほど書くと、自動でタイトルを入れます。"));
    form->addGroup(interfaceText(u"リンク"));
    form->addChoice(interfaceText(u"URLを貼り付けたとき"), AppSettings::pasteStyle);
    form->addGroup(interfaceText(u"検索"));
    form->addToggle(interfaceText(u"画像とPDFの中の文字も検索する"), AppSettings::readsPictures);
    QLabel *const progress = form->addNote({});
    const auto showProgress = [progress] {
        const int done = OCRStore::shared().done(), total = OCRStore::shared().total();
        // 3 of 10 reads as in progress with both numbers; once done reaches total, only the total
        // is told.
        progress->setText(done < total ? interfaceText(u"読み取り中 %1 / %2 件").arg(done).arg(total) : interfaceText(u"読み取り済み %1 件").arg(total));
        // With nothing to read the note disappears, and the layout request that follows lets the
        // window shrink.
        progress->setVisible(total > 0);
    };
    connect(&OCRStore::shared(), &OCRStore::progressed, progress, showProgress);
    showProgress();
    return form;
}

QWidget *SettingsWindow::editorPage()
{
    auto *form = new SettingsForm;
    form->addGroup(interfaceText(u"文字"));
    form->addChoice(interfaceText(u"フォント"), AppSettings::fontDesign);
    const auto points = [](double value) { return interfaceText(u"%1 pt").arg(int(value)); };
    form->addSlider(interfaceText(u"文字サイズ"), AppSettings::fontSize, 12, 32, 1, points);
    form->addSlider(interfaceText(u"行の高さ"), AppSettings::lineHeight, 1.4, 2.2, 0.05, [](double value) { return QString::number(value, 'f', 2); });
    form->addSlider(interfaceText(u"本文の幅"), AppSettings::maxTextWidth, 520, 1100, 20, points);

    form->addGroup(interfaceText(u"表示"));
    form->addToggle(interfaceText(u"スペルチェック"), AppSettings::spellCheck);
    // The box shows what currentMarkdownSymbols() returns, as isEditorStandard() does, while a
    // choice goes into the setting.
    form->addChoice(interfaceText(u"Markdownの記号"), AppSettings::markdownSymbols, &EditorTheme::currentMarkdownSymbols);
    form->addChoice(interfaceText(u"画像サイズ"), AppSettings::imageSize);

    auto *reset = new QPushButton(interfaceText(u"初期値に戻す"));
    connect(reset, &QPushButton::clicked, reset, resetEditor);
    const auto enable = [reset] { reset->setEnabled(!isEditorStandard()); };
    // Not limited to one key, because the button depends on several settings.
    connect(&Settings::shared(), &Settings::changed, reset, enable);
    enable();
    form->addBelow(reset);
    return form;
}

QWidget *SettingsWindow::filesPage()
{
    auto *form = new SettingsForm;
    form->addGroup(interfaceText(u"保存場所"));
    auto *notes = new PathLabel, *attachments = new PathLabel;
    auto *changeNotes = new QPushButton(interfaceText(u"変更…")), *changeAttachments = new QPushButton(interfaceText(u"変更…"));
    auto *reset = new QPushButton(interfaceText(u"初期（_Attachments）に戻す"));
    changeNotes->setAccessibleName(interfaceText(u"メモのフォルダ"));
    changeAttachments->setAccessibleName(interfaceText(u"添付ファイルの保存先"));
    form->addRow(interfaceText(u"メモのフォルダ"), {notes, changeNotes});
    form->addRow(interfaceText(u"添付ファイルの保存先"), {attachments, changeAttachments});
    form->addRow({}, reset);
    connect(changeNotes, &QPushButton::clicked, this, [this] {
        m_workspace.chooseFolder(false);
        activateWindow(); // the panel was the main window's, and whoever types on would write into a note
    });
    connect(changeAttachments, &QPushButton::clicked, this, &SettingsWindow::chooseAttachmentsFolder);
    connect(reset, &QPushButton::clicked, this, [] { AppSettings::attachmentsFolder.set({}); });

    // Holds the widgets' pointers by value, since it runs long after this function has returned.
    // It reads both folders afresh each time; they come from two sources, hence the two
    // connections below.
    const auto show = [=, this] {
        const QString root = m_workspace.root(), folder = AppSettings::attachmentsFolder.value();
        notes->showPath(root.isEmpty() ? interfaceText(u"未設定") : FileNames::display(root));
        attachments->showPath(folder.isEmpty() ? u"_Attachments"_s : folder);
        // A folder for attachments has to lie within the one for notes, so without that there is
        // nothing to choose from.
        changeAttachments->setEnabled(!root.isEmpty());
        reset->setVisible(!folder.isEmpty());
    };
    connect(&m_workspace, &Workspace::rootChanged, this, show);
    connect(&Settings::shared(), &Settings::changed, this, show);
    show();
    return form;
}

QString SettingsWindow::askForFolder()
{
    const FilePanel panel(new QFileDialog(this, interfaceText(u"画像やファイルを保存するフォルダを選んでください（メモのフォルダの中）"), panelFolder(m_workspace.root())));
    panel->setFileMode(QFileDialog::Directory);
    panel->setOption(QFileDialog::ShowDirsOnly);
    panel->setLabelText(QFileDialog::Accept, interfaceText(u"選択"));
    // Cancelling and an empty selection both give an empty string, which chooseAttachmentsFolder()
    // takes as no choice.
    return panel->exec() ? panel->selectedFiles().value(0) : QString();
}

void SettingsWindow::chooseAttachmentsFolder()
{
    // The panel is gone by now: over it, a question would get no keys.
    const QString chosen = askForFolder();
    if (chosen.isEmpty())
        return;
    // Carries copies of both paths and nothing of the window, so it doesn't depend on the window
    // when askDrive() runs it.
    const auto look = [chosen, root = m_workspace.root()] { return AttachmentFolders::setting(chosen, root); };
    // Without a value the folder wasn't accepted: the setting stays as it was, and the user is
    // told where the folder has to be.
    askDrive(look, this, [this](const std::optional<QString> &folder) {
        if (folder)
            AppSettings::attachmentsFolder.set(*folder);
        else
            m_workspace.questions().ask({.message = interfaceText(u"メモのフォルダの中にあるフォルダを選んでください"), .buttons = {u"OK"_s}}, [](int) {});
    }).isThere();
}
