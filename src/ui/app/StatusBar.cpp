/*
 * Shows the state of the open note in one row: a warning on the left, the date in the middle, the
 * length on the right. Signals of the session and its outline, and a clock, lead to refresh(),
 * which works all three out anew. A conflict can also open a question, by itself or when the
 * warning is pressed; its answer goes back to the session. The session, the other unsaved note and
 * the dialog are held by QPointer, since they may go at any time.
 */
#include "ui/app/StatusBar.h"

#include "base/DateText.h"
#include "base/InterfaceText.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "ui/app/AlertDialog.h"
#include "ui/theme/ThemedLabel.h"
#include "ui/theme/SymbolIcon.h"
#include "ui/theme/WarningColor.h"

#include <QAbstractButton>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLocale>

using namespace Qt::StringLiterals;

namespace {

constexpr int barHeight = 24;
constexpr int margin = 12;
constexpr int spacing = 8;
/// The sides are at least as wide while the date stands between them, and keep it in the middle.
constexpr int leastSide = 72;

/// Ways out of a conflict, in the order of their buttons.
enum class WayOut { Overwrite, Reload, Later };

// Fills `choices` in step with the buttons, since the dialog's answer is an index into both.
// Whoever adds a button must add its WayOut at the same place. A missing file has nothing to
// reload, so it offers two ways, the other conflicts three.
Question conflictQuestion(DocumentSession::Conflict conflict, const QString &name, QList<WayOut> &choices)
{
    Question question;
    if (conflict == DocumentSession::Conflict::Missing) {
        choices = {WayOut::Overwrite, WayOut::Later};
        question.message = interfaceText(u"「%1」は移動または削除されています").arg(name);
        question.detail = interfaceText(
            u"開いた後に、ほかの端末やアプリで名前を変えたか、削除されました。まだ保存していない内容があります。");
        question.buttons = {interfaceText(u"この内容で保存し直す"), interfaceText(u"あとで決める")};
    } else if (conflict == DocumentSession::Conflict::OldEncoding) {
        choices = {WayOut::Overwrite, WayOut::Reload, WayOut::Later};
        question.message = interfaceText(u"「%1」は古い文字コードで書かれています").arg(name);
        question.detail = interfaceText(u"どの文字コードか確かめられないため、文字が元と違って見えていることがあります。UTF-8 で保存すると、見えているとおりの文字になります。");
        question.buttons = {interfaceText(u"UTF-8 で保存する"), interfaceText(u"変更を取り消す"), interfaceText(u"あとで決める")};
    } else {
        choices = {WayOut::Overwrite, WayOut::Reload, WayOut::Later};
        question.message = interfaceText(u"「%1」はほかの端末で変更されています").arg(name);
        question.detail = interfaceText(
            u"このメモは、開いた後にほかの端末やアプリで書き換えられました。上書きすると、そちらの変更が消えます。");
        question.buttons = {interfaceText(u"この Mac の内容で上書きする"), interfaceText(u"ほかの端末の内容を読み直す"),
                            interfaceText(u"あとで決める")};
    }
    // It may open by itself: a stray Return must decide nothing.
    question.destructive = 0;
    // Later stands last in each list: index 1 for a missing file, 2 for the others. Overwrite is 0
    // in all of them.
    question.onDismissal = int(choices.size()) - 1;
    return question;
}

/// As lists call it: a new note's file may have yet to get that name.
QString titleOf(const DocumentSession &note) { return FileNamer::displayTitle(note.text(), NotePaths::baseName(note.file())); }

/// It may have got there on another computer, while somebody here writes on.
bool isInTrash(const DocumentSession &note)
{
    // The slash on either side keeps a folder whose name merely begins or ends like this one from
    // matching.
    return note.showsFileNameTitle() && note.file().contains(u'/' + SystemFolders::trash + u'/');
}

/// Keys meant for a text mustn't end up in a question, nor those of somebody who comes back to this window and goes on.
bool isForWriting(const QWidget &window)
{
    // A window remembers its focus widget while it isn't active, so this also answers for somebody
    // who is in another window just now.
    const QWidget *const focus = window.focusWidget();
    return focus && focus->testAttribute(Qt::WA_InputMethodEnabled);
}

} // namespace

/// In red, with a sign before it; it can be pressed when there is something to decide.
class StatusBar::Warning : public QAbstractButton {
public:
    explicit Warning(QWidget *parent) : QAbstractButton(parent) {}

    void show(const QString &text, const QString &help, bool canBePressed)
    {
        setText(text);
        setToolTip(help);
        // Also serves as the mark for paintEvent(), which underlines the words below the mouse
        // only where this is set.
        setAttribute(Qt::WA_Hover, canBePressed);
        setFocusPolicy(canBePressed ? Qt::TabFocus : Qt::NoFocus);
        setCursor(canBePressed ? Qt::PointingHandCursor : Qt::ArrowCursor);
        // The new text has another width, and the layout has to ask for it again.
        updateGeometry();
        QAbstractButton::show();
    }

    // Sign, gap, words and 2 to spare: words 100 wide ask for 14 + 4 + 100 + 2 = 120.
    QSize sizeHint() const override { return {sign + 4 + fontMetrics().horizontalAdvance(text()) + 2, barHeight}; }
    // It may shrink to the sign alone; paintEvent() shortens the words to the room that is left.
    QSize minimumSizeHint() const override { return {sign, barHeight}; }

protected:
    // Return and Enter press it as well; other keys, such as Space, are left to the base class.
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            click();
        else
            QAbstractButton::keyPressEvent(event);
    }

    void paintEvent(QPaintEvent *) override
    {
        const QColor red = warningColor();
        QPainter painter(this);
        SymbolIcon::paint(painter, QRectF(0, (height() - sign) / 2, sign, sign), u"exclamationmark.triangle.fill"_s, red);
        QFont font = this->font();
        font.setUnderline(hasFocus() || (testAttribute(Qt::WA_Hover) && underMouse()));
        painter.setFont(font);
        painter.setPen(red);
        const QRect words = rect().adjusted(sign + 4, 0, 0, 0);
        painter.drawText(words, Qt::AlignVCenter | Qt::AlignLeft, painter.fontMetrics().elidedText(text(), Qt::ElideRight, words.width()));
    }

private:
    static constexpr int sign = 14;
};

StatusBar::StatusBar(QWidget *parent)
    : QWidget(parent)
    , m_warning(new Warning(this))
    , m_date(new ThemedLabel({}, Fonts::interface(11)))
    , m_length(new ThemedLabel({}, Fonts::interface(11)))
{
    setFixedHeight(barHeight);
    m_warning->setFont(Fonts::interface(11));
    m_warning->hide();
    // The same order as in refresh(): the conflict of the note on screen comes before the trouble
    // of another one.
    connect(m_warning, &QAbstractButton::clicked, this, [this] {
        if (m_session && m_session->conflict())
            showConflict();
        else if (m_otherUnsaved)
            emit otherUnsavedPressed(m_otherUnsaved->file());
    });

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(margin, 0, margin, 0);
    layout->setSpacing(spacing);
    // Two sides of the same width keep the date in the middle.
    const auto addSide = [layout](QWidget *part, Qt::Alignment alignment) {
        auto *side = new QWidget;
        auto *parts = new QHBoxLayout(side);
        parts->setContentsMargins({});
        parts->addWidget(part, 0, alignment);
        // With Ignored, the contents have no say in the width and the stretch alone decides.
        // Otherwise a long warning would push the date out of the middle.
        side->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        side->setMinimumWidth(leastSide);
        layout->addWidget(side, 1);
    };
    addSide(m_warning, Qt::AlignLeft);
    layout->addWidget(m_date);
    addSide(m_length, Qt::AlignRight);

    // "Today" doesn't stay true, and the time zone may change.
    m_clock.start(std::chrono::minutes(1));
    connect(&m_clock, &QTimer::timeout, this, &StatusBar::refresh);
}

void StatusBar::setSession(DocumentSession *session)
{
    if (m_session == session)
        return;
    if (m_session) {
        m_session->disconnect(this);
        // The outline is an object of its own, so its connection has to be cut separately.
        m_session->outline().disconnect(this);
    }
    // The question is about the note that is being left. Its finished handler clears m_conflict,
    // so the next note can ask its own.
    if (m_conflict)
        m_conflict->reject();
    m_session = session;
    if (session) {
        connect(session, &DocumentSession::conflictChanged, this, &StatusBar::conflictChanged);
        connect(session, &DocumentSession::fileChanged, this, &StatusBar::refresh);
        connect(session, &DocumentSession::saveFailedChanged, this, &StatusBar::refresh);
        connect(session, &DocumentSession::savingChanged, this, &StatusBar::refresh);
        connect(session, &DocumentSession::lastModifiedChanged, this, &StatusBar::refresh);
        connect(&session->outline(), &NoteOutline::statsChanged, this, &StatusBar::refresh);
    }
    // A conflict that the note brings along shows only as a warning here; no question is opened.
    refresh();
}

void StatusBar::setOtherUnsaved(DocumentSession *note)
{
    m_otherUnsaved = note;
    refresh();
}

// The first case that holds gives the warning, so the order is a ranking: the shown note's
// troubles, from a conflict down to lying in the trash, then those of the other note. Without a
// session it returns early and the last texts stay. Where saveFailed() holds, obstacle() is read
// unchecked, so a failed save must come with one.
void StatusBar::refresh()
{
    if (!m_session)
        return;
    const QString conflictHelp = interfaceText(u"ほかの端末やアプリの変更と食い違っています。押して、どちらを残すか決めてください");
    const QString failureHelp = interfaceText(u"書けるようになったら自動で保存します");
    const QString silenceHelp = interfaceText(u"保存先のディスクが応答していません。書いた内容は別の場所に控えてあり、応答があれば自動で保存します");
    if (m_session->conflict())
        m_warning->show(interfaceText(u"保存を止めています"), conflictHelp, true);
    else if (m_session->saveFailed())
        m_warning->show(interfaceText(u"保存できませんでした：") + m_session->obstacle()->text(), failureHelp, false);
    else if (m_session->isHeldUp())
        m_warning->show(interfaceText(u"まだ保存されていません"), silenceHelp, false);
    else if (m_session->obstacle())
        m_warning->show(interfaceText(u"書き込めません：") + m_session->obstacle()->text(), interfaceText(u"書いた内容はこのファイルに保存できません"), false);
    else if (isInTrash(*m_session))
        m_warning->show(interfaceText(u"ゴミ箱にあるメモです"), interfaceText(u"ゴミ箱を空にすると、ここに書いた内容も消えます"), false);
    else if (m_otherUnsaved && m_otherUnsaved->conflict())
        m_warning->show(interfaceText(u"「%1」の保存を止めています").arg(titleOf(*m_otherUnsaved)), conflictHelp, true);
    else if (m_otherUnsaved && m_otherUnsaved->saveFailed())
        m_warning->show(interfaceText(u"「%1」を保存できませんでした：").arg(titleOf(*m_otherUnsaved)) + m_otherUnsaved->obstacle()->text(), failureHelp, true);
    else if (m_otherUnsaved && m_otherUnsaved->isHeldUp())
        m_warning->show(interfaceText(u"「%1」はまだ保存されていません").arg(titleOf(*m_otherUnsaved)), silenceHelp, true);
    else
        m_warning->hide();
    // Item 0 is the warning's side. At 4 to 1 it gets 400 of 500 pixels, and the length 100.
    // isHidden() is asked because isVisible() would also be false while the window itself isn't
    // shown.
    static_cast<QBoxLayout *>(layout())->setStretch(0, m_warning->isHidden() ? 1 : 4); // no date stands in its way

    const std::optional<FileTime> modified = m_session->known().modified;
    // The date gives way to a warning: the text becomes empty, and fitDate() then hides the label.
    m_date->setText(m_warning->isHidden() && modified ? interfaceText(u"更新 ") + DateText::withTime(modified->dateTime()) : QString());
    // Until a note is counted the last one's number stands, not a nought.
    if (m_session->outline().stats().characters > 0 || m_session->text().size() < 3) {
        // A text of one or two characters may rightly count 0, so its number is shown. A longer
        // text with a count of 0 is taken as not counted yet.
        m_length->setText(QLocale().toString(m_session->outline().stats().characters) + interfaceText(u" 文字"));
        m_length->parentWidget()->layout()->activate(); // else it is painted once in the room of the last number
    }
    fitDate();
}

void StatusBar::fitDate()
{
    // Both sides are as wide as the wider need. With a length 90 wide and a date of 120, that is
    // 180 + 120 + 2 * (8 + 12) = 340; in a narrower bar the date is hidden.
    const int sides = 2 * std::max(leastSide, m_length->sizeHint().width());
    m_date->setVisible(!m_date->text().isEmpty()
                       && sides + m_date->sizeHint().width() + 2 * (spacing + margin) <= width());
}

void StatusBar::resizeEvent(QResizeEvent *event)
{
    fitDate();
    QWidget::resizeEvent(event);
}

// Reached only through the current session's signal, so m_session is set. While the focus is in a
// text, a new conflict shows just the warning, to be pressed later; an old encoding asks at once
// even then.
void StatusBar::conflictChanged()
{
    refresh();
    if (!m_session->conflict()) {
        if (m_conflict)
            m_conflict->reject(); // it was resolved elsewhere
    } else if (!isForWriting(*window()) || m_session->conflict() == DocumentSession::Conflict::OldEncoding) {
        // The first letter is taken back more easily than a page.
        showConflict();
    }
}

void StatusBar::showConflict()
{
    // A press, the signal and the end of an overwrite can all lead here, so an open question keeps
    // a second one from coming up.
    if (!m_session || !m_session->conflict() || m_conflict)
        return;
    QList<WayOut> choices;
    const Question question = conflictQuestion(*m_session->conflict(), NotePaths::baseName(m_session->file()), choices);
    m_conflict = new AlertDialog(question, window());
    m_conflict->setAttribute(Qt::WA_DeleteOnClose);
    // The note and the disk's version are kept as they were when the question was put. The bar may
    // show another note by the time of the answer, and overwrite() must be told which version the
    // user decided about.
    connect(m_conflict, &QDialog::finished, this, [this, choices, session = m_session, dialog = m_conflict.data(), theirs = m_session->theirs()] {
        // Cleared before anything else, or the showConflict() after an overwrite could find the
        // old dialog and return.
        m_conflict = nullptr;
        if (!session)
            return;
        const WayOut choice = choices.at(dialog->answer());
        if (choice == WayOut::Overwrite) {
            session->overwrite(theirs);
            // Runs after the session's work. If no conflict is left, showConflict() returns at
            // once; if the bar has gone or shows another note, nothing is asked.
            session->afterWork([self = QPointer(this), session] {
                if (self && self->m_session == session)
                    self->showConflict(); // they have written once more since
            });
        } else if (choice == WayOut::Reload)
            session->resolveConflictUsingDisk();
    });
    m_conflict->openInTurn();
}
