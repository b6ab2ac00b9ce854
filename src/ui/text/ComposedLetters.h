#pragma once

#include "ui/text/WholeSigns.h"

#include <QLineEdit>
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

    /// What is written in such a field, letter by letter as it was given where nobody changed it: files and notes keep their form.
    static QString written(const QLineEdit &field, const QString &given)
    {
        return field.text() == WholeSigns::composed(given) ? given : field.text();
    }
};
