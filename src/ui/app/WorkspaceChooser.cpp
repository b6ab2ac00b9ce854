/*
 * Dims the covered widget and shows a card with two ways to a folder: the default one, or one that
 * the user picks. Both buttons call the workspace directly. The chooser is a sibling of the
 * covered widget and follows its geometry through an event filter. If no earlier folder is
 * missing, Return takes the default folder; otherwise there is no default button, and the chooser
 * itself takes the focus when shown.
 */
#include "ui/app/WorkspaceChooser.h"

#include "base/InterfaceText.h"
#include "core/workspace/Workspace.h"
#include "ui/theme/ThemedLabel.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/SymbolIcon.h"

#include <QEvent>
#include <QKeyEvent>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// Less the padding on both sides, 384 - 2 * 24 = 336 pixels are left for the text and the buttons.
constexpr int cardWidth = 384;
constexpr int padding = 24;

ThemedLabel *paragraph(const QString &text)
{
    auto *label = new ThemedLabel(text, Fonts::interface(12));
    label->setWordWrap(true);
    return label;
}

QPushButton *choice(const QString &title, const QString &symbol)
{
    auto *button = new QPushButton(SymbolIcon::icon(symbol), title);
    button->setMinimumHeight(34);
    button->setAutoDefault(true); // outside of a dialog: Return presses the one that has the focus
    return button;
}

} // namespace

WorkspaceChooser::WorkspaceChooser(Workspace &workspace, QWidget &covered)
    : QWidget(covered.parentWidget())
    , m_covered(covered)
    , m_default(choice(interfaceText(u"書類フォルダに保存"), u"doc"_s))
{
    auto *layout = new QVBoxLayout;
    layout->setContentsMargins(padding, padding, padding, padding);
    layout->setSpacing(16);
    layout->addWidget(new ThemedLabel(interfaceText(u"メモの保存場所"), Fonts::interface(15, QFont::DemiBold), Palette::text));
    if (!workspace.missingRoot().isEmpty())
        layout->addWidget(paragraph((workspace.isRootSilent() ? interfaceText(u"前回のフォルダのディスクが応答していません。応答があれば開きます: ")
                                                              : interfaceText(u"前回のフォルダが見つかりません: ")) + workspace.missingRoot()));

    m_default->setDefault(workspace.missingRoot().isEmpty()); // else people may be typing already, in the belief that their notes are there
    QPushButton *other = choice(interfaceText(u"フォルダを選ぶ…"), u"folder"_s);
    connect(m_default, &QPushButton::clicked, &workspace, &Workspace::openDefaultFolder);
    connect(other, &QPushButton::clicked, &workspace, [&workspace] { workspace.chooseFolder(true); });
    auto *buttons = new QVBoxLayout;
    buttons->setSpacing(8);
    buttons->addWidget(m_default);
    buttons->addWidget(other);
    layout->addLayout(buttons);

    layout->addWidget(paragraph(interfaceText(u"「Vantu」フォルダにMarkdownファイルとして保存します。\n保存場所はあとから設定で変更できます。")));

    auto *content = new QWidget;
    content->setObjectName(u"card"_s);
    content->setFixedWidth(cardWidth);
    content->setLayout(layout);
    auto *centre = new QVBoxLayout(this);
    centre->addWidget(content, 0, Qt::AlignCenter);

    covered.installEventFilter(this);
    // The filter tells only of later changes, so the first geometry is set by hand. Both widgets
    // have the same parent, hence the same coordinates.
    setGeometry(covered.geometry());
}

// In the chooser's own coordinates, because the card is its direct child; paintEvent() can use it
// as it is.
QRect WorkspaceChooser::card() const { return findChild<QWidget *>(u"card"_s)->geometry(); }

bool WorkspaceChooser::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Resize || event->type() == QEvent::Move)
        setGeometry(m_covered.geometry());
    return QWidget::eventFilter(watched, event);
}

// With a missing folder no button gets the focus, so that Space or Return typed blindly picks
// nothing.
void WorkspaceChooser::showEvent(QShowEvent *event)
{
    (m_default->isDefault() ? static_cast<QWidget *>(m_default) : this)->setFocus(Qt::OtherFocusReason);
    QWidget::showEvent(event);
}

// Keys that arrive end here: the base class isn't called, and a key event counts as accepted
// unless it is ignored, so they don't go on to the parent.
void WorkspaceChooser::keyPressEvent(QKeyEvent *event)
{
    if (m_default->isDefault() && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        m_default->click();
}

void WorkspaceChooser::paintEvent(QPaintEvent *)
{
    // The card is a plain QWidget, so its box is drawn here, over a black veil of 50 / 255, about
    // 20 %.
    QPainter painter(this);
    painter.fillRect(rect(), QColor(0, 0, 0, 50));
    painter.setRenderHint(QPainter::Antialiasing);
    ControlPainting::box(painter, card(), 12, Palette::raised(), Palette::rule());
}
