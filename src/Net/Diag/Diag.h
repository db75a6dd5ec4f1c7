// Network diagnostics, for players who ask support about trouble with the connection. A small window shows the
// progress, and offers the report at the end.
#pragma once

struct HostWindow;

constexpr const char16_t* DiagLogName() { return u"NetworkDiag.log"; }  // in the folder of the user's files

// Runs the diagnostics, and returns when the user closes the window. Until then, the game's own window is hidden.
void DiagRun(HostWindow* game = nullptr);
