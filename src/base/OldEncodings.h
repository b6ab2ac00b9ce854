#pragma once

#include <QByteArrayView>
#include <QString>

#include <optional>

/// The text of bytes that are no Unicode, in the old encoding that explains them best: a Japanese one, or Windows-1252 for
/// Western text. Nothing when they are no text.
std::optional<QString> decodeOldEncoding(QByteArrayView bytes);
