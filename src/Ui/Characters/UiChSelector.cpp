// The cards of the character selection: UiChSelectorProc of UiChSelect.h.
#include <algorithm>

#include "Const/ConstMission.h"
#include "Engine/Frame/FrModel.h"
#include "Ui/Characters/UiCardSelect.h"
#include "Ui/Characters/UiChSelect.h"
#include "Ui/Characters/UiPortrait.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

namespace {

constexpr int32_t kCards = 0;
constexpr uint32_t kSlots = 8;  // how many cards are visible at a time

// Returns the picture behind a portrait. It shows the region where the character is.
uint32_t BackgroundFile(const GcCharacterInfo& character) {
    constexpr uint32_t kFilesByRegion[] = {164400, 164406, 164414, 164418, 164410, 164402, 164422, 164404, 164420,
                                           164408, 164416, 164412, 256676, 256674, 256670, 256672, 256678, 283980,
                                           283986, 283982, 283984, 293931, 256674, 283984, 164412, 164400, 164400};
    constexpr uint32_t kNowhere = 7;
    const auto summary = UiChSummaryRead(character);
    uint32_t region = kNowhere;
    if (summary && summary->map < kConstMaps) region = ConstMissionGet(summary->map).region;
    if (region >= std::size(kFilesByRegion)) region = kNowhere;
    return kFilesByRegion[region];
}

class ChSelector : public UiWindow {
    struct Entry {
        std::u16string name;  // empty: an empty card
        UiChModelRef model;
        Owned<HGrModel> background;
    };

    void OnCreate(UserWord) override {
        constexpr uint32_t kEmptyCard = 164398;
        m_empty = UiCardLoadMaterial(kEmptyCard);
        for (uint32_t i = 0; i < kSlots; ++i)
            if (auto portrait = UiPortrait::Create({128, 128})) m_portraits.push_back(std::move(*portrait));
        if (m_portraits.size() < kSlots) m_portraits.clear();
        UiCardSelectCreate(Frame(), kCards,
                           {.cardWidth = 0.4f,
                            .cardHeight = 0.4f,
                            .edgeDepth = 0,
                            .centreDepth = 1,
                            .textDepth = 1,
                            .slotCount = kSlots});
        FrameSetFont(Get(kCards), kStyleSmall);
        FrameSubscribe(Frame(), kFrPreDraw);
    }
    void OnDestroy() override { m_entries.clear(); }

    void OnPaint(const FrPaint& paint) override {
        constexpr uint32_t kBand = 200570;
        constexpr float kHeight = 256, kEnd = 502, kTextureWidth = 512;
        if (!paint.Wants(kFrLayerFace)) return;
        const Owned material = UiLoadMaterial(kBand, kGrTextureHasOneLevel, kFrStageFades | kFrStageClamps);
        const float end = std::min(kEnd, paint.width / 2), u = end / kTextureWidth;
        // The left end, a stretched column of the texture, and the left end mirrored.
        const struct { float x, u; } edges[] = {{0, 0}, {end, u}, {paint.width - end, u}, {paint.width, 0}};
        for (size_t i = 0; i + 1 < std::size(edges); ++i) {
            const auto &left = edges[i], &right = edges[i + 1];
            FrameContentAddQuad(Frame(), {left.x, paint.height - kHeight, right.x, paint.height}, material,
                                {right.u - left.u, 1}, {left.u, 0}, kFrLayerFace);
        }
    }

    void OnPreDraw(float) override {
        constexpr Vec3 kEye = {0, 77.07708f, 27.727728f};  // from the character's head
        constexpr float kAngle = 0.21055f;
        constexpr ModelLinkPoint kUsualHead = {{0, 0, -60}};  // until the character is drawn
        if (m_portraits.empty() || !FrameIsShown(Frame())) return;
        auto portrait = m_portraits.begin();  // no more than kSlots cards are visible
        for (int32_t card = 0; card < int32_t(m_entries.size()); ++card) {
            const Entry& entry = m_entries[size_t(card)];
            if (!entry.model || !CardSelectIsCardVisible(Get(kCards), card)) continue;
            const Vec3 head = entry.model->GetLinkPoint(kCpsLinkHead).value_or(kUsualHead).position;
            portrait->Draw(entry.model->DrawnModels(), entry.background, {head + kEye, head, kAngle});
            CardSelectSetCardMaterial(Get(kCards), {card, portrait->Material()});
            ++portrait;
        }
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCardChosen) return;
        const auto& chosen = FrameData<CardChoice>(notify.data);
        const std::u16string name = m_entries[size_t(chosen.index)].name;
        const UiChChoice choice = {name.c_str(), chosen.isDoubleClick};
        CtlNotify(Frame(), kUiChSelectorChosen, UserWord(&choice));
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case UiChSelectorAdd: Add(UiChSelectorAdd.Read(data)); break;
            case UiChSelectorGetCard: UiChSelectorGetCard.Answer(result) = CardSelectGetSelection(Get(kCards)); break;
            case UiChSelectorSelect: Select(UiChSelectorSelect.Read(data)); break;
            case UiChSelectorClear:
                CardSelectClear(Get(kCards));
                m_entries.clear();
                break;
            case UiChSelectorRename: {
                const GcRenameResult rename = UiChSelectorRename.Read(data);
                for (Entry& entry : m_entries)
                    if (entry.name == rename.oldName.text) entry.name = rename.newName.text;
                break;
            }
            default: return false;
        }
        return true;
    }

    void Add(const UiChCard& card) {
        m_entries.push_back(card.character ? Entry{card.character->name.text, card.model,
                                                   UiPortrait::MakeBackground(BackgroundFile(*card.character))}
                                           : Entry{});
        CardSelectAddCard(Get(kCards), {m_empty});
        // If the device can't draw portraits, the cards show names: otherwise they would all look alike.
        if (card.character && m_portraits.empty())
            CardSelectSetCardText(Get(kCards),
                                  {int32_t(m_entries.size()) - 1, TextEncodePlain(card.character->name.text)});
    }

    void Select(std::u16string_view name) const {
        if (name.empty()) return CardSelectSetSelection(Get(kCards), -1);
        const auto found = std::ranges::find(m_entries, name, &Entry::name);
        if (found != m_entries.end()) CardSelectSetSelection(Get(kCards), int32_t(found - m_entries.begin()));
    }

    std::vector<Entry> m_entries;  // by card
    Owned<HGrMaterial> m_empty;
    std::vector<UiPortrait> m_portraits;  // one for each visible card; empty if the device can't draw them
};

}  // namespace

UserWord UiChSelectorProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ChSelector>(msg, data, result);
}
