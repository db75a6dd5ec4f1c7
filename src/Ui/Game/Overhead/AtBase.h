// What all overhead frames have in common: the point that they follow, their background, and the mouse.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Frame/FrApi.h"
#include "Ui/Game/Overhead/At.h"
#include "Ui/Kit/UiWindow.h"

// What they draw with, between AtStartup and AtShutdown.
enum AtDigits { kAtHealed, kAtGained, kAtOtherAmount, kAtHurtByFoe, kAtHurtByFriend, kAtDigitKinds };
struct AtArt {
    Owned<HGrMaterial> background, darkBackground, bubble, digits[kAtDigitKinds];
    Owned<HFrameImageList> partyIcon, skillIcons;
};
const AtArt& AtGetArt();

struct AtVertex {
    Vec3 position;
    Vec2 uv;
};
Owned<HGrGeoset> AtCreateGeoset(std::span<const AtVertex> vertices, std::span<const uint16_t> indices);
void AtScaleModel(HGrModel model, float scale);

class AtFrame : public UiWindow {
public:
    static void ChooseBase(FrBaseQuery& query) { *query.style |= kFrHidden; }  // until it is first placed

    virtual bool Place();     // works out where it belongs. False: it can't be seen, and has been hidden
    void Move(Vec2 by = {});  // there, or beside it
    const FrRect& Rect() const { return m_rect; }

    void OnDestroy() override;
    void OnPaint(const FrBuildContent& build) override;
    bool OnHitTest(const FrHitTest& test) override;
    void OnMouseDown(const FrameMouseMsg& mouse) override;
    void OnMouseOver(bool isOver) override;

protected:
    static constexpr int32_t kFirstLine = 0, kSecondLine = 1;  // children
    enum class Anchor { kHead, kChest };

    void JoinStack();  // AtUpdate places it from now on. It stands on the anchor and grows upwards
    // It steps aside from the others, and places itself in OnUpdate.
    void JoinFloats(float gap, float widthIfAlone = 0);
    bool Project();
    void CenterOnAnchor(Vec2 size);
    bool HasSecondLine() const;
    float SquaredDistanceToEye() const;

    AgentId m_agent = 0;
    Anchor m_anchor = Anchor::kHead;
    Vec2 m_offset = {};  // of its middle from the anchor
    Vec2 m_anchorPoint = {}, m_position = {};
    bool m_hasBackground = false, m_isDark = false, m_isInteractive = false;

private:
    void ForceHighlight(bool isForced);

    FrRect m_rect = {};
    bool m_isStacked = false, m_forcesHighlight = false;
};
