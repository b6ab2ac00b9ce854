#pragma once

#include <QClipboard>

class QMimeData;

/// What was copied, if anything.
///
/// The program that owns it may hang, and each question to it then waits for seconds: after one without an answer, nobody
/// asks for a while, unless something else is copied.
const QMimeData *copiedData(QClipboard::Mode mode = QClipboard::Clipboard);
