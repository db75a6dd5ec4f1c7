// The choices for a new character so far. The pages set them, and the notices below report the changes.
//
// The game server applies the profession and the dyes. It gets one request at a time, and none while the player is
// still clicking through the choices.
#pragma once

#include <array>
#include <bitset>
#include <optional>

#include "Client/CharData.h"
#include "Const/ConstItem.h"
#include "Const/ConstLooks.h"
#include "Engine/Frame/FrNotice.h"
#include "Engine/Frame/FrTypes.h"

enum CrPage : uint32_t { kCrChapter, kCrProfession, kCrSex, kCrAppearance, kCrBody, kCrName, kCrPages };

// What the character wears, in the order of the colour pickers. Only the first five slots can be dyed.
constexpr std::array kCrSlots = {kEquipHead, kEquipChest,    kEquipLegs,   kEquipHands,
                                 kEquipFeet, kEquipMainHand, kEquipOffHand};
constexpr uint32_t kCrHeadSlot = 0, kCrDyedSlots = 5;

constexpr UiEventCode<AppearanceField> kCrLooksChanged{0x20000000};
constexpr UiEventCode<> kCrSexChanged{0x20000001}, kCrChapterSet{0x20000002}, kCrCanCreateChanged{0x20000003};
constexpr UiEventCode<uint32_t> kCrItemChanged{0x20000004};  // data: an index into kCrSlots
constexpr UiEventCode<> kCrHeadgearToggled{0x20000005}, kCrProfessionChanged{0x20000006}, kCrPageChanged{0x20000008};

class CrContext {
public:
    CrContext(bool isForArena, HFrame pregame);
    // Sends a choice that the server hasn't got yet, as soon as it may. Call this once per rendered frame.
    void SendNextUnsentIfDue();

    HFrame Pregame() const { return m_pregame; }
    bool IsPvp() const { return m_isForArena; }

    CrPage GetPage() const { return m_page; }
    void SetPage(CrPage page);
    uint32_t GetChapter() const { return m_chapter; }                       // from 1; 0: none yet
    uint32_t GetCampaign() const { return m_chapter ? m_chapter - 1 : 0; }  // from 0, as in the appearance word
    void SetChapter(uint32_t chapter);
    uint32_t GetSex() const { return m_sex; }
    void SetSex(uint32_t sex);

    uint32_t GetProfession() const { return m_profession; }  // as the server last confirmed it
    // The profession that the player has chosen. The server may not have confirmed it yet.
    uint32_t GetChosenProfession() const { return m_unsentProfession.value_or(m_askedProfession); }
    bool IsProfessionAvailable(uint32_t profession) const;
    void RequestProfession(uint32_t profession);

    AppearanceWord GetAppearanceWord() const { return GetAppearanceWordOfSex(m_sex); }
    AppearanceWord GetAppearanceWordOfSex(uint32_t sex) const { return m_looks[GetCampaign()][sex][m_profession]; }
    // `index` is a choice as in CrLooks.h, or the height.
    void SetAppearanceField(AppearanceField field, uint32_t index);

    uint32_t GetSlotItem(uint32_t slot) const;
    uint32_t GetSlotColour(uint32_t slot) const { return m_dyes[slot]; }
    void SetSlotColour(uint32_t slot, uint32_t dye);
    bool IsSlotBusy(uint32_t slot) const { return m_dyesUnsent[slot] || m_dyesAwaited[slot]; }
    bool ShowsHeadgear() const { return m_showsHeadgear; }
    void ShowHeadgear(bool isShown);

    void SetNameAccepted(bool isAccepted);
    bool CanCreate() const { return m_hasName && !m_awaits && m_dyesUnsent.none() && !m_unsentProfession; }
    bool IsCreated() const { return m_isCreated; }
    void SetCreated() { m_isCreated = true; }

private:
    bool MayAsk() const { return !m_isCreated && !m_awaits; }
    void SendProfession(uint32_t profession);
    void SendDye(uint32_t slot);
    void OnServerConfirmedProfession(uint32_t profession);
    void OnServerReportedItem(uint32_t item, bool isWorn);
    void PlayProfessionTheme() const;
    void TellIfCanCreateChanged();

    HFrame m_pregame;
    bool m_isForArena;
    CrPage m_page = kCrChapter;
    uint32_t m_chapter = 0, m_sex, m_profession = 1;
    AppearanceWord m_looks[kConstLooksSets][2][kConstProfessions] = {};  // by campaign, sex and profession
    std::array<uint32_t, kCrSlots.size()> m_items = {}, m_dyes;
    bool m_showsHeadgear = false, m_hasName = false, m_isCreated = false;

    bool m_awaits = false;                       // an answer from the server is pending
    uint32_t m_askedProfession = 1;              // the profession that was last requested or confirmed
    std::optional<uint32_t> m_unsentProfession;  // not requested yet
    std::bitset<kCrSlots.size()> m_dyesUnsent;   // not requested yet
    std::bitset<kCrSlots.size()> m_dyesAwaited;  // requested, but not confirmed yet
    uint32_t m_professionTime, m_dyeTime;        // when each was last changed, in ms
    bool m_couldCreate = false;
    NoticeListener m_listener;
};
