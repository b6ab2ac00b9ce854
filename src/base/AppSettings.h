#pragma once

#include "base/Setting.h"

/// All settings of the program. A new one is one line here: its type, its key, what holds until somebody chooses, and
/// whether computers with the same workspace share it. What can be chosen among has a table in `Choices.h`.
namespace AppSettings {

using namespace Qt::StringLiterals;
inline constexpr SettingScope shared = SettingScope::Workspace;

// The look of the program and its window.
inline const Setting<AppearanceMode> appearance{u"app.appearance"_s, AppearanceMode::System};
inline const Setting<ShownColumns> columnLayout{u"view.columnLayout"_s, ShownColumns::All};
inline const Setting<bool> showsInspector{u"view.showOutline"_s, false};
inline const Setting<QString> windowFrame{u"window.main.frame"_s, {}};
inline const Setting<QJsonArray> columnWidths{u"window.main.columns"_s, {}};
inline const Setting<InspectorMode> inspectorMode{u"inspector.mode"_s, InspectorMode::Outline};

// The windows of files from elsewhere.
inline const Setting<QString> fileWindowFrame{u"window.externalFile.frame"_s, {}};
inline const Setting<bool> fileWindowShowsInspector{u"externalFile.showInspector"_s, false};
inline const Setting<InspectorMode> fileWindowInspectorMode{u"externalFile.inspectorMode"_s, InspectorMode::Outline};

inline const Setting<QString> previewFrame{u"window.attachmentPreview.frame"_s, {}};
inline const Setting<QString> filePanelFolder{u"window.filePanel.folder"_s, {}}; ///< where people were last with a panel for files
inline const Setting<SettingsPage> settingsPage{u"settings.tab"_s, SettingsPage::General};

// The text of notes.
inline const Setting<FontFace> fontDesign{u"editor.fontDesign"_s, FontFace::System, shared};
inline const Setting<double> fontSize{u"editor.fontSize"_s, 16};
inline const Setting<double> lineHeight{u"editor.lineSpacing"_s, 1.7, shared}; ///< in font sizes; kanji need more than letters
inline const Setting<double> maxTextWidth{u"editor.maxWidth"_s, 640};
inline const Setting<bool> spellCheck{u"editor.spellCheck"_s, false, shared};
inline const Setting<QStringList> learnedWords{u"editor.learnedWords"_s, {}};
inline const Setting<ImageSize> imageSize{u"editor.imageSize"_s, ImageSize::Medium, shared};
inline const Setting<std::optional<MarkdownSymbols>> markdownSymbols{u"editor.markdownSymbols"_s, {}}; ///< else the next one counts
inline const Setting<bool> showsMarkdownSymbols{u"editor.showInlineMarkdown"_s, false}; ///< how an earlier version stored them
inline const Setting<LinkPasteStyle> pasteStyle{u"link.pasteStyle"_s, LinkPasteStyle::Title, shared};
inline const Setting<bool> suggestsTitles{u"title.autoSuggest"_s, true, shared};

// The workspace.
inline const Setting<QString> workspaceFolder{u"workspace.rootPath"_s, {}};
inline const Setting<QStringList> disks{u"workspace.disk"_s, {}}; ///< where disks were mounted that hold folders of notes
inline const Setting<QStringList> vaults{u"workspace.vaults"_s, {}}; ///< which of them were encrypted folders
inline const Setting<QStringList> recentFolders{u"workspace.recentFolders"_s, {}};
inline const Setting<QString> lastNote{u"workspace.lastNote"_s, {}};
inline const Setting<QString> attachmentsFolder{u"attachments.folder"_s, {}, shared}; ///< below the workspace; empty: the usual one
inline const Setting<bool> readsPictures{u"ocr.enabled"_s, true, shared};

// The sidebar and the lists.
inline const Setting<bool> allNotesExpanded{u"sidebar.allNotesExpanded"_s, true};
inline const Setting<bool> foldersExpanded{u"sidebar.rootExpanded"_s, true};
inline const Setting<bool> tagsExpanded{u"sidebar.tagsExpanded"_s, true};
inline const Setting<QStringList> openFolders{u"sidebar.openFolders"_s, {}};
inline const Setting<QStringList> openTags{u"sidebar.openTags"_s, {}};
inline const Setting<bool> includesSubfolders{u"list.includeSubfolders"_s, true, shared};
inline const Setting<bool> groupsByDate{u"list.groupByDate"_s, true, shared};
inline const Setting<bool> pinnedExpanded{u"list.pinnedExpanded"_s, true};
inline const Setting<bool> showsAttachments{u"list.showAttachments"_s, true, shared};
inline const Setting<TileSize> thumbnailSize{u"files.thumbnailSize"_s, TileSize::Medium, shared};

// Behind the scenes.
inline const Setting<bool> identityMigrated{u"identity.migrated"_s, false};
inline const Setting<bool> usesNextEditor{u"dev.nextEditor"_s, true};
inline const Setting<bool> labelsMissingImages{u"dev.missingImageLabel"_s, true};

} // namespace AppSettings
