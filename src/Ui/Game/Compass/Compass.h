// The compass: a disc that shows what is around the player, with the camera's direction at the top. The party draws on
// it. The ring of buttons below it sends heroes to flags.
#pragma once

#include <span>

#include "Engine/Controls/CtlApi.h"

FrameProcedure CompassProc;

// Flag 0 belongs to the whole party, the others to the first three heroes. An armed flag hangs on the cursor until the
// player places it.
constexpr uint32_t kCompassPartyFlag = 0, kCompassFlags = 4, kCompassNoFlag = kCompassFlags;
// Places the armed flag at a point of the view, from -1 to 1. Call GmViewLoadCameraMatrices first.
constexpr CtlMessage<bool(Vec2)> CompassPlaceInView{64};
constexpr CtlMessage<void(Vec2)> CompassPlaceInWorld{65};
constexpr CtlMessage<bool()> CompassIsArmed{66};
// Pressing a flag's key takes the flag onto the cursor, or puts it away again. Pressing the key twice quickly removes
// the flag from the map. kCompassNoFlag: puts away whichever flag is on the cursor.
constexpr CtlMessage<void(uint32_t)> CompassPressFlagKey{68};
constexpr CtlMessage<void()> CompassClearFlags{69};
constexpr CtlMessage<uint32_t()> CompassGetArmed{70};
constexpr CtlMessage<bool(uint32_t)> CompassIsPlaced{71};

struct ChCliCompassPoint;
constexpr CtlMessage<void(std::span<const ChCliCompassPoint>)> CompassShowRoute{67};  // the route that the game draws

bool CompassAIControlIsOn();  // true: the compass also shows markers in unexplored places

// A burst of light that lasts for a second, and then destroys its frame. The creation parameter points to its size, a
// float.
FrameProcedure CompassQuestEffectProc;
