#pragma once

#include <QHash>
#include <QObject>
#include <QRectF>
#include <QSet>
#include <QStringList>

#include <optional>

/// Which of a note's pictures have words that somebody searches for, and where.
class PictureMarks : public QObject {
    Q_OBJECT
public:
    /// Folded terms, and the names (`AttachmentFile::key`) of the files that have some of them.
    void set(const QStringList &terms, const QSet<QString> &names);

    /// Nothing for a picture without such words. The places are parts of the picture; they are looked up when they are first asked
    /// for, and `changed` tells of them.
    std::optional<QList<QRectF>> of(const QString &file);

signals:
    void changed();

private:
    struct Places {
        int search = 0;
        QList<QRectF> rects; ///< of the search before, until those of this one are known
    };
    QStringList m_terms;
    QSet<QString> m_names;
    int m_search = 0;
    QHash<QString, Places> m_places; ///< by file
};
