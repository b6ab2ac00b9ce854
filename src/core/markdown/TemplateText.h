#pragma once

#include <QDateTime>
#include <QString>

namespace TemplateText {

/// The text of a template with the date and the time in place of "{{date}}", "{{time}}" and their other spellings.
QString fill(QString text, const QDateTime &now);

} // namespace TemplateText
