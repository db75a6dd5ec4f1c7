// The compass: a disc that shows what lies around the player, with the camera's direction upwards. The party draws on
// it, and the ring of buttons below it sends heroes to flags.
#pragma once

#include "Engine/Controls/CtlApi.h"

FrameProcedure CompassProc;

// Flag 0 is the whole party's, the others are those of the first three heroes. One that is armed waits for its place.
constexpr uint32_t kCompassFlags = 4, kCompassNoFlag = kCompassFlags;
constexpr CtlMessage<bool(Vec2)> CompassPlaceInView{64};  // from -1 to 1, with the camera on the stacks
constexpr CtlMessage<void(Vec2)> CompassPlaceInWorld{65};
constexpr CtlMessage<bool()> CompassIsArmed{66};
constexpr CtlMessage<void(uint32_t)> CompassPressFlagKey{68};  // twice takes it away; kCompassNoFlag disarms
constexpr CtlMessage<void()> CompassClearFlags{69};
constexpr CtlMessage<uint32_t()> CompassGetArmed{70};
constexpr CtlMessage<bool(uint32_t)> CompassIsPlaced{71};

struct ChCliCompassPoint;
constexpr CtlMessage<void(std::span<const ChCliCompassPoint>)> CompassShowWay{67};  // a stroke of the game's own

bool CompassAIControlIsOn();  // all of the map counts as explored

// A burst that lasts for a second, and takes its frame along. The create parameter points to its size, a float.
FrameProcedure CompassQuestEffectProc;
