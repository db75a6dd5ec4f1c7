// What all overhead frames have in common: they follow a point, have a background, and react to the mouse.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Frame/FrApi.h"
#include "Ui/Game/Overhead/At.h"
#include "Ui/Kit/UiWindow.h"

// What a floating number tells. Each kind has digits with a look of their own.
enum AtDigits { kAtHealed, kAtGained, kAtOtherAmount, kAtHurtByFoe, kAtHurtByFriend, kAtDigitKinds };

// The materials and images of overhead frames. They exist between AtStartup and AtShutdown.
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
    // Hides the frame until it is first placed.
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.style |= kFrHidden; }

    // Finds the frame's position, to which MoveToPlace then moves it. Returns false if the agent is out of sight, and
    // the frame is hidden.
    virtual bool UpdatePlace();
    void MoveToPlace(Vec2 offset = {});  // adds `offset` to the position
    const FrRect& Rect() const { return m_rect; }

    void OnDestroy() override;
    void OnPaint(const FrPaint& paint) override;
    bool TryAnswerHitTest(const FrHitTest& test) override;
    void OnMouseDown(const FrameMouseMsg& mouse) override;
    void OnMouseOver(bool isOver) override;

protected:
    // Ids of children. Frames without these lines give their children other ids, because of HasSecondLine.
    static constexpr int32_t kFirstLine = 0, kSecondLine = 1;
    enum class Anchor { kHead, kChest };

    // Lets AtUpdate place the frame from now on. It stands on the anchor and grows upwards.
    void RegisterForStacking();
    // Lets the frame float: it first steps aside from the other floating frames, and then places itself in OnUpdate.
    // A frame that has never been visible has no rectangle to avoid. If that is the only other frame, the new one steps
    // aside by `assumedWidth`.
    void StepAsideAndFloat(float gap, float assumedWidth = 0);
    bool Project();  // finds m_anchorPoint. False: it is out of sight, and the frame is hidden
    void CenterOnAnchor(Vec2 size);
    bool HasSecondLine() const;
    float SquaredDistanceToEye() const;

    AgentId m_agent = 0;
    Anchor m_anchor = Anchor::kHead;
    Vec2 m_offset = {};  // from the anchor to the frame's middle
    Vec2 m_anchorPoint = {};
    bool m_hasBackground = false, m_hasDarkBackground = false, m_isInteractive = false;

private:
    void ForceAgentHighlight(bool isForced);

    FrRect m_rect = {};
    bool m_isStacked = false, m_forcesHighlight = false;
};
