// The windows for the party, quests, maps, merchants and templates. They are placeholders, which only say that this
// version of the game doesn't have these windows. The rules for opening and closing them are the real ones.
#include "Client/Char/ChCliDialog.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Client/Party/PyCliEntry.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlText.h"
#include "Ui/Game/GmViewParts.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

namespace {

enum : TextId {
    kTextObserveAuto = 743,
    kTextObservedParties = 744,
    kTextObserve = 827,
    kTextAreaMap = 851,
    kTextParty = 855,
    kTextQuests = 1116,
    kTextScores = 1151,
    kTextItemCreation = 50515,
    kTextEquipTemplate = 50525,
    kTextSkillTemplate = 50526,
    kTextSaveEquip = 50530,
    kTextSaveSkill = 50531,
    kTextPartySearch = 52266,
    kTextTemplates = 54203,
    kTextMinions = 88052,
    kTextMissing = 100201,
};

HFrame AddApology(HFrame parent, int32_t id, uint32_t style) {
    const HFrame text = FrameCreate(parent, style | kCtlTextIsCentered | kCtlTextIsMiddle, id, CtlTextProc,
                                    UserWord(TextEncodeId(kTextMissing)));
    CtlTextSetColor(text, kUiText);
    return text;
}

class Placeholder : public UiWindow {
    static constexpr uint32_t kWidth = 300, kHeight = 100;

    void OnCreate(UserWord) override {
        AddApology(Frame(), 0, kFrFillsParent);
        FrameSetMinSize(Frame(), kWidth, kHeight);
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = {kWidth, kHeight}; }
};

GmWindowDesc Passing(GmChild id, const char16_t* name, uint32_t dialogFlags, TextId title, uint32_t command = kCmdNone,
                     uint32_t preference = kGmNoPreference) {
    return {id, UiWindowProc<Placeholder>, name, dialogFlags, kGmPassing, title, command, kGmEntryNone, preference};
}

GmWindowDesc Remembered(GmChild id, const char16_t* name, TextId title, uint32_t command, GmStartMenuEntry entry,
                        uint32_t preference) {
    return {id, UiWindowProc<Placeholder>, name, kGmSizable, kGmRemembered, title, command, entry, preference};
}

// Whether the world map is open, and covers everything else.
enum class WorldMapState { kClosed, kOpening, kCovering };
WorldMapState s_worldMapState = WorldMapState::kClosed;

class WorldMap : public UiWindow {
public:
    enum Notify : uint32_t { kWantsToClose = kFrFirstOwnNotify, kHasOpened };
    static constexpr float kFadeSeconds = 0.3f;
    static constexpr uint32_t kFadedIn = 0;  // a timer, started by OpenWorldMap

private:
    enum Child : int32_t { kText, kBack };

    void OnCreate(UserWord) override {
        AddApology(Frame(), kText, kFrArrangedByParent);
        FrameCreate(Frame(), kFrArrangedByParent | kUiBtnHasFace, kBack, UiCtlBtnProc,
                    UserWord(TextEncodeId(kTextBack)));
        FrameKeyRegister(Frame(), kKeyEscape, kFrKeyFirst);
        FrameSetAlpha(Frame(), 0);
    }
    void OnPaint(const FrPaint& content) override {
        // A picture of the loading screen stands in for the map.
        constexpr UiPictureFile kHarbour = {134761, {512, 256}};
        if (content.Wants(kFrLayerFace)) UiDrawPicture(Frame(), content.outer, kHarbour, kFrLayerFace);
    }
    void OnArrange(const FrArrange& area) override {
        constexpr Vec2 kButton = {160, 44};
        FrameSetRect(Get(kText), {0, area.height / 2}, {area.width, 60});
        FrameSetRect(Get(kBack), {(area.width - kButton.x) / 2, area.height / 2 - kButton.y}, kButton);
    }
    void OnTimer(const FrTimer&) override { FrameNotifyParent(Frame(), kHasOpened); }
    // Only Escape arrives here: it is registered, and the map never has the focus.
    void OnKeyDown(const FrameKeyMsg&) override { FrameNotifyParent(Frame(), kWantsToClose); }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kBack && notify.code == kCtlBtnActivated) FrameNotifyParent(Frame(), kWantsToClose);
    }
};

void OpenWorldMap() {
    HFrame map = GmViewGet(kGmWorldMap);  // a map that is still fading out comes back
    if (!map) map = GmViewAddChild(kGmWorldMap, UiWindowProc<WorldMap>, kFrTopLevel | kFrFillsParent);
    s_worldMapState = WorldMapState::kOpening;
    FrameActivate(map);
    FrameFadeIn(map, WorldMap::kFadeSeconds);
    FrameSetTimer(map, WorldMap::kFadedIn, WorldMap::kFadeSeconds);
}

void CoverWorld() {
    s_worldMapState = WorldMapState::kCovering;
    GmViewHideHud(kGmHiddenByWorldMap, true);
}

void CloseWorldMap() {
    const bool wasCovering = GmViewIsCoveredByWorldMap();
    s_worldMapState = WorldMapState::kClosed;
    if (wasCovering) GmViewHideHud(kGmHiddenByWorldMap, false);
    FrameKillAllTimers(GmViewGet(kGmWorldMap));
    FrameFadeOutAndDestroy(GmViewGet(kGmWorldMap), WorldMap::kFadeSeconds);
}

void ToggleWorldMap(GmKey) {
    if (s_worldMapState == WorldMapState::kClosed)
        OpenWorldMap();
    else
        CloseWorldMap();
}

void ToggleParty(GmKey) {
    if (MsCliGetInstanceType() == kInstanceTown)
        GmViewToggleWindow(kGmPartySearch);
    else if (GmViewGet(kGmPartyWindow) ||  // an open window can always be closed
             PyCliGetOwnPartyId() || MsCliIsObserving())
        GmViewToggleWindow(kGmPartyWindow);
}

void Observe(GmKey) {
    constexpr TextId kTextLeaveObserving = 830;
    if (MsCliIsObserving())
        GmViewAsk(kGmLeaveObserving, TextEncodeId(kTextLeaveObserving), kDlgMsgHasYesNo | kDlgMsgHasIcon1);
    else
        GmViewToggleWindow(kGmObserveSelect);
}

void ToggleItemCreation(GmKey) {
    if (ChCliOwnIsForArena() && MsCliGetInstanceType() == kInstanceTown) GmViewToggleWindow(kGmItemCreation);
}

template <GmChild kWindow>
void ToggleTemplates(GmKey) {
    constexpr bool kIsEquipment = kWindow == kGmTemplateLoadEquip || kWindow == kGmTemplateSaveEquip;
    constexpr bool kIsLoading = kWindow == kGmTemplateLoadEquip || kWindow == kGmTemplateLoadSkill;
    if (kIsEquipment && !ChCliOwnIsForArena()) return;
    const bool canOpen = !kIsLoading || MsCliGetInstanceType() != kInstanceField;  // nothing can be loaded in the field
    if (canOpen || GmViewGet(kWindow)) GmViewToggleWindow(kWindow);
}

void OnVendor(const ChCliVendor& vendor) {
    constexpr uint32_t kOnlyTalks = 6;
    const GmChild id = vendor.kind == kOnlyTalks ? kGmVendorDialogue : kGmVendor;
    if (vendor.isVendorNew) {
        GmViewCloseWindow(id);  // GmViewCloseNpcWindows leaves kGmVendor open, but this NPC needs a new window
        GmViewCloseNpcWindows();
        GmViewBindNpcWindowsTo(vendor.agent);
    }
    const CodedString name = ChCliAgentGetNameText(vendor.agent);
    FrameSetTitle(GmViewOpenWindow(id), name && *name ? name : TextEncodeId(kTextUnknown));
}

// Opens the window in which the leader chooses a battle.
void OpenBattleChoiceIfLeader() {
    if (PyCliIsLeader()) GmViewOpenWindow(kGmPartyBattle);
}

void ShowBlank(GmChild id, const char16_t* name) {
    if (!GmViewGet(id)) GmViewAddChild(id, GmBlankProc, 0, 0, name);
}

}  // namespace

bool GmViewIsCoveredByWorldMap() { return s_worldMapState == WorldMapState::kCovering; }

extern const GmTopic kGmPlaceholderTopic = {
    .hud =
        {
            // id, procedure, name, title, role, preference, options
            {kGmObserveAuto, GmBlankProc, u"ObserveAuto", kTextObserveAuto, kGmObserving, kGmNoPreference,
             GmHudOptions{.observerPreference = kGmPrefObserveAuto}},
            {kGmObservedParties, GmBlankProc, u"ObservedPartiesHud", kTextObservedParties, kGmObserving,
             kGmNoPreference, GmHudOptions{.observerPreference = kGmPrefObservedParties, .sortKey = -3}},
        },
    // Where two windows name the same command, `commands` decides which of them the key opens.
    .windows =
        {
            Remembered(kGmMapWindow, u"MapWindow", kTextAreaMap, kCmdMapWindow, kGmEntryMapWindow, kGmPrefMapWindow),
            Remembered(kGmObserveSelect, u"ObserveSelect", kTextObserve, kCmdObserve, kGmEntryObserve,
                       kGmPrefObserveSelect),
            Remembered(kGmMinions, u"PartyMinions", kTextMinions, kCmdMinions, kGmEntryNone, kGmPrefMinions),
            Remembered(kGmPartySearch, u"PartySearch", kTextPartySearch, kCmdParty, kGmEntryPartySearch,
                       kGmPrefPartySearch),
            Remembered(kGmQuestLog, u"Quest", kTextQuests, kCmdQuestLog, kGmEntryQuestLog, kGmPrefQuestLog),
            Remembered(kGmScoreChart, u"ScoreChart", kTextScores, kCmdScoreChart, kGmEntryScoreChart,
                       kGmPrefScoreChart),
            Passing(kGmPartyWindow, u"Party", kGmFixed, kTextParty, kCmdParty, kGmPrefPartyWindow),
            Passing(kGmPartyBattle, u"PartyBattle", kGmSizable, kTextParty, kCmdNone, kGmPrefPartyBattle),
            Passing(kGmItemCreation, u"PvpItemCreate", kGmSizable, kTextItemCreation, kCmdItemCreation,
                    kGmPrefItemCreation),
            Passing(kGmTemplateCodeEquip, u"TempltCodeEquip", kGmFixed, kTextEquipTemplate, kCmdLoadEquipment),
            Passing(kGmTemplateCodeSkill, u"TempltCodeSkill", kGmFixed, kTextSkillTemplate, kCmdLoadSkills),
            Passing(kGmTemplateLoadEquip, u"TempltLoadEquip", kGmSizable, kTextEquipTemplate, kCmdLoadEquipment,
                    kGmPrefTemplateLoad),
            Passing(kGmTemplateLoadSkill, u"TempltLoadSkill", kGmSizable, kTextSkillTemplate, kCmdLoadSkills,
                    kGmPrefTemplateLoad),
            Passing(kGmTemplateManage, u"TempltManage", kGmSizable, kTextTemplates, kCmdManageTemplates,
                    kGmPrefTemplateManage),
            Passing(kGmTemplateSaveEquip, u"TempltSaveEquip", kGmSizable, kTextSaveEquip, kCmdSaveEquipment,
                    kGmPrefTemplateSaveEquip),
            Passing(kGmTemplateSaveSkill, u"TempltSaveSkill", kGmSizable, kTextSaveSkill, kCmdSaveSkills,
                    kGmPrefTemplateSaveSkill),
            Passing(kGmVendor, u"Vendor", kGmSizable, kTextNone, kCmdNone, kGmPrefVendor),
            Passing(kGmVendorDialogue, u"NPCInteract", kGmFixed, kTextNone),
        },
    .commands =
        {
            {kCmdWorldMap, kGmAlways, ToggleWorldMap},
            {kCmdParty, kGmAlways, ToggleParty},
            {kCmdObserve, kGmAlways, Observe},
            {kCmdMinions, kGmPlaying, [](GmKey) { GmViewToggleWindow(kGmMinions); }},
            {kCmdItemCreation, kGmAlways, ToggleItemCreation},
            {kCmdLoadEquipment, kGmAlways, ToggleTemplates<kGmTemplateLoadEquip>},
            {kCmdLoadSkills, kGmAlways, ToggleTemplates<kGmTemplateLoadSkill>},
            {kCmdManageTemplates, kGmAlways, ToggleTemplates<kGmTemplateManage>},
            {kCmdSaveEquipment, kGmAlways, ToggleTemplates<kGmTemplateSaveEquip>},
            {kCmdSaveSkills, kGmAlways, ToggleTemplates<kGmTemplateSaveSkill>},
        },
    .children =
        {
            {kGmWorldMap, WorldMap::kHasOpened, [](const FrNotify&) { CoverWorld(); }},
            {kGmWorldMap, WorldMap::kWantsToClose, [](const FrNotify&) { CloseWorldMap(); }},
            {kGmLeaveObserving, kDlgMsgYes, [](const FrNotify&) { FrameBroadcast(kUiTravelBack); }},
        },
    .notices =
        {
            GmOn(kChCliVendorOpened, OnVendor),
            // The store has no window. Instead, the player is asked to leave for the character selection.
            GmOn(kChCliOpenStore, [] { FrameBroadcast(kUiAskLeave, true); }),
            GmOn(kChCliOpenSummary, [] { ShowBlank(kGmScoreSummary, nullptr); }),
            GmOn(kPartyOtherMissionOffered, [] { ShowBlank(kGmRedirect, u"DlgRedirect"); }),
            GmOpensOn(kPartyIsToChooseAMap, kGmMapWindow),
            GmOn(kGmOpenPartyBattle, OpenBattleChoiceIfLeader),
            // While the leader is choosing a battle, the party waits. The window comes back when the waiting ends, or
            // when the party couldn't enter a battle and goes on waiting.
            GmOn(kPartyChoosingBattleChanged,
                 [](bool isOn) {
                     if (!isOn) OpenBattleChoiceIfLeader();
                 }),
            GmOn(kPartyEnteringChanged,
                 [](bool isEntering) {
                     if (!isEntering && PyCliIsChoosingBattle()) OpenBattleChoiceIfLeader();
                 }),
            GmOn(kPartyLockChanged,
                 [](bool isLocked) {
                     if (isLocked) GmViewCloseWindow(kGmPartySearch);
                 }),
            GmOn(kGmTogglePartySearch, [] { GmViewToggleWindow(kGmPartySearch); }),
            GmOn(kGmShowTemplate,
                 [](const GmTemplateCode& code) {
                     GmViewOpenWindow(code.isEquipment ? kGmTemplateCodeEquip : kGmTemplateCodeSkill, &code);
                 }),
        },
    .prepare = [] { s_worldMapState = WorldMapState::kClosed; },
};
