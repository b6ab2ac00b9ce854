#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/writing/PageTitles.h"
#include "ui/text/TextTool.h"

class FilePaste;

/// What is copied elsewhere arrives as Markdown: a web address as a link, text from a page or an office program with its
/// headings, lists and links.
class LinkPaste : public TextTool {
public:
    /// `files` takes the pictures in a text, and lives as long.
    LinkPaste(EditorHost &host, FilePaste &files);

    bool canPaste(const QMimeData &data) const override;
    std::optional<QString> pasted(const QMimeData &data, bool asPlainText) override;

private:
    std::optional<QString> richText(const QMimeData &data);
    bool isTitle(const StructureLine &line) const;
    std::optional<QString> address(const QString &address);
    std::optional<QString> linkedSelection(const QString &address);
    void titleLater(const QString &address);
    QString insertCard(const QString &address);

    EditorHost &m_host;
    FilePaste &m_files;
    PageTitles m_titles;
};
