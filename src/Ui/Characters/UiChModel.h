// A character as the screens before the game show it: dressed, and idle. All who show the same one share it.
#pragma once

#include <memory>
#include <optional>

#include "Base/rtl/NameKey.h"
#include "Ui/Characters/UiChSummary.h"
#include "View/Composite/Cps.h"

class UiChModel {
public:
    ~UiChModel();

    // All that follows needs an appearance.
    void SetAppearance(AppearanceWord appearance);
    void SetPlacement(const Vec3& position, const Vec3& forward);
    void MakeDefault();  // the one that pictures of items are made for

    void SetItemSlot(uint32_t item, uint32_t slot);  // one of the item client
    void Dress(const UiChSummary& summary);
    void DressDefault(uint32_t campaign, uint32_t dye);  // as one begins there; with a dye that isn't offered, in any
    void AttachModel(uint32_t file);                     // one at most
    void SetHighlight(bool isOn);
    void FadeTo(float alpha) { m_wantedAlpha = alpha; }

    enum Group : uint32_t { kIdle = 1, kGroups = 7 };  // of sequences, from which one is picked
    void SetAnimationGroup(uint32_t group, std::vector<uint32_t> sequences);
    void PlaySequence(uint32_t group, uint32_t flags = 0);
    void Restart() { m_restarts = true; }  // somewhere in its sequence, so that no two move in step

    void Update(float seconds);
    std::span<const HGrModel> Models() const { return m_drawn; }  // as of the last update

    std::optional<ModelLinkPoint> GetLinkPoint(uint32_t key) const;
    float GetScale() const { return m_body.model ? ModelGetScale(m_body.model) : 1; }
    struct Heights {
        float smallest = 0, tallest = 0;  // that it could be made
        float own = 0;                    // 0: it wasn't drawn yet
    };
    Heights GetHeights() const;

private:
    void DropDrawn();

    AppearanceWord m_appearance = 0;
    CpsCreated<HCompositePlayer> m_body;
    Owned<HModel> m_attached;
    Vec2 m_scales = {1, 1};  // of the smallest and of the tallest
    Vec3 m_position = {}, m_forward = kModelForward;
    std::array<uint32_t, kEquipSlots> m_items = {};
    static constexpr uint32_t kStand = NameKey("ustdidl"), kBack = NameKey("uwlkbak"), kRun = NameKey("urunfor"),
                              kTurnLeft = NameKey("utrnlft"), kTurnRight = NameKey("utrnrt");
    std::array<std::vector<uint32_t>, kGroups> m_groups = {
        {{}, {kStand}, {}, {kBack}, {kRun}, {kTurnLeft}, {kTurnRight}}};
    float m_sequenceSeconds = 0;
    bool m_restarts = false;
    float m_alpha = 1, m_wantedAlpha = 1;
    std::vector<HGrModel> m_drawn;  // with a reference each
};
using UiChModelRef = std::shared_ptr<UiChModel>;

constexpr std::array<uint32_t, 8> kUiStartDyes = {9, 2, 3, 4, 5, 6, 7, 8};
