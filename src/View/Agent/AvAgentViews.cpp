#include "View/Agent/AvAgentViews.h"

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "View/Agent/AvApi.h"
#include "View/Agent/AvGadget.h"
#include "View/Char/AvChar.h"
#include "View/Marks/AvItem.h"
#include "View/Marks/AvMannequin.h"

namespace {

// These call `action` with the agent's view, if it has one of the right kind.
template <class View, class Action>
void With(AgentId agent, Action action) {
    if (View* view = AvLookup<View>(agent)) action(*view);
}
template <class Action>
void WithChar(AgentId agent, Action action) {
    With<AvCharView>(agent, action);
}
template <class Action>
void WithGadget(AgentId agent, Action action) {
    With<AvGadgetView>(agent, action);
}
template <class Action>
void WithItem(AgentId agent, Action action) {
    With<AvItemView>(agent, action);
}

// Changes both the record of the character and what its view shows.
template <class Change>
void ChangeData(AgentId agent, Change change) {
    change(AvCharDataGet(agent));
    WithChar(agent, [&](AvCharView& view) { change(view.vitals.Shown()); });
}

// Destroys the previous view with this id. The view of an item that is being picked up outlasts its agent, and the
// server may use the id again meanwhile.
void DestroyOldView(AgentId agent) {
    if (AvAgentView* old = AvAgentLookup(agent)) AvDestroyView(*old);
}

// Hides what a character holds, or shows it again. Dead NPCs stay empty-handed.
void SetHeldItemsHidden(AvCharView& view, bool areHidden) {
    if (!areHidden && !view.IsPlayer() && view.HasStatus(kStatusDead)) return;
    for (uint32_t hand : {kEquipMainHand, kEquipOffHand}) {
        if (areHidden)
            view.actions.Queue(AvAction::Unequip{hand});
        else if (const uint32_t item = ChCliAgentGetViewSlotItem(view.Id(), hand))
            view.actions.Queue(AvAction::Equip{hand, item});
    }
}

class ViewsWithoutMap : public AgentViews {
    void CpsItemChanged(uint32_t item) override { ::CpsItemChanged(item); }
    void CpsCollectAllFiles(std::vector<uint32_t>& files) override { ::CpsCollectAllFiles(files); }
    void CpsCollectManifestFiles(std::span<const uint32_t> composites, std::vector<uint32_t>& files) override {
        ::CpsCollectManifestFiles(composites, files);
    }
    bool CpsPaintSideEmblem(HGrTexture texture, uint32_t side) override { return AvPaintSideEmblem(texture, side); }
    uint32_t CpsGetOwnAppearance() override {
        CpsOutfit info;
        CpsGetEquipmentInfo(nullptr, info);
        return info.appearance;
    }
    void AvSetMusicTheme(uint32_t theme) override { ::AvSetMusicTheme(theme); }
};

class ViewsOnMap : public ViewsWithoutMap {
    // Creating and removing characters.
    void AvCreateCharacter(AgentId agent, uint32_t owner) override { AvCreatePlayerCharacter(agent, owner, 0); }
    void AvCreatePlayerCharacter(AgentId agent, uint32_t owner, uint32_t player) override {
        DestroyOldView(agent);
        AvAddView(std::make_unique<AvCharView>(agent, owner, player));
        AvSelectOnCreate(agent);
        FrameBroadcast(kChCliAgentDressed, agent);
    }
    void AvDestroyCharacter(AgentId agent) override {
        AvItemPickUpDone(agent);  // for an item that the character was still picking up
        WithChar(agent, AvDestroyView);
        FrameBroadcast(kAvCharacterRemoved, agent);
    }
    void AvResetCharacterData(AgentId agent) override { AvCharDataReset(agent); }

    // The appearance, level and professions of characters.
    void AvRebuildModel(AgentId agent) override { AvReloadAppearance(agent); }
    void AvReloadAppearance(AgentId agent) override { WithChar(agent, std::mem_fn(&AvCharView::ReloadAppearance)); }
    void AvBeginTransformation(AgentId agent, uint32_t owner) override {
        WithChar(agent, [=](AvCharView& view) { view.BeginTransformation(owner); });
    }
    void AvEndTransformation(AgentId agent) override { WithChar(agent, std::mem_fn(&AvCharView::EndTransformation)); }
    void AvSetCapeShown(AgentId agent, bool isShown) override {
        WithChar(agent, [=](AvCharView& view) { view.look.SetCapeShown(isShown); });
    }
    void AvSetGlow(AgentId agent, uint32_t row) override {
        WithChar(agent, [=](AvCharView& view) { view.look.SetGlow(row); });
    }
    void AvSetGuild(AgentId agent, uint32_t guild) override {
        if (Assign(AvCharDataGet(agent).guild, guild)) AvRefreshGuild(agent, guild);
    }
    void AvRefreshGuild(AgentId agent, uint32_t guild) override {
        WithChar(agent, [=](AvCharView& view) {
            view.vitals.Reported().guild = guild;  // AvSetGuild has done this already; other callers haven't
            view.look.ApplyColors();
            view.RefreshName();
        });
    }
    void AvSetTeamColor(AgentId agent, uint32_t team) override {
        if (!Assign(AvCharDataGet(agent).teamColor, uint8_t(team))) return;
        WithChar(agent, [](AvCharView& view) {
            view.look.ApplyColors();
            view.RefreshName();
        });
    }
    void AvSetLevel(AgentId agent, uint32_t level) override {
        ChangeData(agent, [=](CharData& data) { data.level = uint8_t(level); });
        FrameBroadcast(kAvLevelChanged, {agent, uint8_t(level)});
    }
    void AvShowLevelUp(AgentId agent, uint32_t level) override {
        if (AvCharView* view = AvCharLookup(agent))
            view->effects.QueueLevelUp(uint8_t(level));
        else
            AvSetLevel(agent, level);
    }
    void AvSetProfessions(AgentId agent, uint32_t primary, uint32_t secondary) override {
        ChangeData(agent, [=](CharData& data) {
            data.professions[0] = uint8_t(primary);
            data.professions[1] = uint8_t(secondary);
        });
        FrameBroadcast(kAvProfessionsChanged, {agent, primary, secondary});
    }
    void AvSetSpecialIdle(AgentId agent, uint32_t index) override {
        ChangeData(agent, [=](CharData& data) { data.specialIdle = uint8_t(index); });
    }
    void AvShowMarker(AgentId agent, uint32_t row) override {
        WithChar(agent, [=](AvCharView& view) { view.attachments.ShowMarker(row); });
    }
    void AvHideMarkers(AgentId agent) override {
        WithChar(agent, [](AvCharView& view) { view.attachments.HideMarkers(); });
    }
    // In towns, the flag doesn't depend on the party.
    void AvUpdateAgentAllyFlag(AgentId agent) override {
        if (AvMapGetInstanceType() != kAvInTown) WithChar(agent, std::mem_fn(&AvCharView::UpdateAllyFlag));
    }
    void AvUpdateAllAllyFlags() override {
        if (AvMapGetInstanceType() != kAvInTown) AvForEachChar(std::mem_fn(&AvCharView::UpdateAllyFlag));
    }
    void AvPreloadModelFile(uint32_t file) override { ::AvPreloadModelFile(file); }

    // Actions and effects.
    void AvQueueCharAction(AgentId agent, const AvCharAction& action) override {
        WithChar(agent, [&](AvCharView& view) { view.actions.Queue(action); });
    }
    void AvQueueCharEffect(AgentId agent, const AvCharEffect& effect) override {
        if (std::holds_alternative<AvEffect::InWorld>(effect)) return AvCharGetForWorldEffects().effects.Queue(effect);
        WithChar(agent, [&](AvCharView& view) { view.effects.Queue(effect); });
    }
    void AvQueueCharEffectOrRecord(AgentId agent, const AvCharChange& change) override {
        if (AvCharView* view = AvCharLookup(agent))
            view->effects.Queue(change);
        else
            AvCharDataRecordAndNotify(agent, change);
    }
    void AvSetMeterValue(AgentId agent, AvMeterKind meter, float fraction) override {
        ChangeData(agent, [=](CharData& data) { data.meters[meter].shown = fraction; });
    }
    void AvAlternateNextAttack(AgentId agent) override {
        if (AvCharLookup(agent)) AvGiveNextReportedAttackTwoBlows();
    }
    void AvSetAttackTiming(AgentId agent, float seconds, float factor) override {
        WithChar(agent, [=](AvCharView& view) { view.combat.SetAttackTiming(seconds, factor); });
    }
    void AvPlayAgentSound(AgentId agent, uint32_t file, uint32_t flags) override {
        WithChar(agent, [=](AvCharView& view) { view.voice.SayUnlessSpeaking(file, flags); });
    }
    void AvDefer(void (*callback)()) override { AvCharDefer(callback); }

    // The camera and the selection.
    void AvSetControlledAgent(AgentId agent) override { ::AvSetControlledAgent(agent); }
    void AvFollowMapMarker(uint32_t marker) override { ::AvFollowMapMarker(marker); }
    void AvSelectSetTarget(AgentId agent) override { ::AvSelectSetTarget(agent); }
    AgentId AvSelectGetExplicitTarget() override { return ::AvSelectGetExplicitTarget(); }

    // Cinematics.
    void AvBeginCinematic() override { ::AvBeginCinematic(); }
    void AvEndCinematic() override {
        ::AvEndCinematic();
        AvForEachChar([](AvCharView& view) {
            view.motion.EndScriptedLoop();
            SetHeldItemsHidden(view, false);
        });
    }
    bool AvAgentIsValid(AgentId agent) override { return ::AvAgentIsValid(agent); }
    Vec3 AvGetAgentPosition(AgentId agent) override { return ::AvGetAgentPosition(agent); }
    float AvGetAgentHeight(AgentId agent) override { return ::AvGetAgentHeight(agent); }
    void AvCharacterFadeTo(AgentId agent, uint32_t ms, float opacity) override {
        WithChar(agent, [=](AvCharView& view) { view.FadeTo(opacity, ms); });
    }
    void AvCharacterHideHeldItems(AgentId agent, bool isHidden) override {
        WithChar(agent, [=](AvCharView& view) { SetHeldItemsHidden(view, isHidden); });
    }
    void AvCharacterAnimate(AgentId agent, uint32_t sequence, bool loops, uint32_t variant) override {
        WithChar(agent, [=](AvCharView& view) { view.motion.PlayScripted(sequence, variant, loops); });
    }
    void AvCharacterAnimateStop(AgentId agent) override {
        WithChar(agent, [](AvCharView& view) { view.motion.EndScriptedLoop(); });
    }
    void AvCharacterPlaySequence(AgentId agent, uint32_t sequence, bool runs) override {
        constexpr float kFullWeight = 1;
        const uint32_t flags = kModelPlayOnce | (runs ? 0 : uint32_t(kModelPlayFrozen));
        WithChar(agent, [=](AvCharView& view) { ModelPlayBoneSequence(view.Model(), sequence, kFullWeight, flags); });
    }
    void AvCharacterStopSequence(AgentId agent, uint32_t sequence) override {
        WithChar(agent, [=](AvCharView& view) { ModelStopBoneSequence(view.Model(), sequence); });
    }
    void AvCharacterSetSequencePosition(AgentId agent, uint32_t sequence, float fraction) override {
        WithChar(agent, [=](AvCharView& view) { ModelSetBoneSequenceTime(view.Model(), sequence, fraction); });
    }
    void AvCharacterAttachSpeech(AgentId agent, HSound sound) override {
        WithChar(agent, [=](AvCharView& view) { view.voice.MoveLipsWith(sound); });
    }
    void AvCharacterDetachSpeech(AgentId agent) override {
        WithChar(agent, [](AvCharView& view) { view.voice.StopSpeech(); });
    }

    // Gadgets.
    void AvCreateGadget(AgentId agent, uint32_t type) override {
        DestroyOldView(agent);
        AvAddView(std::make_unique<AvGadgetView>(agent, type));
    }
    void AvDestroyGadget(AgentId agent) override { WithGadget(agent, AvDestroyView); }
    void AvGadgetPlayActivate(AgentId agent, uint32_t flags) override {
        WithGadget(agent, [=](AvGadgetView& view) { view.Activate(flags); });
    }
    void AvGadgetPlayIdle(AgentId agent, uint32_t flags) override {
        WithGadget(agent, [=](AvGadgetView& view) { view.Deactivate(flags); });
    }
    void AvGadgetLaunch(AgentId agent) override { WithGadget(agent, std::mem_fn(&AvGadgetView::Shoot)); }
    void AvGadgetQueueProjectile(AgentId agent, const AvAction::Launch& launch) override {
        WithGadget(agent, [&](AvGadgetView& view) { view.QueueProjectile(launch); });
    }
    void AvGadgetQueueEffect(AgentId agent, const AvAction::Impact& impact) override {
        WithGadget(agent, [&](AvGadgetView& view) { view.QueueImpactOfShot(impact); });
    }
    void AvGadgetSetTeamColor(AgentId agent, uint32_t team) override {
        WithGadget(agent, [=](AvGadgetView& view) { view.SetTeamColor(team); });
    }
    void AvGadgetSetAppearance(AgentId agent, uint32_t side) override {
        WithGadget(agent, [=](AvGadgetView& view) { view.ShowSideEmblem(side); });
    }
    void AvGadgetSetUntargetable(AgentId agent, bool isUntargetable) override {
        WithGadget(agent, [=](AvGadgetView& view) { view.SetUntargetable(isUntargetable); });
    }

    // Items.
    void AvCreateItem(AgentId agent, uint32_t item) override {
        if (const AvAgentView* old = AvAgentLookup(agent))
            LogPrintf(kLogProblem, "Agentview type %d replaced by item", uint32_t(old->Kind()));
        DestroyOldView(agent);
        AvAddView(std::make_unique<AvItemView>(agent, item));
    }
    void AvDestroyItem(AgentId agent) override { WithItem(agent, std::mem_fn(&AvItemView::RemoveUnlessPickedUp)); }
    void AvItemRebuild(AgentId agent) override { WithItem(agent, std::mem_fn(&AvItemView::RebuildModel)); }
    void AvItemSetReservedFor(AgentId agent, AgentId owner) override {
        WithItem(agent, [=](AvItemView& view) { view.SetOwner(owner); });
    }
    void AvItemPickUp(AgentId agent, AgentId picker) override {
        WithItem(agent, [=](AvItemView& view) {
            if (AvCharLookup(picker))
                view.SetPicker(picker);
            else
                view.RemoveUnlessPickedUp();
        });
    }
    // If the holder is already dead or open, the item is shown on the ground at once.
    void AvItemDropFrom(AgentId item, AgentId holder) override {
        if (AvCharView* character = AvCharLookup(holder); character && !character->HasStatus(kStatusDead))
            character->DropItemOnDeath(item);
        else if (auto* gadget = AvLookup<AvGadgetView>(holder); gadget && !gadget->HasOpened())
            gadget->DropItemWhenOpened(item);
        else
            return;
        AvItemQueueDrop(item);
    }

    // Mannequins.
    void AvMannequinSet(uint32_t number, uint32_t appearance, std::span<const AvMannequinItem> items) override {
        ::AvMannequinSet(number, appearance, items);
    }
    void AvMannequinPlace(uint32_t number, const AgLocation& location, Vec2 facing) override {
        ::AvMannequinPlace(number, AvMapGroundPoint(location), facing);
    }
    void AvMannequinClear(uint32_t number) override { ::AvMannequinClear(number); }
};

}  // namespace

AgentViews& AvGetViewsOnMap() {
    static ViewsOnMap s_views;
    return s_views;
}

AgentViews& AvGetViewsWithoutMap() {
    static ViewsWithoutMap s_views;
    return s_views;
}
