#include "core/markdown/FileExtensions.h"

using namespace Qt::StringLiterals;

const QSet<QString> &markdownExtensions()
{
    static const QSet extensions{u"md"_s, u"markdown"_s, u"mdown"_s, u"txt"_s};
    return extensions;
}

const QSet<QString> &videoExtensions()
{
    static const QSet extensions{u"mov"_s, u"mp4"_s, u"m4v"_s};
    return extensions;
}
