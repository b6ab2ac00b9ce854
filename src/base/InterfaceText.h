#pragma once

#include <QString>
#include <QStringView>

/// The text that the interface shows for a Japanese key, fitted to this desktop: "新規メモ（⌘N）" is "新規メモ（Ctrl+N）".
///
/// Only for what is shown. What goes into a file or its name stays as it is, since other computers read it.
QString interfaceText(QStringView key);
