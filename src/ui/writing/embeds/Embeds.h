#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/writing/embeds/EmbedLine.h"
#include "ui/writing/embeds/PictureMarks.h"
#include "ui/text/TextTool.h"

#include <QObject>
#include <QTimer>

/// Pictures, files and web pages that show in a note in place of the lines that name them.
class Embeds : public QObject, public TextTool {
    Q_OBJECT
public:
    explicit Embeds(EditorHost &host);

    std::unique_ptr<DrawnBlockSource> source();
    /// Relative links may lead somewhere else now.
    void noteMoved();
    /// Looks up all pictures of a text that is about to be shown, so that they have their places from the beginning.
    void measure(QStringView text) const;

    /// Marks what a search has found in pictures with these names.
    void markFound(const QStringList &terms, const QSet<QString> &names) { m_marks.set(terms, names); }
    /// Where the first picture with one of these names stands.
    std::optional<TextRange> find(const QSet<QString> &names) const;

    void scrolled() override { preparePictures(); }
    void laidOut() override { preparePictures(); }
    void hidden() override;
    void focusChanged() override;

private:
    void lookAgain();
    void askLinesAgain();
    void fileMeasured(const QString &file);
    void preparePictures();

    EditorHost &m_host;
    PictureMarks m_marks;
    int m_note; ///< as `LinkedFiles` counts them
    QString m_folder; ///< For which the blocks were made.
    QTimer m_fileChanged;
};
