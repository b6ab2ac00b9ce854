#pragma once

#include "core/markdown/MarkdownTable.h"

/// Where a cell of a table is once somebody else has put its rows and columns elsewhere, added some or taken some away. Columns are
/// known by their headers, and rows by what they say.
MarkdownTable::Cell followedCell(MarkdownTable::Cell cell, const QList<QStringList> &before, const QList<QStringList> &now);
