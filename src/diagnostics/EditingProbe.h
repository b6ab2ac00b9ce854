#pragma once

#include "base/TextRange.h"

#include <QString>

/// What a table of edits is tried on.
class EditingProbe {
public:
    virtual ~EditingProbe() = default;
    virtual void perform(const QString &command) = 0;
    virtual void type(const QString &text) = 0;
    virtual QString text() const = 0;
    virtual TextRange selection() const = 0;
};
