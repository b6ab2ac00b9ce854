#include "core/interchange/RichTextPaste.h"

#include "core/interchange/HtmlEncoding.h"
#include "core/interchange/HtmlToMarkdown.h"

#include <algorithm>

std::optional<QString> RichTextPaste::markdown(const Clipping &clipping)
{
    constexpr QStringView signsOfMarkdown[] = {u"```", u"](", u"**"};
    if (std::ranges::any_of(signsOfMarkdown, [&](QStringView sign) { return clipping.plainText.contains(sign); }))
        return {};
    HtmlToMarkdown::Result result = HtmlToMarkdown{HtmlToMarkdown::Source::Page}.convert(decodedHtml(clipping.html));
    if (!result.hasMarkup || result.markdown.isEmpty())
        return {};
    if (clipping.plainText.endsWith(u'\n'))
        result.markdown += u'\n';
    return result.markdown;
}
