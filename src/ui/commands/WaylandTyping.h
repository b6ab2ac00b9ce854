#pragma once

#include <QInputMethod>
#include <QRect>
#include <QTimer>
#include <qpa/qplatforminputcontext.h>

struct zwp_text_input_v3;

/// What is composed by an input method that belongs to a Wayland desktop, as GNOME's does. The desktop alone knows where a window is, and so
/// where the candidates for a word belong; Qt's own way to IBus would show them over the word, or far from it.
class WaylandTyping : public QPlatformInputContext {
public:
    WaylandTyping();

    bool isValid() const override { return true; }
    void setFocusObject(QObject *object) override;
    void update(Qt::InputMethodQueries queries) override;
    void reset() override;
    void commit() override;
    void invokeAction(QInputMethod::Action action, int caret) override;
    bool filterEvent(const QEvent *event) override;

    // What the desktop says. All of it holds when it is done.
    void enter();
    void leave();
    void compose(const char *text, int begin, int end);
    void insert(const char *text) { m_next.inserted = QString::fromUtf8(text); }
    void done(uint32_t answered);

private:
    struct Change {
        QString composed, inserted;
        int caret = 0;
    };

    void follow();
    void tellCaret();
    void tell();
    void stopComposing();
    void forget();
    static void send(const Change &change);

    zwp_text_input_v3 *m_talk = nullptr;
    bool m_isEntered = false; ///< The keyboard is in one of this program's windows.
    bool m_isOn = false;
    QRect m_caret;
    uint32_t m_told = 0;      ///< how often something was told
    Change m_next;            ///< Until it is done.
    QString m_composed;       ///< What the focus object shows.
    int m_caretThere = 0;
    /// A click makes the desktop forget what is composed, and tells that before it tells of the click, which shall keep it.
    QTimer m_isForgotten;
    /// The desktop inserts what it stops composing; when that was inserted here before, once is enough.
    QString m_isInserted;
    uint32_t m_stopped = 0; ///< the count when it was told to stop
};
