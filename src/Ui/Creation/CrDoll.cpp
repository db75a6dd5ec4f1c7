// Dresses the new character in the scene: CrDollProc of CrPages.h.
#include <set>

#include "Base/rtl/Log.h"
#include "Client/Item/ItCli.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlText.h"
#include "Ui/Characters/UiChModelList.h"
#include "Ui/Characters/UiPregame.h"
#include "Ui/Creation/CrPages.h"
#include "Ui/Kit/UiPicture.h"

namespace {

UiImages s_slotIcons(1080036, {32, 32}, {128, 64}, 8);

bool IsWeapon(EquipSlot slot) { return slot == kEquipMainHand || slot == kEquipOffHand; }

// Shows an icon for each piece of armour whose files are being downloaded.
class Download : public UiWindow {
public:
    static constexpr CtlMessage<void(EquipSlot)> Add{64}, Remove{65};
    static void LoadShared() { s_slotIcons.Load(); }
    static void ReleaseShared() { s_slotIcons.Release(); }

private:
    static constexpr int32_t kLabel = 0;
    static constexpr float kFadeSeconds = 0.5f, kIconSize = 24, kGap = 4, kIconStep = kIconSize + kGap;
    struct Entry {
        EquipSlot slot;
        float x;
    };
    static int32_t IconOf(EquipSlot slot) { return int32_t(slot) + 1; }  // the icon's id; 0 is the label's

    void OnCreate(UserWord) override {
        constexpr TextId kTextLoading = 684;
        FrameIgnoreMouse(Frame());
        FrameSetAlpha(FrameCreate(Frame(), kCtlTextIsMiddle, kLabel, CtlTextProc, UserWord(TextEncodeId(kTextLoading))),
                      0);
        FrameSubscribe(Frame(), kFrPreDraw);
    }
    void OnArrange(const FrArrange& arrange) override {
        FrameSetRect(Get(kLabel), {}, {FrameMeasure(Get(kLabel), arrange.ClientSize()).x, kIconSize});
    }

    float PlaceOf(size_t index) const {
        return FrameGetPlacement(Get(kLabel)).size.x + kGap + kIconStep * float(index);
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        const EquipSlot slot = Add.Read(data);  // both messages carry a slot
        const auto found = std::ranges::find(m_entries, slot, &Entry::slot);
        if (code == Add && found == m_entries.end() && !IsWeapon(slot)) {
            const CtlImageListPicture icon = {s_slotIcons.List(), slot};
            DestroyChild(IconOf(slot));
            FrameFade(FrameCreate(Frame(), 0, IconOf(slot), CtlImageListProc, UserWord(&icon)), kFrFadeFromStart, 0, 1,
                      kFadeSeconds);
            m_entries.push_back({slot, PlaceOf(m_entries.size())});
        } else if (code == Remove && found != m_entries.end()) {
            FrameFadeOutAndDestroy(Get(IconOf(slot)), kFadeSeconds);
            m_entries.erase(found);
        } else {
            return true;
        }
        const float alpha = m_entries.empty() ? 0 : 1;
        FrameFade(Get(kLabel), 0, 1 - alpha, alpha, kFadeSeconds);
        return true;
    }

    void OnPreDraw(float seconds) override {
        for (size_t i = 0; i < m_entries.size(); ++i) {
            Entry& entry = m_entries[i];
            entry.x += std::clamp(PlaceOf(i) - entry.x, -kIconStep * seconds, kIconStep * seconds);
            FrameSetRect(Get(IconOf(entry.slot)), {entry.x, 0}, {kIconSize, kIconSize});
        }
    }

    std::vector<Entry> m_entries;
};

class Doll : public CrWindow {
    static constexpr int32_t kDownload = 0;

    void Build() override {
        // Lets textures be updated without a time limit, so that the player's changes appear at once.
        GrTextureSetBudget(false);
        FrameIgnoreMouse(Frame());
        FrameCreate(Frame(), 0, kDownload, UiWindowProc<Download>, 0, u"Download");
        FrameSetForm(Frame(), u"CharCreate-Doll");
        FrameSubscribe(Frame(), kFrPreDraw);
        Listen(kCrLooksChanged, &Doll::ShowLooks);
        Listen(kCrSexChanged, &Doll::ShowLooks);
        Listen(kCrItemChanged, [this](uint32_t slot) { Dress(slot); });
        Listen(kCrHeadgearToggled, [this] { Dress(kCrHeadSlot); });
        Listen(kCrPageChanged, &Doll::DressAll);
        ShowLooks();
    }
    void OnDestroy() override { GrTextureSetBudget(true); }
    void OnShow(bool isShown) override { UiPregameShowNew(m_context->Pregame(), isShown); }

    // A different campaign, sex or profession means a new body, which has to be dressed again.
    void ShowLooks() {
        const std::array kind = {m_context->GetCampaign(), m_context->GetSex(), m_context->GetProfession()};
        UiPregameSetNewLooks(m_context->Pregame(), m_context->GetAppearanceWord());
        if (Assign(m_kind, kind)) DressAll();
    }

    void DressAll() {
        for (uint32_t slot = 0; slot < kCrSlots.size(); ++slot) Dress(slot);
    }

    // Weapons and headgear are only shown on the body page. On the others they would hide what the player changes
    // there.
    void Dress(uint32_t slot) {
        if (m_context->IsSlotBusy(slot)) return;  // kCrItemChanged follows when the item has its dye
        const EquipSlot place = kCrSlots[slot];
        uint32_t item = m_context->GetSlotItem(slot);
        if (item && !ItCliItemExists(item)) {
            LogPrintf(kLogProblem, "Invalid item id %u set on slot %u", item, place);
            item = 0;
        }
        const bool waits = item && !IsReady(item);
        m_waiting[slot] = waits;
        if (waits)
            Download::Add(Get(kDownload), place);
        else
            Download::Remove(Get(kDownload), place);
        const bool isBodyPage = m_context->GetPage() == kCrBody;
        bool isSeen = true;
        if (IsWeapon(place)) isSeen = isBodyPage;
        if (place == kEquipHead) isSeen = isBodyPage && m_context->ShowsHeadgear();
        UiPregameSetNewItem(m_context->Pregame(), {isSeen && !waits ? item : 0, place});
    }

    bool IsReady(uint32_t item) {
        const ItItemInfo& info = ItCliItemGetInfo(item);
        std::vector<uint32_t> files;
        if (info.flags & kItemIsComposite)
            CpsCollectManifestFiles({&info.file, 1}, files);
        else
            files.push_back(info.file);
        const bool isFirstTime = m_requested.insert(info.file).second;
        return UiFilesAreHere(files, isFirstTime);
    }

    void OnPreDraw(float) override {
        if (m_context->IsCreated()) return;
        for (uint32_t slot = 0; slot < kCrSlots.size(); ++slot) {
            if (!m_waiting[slot]) continue;
            const uint32_t item = m_context->GetSlotItem(slot);
            if (!item || IsReady(item)) Dress(slot);
        }
    }

    std::array<uint32_t, 3> m_kind = {};
    std::bitset<kCrSlots.size()> m_waiting;  // slots whose files are missing
    std::set<uint32_t> m_requested;          // the items' files that have been requested
};

}  // namespace

UserWord CrDollProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Doll>(msg, data, result); }
