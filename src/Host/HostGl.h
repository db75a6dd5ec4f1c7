// The program's one OpenGL context. It outlives the windows that it draws into, as long as one window is left.
#pragma once

struct HostWindow;

bool HostGlStart(HostWindow* window);   // false: no OpenGL 3.3 core here
void HostGlAttach(HostWindow* window);  // draw into this window from now on
void HostGlSwap(bool waitsForScreen);
void HostGlStop();
