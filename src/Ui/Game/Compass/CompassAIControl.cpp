#include "Ui/Game/Compass/CompassAIControl.h"

#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Const/ConstMission.h"
#include "Ui/Game/Common/GmAgentName.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Compass/CompassCanvas.h"
#include "Ui/Widgets/UiTip.h"

namespace {

enum Image : uint32_t {  // each of the first six begins a row of images, one for each flag
    kAtRest = 0,
    kHovered = 4,
    kPlaced = 8,
    kPlacedAndHovered = 12,
    kArmed = 16,
    kUnavailable = 20,
    kClear = 24,
    kClearHovered,
    kClearUnavailable,
    kImages,
};

Vec2 FromMiddle(Vec2 point, float compassSize) { return {point.x / compassSize - 0.5f, point.y / compassSize - 0.5f}; }

bool IsAnyFlagPlaced() {
    for (uint32_t flag = 0; flag < kCompassFlags; ++flag)
        if (CompassFlagIsPlaced(flag)) return true;
    return false;
}

}  // namespace

bool CompassAIControlIsOn() {
    return MsCliIsObserving() || (MsCliGetInstanceType() == kInstanceField && MsCliGetMapFlags() & kMapIsPvp &&
                                  ConstMissionGet(MsCliGetMapId()).minimap);
}

CompassAIControl::CompassAIControl(HFrame frame)
    : m_frame(frame), m_images(kArtCompassButtons, {64, 64}, {256, 512}, kImages) {
    m_images.Load();
}

bool CompassAIControl::IsOnButtonRing(Vec2 point, float compassSize) {
    constexpr float kInnerRadius = 23.0f / 64, kOuterRadius = 31.0f / 64;
    const Vec2 way = FromMiddle(point, compassSize);
    const bool isInLowerHalf = way.y < 0;
    return isInLowerHalf && CompassHypot(way) > kInnerRadius && CompassHypot(way) < kOuterRadius;
}

uint32_t CompassAIControl::FindFlagButton(Vec2 point, float compassSize, bool isAnyFlagPlaced) {
    // The cosines of the angles at which one button ends and the next begins.
    constexpr float kBorders[] = {-0.520667f, -0.251113f, 0.0528229f, 0.337979f, 0.619561f, 0.887481f};
    if (!IsOnButtonRing(point, compassSize)) return kCompassNoFlag;
    const float cosine = FromMiddle(point, compassSize).x / CompassHypot(FromMiddle(point, compassSize));
    const uint32_t buttons = isAnyFlagPlaced ? kCompassFlags + 1 : kCompassFlags;  // kClearAll is the last one
    for (uint32_t i = 0; i < buttons; ++i)
        if (cosine > kBorders[i] && cosine < kBorders[i + 1]) return i < kCompassFlags ? i : kClearAll;
    return kCompassNoFlag;
}

uint32_t CompassAIControl::FindFlagButton(Vec2 point, float compassSize) {
    return FindFlagButton(point, compassSize, IsAnyFlagPlaced());
}

bool CompassAIControl::IsDisabled(uint32_t flagButton) {
    return flagButton < kCompassFlags && !CompassFlagIsAvailable(flagButton);
}

void CompassAIControl::Hover(uint32_t flagButton, float compassSize) {
    if (!Assign(m_hovered, IsDisabled(flagButton) ? kCompassNoFlag : flagButton)) return;
    FrameContentClear(m_frame);
    UiSetTip(m_frame, GetTip());
    const bool isAtLeftEdge = FrameGetPlacement(m_frame).position.x <= GmViewGetSize().x / 4;  // of the screen
    if (isAtLeftEdge)
        FrameSetTooltipPlacement(m_frame, kFrTipBottom | kFrTipRight, kFrTipTop | kFrTipLeft,
                                 {-compassSize / 4, compassSize / 10});
    else
        FrameSetTooltipPlacement(m_frame, kFrTipBottom | kFrTipLeft, kFrTipTop | kFrTipRight,
                                 {compassSize / 4, compassSize / 10});
}

void CompassAIControl::RenewTip() {
    if (m_hovered != kCompassNoFlag) UiSetTip(m_frame, GetTip());
}

CodedString CompassAIControl::GetTip() const {
    constexpr TextId kTextPlaced = 51741, kTextHeroes = 50495, kTextParty = 51766, kTextHero = 50496;
    if (m_hovered == kCompassNoFlag) return nullptr;
    if (m_hovered == kClearAll) return TextEncodeId(kTextCancel);
    if (CompassFlagIsPlaced(m_hovered)) return TextEncodeId(kTextPlaced);
    if (const AgentId hero = CompassIntHeroAgent(m_hovered))
        return TextEncodeFormat(kTextHero, {{kCoded1, GmTextAgentName(hero)}});
    return TextEncodeId(PyCliIsLeader() ? kTextParty : kTextHeroes);
}

uint32_t CompassAIControl::ChooseImage(uint32_t flag, uint32_t armedFlag) const {
    const bool isArmed = flag == armedFlag, isPlaced = CompassFlagIsPlaced(flag);
    Image firstOfRow = isArmed ? kArmed : isPlaced ? kPlaced : kAtRest;
    // While the mouse is over them, armed flags look like placed ones.
    if (flag == m_hovered) firstOfRow = isArmed || isPlaced ? kPlacedAndHovered : kHovered;
    if (!CompassFlagIsAvailable(flag)) firstOfRow = kUnavailable;
    return firstOfRow + flag;
}

void CompassAIControl::Paint(const FrPaint& paint, float compassSize, uint32_t armedFlag) const {
    constexpr uint32_t kLayerBehind = 2;
    const auto draw = [&](float left, float bottom, uint32_t image, uint32_t layer) {
        const float unit = compassSize / 256;  // the unit of `left` and `bottom`
        if (paint.Wants(layer))
            m_images.Draw(m_frame, {left * unit, bottom * unit, (left + 64) * unit, (bottom + 64) * unit}, image,
                          layer);
    };
    draw(165, 14,
         !IsAnyFlagPlaced()       ? kClearUnavailable
         : m_hovered == kClearAll ? kClearHovered
                                  : kClear,
         kLayerBehind);
    if (paint.Wants(kLayerBehind + 1))
        UiDrawPicture(m_frame, {0, 0, compassSize, compassSize}, {kArtCompassButtonRing, {256, 256}}, kLayerBehind + 1);
    for (uint32_t flag = 0; flag < kCompassFlags; ++flag)
        draw(53 + 32 * float(flag), -1, ChooseImage(flag, armedFlag), kFrLayerImage);
}
