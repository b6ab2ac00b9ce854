#include "ui/media/LinkPreviews.h"

LinkPreviews &LinkPreviews::shared()
{
    static LinkPreviews previews{QString()};
    return previews;
}

LinkPreviews::LinkPreviews(const QString &, QObject *parent) : QObject(parent) {}
LinkPreviews::~LinkPreviews() = default;

// The web isn't asked yet.
std::optional<LinkPreview> LinkPreviews::preview(const QString &) { return {}; }

void LinkPreviews::fetch(const QString &, const Then &then)
{
    if (then)
        then({});
}
