#pragma once

#include <QString>

/// The text of an HTML document of whatever encoding, as far as it can be told.
QString decodedHtml(QByteArrayView html);
