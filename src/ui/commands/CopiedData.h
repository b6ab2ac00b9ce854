#pragma once

#include <QClipboard>
#include <QMimeData>

#include <functional>
#include <memory>

/// What was copied, if anything.
///
/// The program that owns it may hang, and each question to it then waits for seconds: after one without an answer, nobody
/// asks for a while, unless something else is copied.
const QMimeData *copiedData(QClipboard::Mode mode = QClipboard::Clipboard);

/// Puts data on the clipboard. `taken` is called once other programs can have it: nearly always at once, else a moment later
/// if `context` still lives then, or never.
void copyData(std::unique_ptr<QMimeData> data, QObject *context = nullptr, const std::function<void()> &taken = {});
void copyText(const QString &text, QObject *context = nullptr, const std::function<void()> &taken = {});
