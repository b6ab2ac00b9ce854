#pragma once

#include <QList>
#include <QObject>
#include <QStringList>

#include <memory>

/// Tells what changes below a folder, in batches of half a second.
///
/// From construction on no change goes unnoticed: what can't be told in detail comes as an event with one of the bits
/// of `rescanMask`, and then anything may have changed. All work happens in a thread of its own; `changed` is emitted in
/// the thread of this object.
class FolderEvents : public QObject {
    Q_OBJECT

public:
    enum Flag : quint32 {
        MustRescan = 0x1,
        EventsDropped = 0x4, ///< more happened than the system kept
        RootChanged = 0x20,  ///< the folder itself was moved, deleted, unmounted, or is back
        Created = 0x100,
        Removed = 0x200,
        Renamed = 0x800, ///< for the old and the new name
        Modified = 0x1000,
        IsFolder = 0x20000,
    };
    static constexpr quint32 rescanMask = 0x27;

    struct Event {
        QString path;
        quint32 flags = 0;

        friend bool operator==(const Event &, const Event &) = default;
    };

    /// Hidden folders are left out but for those named in `hiddenFolders` (".trash"). Linked folders aren't followed.
    explicit FolderEvents(const QString &folder, const QStringList &hiddenFolders = {}, QObject *parent = nullptr);
    ~FolderEvents() override;

signals:
    void changed(const QList<FolderEvents::Event> &events);

private:
    class Watch;
    std::unique_ptr<Watch> m_watch;
};
