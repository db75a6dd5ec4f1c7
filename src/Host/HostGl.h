// The program's only OpenGL context. It has a hidden window of its own, so it outlives the windows into which it draws.
#pragma once

struct HostWindow;

bool HostGlStart();                     // false: OpenGL 3.3 core isn't available
void HostGlAttach(HostWindow* window);  // the context draws into this window from now on; null: into the hidden window
void HostGlSwap(bool waitsForScreen);
void HostGlStop();
