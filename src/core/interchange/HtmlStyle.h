#pragma once

#include "core/interchange/HtmlElement.h"
#include "core/interchange/HtmlReader.h"
#include "core/interchange/RunStyle.h"

/// What the "style" attribute of an element says that matters in Markdown, and where the element leads.
struct HtmlStyle {
    std::optional<bool> bold = {};
    std::optional<bool> italic = {};
    bool strike = false;
    std::optional<bool> isFixedWidth = {}; ///< the font is one for code
    QString link = {};
    bool isTight = false; ///< a paragraph without space below it
    /// Office programs write the items of lists as paragraphs, and their bullets or numbers as text.
    int listLevel = 0; ///< from 1; 0 for no item
    bool isListMarker = false;
    /// Note programs say so of their lists, and of the items in them.
    bool isTaskList = false;
    bool isTicked = false;
    /// What the style makes of an element that is nothing by itself.
    HtmlElement element = HtmlElement::Inline;

    static HtmlStyle of(const HtmlTag &tag);
    void applyTo(RunStyle &style) const;
};
