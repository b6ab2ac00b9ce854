#pragma once

#include <QString>

/// What a web address becomes when it is pasted alone.
enum class LinkPasteStyle { Title, Card, Address };

namespace LinkPasteStyles {

inline constexpr LinkPasteStyle all[] = {LinkPasteStyle::Title, LinkPasteStyle::Card, LinkPasteStyle::Address};

/// As the settings have it.
LinkPasteStyle current();
void setCurrent(LinkPasteStyle style);
/// As the settings window calls it.
QString label(LinkPasteStyle style);

} // namespace LinkPasteStyles
