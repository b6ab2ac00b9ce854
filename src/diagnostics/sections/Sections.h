#pragma once

/// The groups of checks, in the order in which they run. Each has a file of its own.
namespace Sections {

void lineContinuation();
void selectionToggles();
void boldAtCaret();
void codeToggles();
void lineCommands();
void lineKinds();
void blockCommands();
void webAddresses();
void listRules();
void formatStates();
void callouts();
void inlineEdges();
void themeColours();

inline constexpr void (*all[])() = {
    lineContinuation,
    selectionToggles,
    boldAtCaret,
    codeToggles,
    lineCommands,
    lineKinds,
    blockCommands,
    webAddresses,
    listRules,
    formatStates,
    callouts,
    inlineEdges,
    themeColours,
};

} // namespace Sections
