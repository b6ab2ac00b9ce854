/*
 * Declares the groups of checks and gathers them into arrays of function pointers, so that a set
 * can be run by walking through its array in order. A group takes no arguments and returns
 * nothing, so it has to report its own results and clean up after itself. Declaring a group does
 * not put it into a set: it also has to be named in an array. Some stand in two, and running both
 * sets runs them twice.
 */
#pragma once

/// The groups of checks, in the order in which they run. Each has a file of its own.
namespace Sections {

void lineContinuation();
void codeColours();
void selectionToggles();
void tagsInText();
void boldAtCaret();
void codeToggles();
void lineCommands();
void lineKinds();
void blockCommands();
void titlesAndNames();
void webAddresses();
void listRules();
void formatStates();
void noteStructure();
// Stands in ofRules and again in ofCallouts, which brings together what concerns callouts from
// several sets.
void callouts();
void inlineEdges();
void themeColours();
void noteFiles();
void indexCache();
void noteSearch();
void wordsInPictures();
void quickOpen();
void noteLinks();
void noteListTexts();
void workspaceLists();
void attachedFiles();
void newNotes();
void tableCells();
// Uses an editor held in memory, so it can stand among the rules that need no window.
void savedNotes();
void movedFiles();
void foreignNotes();
void completions();
void sidebarDrops();
void namedFolders();
void openedFolders();
// Declared with the rules but not part of ofRules; it runs with ofEditor and ofCallouts.
void exportedNotes();

/// What needs the editor.
void typingInNotes();
void listIndents();
void caretAndDeletion();
void wholeMarks();
void titleLine();
void blocksInPlace();
void besideBlocks();
void tablesInPlace();
void embedsInPlace();
// Starts a reader for each test file and waits for the slowest, and its pictures are drawn with a
// Japanese font.
void readPictures();
void codeFences();
void codeButtons();
void linkClicks();
void linkEdits();
void caretCompletions();
void inlineLooks();
// This, calloutClicks and footnotes are in ofCallouts and ofNewerMarkup but not in ofEditor, as
// the classic editor does not read that markup.
void calloutLayout();
void editorLook();
void typeSetting();
void scrolling();
void clicksInText();
void calloutClicks();
void footnotes();
void codeBlocksInPlace();
void frontMatterInPlace();
void frontMatterFences();
void protectedMarkup();
void specialSyntax();
void foldedText();
void windowParts();
void wholeNotes();

/// What holds one editor against the other.
void sameKeys();
// Changes the setting for the size of pictures while it runs and puts it back at the end.
void sameLooks();
void changedEditors();
void typingTimes();

// Being inline, the arrays can stand in a header that several files include. Their length follows
// from the entries, so adding a group needs no count to be changed.
inline constexpr void (*ofRules[])() = {
    lineContinuation,
    codeColours,
    selectionToggles,
    tagsInText,
    boldAtCaret,
    codeToggles,
    lineCommands,
    lineKinds,
    blockCommands,
    titlesAndNames,
    webAddresses,
    listRules,
    formatStates,
    noteStructure,
    callouts,
    inlineEdges,
    themeColours,
    noteFiles,
    indexCache,
    noteSearch,
    wordsInPictures,
    quickOpen,
    noteLinks,
    noteListTexts,
    workspaceLists,
    attachedFiles,
    newNotes,
    tableCells,
    savedNotes,
    movedFiles,
    foreignNotes,
    completions,
    sidebarDrops,
    namedFolders,
    openedFolders,
};

/// All about callouts and footnotes.
inline constexpr void (*ofCallouts[])() = {
    callouts,
    calloutLayout,
    calloutClicks,
    footnotes,
    exportedNotes,
};

/// The rules of both editors.
inline constexpr void (*ofEditor[])() = {
    typingInNotes,
    listIndents,
    caretAndDeletion,
    wholeMarks,
    titleLine,
    blocksInPlace,
    besideBlocks,
    tablesInPlace,
    embedsInPlace,
    readPictures,
    codeFences,
    codeButtons,
    linkClicks,
    linkEdits,
    caretCompletions,
    inlineLooks,
    editorLook,
    typeSetting,
    scrolling,
    clicksInText,
    codeBlocksInPlace,
    protectedMarkup,
    foldedText,
    windowParts,
    wholeNotes,
    exportedNotes,
};

/// What only the newer one reads: the classic editor shows it as other text.
inline constexpr void (*ofNewerMarkup[])() = {
    calloutLayout,
    calloutClicks,
    footnotes,
    frontMatterInPlace,
    frontMatterFences,
    specialSyntax,
};

/// Both editors side by side.
inline constexpr void (*ofBothEditors[])() = {
    sameKeys,
    sameLooks,
    changedEditors,
    typingTimes,
};

} // namespace Sections
