#pragma once

#include "ui/text/WholeSigns.h"

#include <QValidator>

/// For fields of one line, which draw accents beside their letters where both are characters of their own, as in pasted names
/// from other computers: they become one. Who compares what was written there with files and notes does so in one form.
class ComposedLetters : public QValidator {
public:
    using QValidator::QValidator;

    State validate(QString &text, int &caret) const override
    {
        const QString composed = WholeSigns::composed(text);
        if (composed != text) {
            caret = int(WholeSigns::composed(text.first(caret)).size());
            text = composed;
        }
        return Acceptable;
    }
};
