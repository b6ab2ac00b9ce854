#pragma once

#include "ui/writing/embeds/DrawnCard.h"
#include "ui/writing/embeds/EmbedLine.h"

#include <QPointer>

class OverlayButton;
class MediaPlayer;

/// A file by its name and size; a recording can be played there.
class FileCardBlock : public DrawnCard {
public:
    FileCardBlock(EditorHost &host, const EmbedLine::File &file);
    ~FileCardBlock() override;

    const EmbedLine::File &file() const { return m_file; }
    void stopPlaying();

    bool hasWidgets() const override { return m_file.isSound; }
    void place(TextSurface &surface, const std::optional<QRectF> &rect) override;

protected:
    void paint(QPainter &painter, const QRectF &rect) const override;

private:
    void makeButton(TextSurface &surface);
    void togglePlaying();
    void showState();
    QString details() const;

    const EmbedLine::File m_file;
    QPointer<OverlayButton> m_button;
    std::unique_ptr<MediaPlayer> m_player; ///< Since somebody has played it.
};
