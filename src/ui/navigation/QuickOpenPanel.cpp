/*
 * Shows the quick open window and runs its searches. Each change of the text puts a quick question
 * about names and, if words were typed, a slower one about texts into one background queue; the
 * answers come back to fill the list. The field keeps the keyboard throughout and passes steps,
 * Return and Escape on as signals. Two pointers shared by all panels tell which one is open and
 * which closed one still waits to be deleted. The candidates must be queued before the first
 * search, since the searches read them without looking whether they are there.
 */
#include "ui/navigation/QuickOpenPanel.h"

#include "base/InterfaceText.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "ui/commands/CommandTable.h"
#include "ui/commands/KeysAhead.h"
#include "ui/desktop/WaylandDesktop.h"
#include "ui/desktop/WindowFrame.h"
#include "ui/navigation/ListField.h"
#include "ui/navigation/QuickOpenResults.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/KnobScroller.h"
#include "ui/theme/SymbolIcon.h"

#include <QKeyEvent>
#include <QLabel>
#include <QListView>
#include <QPainter>
#include <QPainterPath>
#include <QScreen>
#include <QTimer>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

constexpr QSize panelSize{560, 420};
constexpr int dividerTop = 48;
constexpr qreal cornerRadius = 12;
constexpr int listMargin = 8;
constexpr qsizetype mostResults = 20;

/// For all panels: closing one doesn't wait for its last search.
SerialQueue &searches()
{
    static SerialQueue queue(u"QuickOpen"_s);
    return queue;
}

// Cleared as soon as a panel starts to leave, even if its window stays for a moment longer, so
// that the next toggle opens a new one.
QPointer<QuickOpenPanel> openPanel;
/// The one that was open last. Input methods drop the keys that they hold when their window is gone.
QPointer<QuickOpenPanel> closedPanel;

QList<QuickOpenResults::Result> found(const QuickOpen::Candidates &candidates, const QuickOpen::ParsedQuery &query, QuickOpen::Candidates::Depth depth)
{
    QList<QuickOpenResults::Result> results;
    // Without words there is no hit to show, so the rows of an empty query have no snippet and
    // stay one line high.
    for (const NoteSummary &note : candidates.filter(query, mostResults, depth))
        results.append({note, query.words.isEmpty() ? std::nullopt : note.hitSnippet(query.words), {}});
    return results;
}

} // namespace

void QuickOpenPanel::toggle(Workspace &workspace, QWidget *host)
{
    if (openPanel)
        return openPanel->leave();
    if (workspace.root().isEmpty())
        return;
    // Closing only hides a panel. The last one is deleted here, when its successor is made, so at
    // most one hidden panel is kept.
    if (closedPanel)
        closedPanel->deleteLater();
    openPanel = closedPanel = new QuickOpenPanel(workspace, host);
    openPanel->show();
    openPanel->activateWindow();
    KeysAhead::leadTo(openPanel);
}

QPoint QuickOpenPanel::placeOver(const QRect &window)
{
    // A window 600 high gives 96; from 750 on the distance stays at 120.
    const int below = std::min(120, qRound(window.height() * 0.16));
    return {qRound(window.x() + (window.width() - panelSize.width()) / 2.0), window.y() + below};
}

QuickOpenPanel::QuickOpenPanel(Workspace &workspace, QWidget *host)
    : QWidget(host, Qt::Tool | Qt::FramelessWindowHint)
    , m_workspace(workspace)
    , m_host(host)
    , m_field(new ListField(this))
    , m_clear(new QToolButton(this))
    , m_list(new QListView(this))
    , m_message(new QLabel(this))
    , m_results(new QuickOpenResults(this))
    , m_candidates(std::make_shared<std::optional<QuickOpen::Candidates>>())
{
    setWindowTitle(interfaceText(u"メモを素早く開く…"));
    const QRect room = WindowFrame::betweenBars(*host->screen());
    // On a low screen the panel shrinks to the room between the bars, and the list, which is
    // measured from height(), shrinks with it.
    setFixedSize(panelSize.width(), std::min(panelSize.height(), room.height()));
    QPainterPath outline; // cut out, not see-through: where nothing composes windows, that would be black
    outline.addRoundedRect(rect(), cornerRadius, cornerRadius);
    setMask(QRegion(outline.toFillPolygon().toPolygon()));
    setAttribute(Qt::WA_TranslucentBackground, WaylandDesktop::isHere()); // where nothing is cut out, and all is composed
    const QPoint place = placeOver(host->window()->frameGeometry());
    // Moved up where it would reach below the room. QRect::bottom() is the last row inside, hence
    // the 1.
    move(place.x(), std::min(place.y(), room.bottom() + 1 - height()));
    makeField();
    makeList();
    // Queued before search() puts in its questions, because those dereference the optional
    // unchecked. The shared pointer keeps the candidates alive for work that outlasts the panel.
    searches().async([candidates = m_candidates, notes = workspace.library().notes()] { candidates->emplace(notes); });
    search();
}

void QuickOpenPanel::makeField()
{
    m_field->setGeometry(42, 11, 476, 24);
    m_field->setFrame(false);
    m_field->setFont(Fonts::interface(16));
    m_field->setPlaceholderText(interfaceText(u"メモを素早く開く…"));
    m_field->setAccessibleName(m_field->placeholderText());
    QPalette colours = m_field->palette();
    colours.setColor(QPalette::Base, Qt::transparent);
    m_field->setPalette(colours);
    setFocusProxy(m_field);
    // Connected before the constructor calls search() itself, which asks the first question with
    // an empty field.
    connect(m_field, &QLineEdit::textChanged, this, &QuickOpenPanel::search);
    connect(m_field, &ListField::stepped, this, &QuickOpenPanel::step);
    connect(m_field, &ListField::confirmed, this, &QuickOpenPanel::confirm);
    connect(m_field, &ListField::cancelled, this, &QuickOpenPanel::leave);

    m_clear->setGeometry(526, 14, 18, 18);
    m_clear->setIcon(SymbolIcon::icon(u"xmark.circle.fill"_s));
    m_clear->setAutoRaise(true);
    m_clear->setFocusPolicy(Qt::NoFocus);
    m_clear->setAccessibleName(interfaceText(u"消去"));
    connect(m_clear, &QToolButton::clicked, m_field, &QLineEdit::clear);
    m_field->setFocus();
}

void QuickOpenPanel::makeList()
{
    const int top = dividerTop + 1 + listMargin;
    // At the full height of 420 the list starts at 57 and is 354 high, which leaves 8 and the
    // border line below it.
    m_list->setGeometry(1, top, width() - 2, height() - 1 - listMargin - top);
    m_list->setModel(m_results);
    // Pins are looked up at each painting instead of being stored with the results. The delegate
    // belongs to the list and refers to the model, and both are children of the panel.
    m_list->setItemDelegate(new QuickOpenRows(*m_results, [this](const QString &note) { return m_workspace.isPinned(note); }, m_list));
    m_list->setFrameShape(QFrame::NoFrame);
    m_list->setFocusPolicy(Qt::NoFocus);
    m_list->setMouseTracking(true);
    m_list->setVerticalScrollMode(QListView::ScrollPerPixel);
    m_list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_list->viewport()->setAutoFillBackground(false);
    m_list->viewport()->setAttribute(Qt::WA_Hover);
    m_list->setAccessibleName(interfaceText(u"メモ"));
    KnobScroller::install(m_list);
    connect(m_list, &QListView::clicked, this, &QuickOpenPanel::open);

    m_message->setGeometry(m_list->geometry());
    m_message->setAlignment(Qt::AlignCenter);
    m_message->setFont(Fonts::interface());
    QPalette colours = m_message->palette();
    colours.setColor(QPalette::WindowText, Palette::secondaryText());
    m_message->setPalette(colours);
    m_message->hide();
}

void QuickOpenPanel::search()
{
    m_clear->setVisible(!m_field->text().isEmpty());
    // Answers bring the number of their question along, and ask() drops those whose number is no
    // longer this one.
    ++m_question;
    // Until an answer to the new text is there, the rows belong to the old one. confirm() must not
    // open any of them.
    m_isAnswered = false;
    for (SerialQueue::Work &work : m_work)
        work.cancel();
    m_work.clear();
    const QuickOpen::ParsedQuery query = QuickOpen::parseQuery(m_field->text());
    ask(query, QuickOpen::Candidates::Depth::Names);
    if (!query.words.isEmpty())
        ask(query, QuickOpen::Candidates::Depth::Texts);
}

void QuickOpenPanel::ask(const QuickOpen::ParsedQuery &query, QuickOpen::Candidates::Depth depth)
{
    // An empty answer about names is held back while the texts are still to be searched. Otherwise
    // the message that nothing matches would flash up before the hits arrive.
    const bool isLast = query.words.isEmpty() || depth == QuickOpen::Candidates::Depth::Texts;
    const auto work = [candidates = m_candidates, query, depth] { return found(**candidates, query, depth); };
    // The number is copied at the time of asking, while m_question is read when the answer
    // arrives; comparing the two shows whether the text has changed since.
    m_work.append(searches().async(work, this, [this, question = m_question, query, isLast](const QList<QuickOpenResults::Result> &results) {
        if (question == m_question && (!results.isEmpty() || isLast))
            answer(results, query);
    }));
}

void QuickOpenPanel::answer(const QList<QuickOpenResults::Result> &results, const QuickOpen::ParsedQuery &query)
{
    // The second answer adds to the first: whoever has stepped on stays there.
    const int row = m_isAnswered ? std::max(0, m_list->currentIndex().row()) : 0;
    m_isAnswered = true;
    // This resets the model, and the view loses its current row with that. So the row is read
    // before and set again after.
    m_results->show(results, query.words);
    m_list->setCurrentIndex(m_results->index(row));
    // Set even when rows hide it: describeRow() reads it out when there is no current row.
    m_message->setText(m_field->text().isEmpty() ? interfaceText(u"メモがありません") : interfaceText(u"一致するメモがありません"));
    m_message->setVisible(results.isEmpty());
    m_list->setVisible(!results.isEmpty());
    describeRow();
}

/// What is typed behind Return is meant for the note: nobody waits for the answer but here, and it takes no time that anybody feels.
void QuickOpenPanel::answerNow()
{
    using Depth = QuickOpen::Candidates::Depth;
    const QuickOpen::ParsedQuery query = QuickOpen::parseQuery(m_field->text());
    // Waits in the interface's thread until the queue has come to it. Texts are searched only if
    // no name matched, so the chosen row is the first of the best kind.
    answer(searches().sync([candidates = m_candidates, query] {
        const auto named = found(**candidates, query, Depth::Names);
        return named.isEmpty() && !query.words.isEmpty() ? found(**candidates, query, Depth::Texts) : named;
    }), query);
}

void QuickOpenPanel::step(int direction)
{
    // The ends hold and don't wrap: with 5 rows, a step down from row 4 stays at 4. Without rows
    // this gives 0, for which the model has no valid index.
    const int row = std::clamp(m_list->currentIndex().row() + direction, 0, std::max(0, m_results->rowCount() - 1));
    m_list->setCurrentIndex(m_results->index(row));
    describeRow();
}

void QuickOpenPanel::describeRow()
{
    const QModelIndex row = m_list->currentIndex();
    m_field->setAccessibleDescription(row.isValid() ? row.data(Qt::AccessibleTextRole).toString() : m_message->text());
}

void QuickOpenPanel::confirm()
{
    // Return can come before the background has answered; then the answer is fetched at once, so
    // that the row opened fits the text typed.
    if (!m_isAnswered)
        answerNow();
    if (m_list->currentIndex().isValid())
        open(m_list->currentIndex());
}

void QuickOpenPanel::open(const QModelIndex &index)
{
    // Path, workspace and window are taken before leave(), and the window is watched because
    // opening the note might take it away.
    const QString note = m_results->result(index.row()).note->path;
    Workspace &workspace = m_workspace;
    const QPointer<QWidget> window = m_host ? m_host->window() : nullptr;
    leave();
    workspace.openNotes().openFromQuickOpen(note);
    const DocumentSession *const active = workspace.openNotes().active();
    if (window && (!active || active->file() != note))
        window->setFocus(Qt::OtherFocusReason); // what is typed on isn't meant for any place here, until the message is closed
}

void QuickOpenPanel::leave()
{
    // First of all, so that a toggle during the delay below doesn't find this panel again.
    openPanel.clear();
    if (m_host)
        KeysAhead::leadTo(m_host->window());
    if (isActiveWindow())
        close();
    else // gone before the desktop gives it the keyboard, it would take that along: nobody would have it then
        QTimer::singleShot(100, this, &QWidget::close);
    if (m_host)
        m_host->window()->activateWindow();
}

bool QuickOpenPanel::event(QEvent *event)
{
    // Something else has taken the keyboard and keeps it: unlike leave(), this doesn't activate
    // the window below. A panel already hidden needs nothing.
    if (event->type() == QEvent::WindowDeactivate && isVisible()) {
        // A newer panel may be open by now, and its entry must stay.
        if (openPanel == this)
            openPanel.clear();
        close();
    }
    return QWidget::event(event);
}

void QuickOpenPanel::keyPressEvent(QKeyEvent *event)
{
    // Keys that the field doesn't use come up to here. The shortcut that opened the panel thus
    // closes it too.
    if (event->key() == Qt::Key_Escape || CommandTable::ofKey(*event, KeyScope::Menu) == Command::quickOpen)
        leave();
    else
        QWidget::keyPressEvent(event);
}

void QuickOpenPanel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // The box has the same corner radius as the mask cut in the constructor; the two must change
    // together.
    ControlPainting::box(painter, rect(), cornerRadius, Palette::paper(), Palette::rule());
    SymbolIcon::paint(painter, QRectF(16, 14, 18, 18), u"magnifyingglass"_s, Palette::secondaryText());
    ControlPainting::rule(painter, QRect(1, dividerTop, width() - 2, 1));
}
