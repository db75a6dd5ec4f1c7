// The network diagnostics: what support needs to know when a player has trouble with the connection. A small window
// shows how far they are, and at the end the report.
#pragma once

struct HostWindow;

constexpr const char16_t* DiagLogName() { return u"NetworkDiag.log"; }  // in the folder of the user's files

// Until the user closes the small window. The game's own window, if there is one, makes room for it.
void DiagRun(HostWindow* game = nullptr);
