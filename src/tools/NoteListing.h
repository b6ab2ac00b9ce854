#pragma once

#include "core/notes/NoteSummary.h"

/// Notes as lines of text, to compare two lists.
namespace NoteListing {

/// In the shortest form that reads back as the same number, with a decimal point.
QString seconds(double value);
QString attachment(const NoteSummary &note);
QString sortedLinkKeys(const NoteSummary &note);

} // namespace NoteListing
