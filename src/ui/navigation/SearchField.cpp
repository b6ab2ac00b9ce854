/*
 * Draws search tokens as plates inside a line edit, between the lens and the text. arrange()
 * computes the plates from the tokens and the width, and moves the text behind them with a margin;
 * painting and the mouse then use the stored rectangles. The field never drops a token itself: it
 * emits removed() and shows the change once setTokens() is called.
 */
#include "ui/navigation/SearchField.h"

#include "base/InterfaceText.h"
#include "ui/navigation/SearchSuggestions.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/SymbolIcon.h"

#include <QAction>
#include <QKeyEvent>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int lensRoom = 26; ///< from the left edge, with the lens
constexpr int plateHeight = 20;
constexpr int plateGap = 4;
constexpr int iconSize = 12;
constexpr int widestPlate = 120;
constexpr int leastTextRoom = 84; ///< with the cross at the end
/// What the style and the line edit themselves leave before the text.
constexpr int ownMargin = 7;

} // namespace

SearchField::SearchField(QWidget *parent) : ListField(parent)
{
    setFont(Fonts::interface());
    setMouseTracking(true);
    m_clear = addAction(SymbolIcon::icon(u"xmark.circle.fill"_s, Palette::tertiaryText), TrailingPosition);
    m_clear->setText(interfaceText(u"検索を閉じる"));
    m_clear->setVisible(false);
    connect(m_clear, &QAction::triggered, this, &SearchField::closed);
    connect(this, &ListField::cancelled, this, &SearchField::closed);
    connect(this, &QLineEdit::textChanged, this, [this] { m_clear->setVisible(!text().isEmpty() || !m_tokens.isEmpty()); });
    arrange();
}

void SearchField::setPrompt(const QString &prompt)
{
    m_prompt = prompt;
    setAccessibleName(prompt);
    setPlaceholderText(m_tokens.isEmpty() ? prompt : QString());
}

void SearchField::setTokens(const QList<SearchToken> &tokens)
{
    if (tokens == m_tokens)
        return;
    m_tokens = tokens;
    // Needed besides the connection to textChanged, which tokens don't trigger.
    m_clear->setVisible(!text().isEmpty() || !m_tokens.isEmpty());
    // Sets the same prompt again because the placeholder shows only while there are no tokens.
    setPrompt(m_prompt);
    QStringList labels;
    for (const SearchToken &token : tokens)
        labels.append(SearchSuggestions::label(token));
    setAccessibleDescription(labels.join(u"、"_s));
    arrange();
}

void SearchField::arrange()
{
    const QFontMetrics metrics(Fonts::interface(12));
    // A plate with only its symbol is 22 wide, one with a text of 40 is 12 + 17 + 40 = 69.
    const auto widthOf = [&](const QString &text) { return text.isEmpty() ? plateHeight + 2 : iconSize + 17 + metrics.horizontalAdvance(text); };
    m_plates.clear();
    int total = lensRoom;
    for (const SearchToken &token : std::as_const(m_tokens)) {
        // The label gets at most 120 - 12 - 17 = 91, so that the whole plate stays within
        // widestPlate.
        const QString text = metrics.elidedText(SearchSuggestions::label(token), Qt::ElideMiddle, widestPlate - iconSize - 17);
        m_plates.append({{}, text});
        total += widthOf(text) + plateGap;
    }
    // Where there is little room, the older plates show their symbols only.
    for (Plate &plate : m_plates) {
        // In a field 220 wide the plates may reach to 136. Two plates of 69 come to 26 + 73 + 73 =
        // 172; the first one shrinks to its symbol, which makes 125, and the second keeps its
        // text.
        if (total <= width() - leastTextRoom)
            break;
        total += widthOf({}) - widthOf(plate.text);
        plate.text.clear();
    }
    int x = lensRoom;
    for (Plate &plate : m_plates) {
        plate.rect = QRect(x, (height() - plateHeight) / 2, widthOf(plate.text), plateHeight);
        // QRect::right() is the last column inside, so 1 is added before the gap.
        x = plate.rect.right() + 1 + plateGap;
    }
    // x is where the text should start. Without tokens that is 26, and a margin of 19 plus the 7
    // left anyway gives it.
    setTextMargins(x - ownMargin, 0, 0, 0);
    update();
}

void SearchField::resizeEvent(QResizeEvent *event)
{
    QLineEdit::resizeEvent(event);
    // The width decides which plates keep their text, and the height centres them.
    arrange();
}

void SearchField::paintEvent(QPaintEvent *event)
{
    QLineEdit::paintEvent(event);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setFont(Fonts::interface(12));
    SymbolIcon::paint(painter, QRectF(7, height() / 2.0 - 8, 16, 16), u"magnifyingglass"_s, Palette::secondaryText());
    // There is one plate for each token in the same order, so an index into one list serves for
    // the other.
    for (int index = 0; index < m_plates.size(); ++index) {
        const Plate &plate = m_plates[index];
        ControlPainting::box(painter, plate.rect, 5, Palette::selectedRowOf(1.6f)());
        const QRectF icon(plate.rect.x() + 5, plate.rect.center().y() + 0.5 - iconSize / 2.0, iconSize, iconSize);
        SymbolIcon::paint(painter, icon, SearchSuggestions::symbol(m_tokens[index]), Palette::link());
        painter.setPen(Palette::text());
        painter.drawText(plate.rect.adjusted(iconSize + 9, 0, 0, 0), Qt::AlignVCenter | Qt::AlignLeft, plate.text);
    }
}

int SearchField::plateAt(const QPoint &point) const
{
    for (int index = 0; index < m_plates.size(); ++index) {
        if (m_plates[index].rect.contains(point))
            return index;
    }
    return -1;
}

void SearchField::mousePressEvent(QMouseEvent *event)
{
    const int plate = plateAt(event->position().toPoint());
    // A copy is sent, because a receiver may call setTokens() and replace the list while the
    // signal is still running.
    if (plate >= 0)
        emit removed(SearchToken(m_tokens[plate]));
    else
        QLineEdit::mousePressEvent(event);
}

void SearchField::mouseMoveEvent(QMouseEvent *event)
{
    const int plate = plateAt(event->position().toPoint());
    setCursor(plate >= 0 ? Qt::ArrowCursor : Qt::IBeamCursor);
    setToolTip(plate >= 0 ? SearchSuggestions::label(m_tokens[plate]) : QString());
    QLineEdit::mouseMoveEvent(event);
}

void SearchField::keyPressEvent(QKeyEvent *event)
{
    const bool isPlain = !(event->modifiers() & ~Qt::KeypadModifier);
    // Backspace takes the last token only where it has no text to delete: at the very start, with
    // nothing selected and no input method composing. Otherwise it edits the text as usual.
    if (isPlain && event->key() == Qt::Key_Backspace && !isComposing() && !m_tokens.isEmpty() && cursorPosition() == 0 && !hasSelectedText())
        emit removed(SearchToken(m_tokens.last()));
    else
        ListField::keyPressEvent(event);
}
