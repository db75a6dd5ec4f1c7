// What the views of characters, gadgets and items have in common: a model that follows its agent over the ground, fades
// with distance, can be pointed at, and bears a name over its head and a mark at its feet.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Map/MapOverlay.h"
#include "Engine/Services/Partition.h"
#include "View/Stage/AvContext.h"
#include "View/Stage/AvMasks.h"
#include "View/Stage/AvNotices.h"

enum AvViewFlags : uint32_t {
    kAvGroundIsUnknown = 0x1,
    kAvIsDrawn = 0x2,     // has been drawn at least once, so its link points are known
    kAvKeepsAlpha = 0x4,  // the alpha limit also holds in cinematics
    kAvIsHovered = 0x8,
    kAvIsHighlighted = 0x10,
    kAvIsNear = 0x20,  // near AvGetFocusPoint
    kAvIsGroundAligned = 0x40,
    kAvIsTarget = 0x80,
    kAvIsSecondTarget = 0x100,
    kAvIsUndecorated = 0x200,  // shows no name; set for all views while AvAgentsShown is false
    kAvIsAlwaysNamed = 0x400,
    kAvIsGreyed = 0x800,
    kAvIsNamedWhenNear = 0x1000,
    kAvTurnsLeft = 0x2000,   // the agent's facing angle grows
    kAvTurnsRight = 0x4000,  // the agent's facing angle shrinks
    kAvIsSingledOut = kAvIsHighlighted | kAvIsTarget | kAvIsSecondTarget,
};

// Effects that change how a model looks: their numbers in the effects file.
enum AvModelEffect : uint32_t { kAvUsedCorpseLook = 3, kAvHighlightLook = 5, kAvHitFlashLook = 8, kAvTintLook = 10 };

enum class AvMarkShape { kTurning, kPulsing, kPlain };
struct AvMarkStyle {
    uint32_t color = 0;
    AvMarkShape shape = AvMarkShape::kPlain;
};

struct AvDescription {
    CodedString name = nullptr;  // null: no name is shown
    bool isAlwaysFramed = false;
    uint32_t color = 0, nearColor = 0;  // `nearColor`: while the name is shown only because the agent is near
    uint32_t font = 0;
    CodedString secondLine = nullptr;
    uint32_t secondColor = 0, secondFont = 0;
};

class AvAgentView {
public:
    AvAgentView(AgentId id, AvKind kind);  // `id` is 0 for a view without an agent
    AvAgentView(const AvAgentView&) = delete;
    virtual ~AvAgentView();

    // What each kind of view does in its own way.
    virtual AvMarkStyle GetMarkStyle(bool /*isTarget*/) const { return {}; }
    virtual AvDescription Describe(bool /*withSecondLine*/) { return {}; }
    virtual void Update(float seconds);
    virtual void Flush() {}  // completes everything that is pending
    virtual bool IntersectRay(const AvRay& ray, float& distance) const;
    virtual void Draw(bool isCulled, float seconds, std::vector<HGrModel>& drawn) = 0;
    // Returns nothing if the mask excludes the agent.
    virtual std::optional<AvRank> Filter(uint32_t mask) const;
    virtual void OnControlledAgentChanged() {}
    virtual void RebuildModel() {}  // called when the model's missing files have arrived
    virtual bool IsHostile() const { return false; }
    virtual bool IsSelectable() const { return true; }

    AgentId Id() const { return m_id; }
    AvKind Kind() const { return m_kind; }
    bool Has(uint32_t anyOfFlags) const { return m_flags & anyOfFlags; }
    HModel Model() const { return m_model; }
    const Vec3& Position() const { return m_position; }
    Vec3 Middle() const { return {m_position.x, m_position.y, m_position.z - Height() / 2}; }
    MapPoint Location() const { return {m_position.x, m_position.y, m_plane}; }
    Vec2 Facing() const { return m_facing; }
    float FacingAngle() const { return m_facingAngle; }
    Vec2 Velocity() const { return m_velocity; }  // smoothed over several frames
    float Radius() const { return m_bounds.radius * m_scale; }
    float Height() const { return m_bounds.top * m_scale; }
    uint8_t Alpha() const { return m_alpha; }
    Vec3 GetAnchorPoint(uint32_t linkKey) const;  // returns the agent's middle if there is no such link point
    float QueryGround();                          // the z of the ground under the agent

    void SetModel(HModel model);  // the caller still owns `model`
    void DetachModel();           // closes the model once the frame that may show it is over
    // Both scale Radius and Height, and take a `scale` of 0 for 1. SetBoundsScale is for models that have their size
    // already.
    void SetScale(float scale);
    void SetBoundsScale(float scale);
    void SetAlphaLimit(uint8_t limit) { m_alphaLimit = limit; }
    void SetKeepAlpha(bool isKept);  // sets whether the alpha limit also holds in cinematics
    void SetGroundAligned(bool isAligned);
    void FadeByDistance();  // called by Draw

    void SetHighlighted(bool isOn);
    void SetTargetMark(bool isOn);
    void SetSecondaryMark(bool isOn) { SetStateFlag(kAvIsSecondTarget, isOn); }  // only shows the name
    void SetStateFlag(uint32_t flags, bool isOn);
    void RefreshName();  // call it when Describe would return something new
    void RefreshHighlightLook();

    // These make a text or a number float up from the agent, if it can be seen.
    void PostOverheadText(CodedString text, uint32_t color, uint32_t font, bool isFast = false) const;
    void PostOverheadNumber(int32_t value, AgentId related, AvFloatKind kind) const;
    void PostOverheadSkill(uint32_t skill, int32_t value, AgentId related, AvFloatKind kind) const;
    void PostOverheadMessage(CodedString text, uint32_t color, uint32_t font, AvFloatKind kind) const;

    // AvManager fills these members.
    PartitionRecord place;
    struct Frame {
        bool isVisible = false;
        uint32_t firstModel = 0, modelCount = 0;  // for AvGetDrawnModels
    } frame;

private:
    bool TurnToHeading(float seconds);
    bool FollowLocation();
    void PlaceModel();
    void RenewMark();
    void NotifyOverhead(uint32_t before, bool isForced);
    bool MayFloatText() const;

    const AgentId m_id;
    const AvKind m_kind;
    // AvViewFlags. Those that decide how the name appears are set with SetStateFlag, which also updates the name.
    uint32_t m_flags = 0;

    Vec3 m_position = {};
    uint32_t m_plane = 0;
    Vec2 m_velocity = {}, m_facing = {1, 0};
    float m_facingAngle = 0;
    struct Ground {
        MapPoint point = kAgNowhere;  // where the ground was last found
        float z = 0;
        Vec3 normal = kModelUp;
    } m_ground;

    Owned<HModel> m_model;
    ModelBounds m_bounds = {};  // from the file, not scaled by `m_scale`
    float m_scale = 1;
    uint8_t m_alpha = 255, m_alphaLimit = 255;
    Owned<HMapOverlay> m_mark;
};

// These load and free the textures of the marks at agents' feet.
void AvRingsStartup();
void AvRingsShutdown();
