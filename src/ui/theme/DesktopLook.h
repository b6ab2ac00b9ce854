#pragma once

#include "ui/theme/Appearance.h"

#include <QObject>

#include <memory>

class QDBusMessage;
class QWindow;

/// Whether the desktop is dark and wants more contrast: what its settings portal says, else how light its palette is.
class DesktopLook : public QObject {
    Q_OBJECT

public:
    explicit DesktopLook(QObject *parent = nullptr);
    ~DesktopLook() override;

    Look look() const;

signals:
    void changed();

private slots:
    void settingChanged(const QDBusMessage &notice);

private:
    void ask(const QString &name);
    void take(const QString &name, const QVariant &value);

    /// The portal's "color-scheme": 1 dark, 2 light, 0 none preferred or no portal.
    uint m_scheme = 0;
    bool m_moreContrast = false;
    bool m_paletteIsDark;
    std::unique_ptr<QWindow> m_themeListener;
};
