// Shared by the sources of the window layer.
#pragma once

#include <SDL.h>

#include "Host/HostWindow.h"

struct HostWindow {
    SDL_Window* sdl;
    uint32_t style;
    HostRect place;  // as the program knows it: set by it or reported to it
};

HostWindow* HostVideoFindWindow(uint32_t sdlId);  // null: closed meanwhile

// The input stream opens with the first window and closes with the last.
bool HostInputStart();
void HostInputStop();
void HostInputForget(HostWindow* window);  // it is being closed

void HostGlForget(HostWindow* window);  // likewise
