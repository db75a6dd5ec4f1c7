// Opens and closes the windows in the tables, and places them and the HUD where the player has put them.
#include "Client/Char/ChCliRequests.h"
#include "Ui/Game/Camera/GmWalk.h"
#include "Ui/Game/GmViewParts.h"
#include "View/Agent/AvApi.h"

namespace {

AgentId s_npcOfWindows = 0;

// The HUD's parts in the order in which the options list them. Where their move handles overlap, the later one is on
// top.
constexpr GmChild kHudOrder[] = {
    kGmBundle,       kGmChat,          kGmCompass,         kGmDamageMonitor, kGmDistrict,    kGmDownloadStatus,
    kGmEffects,      kGmLevelProgress, kGmMissionProgress, kGmMissionStatus, kGmObserveAuto, kGmObservedParties,
    kGmNpcDialogue1, kGmNpcDialogue2,  kGmBlurb,           kGmHint,          kGmNotifyText,  kGmSkillBar,
    kGmSkillMonitor, kGmSkillUpkeep,   kGmSkillWarmup,     kGmStartMenuBar,  kGmEnergy,      kGmHealth,
    kGmTarget,       kGmTradeButton,   kGmWeaponBar};

const GmWindowDesc& GetWindow(GmChild id) {
    const GmWindowDesc* window = GmViewFindWindow(id);
    EdCheck(window);
    return *window;
}

uint32_t GetStyle(GmWindowKind kind) {
    return kind == kGmDocked ? 0 : kind == kGmModal ? kFrTopLevel | kFrModal : kFrTopLevel;
}

void Entitle(HFrame frame, const GmWindowDesc& window) {
    if (window.title != kTextNone) FrameSetTitle(frame, TextEncodeId(window.title));
    if (window.command != kCmdNone) FrameSetShortcutText(frame, GmCommandGetKeyName(window.command));
}

void RestorePlacement(HFrame frame, const GmWindowDesc& window) {
    if (window.preference == kGmNoPreference) return;
    FrameSetPlacementRecord(frame, PrefWindowToFrame(PrefGetWindow(window.preference)));
    // Forgets a size that the player can't change.
    if (!(window.dialogFlags & kUiDlgSizesWidth)) FrameSetWidth(frame, 0);
    if (!(window.dialogFlags & kUiDlgSizesHeight)) FrameSetHeight(frame, 0);
}

void SavePlacement(HFrame frame) {
    const GmWindowDesc* window = FrameGetParent(frame) == GmViewFrame() ? GmViewFindWindow(FrameGetId(frame)) : nullptr;
    if (window && window->preference != kGmNoPreference)
        PrefSetWindow(window->preference, PrefGetWindowMerged(window->preference, FrameGetPlacementRecord(frame)));
}

void PlaceElement(const GmHudElement& element) {
    const HFrame frame = GmViewGet(element.id);
    if (!frame) return;
    const PrefWindowRecord record = PrefGetWindow(element.preference);
    FrameSetPlacementRecord(frame, PrefWindowToFrame(record));
    GmViewSetChildHidden(element.id, kGmHiddenByPlayer, !element.isRequired && !(record.flags & kPrefWindowOpen));
}

void OnWindowPreference(const PrefWindowChange& change) {
    for (const GmHudElement& element : GmHudElementTable())
        if (element.preference == change.index) PlaceElement(element);
}

// Leaves the trade open: closing its window would cancel it.
void CloseAllWindows(GmKey) {
    GmViewForEach(&GmTopic::windows, [](const GmWindowDesc& window) {
        if (const HFrame frame = GmViewGet(window.id); frame && window.id != kGmTrade) FrameClose(frame);
    });
}

// Called when the character begins an action. Unless that is about the NPC whose windows are open, the player has
// turned to something else.
void OnOwnMoveCancelled() {
    if (AvSelectGetTarget() != s_npcOfWindows) GmViewCloseNpcWindows();
    GmWalkStopAutoRun();  // the character may have stopped to use a skill, which a complete stop would interrupt
}

}  // namespace

const GmWindowDesc* GmViewFindWindow(int32_t id) {
    const GmWindowDesc* found = nullptr;
    GmViewForEach(&GmTopic::windows, [&](const GmWindowDesc& window) {
        if (window.id == id) found = &window;
    });
    return found;
}

HFrame GmViewOpenWindow(GmChild id, const void* data) {
    const GmWindowDesc& window = GetWindow(id);
    if (!window.proc) return 0;
    if (window.kind == kGmRemembered) PrefSetWindowOpen(window.preference, true);
    if (const HFrame open = GmViewGet(id); open && !data) {
        FrameActivate(open);
        return open;
    }
    GmViewDestroy(id);

    const HFrame frame = GmViewAddChild(id, window.proc, GetStyle(window.kind), UserWord(data), window.name);
    if (!FrameIsValid(frame)) return 0;
    FrameHandlerPush(frame, UiCtlDlgProc, window.dialogFlags);
    Entitle(frame, window);
    GmViewPlaceChildren(u"GmView-Dialog");
    GmViewPlaceTradeAndBags();
    RestorePlacement(frame, window);
    return frame;
}

void GmViewCloseWindow(GmChild id) {
    if (const GmWindowDesc& window = GetWindow(id); window.kind == kGmRemembered)
        PrefSetWindowOpen(window.preference, false);
    GmViewDestroy(id);
}

HFrame GmViewToggleWindow(GmChild id, const void* data) {
    if (!GmViewGet(id)) return GmViewOpenWindow(id, data);
    GmViewCloseWindow(id);
    return 0;
}

void GmViewCloseNpcWindows() {
    GmViewCloseWindow(kGmNpcWindow);
    GmViewCloseWindow(kGmVendorDialogue);
}

void GmViewBindNpcWindowsTo(AgentId npc) { s_npcOfWindows = npc; }

// Opens the windows in the order of their ids, which decides how they overlap: later windows lie on top.
void GmViewReopenWindows() {
    for (int32_t id = 0; id < kGmChildCount; ++id) {
        const GmWindowDesc* window = GmViewFindWindow(id);
        if (window && window->kind == kGmRemembered && window->entry != kGmEntryNone &&
            PrefGetWindowOpen(window->preference) && GmStartMenuEntryAvailable(window->entry))
            GmViewOpenWindow(window->id);
    }
}

void GmViewRefreshWindowTitles() {
    GmViewForEach(&GmTopic::windows, [](const GmWindowDesc& window) {
        if (const HFrame frame = GmViewGet(window.id)) Entitle(frame, window);
    });
}

void GmViewCreateHud() {
    GmViewForEach(&GmTopic::hud, [](const GmHudDesc& part) {
        const GmHudOptions& options = part.options;
        if (!part.proc || !(part.role & GmViewGetPlayerRole()) || (options.isWanted && !options.isWanted())) return;
        const uint32_t style = options.getStyle ? options.getStyle() : options.style;
        const HFrame frame = GmViewAddChild(part.id, part.proc, style, options.createParam, part.name);
        if (part.title != kTextNone) FrameSetTitle(frame, TextEncodeId(part.title));
        FrameSetSortKey(frame, options.sortKey);
        if (options.setUp) options.setUp(frame);
    });
}

std::vector<GmHudElement> GmHudElementTable() {
    const GmPlayerRole role = GmViewGetPlayerRole();
    std::vector<GmHudElement> elements;
    GmViewForEach(&GmTopic::hud, [&](const GmHudDesc& part) {
        const uint32_t preference = role == kGmObserving ? part.options.observerPreference : part.preference;
        // Players always see the mission status, but observers may hide it.
        const bool mayBeHidden = role == kGmObserving && part.id == kGmMissionStatus;
        const bool isRequired = part.options.isRequired && !mayBeHidden;
        if (preference != kGmNoPreference) elements.push_back({part.id, preference, isRequired, part.title});
    });
    std::ranges::sort(elements, {},
                      [](const GmHudElement& element) { return std::ranges::find(kHudOrder, element.id); });
    return elements;
}

void GmHudPlaceAll() {
    for (const GmHudElement& element : GmHudElementTable()) PlaceElement(element);
}

extern const GmTopic kGmWindowTopic = {
    .commands = {{kCmdCloseWindows, kGmAlways, CloseAllWindows}},
    .notices =
        {
            GmOn(kUiDlgPlaced, SavePlacement),
            GmOn(kPrefWindowChanged, OnWindowPreference),
            GmOn(kChCliOwnMoveCancelled, OnOwnMoveCancelled),
        },
    .prepare = [] { s_npcOfWindows = 0; },
};
