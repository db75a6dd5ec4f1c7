// Cinematics: cut scenes that the server sends as scripts, casts with agents, and starts track by track. While one
// runs, the game's camera takes its view from here, and the interface shows what the notices say.
//
//     listener.Listen(kCinematicBegan, ...);       // from then on, every frame:
//     CinematicView view = CiCliUpdate(seconds);   // until view.isOver
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Engine/Frame/FrNotice.h"
#include "Engine/Text/Text.h"

void CiCliRegister();  // call this once, when the program starts
void CiCliReset();     // ends the cinematic without a notice

bool CiCliIsRunning();  // also true while a cinematic is loaded, but hasn't begun
void CiCliRequestSkip();

struct CinematicView {
    Vec3 eye, lookAt;
    float fieldOfView;
    bool isLookAtMoving = false;
    bool isOver = false;  // the camera returns to the player
};
CinematicView CiCliUpdate(float seconds);

// Asks the game's camera for its position and the point that it looks at. A script starts from this view, and may
// return to it.
constexpr UiEventCode<void, CinematicView> kCinematicQueryGameCamera{0x1000006E};

// Each kCinematicBegan is followed by a kCinematicEnded, except after CiCliReset. A cinematic that is stopped before it
// begins only sends kCinematicEnded. If a game view is created during a cinematic, kCinematicBegan is sent again. Its
// value says whether there is a script: without one, the cinematic is a black screen with a title card.
constexpr UiEventCode<bool> kCinematicBegan{0x10000075};
constexpr UiEventCode<> kCinematicEnded{0x10000079};

struct CinematicSkipTally {
    uint32_t wanting, players;  // how many of the players want to skip
};
constexpr UiEventCode<CinematicSkipTally> kCinematicSkipTally{0x10000074};
constexpr UiEventCode<> kCinematicCantBeSkipped{0x1000007A};

struct CinematicSubtitle {
    CodedString text;
    uint32_t ms;
};
struct CinematicTitleCard {
    CodedString title, subtitle;
    uint32_t ms;
};
constexpr UiEventCode<CinematicSubtitle> kCinematicSubtitle{0x10000076};
constexpr UiEventCode<CinematicTitleCard> kCinematicTitleCard{0x10000077};

// kCinematicFadeOut covers the screen with a colour. kCinematicFadeIn takes it away, within the given number of
// seconds.
struct CinematicFade {
    float seconds;
    uint32_t color;  // 0xAARRGGBB
    uint32_t blend;  // GrBlend
};
constexpr UiEventCode<CinematicFade> kCinematicFadeOut{0x1000007C};
constexpr UiEventCode<float> kCinematicFadeIn{0x1000007B};

// Shakes the camera smoothly. For rough shakes, scripts use kChCliShake, as the server does.
struct CinematicShakeSmooth {
    float strength, period, seconds;
};
constexpr UiEventCode<CinematicShakeSmooth> kCinematicShakeSmooth{0x10000071};
