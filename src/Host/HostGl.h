// The program's only OpenGL context. It has a hidden window of its own, so it outlives the windows that it draws into.
#pragma once

struct HostWindow;

bool HostGlStart();                        // false: OpenGL 3.3 core isn't available
void HostGlSetWindow(HostWindow* window);  // draws into this window from now on; null: into the hidden one
void HostGlSwap(bool waitsForScreen);
void HostGlStop();
