#pragma once

#include "core/interchange/HtmlElement.h"
#include "core/interchange/HtmlReader.h"
#include "core/interchange/HtmlStyle.h"

#include <QList>

/// An element that is open at the place being read.
struct OpenElement {
    HtmlTag tag;
    HtmlElement element;
    HtmlStyle style;
    // What its reader remembers.
    qsizetype textBefore = 0;
    qsizetype linesBefore = 0;
    int items = 0;
    int footnote = 0; ///< which it holds
};

/// Reads HTML in whatever state as if all its elements were properly nested and closed.
class HtmlNesting {
public:
    virtual ~HtmlNesting() = default;

    void read(QStringView html);

protected:
    /// `html` still has its character references.
    virtual void text(QStringView html) = 0;
    /// An element without content.
    virtual void place(HtmlElement element, const HtmlTag &tag) = 0;
    /// Before the element counts as open. What is changed of its style holds for the text in it.
    virtual void enter(OpenElement &element) = 0;
    /// After the element counts as open.
    virtual void leave(const OpenElement &element) = 0;

    /// The innermost open element of a kind in the table cell that is being read.
    OpenElement *innermost(HtmlElement element);
    /// How many of a kind are open in that cell, or in the footnote that is being read.
    qsizetype count(HtmlElement element) const;
    bool isOpen(HtmlElement element) const { return count(element) > 0; }
    /// Of the text at this place.
    const RunStyle &style() const { return m_style; }
    bool isFixedWidth() const;

private:
    void open(const HtmlTag &tag);
    void close(const HtmlTag &tag);
    void closeImplied(HtmlElement next);
    void closeWithin(HtmlElement element, HtmlElement around);
    void leaveTo(qsizetype count);
    void remove(qsizetype index);

    QList<OpenElement> m_open;
    RunStyle m_style;
    qsizetype m_ignored = 0; ///< elements that are open below the deepest
};
