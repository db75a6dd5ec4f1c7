#include "Ui/Game/Camera/GmWalk.h"

#include <cmath>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Time.h"
#include "Client/Char/ChCliRequests.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Map.h"
#include "Ui/Game/Camera/GmCamState.h"
#include "Ui/Game/Common/GmIds.h"
#include "View/Agent/AvApi.h"

namespace {

// A move ends kMoveLength ahead of the character. A new one begins when its end is nearer than kRenewedWithin.
constexpr float kMoveLength = 768, kRenewedWithin = 256;
constexpr float kTurnSpeed = 2 * kGmPi / 3;                  // radians per second
constexpr float kSlightTurn = 0.0003f, kSharpTurn = 0.268f;  // each is the squared distance between two unit vectors
constexpr uint32_t kDoubleTapMs = 200, kAboutFaceMs = 500;
constexpr uint32_t kFollowBeginsMs = 750, kFollowRepeatsMs = 250;
constexpr uint32_t kCameraButtons = kEvtMiddleHeld | kEvtRightHeld;

using Moment = std::optional<uint32_t>;
bool IsWithin(Moment since, uint32_t ms) { return since && TimeGetMs() - *since < ms; }

struct Axes {
    bool IsMoving() const { return forward || lateral; }
    bool IsIdle() const { return !IsMoving() && !turn; }
    int32_t forward = 0, lateral = 0;  // `lateral` is positive to the right
    float turn = 0;                    // positive: to the left
};

// The player's input.
struct Input {
    int32_t forward = 0, lateral = 0, turn = 0;  // from pairs of opposite keys; if both are held, the later one counts
    bool runsOn = false;
    Moment forwardTap, backTap;
    bool wantsAboutFace = false;
    Moment aboutFace;  // when the character was last told to turn around

    bool isLeftHeld = false;
    uint32_t cameraButtons = 0;
    Vec2 pointer = {};
    Moment followedAt;  // when the character was last sent towards the pointer; none: it isn't following
};

struct Walker {
    PlayerNumber player = 0;
    bool takesDoubleTaps = false;
    bool isOverruled = false;  // something else moves the character, until the player's next input
    Input input;

    Axes last;
    float sentTurnRate = 0;
    std::optional<AgLocation> target;  // where the character is going, as the server knows it
    bool isTargetAhead = false;        // the character walks in a direction, and `target` is only a point ahead
    uint32_t sentAt = 0;
    float turningFor = 0;  // in seconds
};
Walker s_walk;
Input& s_input = s_walk.input;

AgentId Character() {
    const AgentId agent = s_walk.player ? ChCliPlayerGetAgentId(s_walk.player) : 0;
    return agent && AgAgentExists(agent) && AvAgentIsValid(agent) ? agent : 0;
}

bool IsAgentMoving(AgentId agent) { return agent && AgGetAgentVelocity(agent) != Vec2{}; }
float DistanceSquared(Vec2 a, Vec2 b) { return Vec2Dot(a - b, a - b); }
Vec2 ViewDirection() { return MathVec2Normalize(GmFlat(GmCamGetViewVector())); }

void WalkTo(const AgLocation& point) {
    if (s_walk.target == point && !s_walk.isTargetAhead && IsAgentMoving(Character())) return;
    s_walk.target = point;
    s_walk.isTargetAhead = false;
    ChCliMoveToPoint(point);
}

void Move(Vec2 from, Vec2 direction, float distance, const Axes& axes, bool tellsServer = true) {
    if (!MathVec2NormalizeInPlace(direction)) return;
    const AgLocation target = AgLocationAt(from + direction * distance, 0);
    if (s_walk.isTargetAhead && s_walk.target == target) return;
    if (tellsServer) {
        s_walk.target = target;
        s_walk.isTargetAhead = true;
    }
    ChCliMoveDirection(direction, axes.forward, distance, axes.lateral, tellsServer);
}

void Stop() {
    s_walk.target.reset();
    ChCliSendOwnLocation();  // this stops the character
}

void SetTurnRate(float rate) {
    if (Assign(s_walk.sentTurnRate, rate)) ChCliTurn(rate);
}

void StopFollowingPointer() {
    if (!GmCamGetModeRequest(kGmCamWalkingByMouse)) return;
    GmCamSetModeRequest(kGmCamWalkingByMouse, false);
    Stop();
}

void FollowPointer(Vec2 here) {
    const bool isFollowing = GmCamGetModeRequest(kGmCamWalkingByMouse);
    if (IsWithin(s_input.followedAt, isFollowing ? kFollowRepeatsMs : kFollowBeginsMs)) return;
    if (!s_walk.isOverruled) {
        const std::optional<AgLocation> ground = GmFindGroundOnScreen(s_input.pointer);
        if (ground) Move(here, ground->Place() - here, kMoveLength, {.forward = 1});
    }
    GmCamSetModeRequest(kGmCamWalkingByMouse, true);
    s_input.followedAt = TimeGetMs();
}

void TurnAbout(Vec2 here) {
    constexpr float kTinyStep = 2;  // turns the character, but hardly moves it
    const Vec2 heading = -ViewDirection();
    SetTurnRate(0);
    Move(here, heading, kTinyStep, {.forward = 1});
    ChCliOwnCharSetFacing(heading);
}

Axes ReadAxes(AgentId agent) {
    const bool isLooking = s_input.cameraButtons & kEvtRightHeld;
    const bool goesForward = s_input.runsOn || s_input.forward > 0 || (s_input.isLeftHeld && isLooking);
    Axes axes = {.lateral = s_input.lateral};
    if (goesForward) ++axes.forward;
    if (s_input.forward < 0) --axes.forward;
    if (isLooking && !GmCamIsFreeLook())
        axes.lateral -= s_input.turn;  // while the mouse turns the character, the turn keys move it sideways
    else if (axes.IsMoving() || (!IsAgentMoving(agent) && !ChCliOwnIsHeld()))
        axes.turn = float(s_input.turn);  // not while the character walks to a point by itself, or can't move
    return axes;
}

// Makes a walking character turn gently at first, so that a tap only corrects its course.
float RampTurn(const Axes& axes, float seconds) {
    float& time = s_walk.turningFor;
    if (!axes.turn || !axes.IsMoving()) {
        time = axes.turn ? kAgInfinity : 0;  // infinity: keeps turning at full speed when it begins to walk
        return axes.turn;
    }
    const float share = time < 0.5f ? 0.425f : time < 0.75f ? 0.565f : time < 1 ? 0.752f : 1;
    time += seconds;
    return axes.turn * share;
}

Vec2 Steer(AgentId agent, const Axes& axes, float seconds) {
    Vec2 heading = ChCliOwnGetFacing();
    if (!MathVec2NormalizeInPlace(heading)) heading = AgGetAgentFacing(agent);
    if (s_walk.isOverruled) return heading;
    // A character that sets out faces where the camera looks. GmWalkUpdate sets kGmCamWalkingByKeys after this first
    // step.
    const bool setsOut = axes.IsMoving() && !GmCamGetModeRequest(kGmCamWalkingByKeys) && !GmCamIsFreeLook();
    if (!setsOut && !axes.turn) return heading;
    const float angle = GmAngleOf(setsOut ? ViewDirection() : heading) + axes.turn * seconds * kTurnSpeed;
    heading = {std::cos(angle), std::sin(angle)};
    ChCliOwnCharSetFacing(heading);
    return heading;
}

Vec2 GetDirection(Vec2 heading, const Axes& axes) {
    const float forward = axes.forward > 0 ? 2 : float(axes.forward);  // walking ahead counts twice as much as aside
    return MathVec2Normalize(heading * forward + Vec2{heading.y, -heading.x} * float(axes.lateral));
}

// Tells the server about every change of the keys at once, but about gradual turns only now and then.
void Send(Vec2 here, Vec2 direction, const Axes& axes) {
    const Axes& last = s_walk.last;
    const bool hasTurnChanged = axes.turn != s_walk.sentTurnRate;
    const uint32_t elapsedMs = TimeGetMs() - s_walk.sentAt;
    const Vec2 target = s_walk.target ? s_walk.target->Place() : here;
    const float deviation = DistanceSquared(direction, MathVec2Normalize(target - here));
    const bool isOffCourse = elapsedMs >= 250 && deviation >= (elapsedMs < 500 ? kSharpTurn : kSlightTurn);
    const bool isRunningOut = DistanceSquared(target, here) < kRenewedWithin * kRenewedWithin;
    const bool tellsServer = axes.forward != last.forward || axes.lateral != last.lateral ||
                             (last.turn && !axes.turn) ||
                             (axes.IsMoving() && (hasTurnChanged || isRunningOut || isOffCourse));

    // Between two messages, the character already turns on the player's own screen.
    const bool turnsHere = elapsedMs >= 50 && deviation >= kSlightTurn;

    SetTurnRate(axes.turn);
    if (axes.IsMoving() && (tellsServer || turnsHere))
        Move(here, direction, kMoveLength, axes, tellsServer);
    else if (tellsServer)
        Stop();
    if (tellsServer || hasTurnChanged) s_walk.sentAt = TimeGetMs();
}

// Moves and turns the character by keys. Returns false if the keys do nothing.
bool FollowKeys(AgentId agent, Vec2 here, float seconds) {
    Axes axes = ReadAxes(agent);
    if (axes.IsIdle() && s_walk.last.IsIdle()) return false;
    if (axes.turn && !s_walk.last.turn) GmCamResetTurnTimer();
    axes.turn = RampTurn(axes, seconds);
    const Vec2 heading = Steer(agent, axes, seconds);
    // Something else, such as a click, has made the turning character walk. Only the turn ends here, because Send would
    // also stop the character.
    if (IsAgentMoving(agent) && !axes.IsMoving() && !s_walk.last.IsMoving())
        SetTurnRate(0);
    else if (!s_walk.isOverruled)
        Send(here, GetDirection(heading, axes), axes);
    s_walk.last = axes;
    return !axes.IsIdle();
}

struct AxisKey {
    KeyCommand command, opposite;
    int32_t Input::*axis;
    int32_t sign;
};
constexpr AxisKey kAxisKeys[] = {
    {kCmdForward, kCmdBack, &Input::forward, 1},       {kCmdBack, kCmdForward, &Input::forward, -1},
    {kCmdStepRight, kCmdStepLeft, &Input::lateral, 1}, {kCmdStepLeft, kCmdStepRight, &Input::lateral, -1},
    {kCmdTurnLeft, kCmdTurnRight, &Input::turn, 1},    {kCmdTurnRight, kCmdTurnLeft, &Input::turn, -1},
};
const AxisKey* FindAxisKey(uint32_t command) {
    const auto found = std::ranges::find(kAxisKeys, command, &AxisKey::command);
    return found == std::end(kAxisKeys) ? nullptr : found;
}

bool IsHeld(KeyCommand command) {
    OsKeyCode key;
    for (uint32_t iterator = 0; FrameKeyFindBinding(command, iterator, key);)
        if (EvtOsIsKeyDown(key)) return true;
    return false;
}

// Notes the time of a tap. Returns true if the tap is the second one of a double tap.
bool IsSecondTap(Moment& tap) {
    if (!s_walk.takesDoubleTaps) return false;
    const bool isSecond = IsWithin(tap, kDoubleTapMs);
    tap = isSecond ? Moment() : TimeGetMs();
    return isSecond;
}

void SetAutoRun(bool isOn) {
    s_input.runsOn = isOn;
    s_input.forward = 0;  // if a key is still held, it no longer counts
}

}  // namespace

std::optional<AgLocation> GmFindGroundOnScreen(Vec2 point) {
    const Vec3 near = GrTransUnprojectPoint(GrDepth::kNear, point.x, point.y),
               far = GrTransUnprojectPoint(GrDepth::kFar, point.x, point.y);
    const std::optional<MapHit> hit = MapIntersectSegment(near, MathVec3Normalize(far - near));
    return hit ? std::optional(AgLocationAt(GmFlat(hit->point), hit->plane)) : std::nullopt;
}

void GmWalkSetPlayer(uint32_t player) {
    GmWalkClear();
    s_walk.player = player;
}

void GmWalkClear() {
    s_input = {};
    GmCamSetModeRequest(kGmCamWalkingByKeys, false);
    GmCamSetModeRequest(kGmCamWalkingByMouse, false);
}

void GmWalkReset() {
    GmWalkClear();
    s_walk = {};
}

void GmWalkSetTapMode(bool isOn) {
    s_walk.takesDoubleTaps = isOn;
    s_input.forwardTap = s_input.backTap = {};
}

void GmWalkUpdate(float seconds) {
    const AgentId agent = Character();
    if (!agent) return;
    const Vec2 here = AgGetAgentPlace(agent);
    bool isActive = false;
    if (s_input.isLeftHeld && !s_input.cameraButtons && s_input.followedAt)
        FollowPointer(here);
    else if (std::exchange(s_input.wantsAboutFace, false))
        TurnAbout(here);
    else
        isActive = FollowKeys(agent, here, seconds);
    const bool hasJustTurnedAbout = IsWithin(s_input.aboutFace, kAboutFaceMs);  // the camera has to turn, too
    GmCamSetModeRequest(kGmCamWalkingByKeys, isActive || hasJustTurnedAbout);
}

void GmWalkUpdateNow() {
    s_walk.isOverruled = true;
    s_input.runsOn = false;
    GmWalkUpdate(0);
}

void GmWalkToLocation(const AgLocation& location) {
    if (!s_walk.player) return;
    GmWalkUpdateNow();
    WalkTo(location);
}

void GmWalkAboutFace() {
    s_input.backTap.reset();  // a tap before this isn't the first one of a double tap
    if (s_input.isLeftHeld || s_input.cameraButtons) return;
    s_input.wantsAboutFace = true;
    s_input.aboutFace = TimeGetMs();
}

void GmWalkStopAutoRun() { s_input.runsOn = false; }

void GmWalkRegisterKeys(HFrame frame) {
    for (const AxisKey& key : kAxisKeys) FrameKeyRegister(frame, key.command, kFrKeyAnyModifiers);
    for (KeyCommand command : {kCmdAboutFace, kCmdAutoRun}) FrameKeyRegister(frame, command, kFrKeyAnyModifiers);
}

bool GmWalkOnKeyDown(uint32_t command) {
    if (command == kCmdAboutFace || (command == kCmdBack && IsSecondTap(s_input.backTap))) {
        GmWalkAboutFace();
    } else if (command == kCmdAutoRun) {
        SetAutoRun(!s_input.runsOn);
    } else if (command == kCmdForward && IsSecondTap(s_input.forwardTap)) {
        SetAutoRun(true);
    } else if (const AxisKey* key = FindAxisKey(command)) {
        if (key->axis == &Input::forward) s_input.runsOn = false;
        s_input.*key->axis = key->sign;
    } else {
        return false;
    }
    s_walk.isOverruled = false;
    return true;
}

bool GmWalkOnKeyUp(uint32_t command) {
    if (const AxisKey* key = FindAxisKey(command)) {
        int32_t& axis = s_input.*key->axis;
        if (IsHeld(key->opposite))
            axis = -key->sign;
        else if (axis == key->sign)
            axis = 0;
    } else if (command != kCmdAboutFace && command != kCmdAutoRun) {
        return false;
    }
    s_walk.isOverruled = false;
    return true;
}

void GmWalkOnWorldClick(Vec2 point) {
    if (!s_walk.player) return;
    GmWalkUpdateNow();
    GmWalkArmMouse();
    s_input.pointer = point;
    s_input.followedAt = TimeGetMs();
    if (const std::optional<AgLocation> ground = GmFindGroundOnScreen(point)) {
        AvSelectPlaceMarker(*ground);
        WalkTo(*ground);
    }
}

void GmWalkArmMouse() {
    s_walk.isOverruled = false;
    s_input.isLeftHeld = true;
    s_input.pointer = {};
    s_input.followedAt = s_input.aboutFace = {};
    s_input.wantsAboutFace = s_input.runsOn = false;
}

void GmWalkOnMouseMove(Vec2 point) {
    constexpr float kTinyMotion = 0.001f;  // a squared distance
    if (DistanceSquared(point, s_input.pointer) < kTinyMotion) return;
    s_input.pointer = point;
    if (!s_input.isLeftHeld || s_input.followedAt) return;
    s_input.followedAt = TimeGetMs();
    s_walk.isOverruled = s_input.runsOn = false;
}

void GmWalkSetMouseButtons(uint32_t buttons, bool isPress) {
    s_input.cameraButtons = buttons & kCameraButtons;
    if (isPress) s_walk.isOverruled = false;
    if (!s_walk.isOverruled && s_input.cameraButtons) StopFollowingPointer();
}

void GmWalkReleaseMouse() {
    s_input.isLeftHeld = false;
    s_input.pointer = {};
    s_input.followedAt.reset();
    if (!s_walk.isOverruled) StopFollowingPointer();  // also stops the character
    GmCamSetModeRequest(kGmCamWalkingByMouse, false);
}

void GmWalkToCursorDirect(Vec2 point) {
    if (const std::optional<AgLocation> ground = GmFindGroundOnScreen(point)) ChCliMoveByServer(*ground);
}

void GmWalkToMapLocation(uint32_t index) {
    if (const MapMissionPoint* point = MapGetMissionPoint(kGmWalkMapList, index))
        ChCliMoveByServer({point->x, point->y});
}
