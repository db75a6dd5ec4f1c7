// A character as the screens before the game show it: dressed, and idle. Windows that show the same character share one
// model.
#pragma once

#include <memory>
#include <optional>

#include "Base/rtl/NameKey.h"
#include "Ui/Characters/UiChSummary.h"
#include "View/Composite/Cps.h"

class UiChModel {
public:
    ~UiChModel();

    // Builds the character's body. Call this before the functions that dress or animate it.
    void SetAppearance(AppearanceWord appearance);
    void SetPlacement(const Vec3& position, const Vec3& forward);
    void MakeDefault();  // makes functions of Cps.h use this character if their `playerOrNull` is null

    void SetItemSlot(uint32_t item, uint32_t slot);  // `item` is an id of ItCli.h
    void Dress(const UiChSummary& summary);
    // Dresses the character in the campaign's starting clothes. `campaign` counts from 1. A dye that isn't in
    // kUiStartDyes is replaced by a random one.
    void DressDefault(uint32_t campaign, uint32_t dye);
    void AttachModel(uint32_t file);  // only one can be attached
    void SetHighlight(bool isOn);
    void FadeTo(float alpha) { m_wantedAlpha = alpha; }

    // Groups of animations. PlaySequence picks one from a group at random. The groups without a name here are for
    // walking and turning.
    enum Group : uint32_t { kIdle = 1, kGroups = 7 };
    void SetAnimationGroup(uint32_t group, std::vector<uint32_t> sequences);
    void PlaySequence(uint32_t group, uint32_t flags = 0);
    // Jumps to a random point in the first half of the sequence, so that no two characters move in step.
    void Restart() { m_jumpsToRandomTime = true; }

    void Update(float seconds);
    std::span<const HGrModel> DrawnModels() const { return m_drawn; }  // as of the last update

    std::optional<ModelLinkPoint> GetLinkPoint(uint32_t key) const;
    float GetScale() const { return m_body.model ? ModelGetScale(m_body.model) : 1; }
    struct Heights {
        float smallestPossible = 0, tallestPossible = 0;  // with any body that the player could choose
        float own = 0;                                    // the character's own height; 0: not drawn yet
    };
    Heights GetHeights() const;

private:
    void RebuildIfFilesArrived();
    void ReleaseDrawnModels();

    AppearanceWord m_appearance = 0;
    CpsCreated<HCompositePlayer> m_body;
    Owned<HModel> m_attached;
    float m_smallestScale = 1, m_tallestScale = 1;  // the scales of the smallest and the tallest possible body
    Vec3 m_position = {}, m_forward = kModelForward;
    std::array<uint32_t, kEquipSlots> m_items = {};
    static constexpr uint32_t kStand = NameKey("ustdidl"), kWalkBack = NameKey("uwlkbak"), kRun = NameKey("urunfor"),
                              kTurnLeft = NameKey("utrnlft"), kTurnRight = NameKey("utrnrt");
    std::array<std::vector<uint32_t>, kGroups> m_animationGroups = {
        {{}, {kStand}, {}, {kWalkBack}, {kRun}, {kTurnLeft}, {kTurnRight}}};
    float m_sequenceDuration = 0;
    bool m_jumpsToRandomTime = false;
    float m_alpha = 1, m_wantedAlpha = 1;
    std::vector<HGrModel> m_drawn;  // holds a reference to each
};
using UiChModelRef = std::shared_ptr<UiChModel>;

constexpr std::array<uint32_t, 8> kUiStartDyes = {9, 2, 3, 4, 5, 6, 7, 8};
