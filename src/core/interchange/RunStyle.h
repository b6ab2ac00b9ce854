#pragma once

#include <QString>

/// How a piece of text looks within its line.
struct RunStyle {
    bool bold = false;
    bool italic = false;
    bool strike = false;
    bool code = false;
    QString link; ///< the address; empty for none

    friend bool operator==(const RunStyle &, const RunStyle &) = default;
};
