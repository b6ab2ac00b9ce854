#pragma once

#include "core/notes/HitBox.h"
#include "ui/attachments/PageImages.h"
#include "ui/attachments/PageLayout.h"

#include <QAbstractScrollArea>

/// Shows a picture or the pages of a PDF, fitted to the window, and marks places in them. Ctrl with the wheel, or two fingers,
/// enlarge.
class PagesView : public QAbstractScrollArea {
    Q_OBJECT
public:
    explicit PagesView(QWidget *parent = nullptr);

    void showFile(const QString &file);
    /// What the film shows at this moment, over the still picture of it; none when that is null.
    void setPicture(const QImage &picture);
    /// Frees what the file takes in memory, until the next one is shown.
    void closeFile() { m_images.close(); }
    void setHits(const QList<HitBox> &hits);
    /// Marks one of them more strongly, and scrolls to it.
    void goToHit(int index);

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    bool viewportEvent(QEvent *event) override;

private:
    QPoint scrolled() const;
    QRect visible() const { return {scrolled(), viewport()->size()}; }
    /// What lay under this point of the viewport stays there.
    void layOut(QPointF fixed);
    /// The point of the viewport stays over the same place of the page.
    void setZoom(qreal zoom, QPointF around);
    void scrollToHit();
    QRectF hitRect(const HitBox &hit) const;
    void paintPage(QPainter &painter, int page) const;
    void paintHits(QPainter &painter, int page) const;
    void paintIcon(QPainter &painter) const;
    void wantImages();

    QString m_file;
    PageImages m_images;
    QImage m_picture;
    PageLayout m_layout;
    qreal m_zoom = 1; ///< as enlarged by the user; 1 is fitted
    QList<HitBox> m_hits;
    int m_currentHit = 0;
    bool m_isHitAwaited = false; ///< to be scrolled to when the pages are there
};
