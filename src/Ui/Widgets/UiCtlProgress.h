// The game's bars: four skins on CtlProgressProc, which keeps the value, the maximum and the text. A bar that is taller
// than wide fills from below.
#pragma once

#include "Engine/Controls/CtlProgress.h"

// For loading, and for skills that are being activated. Changes of style fade from one picture to the next.
FrameProcedure UiCtlProgressBarProc;
enum class UiBarStyle : uint32_t { kFailed, kUsual, kDone, kWarmingUp, kPlain };
constexpr CtlMessage<void()> UiProgressBarFlashFailed{74};
constexpr CtlMessage<void()> UiProgressBarFlashDone{75};
constexpr CtlMessage<void(UiBarStyle)> UiProgressBarSetStyle{76};

// For missions. The bar can have any colours, and fades to new ones.
FrameProcedure UiCtlProgressTintProc;
constexpr CtlMessage<void(GrArgb)> UiProgressTintSetFrameColor{74};
constexpr CtlMessage<void(GrArgb)> UiProgressTintSetFillColor{75};
// For UiCtlProgressTintProc and UiCtlProgressStatusProc: arrows that show how fast the value rises or, below 0, falls.
constexpr CtlMessage<void(int32_t)> UiProgressSetArrows{76};

// For the time that is left of an effect. The bar is three pixels high.
FrameProcedure UiCtlProgressThinProc;
constexpr CtlMessage<void()> UiProgressThinFlash{74};
constexpr CtlMessage<void(GrArgb)> UiProgressThinSetColor{75};

// For health, energy, experience and standing.
FrameProcedure UiCtlProgressStatusProc;
enum UiProgressStatusStyle : uint32_t {
    kUiStatusTextOverflows = 0x2000,  // the text may be wider than the bar, and is shown however low the bar is
    kUiStatusHasWideFrame = 0x4000,
    kUiStatusIsFaint = 0x8000,
};
enum class UiStatusFill : uint32_t {
    kBleeding,
    kDrained,
    kInactive,
    kEnergy,
    kExperience,
    kHealth,
    kStanding,
    kPoisoned,
    kUnknown,
    kPlain
};
constexpr uint32_t kUiStatusNoTeam = 8, kUiStatusNoMarker = 0xFFFFFFFF;
constexpr CtlMessage<void(bool)> UiProgressStatusSetHovered{74};
// Sets the highest value that the bar can reach at present. The rest of the bar is veiled.
constexpr CtlMessage<void(uint32_t)> UiProgressStatusSetMarker{75};
constexpr CtlMessage<void(bool)> UiProgressStatusSetSelected{77};
constexpr CtlMessage<void(UiStatusFill)> UiProgressStatusSetFill{78};
constexpr CtlMessage<void(uint32_t)> UiProgressStatusSetTeam{79};  // for kHealth: the team's colour
