#pragma once

#include "base/Setting.h"

/// All settings of the program. A new one is one line here: its type, its key, what holds until somebody chooses, and
/// whether computers with the same workspace share it.
namespace AppSettings {

using namespace Qt::StringLiterals;
inline constexpr SettingScope shared = SettingScope::Workspace;

// The look of the program and its window.
inline const Setting<QString> appearance{u"app.appearance"_s, u"system"_s};
inline const Setting<QString> columnLayout{u"view.columnLayout"_s, u"all"_s};
inline const Setting<bool> showsInspector{u"view.showOutline"_s, false};
inline const Setting<QString> windowFrame{u"window.main.frame"_s, {}};
inline const Setting<QJsonArray> columnWidths{u"window.main.columns"_s, {}};
inline const Setting<QString> inspectorMode{u"inspector.mode"_s, u"outline"_s};

// The windows of files from elsewhere.
inline const Setting<QString> fileWindowFrame{u"window.externalFile.frame"_s, {}};
inline const Setting<bool> fileWindowShowsInspector{u"externalFile.showInspector"_s, false};
inline const Setting<QString> fileWindowInspectorMode{u"externalFile.inspectorMode"_s, u"outline"_s};

inline const Setting<QString> previewFrame{u"window.attachmentPreview.frame"_s, {}};
inline const Setting<QString> settingsPage{u"settings.tab"_s, u"general"_s};

// The text of notes.
inline const Setting<QString> fontDesign{u"editor.fontDesign"_s, u"system"_s, shared};
inline const Setting<double> fontSize{u"editor.fontSize"_s, 16};
inline const Setting<double> lineHeight{u"editor.lineSpacing"_s, 1.7, shared}; ///< in font sizes; kanji need more than letters
inline const Setting<double> maxTextWidth{u"editor.maxWidth"_s, 640};
inline const Setting<bool> spellCheck{u"editor.spellCheck"_s, false, shared};
inline const Setting<QString> imageSize{u"editor.imageSize"_s, u"medium"_s, shared};
inline const Setting<QString> markdownSymbols{u"editor.markdownSymbols"_s, {}};
inline const Setting<bool> showsMarkdownSymbols{u"editor.showInlineMarkdown"_s, false}; ///< how an earlier version stored them
inline const Setting<QString> pasteStyle{u"link.pasteStyle"_s, u"title"_s, shared};
inline const Setting<bool> suggestsTitles{u"title.autoSuggest"_s, true, shared};

// The workspace.
inline const Setting<QString> workspaceFolder{u"workspace.rootPath"_s, {}};
inline const Setting<QString> workspaceDisk{u"workspace.disk"_s, {}}; ///< where the disk was mounted that holds it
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
inline const Setting<QString> thumbnailSize{u"files.thumbnailSize"_s, u"medium"_s, shared};

// Behind the scenes.
inline const Setting<bool> identityMigrated{u"identity.migrated"_s, false};
inline const Setting<bool> usesNextEditor{u"dev.nextEditor"_s, true};
inline const Setting<bool> labelsMissingImages{u"dev.missingImageLabel"_s, true};

} // namespace AppSettings
