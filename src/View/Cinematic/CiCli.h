// Cinematics: cut scenes that the server sends as scripts, casts with agents, and starts track by track. While one
// runs, the game's camera takes its view from here, and the interface shows what the notices say.
//
//     listener.Listen(kCinematicBegan, ...);       // from then on, every frame:
//     CinematicView view = CiCliUpdate(seconds);   // until view.isOver
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Engine/Frame/FrNotice.h"
#include "Engine/Text/Text.h"

void CiCliRegister();  // beside GameStateRegister
void CiCliReset();     // ends it without a notice

bool CiCliIsRunning();  // or is about to
void CiCliRequestSkip();

struct CinematicView {
    Vec3 eye, lookAt;
    float fieldOfView;
    bool isLookAtMoving = false;
    bool isOver = false;  // the camera goes back to the player
};
CinematicView CiCliUpdate(float seconds);

// The game's camera fills in its eye and what it looks at: a script starts from there, and may return there.
constexpr UiEventCode<void, CinematicView> kCinematicQueryCamera{0x1000006E};

// These two come in pairs, but for a reset, and for a cinematic that is stopped before it begins: that one only ends.
// A game view that comes when it has begun is told again.
// False: it has no script, and is a black screen with a title card.
constexpr UiEventCode<bool> kCinematicBegan{0x10000075};
constexpr UiEventCode<> kCinematicEnded{0x10000079};

struct CinematicSkipTally {
    uint32_t wanting, players;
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

// An overlay comes over the screen, and goes.
struct CinematicFade {
    float seconds;
    uint32_t color;  // 0xAARRGGBB
    uint32_t blend;  // GrBlend
};
constexpr UiEventCode<CinematicFade> kCinematicFadeOut{0x1000007C};
constexpr UiEventCode<float> kCinematicFadeIn{0x1000007B};

// Beside this, it shakes the camera as the server does: kChCliShake.
struct CinematicShakeSmooth {
    float strength, value, seconds;
};
constexpr UiEventCode<CinematicShakeSmooth> kCinematicShakeSmooth{0x10000071};
