#pragma once

#include "core/markdown/ScannedPattern.h"

/// Finds the addresses that stand bare in a text. What closes a style that was opened before one ends it: the last two stars of
/// "**https://example.com**" are no part of the address, but all of "https://example.com/?a==b" is.
void scanWebAddresses(QStringView text, const ScannedPattern::Visitor &visit);
