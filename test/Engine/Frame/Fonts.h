// Fonts and text styles for tests, made of the built-in letters.
#pragma once

#include "Engine/Frame/FrText.h"

inline void DefineFonts() {
    static const bool s_once = [] {
        FrameFontDefine(0, 0, 0, {0, 18, 16}, {});
        FrameFontDefine(0, 0, 3, {0, 18, 32}, {});
        FrameFontDefine(0, 1, 0, {0, 18, 24}, {});
        FrameTextStyleDefine(0, 0, 0, 0xFFFFFFFF, u"Text");
        FrameTextStyleDefine(1, 2, 0, 0xFFFFFFFF, u"Title");
        FrameTextStyleDefine(2, 3, 0, 0xFFFFFFFF, nullptr);
        return true;
    }();
    (void)s_once;
}
