// Shared by the sources of the window layer.
#pragma once

#include <SDL.h>

#include <optional>
#include <string>

#include "Host/HostIme.h"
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

void HostInputPut(const HostInput& input, std::u16string text, const HostCandidates* candidates = nullptr);

void HostGlForget(HostWindow* window);  // likewise

// Connects to the input methods. As long as this lives, SDL doesn't find them: it would take the same keys.
class HostImeStart {
public:
    HostImeStart();
    ~HostImeStart();

private:
    std::optional<std::string> m_address;
};
void HostImeStop();
void HostImePump();  // puts what they sent
bool HostImeTakesKey(uint16_t key, uint32_t modifiers, bool isDown);
void HostImeFocusWindow(HostWindow* window);  // null: none of ours has it
void HostImeForget(HostWindow* window);
void HostImeEnableText(bool isOn);
void HostImeReset();
void HostImeSetCaret(const HostRect& place);  // on the screen
