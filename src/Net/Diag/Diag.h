// The network diagnostics: what support needs to know when a player has trouble with the connection. A small window
// shows how far they are, and at the end the report.
#pragma once

constexpr const char16_t* DiagLogName() { return u"NetworkDiag.log"; }
void DiagRun(const char16_t* reportPath);  // until the user closes the window
