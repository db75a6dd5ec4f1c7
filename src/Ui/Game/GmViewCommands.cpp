// Runs the commands of keys and of the start menu's entries.
#include <set>

#include "Ui/Game/Camera/GmWalk.h"
#include "Ui/Game/GmViewParts.h"
#include "Ui/Kit/UiEvents.h"
#include "View/Cinematic/CiCli.h"

namespace {

template <class Visitor>
void ForEachRow(uint32_t command, Visitor visitor) {
    GmViewForEach(&GmTopic::commands, [&](const GmCommandDesc& row) {
        const auto& [first, count] = row.commands;
        if (command >= first && command - first < count) visitor(row);
    });
}

void Run(uint32_t command, uint32_t modifiers) {
    bool hasRow = false;
    ForEachRow(command, [&](const GmCommandDesc& row) {
        hasRow = true;
        if (row.role & GmViewGetPlayerRole()) row.down({command - row.commands.first, modifiers});
    });
    if (hasRow) return;
    GmViewForEach(&GmTopic::windows, [=](const GmWindowDesc& window) {
        if (window.command == command) GmViewToggleWindow(window.id);
    });
}

}  // namespace

void GmViewRegisterKeys() {
    const HFrame view = GmViewFrame();
    std::set<uint32_t> commands;
    GmViewForEach(&GmTopic::commands, [&](const GmCommandDesc& row) {
        if (!(row.role & GmViewGetPlayerRole())) return;
        for (uint32_t i = 0; i < row.commands.count; ++i) commands.insert(row.commands.first + i);
    });
    GmViewForEach(&GmTopic::windows, [&](const GmWindowDesc& window) { commands.insert(window.command); });
    commands.erase(kCmdNone);  // from windows that have no command

    FrameKeyUnregisterAll(view);
    for (uint32_t command : commands) FrameKeyRegister(view, command, kFrKeyAnyModifiers);
    if (GmViewGetPlayerRole() == kGmPlaying) GmWalkRegisterKeys(view);
    GmViewRegisterDeveloperKeys();
    if (GmCamGetModeRequest(kGmCamFree)) GmCamRegisterFreeCamKeys(view);
}

void GmViewOnKeyCommand(const FrameKeyMsg& key) {
    const bool isFlying = GmCamGetModeRequest(kGmCamFree);
    if (GmViewOnDeveloperKey(key)) return;
    if (isFlying && GmCamFreeCamKeyDown(key.code)) return;
    if (CiCliIsRunning() || !GmCommandIsAvailable(key.code)) return;
    if (GmViewIsCoveredByWorldMap() && key.code != kCmdWorldMap) return;
    const bool canWalk = GmViewGetPlayerRole() == kGmPlaying && !isFlying;
    if (canWalk && GmWalkOnKeyDown(key.code)) return GmViewCloseNpcWindows();
    Run(key.code, key.modifiers);
}

void GmViewOnKeyCommandUp(const FrameKeyMsg& key) {
    // Whatever a key has begun has to end with it, even if other keys are in use by now.
    GmViewOnDeveloperKeyUp(key);
    ForEachRow(key.code, [](const GmCommandDesc& row) {
        if (row.up) row.up();
    });
    GmCamFreeCamKeyUp(key.code);
    GmWalkOnKeyUp(key.code);
}

void GmViewChooseEntry(GmStartMenuEntry entry) {
    if (entry == kGmEntryLogOut)
        FrameBroadcast(kUiAskLogOut);
    else if (entry == kGmEntryOptions)
        FrameBroadcast(kUiToggleOptions);
    else if (GmStartMenuEntryAvailable(entry))
        Run(GmStartMenuEntryGet(entry).command, 0);
}
