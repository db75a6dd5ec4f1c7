// The program's one OpenGL context. It has a hidden window of its own, and so outlives those that it draws into.
#pragma once

struct HostWindow;

bool HostGlStart();                     // false: no OpenGL 3.3 core here
void HostGlAttach(HostWindow* window);  // the one that HostGlSwap shows; null: none
void HostGlSwap(bool waitsForScreen);
void HostGlStop();
