// What characters wear, and other things to see or hear: projectiles, mannequins and sounds.
#include <utility>

#include "Base/rtl/Assign.h"
#include "Client/AgentViews.h"
#include "Client/Char/ChCliContext.h"
#include "Client/Item/ItCli.h"
#include "Const/ConstComposite.h"
#include "Download/DnApi.h"
#include "Engine/Archive/File.h"
#include "Engine/Map/Map.h"

namespace {

using namespace MsgTable;

// The server's number for each slot of a character's view. The view numbers them by EquipSlot.
constexpr uint32_t kServerSlots[kEquipSlots] = {0, 1, 2, 4, 6, 3, 5, 7, 8};
constexpr size_t kMostSounds = 256;

// Returns kConstAuras if the costume has no aura.
uint32_t AuraOfCostume(uint32_t slot, uint32_t composite) {
    constexpr uint32_t kItemColumn = 0;  // the column with the files of the costumes' items
    if (slot == kEquipCostume) {
        const uint32_t row = ConstCostumeFindBodyRow(composite, kItemColumn);
        return row ? ConstCostumeGetBodyAura(row) : kConstAuras;
    }
    const uint32_t row = ConstCostumeFindHeadRow(composite, kItemColumn);
    return row ? ConstCostumeGetHeadAura(row) : kConstAuras;
}

void ChangeAura(AgentId agent, uint32_t& worn, uint32_t aura) {
    if (worn < kConstAuras) Views().AvQueueCharEffect(agent, AvEffect::Aura{.aura = worn, .isOn = false});
    worn = aura;
    if (aura >= kConstAuras) return;
    if (uint32_t file = ConstAuraGet(aura).file) Views().AvPreloadModelFile(file);
    Views().AvQueueCharEffect(agent, AvEffect::Aura{.aura = aura, .isOn = true});
}

// Puts an item on, even if the item client doesn't know the item yet. 0 takes off what is in the slot.
void ChangeEquipment(CharAgent& character, uint32_t slot, uint32_t item) {
    const AgentId agent = character.id;
    const bool isKnown = item && ItCliItemExists(item);
    const bool isNew = Assign(character.equipment[slot], item);
    if (slot == kEquipMainHand) {
        const bool hadBundle = character.weaponType == kItemTypeBundle;
        character.weaponType = isKnown ? ItCliItemGetInfo(item).type : kItemTypeNone;
        if (isNew && character.weaponType == kItemTypeBundle)
            FrameBroadcast(kChCliBundleTaken, {agent, item});
        else if (isNew && hadBundle)
            FrameBroadcast(kChCliBundleDropped, agent);
    }
    if (slot == kEquipCostume || slot == kEquipCostumeHead) {
        const uint32_t aura = isKnown ? AuraOfCostume(slot, ItCliItemGetInfo(item).file) : kConstAuras;
        ChangeAura(agent, character.costumeAuras[slot - kEquipCostume], aura);
    }

    const auto viewSlot = uint32_t(std::ranges::find(kServerSlots, slot) - kServerSlots);
    if (item)
        Views().AvQueueCharAction(agent, AvAction::Equip{viewSlot, item});
    else
        Views().AvQueueCharAction(agent, AvAction::Unequip{viewSlot});
}

void OnEquipment(AgentId agent, std::span<const uint32_t> items) {
    CharAgent* character = CharAgentFind(agent);
    if (!GameMsgRequire(character)) return;
    for (uint32_t slot = 0; slot < items.size(); ++slot) ChangeEquipment(*character, slot, items[slot]);
}

void OnEquipSlot(AgentId agent, uint32_t slot, uint32_t item) {
    if (CharAgent* character = CharAgentFind(agent); GameMsgRequire(character)) ChangeEquipment(*character, slot, item);
}

void OnReloadAppearance(AgentId agent) {
    if (!agent) return;
    Views().AvReloadAppearance(agent);
    if (agent == ChCliGetOwnAgentId()) FrameBroadcast(kChCliAgentDressed, agent);
}

void OnAttackTiming(AgentId agent, float time, float speed) {
    CharAgent* character = CharAgentFind(agent);
    if (!GameMsgRequire(character && time > 0 && speed > 0)) return;
    character->canAttack = true;
    Views().AvSetAttackTiming(agent, time, speed);
}

void OnCapeShown(AgentId agent, uint32_t isShown) { Views().AvSetCapeShown(agent, isShown); }

void OnComboState(AgentId viewer, AgentId agent, uint32_t value) {
    if (viewer == ChCliGetOwnAgentId()) Views().AvQueueCharEffect(agent, AvEffect::ComboState{value});
}

void OnLaunch(AgentId agent, Vec2 target, uint32_t plane, float flightTime, uint32_t effect, uint32_t key, uint32_t) {
    if (!GameMsgRequire(AgAgentExists(agent) && flightTime >= 0)) return;
    const AvAction::Launch launch = {AgLocationAt(target, plane), flightTime, effect, key};
    if (AgGetAgentInfo(agent).kind == AgKind::kCharacter) Views().AvQueueCharAction(agent, launch);
    if (AgGetAgentInfo(agent).kind == AgKind::kGadget) Views().AvGadgetQueueProjectile(agent, launch);
}

void OnImpact(AgentId agent, uint32_t key, uint32_t value) {
    const AvAction::Impact impact = {key, value};
    if (AgGetAgentInfo(agent).kind == AgKind::kCharacter) Views().AvQueueCharAction(agent, impact);
    if (AgGetAgentInfo(agent).kind == AgKind::kGadget) Views().AvGadgetQueueEffect(agent, impact);
}

void OnWorldEffect(Vec2 point, uint32_t plane, uint32_t effect, uint32_t other, uint32_t scale, uint32_t team) {
    Views().AvQueueCharEffect(0, AvEffect::InWorld{AgLocationAt(point, plane), effect, other, scale, team});
}

using PieceWords = std::span<const uint32_t, kChCliPieces>;
void OnMannequin(uint32_t mannequin, AppearanceWord appearance, uint32_t count, PieceWords composites, PieceWords dyes,
                 PieceWords tints) {
    AvMannequinItem items[kChCliPieces];
    for (uint32_t i = 0; i < count; ++i) items[i] = {composites[i], dyes[i], tints[i]};
    Views().AvMannequinSet(mannequin, appearance, {items, count});
}

void OnMannequinGone(uint32_t mannequin) { Views().AvMannequinClear(mannequin); }

void OnMannequinPlace(uint32_t mannequin, const Vec3& place, Vec2 facing) {
    if (!GameMsgRequire(IsSane(Vec2{place.x, place.y}))) return;
    const auto plane = std::bit_cast<uint32_t>(place.z);  // the third number isn't a float
    Views().AvMannequinPlace(mannequin, {place.x, place.y, plane}, facing);
}

void OnFileNeeded(uint32_t file) {
    std::set<uint32_t>& requested = ChCliMap().requestedFiles;
    if (GameMsgRequire(file && HasRoom(requested)) && requested.insert(file).second)
        DnRequestFiles({&file, 1}, kDnFetchFirst | kDnFetchAlone);
}

void OnWorldSound(Vec2 point, uint32_t plane, uint32_t file) {
    if (!GameMsgRequire(file && MapIsLoaded())) return;
    std::vector<Owned<HSound>>& sounds = ChCliMap().sounds;
    std::erase_if(sounds, [](HSound sound) { return !SndIsActive(sound); });
    if (!GameMsgRequire(HasRoom(sounds, kMostSounds))) return;
    constexpr float kRadius = 1;
    const Vec3 place = {point.x, point.y, MapGetAltitude(AgLocationAt(point, plane), kRadius)};
    if (HSound sound = SndPlay3d(FileIdToName(file), kSndChannelWorld, place)) sounds.emplace_back(sound);
}

void OnAgentSound(AgentId agent, uint32_t file) {
    if (GameMsgRequire(file)) Views().AvPlayAgentSound(agent, file, kSndChannelSpeech);
}

using Mannequin = Below<64, U8>;
constexpr MsgRecvDef kReceives[] = {
    R<54, OnAttackTiming, Agent, Real, Real>,
    R<72, OnCapeShown, Agent, U8>,
    R<92, OnComboState, Id, Agent, Below<4, U32>>,
    R<106, OnFileNeeded, U32>,
    R<109, OnEquipment, Agent, Times<2, U32>>,  // only what is in the hands
    R<110, OnEquipment, Agent, Times<kEquipSlots, U32>>,
    R<111, OnEquipSlot, Agent, Below<kEquipSlots, U32>, U32>,
    R<135, OnMannequin, Mannequin, Looks, Below<kChCliPieces + 1, U32>, Times<5, U32>, Times<5, U16>, Times<5, U8>>,
    R<136, OnMannequinGone, Mannequin>,
    R<137, OnMannequinPlace, Mannequin, Vector, Sane<Point>>,
    R<162, OnWorldEffect, Sane<Point>, U16, Below<kConstEffects, Id>, U16, U8, U8>,
    R<165, OnLaunch, Agent, Sane<Point>, U16, Real, Below<kConstEffects, U32>, U32, U8>,
    R<168, OnImpact, Agent, U32, U32>,
    R<169, OnWorldSound, Sane<Point>, U16, U32>,
    R<170, OnAgentSound, Agent, U32>,
    R<191, OnReloadAppearance, Agent>,
};

}  // namespace

void ChCliLooksRegister() { GameMsgJoin({}, kReceives); }

uint32_t ChCliAgentGetViewSlotItem(AgentId agent, uint32_t viewSlot) {
    EdCheck(viewSlot < kEquipSlots);
    const CharAgent* character = ServiceFind(ChCli().records, agent);
    return character ? character->equipment[kServerSlots[viewSlot]] : 0;
}

uint32_t ChCliAgentGetBundle(AgentId agent) {
    const CharAgent* character = ServiceFind(ChCli().records, agent);
    return character && character->weaponType == kItemTypeBundle ? character->equipment[kEquipMainHand] : 0;
}
