#include "Ui/Creation/CrContext.h"

#include "Base/rtl/Assign.h"
#include "Base/rtl/Random.h"
#include "Base/rtl/Time.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Item/ItCli.h"
#include "Engine/Sound/Sound.h"
#include "Settings/Pref.h"
#include "Ui/Characters/UiChModel.h"
#include "Ui/Creation/CrLooks.h"

namespace {

constexpr uint32_t kProfessionRestMs = 50, kDyeRestMs = 500;

bool HasRested(uint32_t since, uint32_t ms) { return TimeGetMs() - since >= ms; }

// A new character's weapon bar shows one weapon set, or two in the arenas.
void ResetWeaponSetPrefs(bool isForArena) {
    PrefSetFlag(kPrefShowWeaponSet0, true);
    PrefSetFlag(kPrefShowWeaponSet0 + 1, isForArena);
    for (uint32_t set : {2u, 3u}) PrefSetFlag(kPrefShowWeaponSet0 + set, false);
}

}  // namespace

CrContext::CrContext(bool isForArena, HFrame pregame)
    : m_pregame(pregame),
      m_isForArena(isForArena),
      m_sex(RandomGetU32() & 1),
      // The first requests needn't wait.
      m_professionTime(TimeGetMs() - kProfessionRestMs),
      m_dyeTime(TimeGetMs() - kDyeRestMs) {
    ResetWeaponSetPrefs(isForArena);
    TextSetGender(m_sex);
    for (uint32_t campaign = 0; campaign < kConstLooksSets; ++campaign)
        for (uint32_t sex = 0; sex < 2; ++sex)
            for (uint32_t profession = 1; profession < kConstProfessions; ++profession)
                m_looks[campaign][sex][profession] = CrRandomLooks(campaign, sex, profession);
    m_dyes.fill(kUiStartDyes[RandomGetU32() % kUiStartDyes.size()]);

    m_listener.Listen(kChCliProfessionsChanged, [this](const ChCliProfessions& now) {
        if (now.agent == ChCliGetCreatedAgent()) OnServerConfirmedProfession(now.primary);
    });
    m_listener.Listen(kItemReplacedOld, [this](uint32_t item) { OnServerReportedItem(item, false); });
    for (auto notice : {kItemReplacedNew, kItemReplacedSame, kItemRenewed})
        m_listener.Listen(notice, [this](uint32_t item) { OnServerReportedItem(item, true); });
}

void CrContext::SendNextUnsentIfDue() {
    if (!MayAsk()) return;
    if (m_unsentProfession && HasRested(m_professionTime, kProfessionRestMs))
        SendProfession(*m_unsentProfession);
    else if (m_dyesUnsent.any() && HasRested(m_dyeTime, kDyeRestMs))
        SendDye(MathLowestSetBit(uint32_t(m_dyesUnsent.to_ulong())));
}

void CrContext::TellIfCanCreateChanged() {
    if (Assign(m_couldCreate, CanCreate())) FrameBroadcast(kCrCanCreateChanged);
}

void CrContext::SetPage(CrPage page) {
    EdCheck(page < kCrPages);
    if (!Assign(m_page, page)) return;
    FrameBroadcast(kCrPageChanged);
    PlayProfessionTheme();
}

void CrContext::PlayProfessionTheme() const {
    constexpr int32_t kProfessionMode = 4;
    constexpr uint32_t kThemes[] = {3179545506, 3217044200, 2218011830, 1130549704, 3350808198,
                                    1463000812, 2691222961, 3525988664, 3177866460, 3200533581};
    if (m_page == kCrProfession) SndSetMusicState(kProfessionMode, int32_t(kThemes[m_profession - 1]));
}

void CrContext::SetChapter(uint32_t chapter) {
    EdCheck(chapter <= kConstLooksSets);
    m_chapter = chapter;
    m_unsentProfession.reset();
    if (chapter) {
        // A profession that all chapters offer doesn't stay chosen.
        const bool keepsProfession = ConstCharGetProfessionChapter(m_profession) == chapter;
        m_unsentProfession = keepsProfession ? m_profession : 1;
        if (MayAsk()) SendProfession(*m_unsentProfession);
    }
    TellIfCanCreateChanged();
    FrameBroadcast(kCrChapterSet);
}

void CrContext::SetSex(uint32_t sex) {
    if (!Assign(m_sex, sex)) return;
    TextSetGender(sex);
    FrameBroadcast(kCrSexChanged);
}

bool CrContext::IsProfessionAvailable(uint32_t profession) const {
    const uint32_t chapter = ConstCharGetProfessionChapter(profession);
    return !chapter || chapter == m_chapter;
}

void CrContext::RequestProfession(uint32_t profession) {
    if (MayAsk() && HasRested(m_professionTime, kProfessionRestMs)) return SendProfession(profession);
    m_unsentProfession = profession;
    m_professionTime = TimeGetMs();
    TellIfCanCreateChanged();
}

void CrContext::SendProfession(uint32_t profession) {
    m_unsentProfession.reset();
    m_askedProfession = profession;
    m_professionTime = TimeGetMs();
    m_awaits = true;
    TellIfCanCreateChanged();
    constexpr uint32_t kArenas = 0;  // in place of a chapter
    ChCliChooseProfession(m_isForArena ? kArenas : m_chapter, profession);
    // The server gives the character new clothes, which have to be dyed again. The weapons are sent, too.
    for (uint32_t slot = 0; slot < kCrSlots.size(); ++slot) ItCliSendDyePreview(kCrSlots[slot], m_dyes[slot]);
}

void CrContext::OnServerConfirmedProfession(uint32_t profession) {
    m_awaits = false;
    if (profession && profession < kConstProfessions) {
        m_profession = m_askedProfession = profession;
        FrameBroadcast(kCrProfessionChanged);
        FrameBroadcast(kCrLooksChanged, kAppearanceProfession);
        PlayProfessionTheme();
    }
    TellIfCanCreateChanged();
}

void CrContext::SetAppearanceField(AppearanceField field, uint32_t index) {
    EdCheck(field != kAppearanceProfession && field != kAppearanceCampaign && field != kAppearanceBodyType);
    AppearanceWord& word = m_looks[GetCampaign()][m_sex][m_profession];
    const AppearanceWord chosen = CrWithChoice(word, field, index);
    if (Assign(word, chosen)) FrameBroadcast(kCrLooksChanged, field);
}

uint32_t CrContext::GetSlotItem(uint32_t slot) const {
    return ItCliInventoryExists() ? ItCliGetEquippedItemId(ItCliInventoryGetOwner(), kCrSlots[slot]) : 0;
}

void CrContext::SetSlotColour(uint32_t slot, uint32_t dye) {
    if (!Assign(m_dyes[slot], dye)) return;
    if (m_isForArena && !m_items[slot]) {
        m_dyesUnsent.reset(slot);  // other characters send dyes for empty slots, too
    } else if (MayAsk() && HasRested(m_dyeTime, kDyeRestMs)) {
        SendDye(slot);
    } else {
        m_dyesUnsent.set(slot);
        m_dyeTime = TimeGetMs();
    }
    TellIfCanCreateChanged();
}

void CrContext::SendDye(uint32_t slot) {
    m_dyesUnsent.reset(slot);
    m_dyesAwaited.set(slot);
    m_dyeTime = TimeGetMs();
    m_awaits = true;
    TellIfCanCreateChanged();
    ItCliSendDyePreview(kCrSlots[slot], m_dyes[slot]);
}

// Any notice about an item counts as the server's answer, even if the character doesn't wear that item.
void CrContext::OnServerReportedItem(uint32_t item, bool isWorn) {
    const EquipSlot worn = isWorn && ItCliItemExists(item) ? ItCliItemGetEquipSlot(item) : kEquipNone;
    m_awaits = false;
    for (uint32_t slot = 0; slot < kCrSlots.size(); ++slot) {
        const bool wasWornHere = m_items[slot] == item, isWornHere = kCrSlots[slot] == worn;
        if (!wasWornHere && !isWornHere) continue;
        m_items[slot] = isWornHere ? item : 0;
        m_dyesAwaited.reset(slot);
        FrameBroadcast(kCrItemChanged, slot);
    }
    TellIfCanCreateChanged();
}

void CrContext::ShowHeadgear(bool isShown) {
    if (Assign(m_showsHeadgear, isShown)) FrameBroadcast(kCrHeadgearToggled);
}

void CrContext::SetNameAccepted(bool isAccepted) {
    m_hasName = isAccepted;
    TellIfCanCreateChanged();
}
