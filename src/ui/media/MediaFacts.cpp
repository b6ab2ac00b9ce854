#include "ui/media/MediaFacts.h"

MediaFacts &MediaFacts::shared()
{
    static MediaFacts facts{QString()};
    return facts;
}

MediaFacts::MediaFacts(const QString &, QObject *parent) : QObject(parent) {}
MediaFacts::~MediaFacts() = default;

// Nothing is measured yet.
std::optional<QSizeF> MediaFacts::size(const QString &) { return {}; }
bool MediaFacts::isUnreadable(const QString &) { return false; }
std::optional<double> MediaFacts::duration(const QString &) { return {}; }
std::optional<int> MediaFacts::pageCount(const QString &) { return {}; }
void MediaFacts::measure(const QStringList &) {}
