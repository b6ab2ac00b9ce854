// Answers for callers that are written at the same time; each function moves to its own file as it is written.
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/ImageLine.h"
#include "core/markdown/InlineParser.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownText.h"
#include "core/markdown/TemplateText.h"
#include "core/markdown/TitleLine.h"

LineKind MarkdownParser::classify(QStringView, std::optional<MarkdownLine::Fence> &, int &, bool) { return {}; }
QList<MarkdownLine> MarkdownParser::lines(QStringView, const QList<MarkdownLine> &, std::optional<TextRange>, qsizetype) { return {}; }
void MarkdownParser::forEachLine(QStringView, const std::function<bool(const Visited &)> &) {}
int MarkdownParser::level(QStringView) { return 0; }

qsizetype TitleLine::frontMatterEnd(QStringView) { return 0; }
std::optional<TitleLine::Location> TitleLine::locate(QStringView, qsizetype) { return {}; }
QString TitleLine::adding(const QString &text, QStringView, std::optional<qsizetype>) { return text; }
std::optional<qsizetype> TitleLine::emptyLength(QStringView) { return {}; }

std::optional<FileNamer::Heading> FileNamer::firstHeading1(QStringView) { return {}; }
QString FileNamer::sanitize(QStringView title) { return title.toString(); }
std::optional<QString> FileNamer::desiredBaseName(QStringView, const QString &) { return {}; }
bool FileNamer::isUntitled(QStringView) { return false; }
QString FileNamer::displayTitle(QStringView, const QString &fileBaseName) { return fileBaseName; }

QString TemplateText::fill(QString text, const QDateTime &) { return text; }

QString MarkdownText::plain(QStringView text, bool) { return text.toString(); }
QList<OutlineItem> MarkdownText::outline(QStringView) { return {}; }
QList<OutlineEntry> MarkdownText::visibleOutline(const QList<OutlineItem> &, const QSet<qsizetype> &, std::optional<qsizetype>) { return {}; }
std::optional<qsizetype> MarkdownText::currentHeading(const QList<OutlineItem> &, qsizetype, qsizetype) { return {}; }
QStringList MarkdownText::frontMatterTags(QStringView) { return {}; }
QStringList MarkdownText::tags(QStringView) { return {}; }

std::optional<QList<ImageLine::Token>> ImageLine::tokens(QStringView) { return {}; }
std::optional<QString> ImageLine::resized(QStringView, std::optional<int>) { return {}; }
bool ImageLine::mayContainPreviewFile(QStringView) { return false; }
bool ImageLine::isLocalPreviewFile(QStringView) { return false; }

QList<InlineSpan> InlineParser::parse(QStringView, TextRange) { return {}; }

std::optional<QuoteNesting::Parsed> QuoteNesting::parse(QStringView, TextRange) { return {}; }
std::optional<Callout::Marker> Callout::marker(QStringView, qsizetype, qsizetype) { return {}; }
std::optional<CalloutKind> Callout::known(QStringView) { return {}; }

struct StructureScan {};
DocumentStructure::DocumentStructure(QStringView text, qsizetype, std::optional<qsizetype>)
    : lines{{.length = text.size(), .contentLength = text.size()}}
{
}
DocumentStructure DocumentStructure::updated(QStringView text, TextRange, qsizetype, qsizetype frontMatterEnd, std::optional<qsizetype> fence) const
{
    return DocumentStructure(text, frontMatterEnd, fence);
}
qsizetype DocumentStructure::lineIndex(qsizetype) const { return 0; }
std::optional<LineSpan> DocumentStructure::codeBlockLines(qsizetype) const { return {}; }
std::optional<TextRange> DocumentStructure::sectionBody(qsizetype) const { return {}; }
std::optional<DocumentStructure::FenceMarker> DocumentStructure::fenceMarker(QStringView, TextRange) { return {}; }
