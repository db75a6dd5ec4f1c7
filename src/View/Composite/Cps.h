// Composites: the models of characters, put together while the game runs. A player is a skeleton, a face, hair, body
// parts and armour, painted and dyed on a few shared textures; a monster is one model. Both hold what they carry.
//
//     CpsCreated<HCompositePlayer> hero = CpsPlayerCreate(0, kCpsFullSize, appearance, place);
//     CpsSetEquipment(hero.composite, kEquipChest, item);
//     CpsUpdate();  // once a frame, before models are drawn: only here do changes reach them
//     ModelUpdate(hero.model, &drawn, seconds);
//
// Files may come late, and show when they do. Numbers of composites may be any: bad ones are logged and refused.
// Handles that are returned are the caller's to close. For the game thread.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "Base/rtl/Owned.h"
#include "Client/CharData.h"
#include "Client/Guild/GuCli.h"
#include "Const/ConstItem.h"
#include "Engine/Agent/Agent.h"
#include "Engine/Model/Model.h"

struct HCompositeRec : HandleRec {};
struct HCompositePlayerRec : HCompositeRec {};
using HComposite = HCompositeRec*;
using HCompositePlayer = HCompositePlayerRec*;
using CompositeId = uint32_t;  // a record of the composite file; 0 is none

void CpsStartup();  // reads the composite file. Without a sound one the program ends, and the next start fetches it
void CpsDataRelease();
void CpsUpdate(bool isHurried = false);  // a crowd is changed at once, too
void CpsShutdown();  // lets go of the default composite and of all that is cached; composites may be made again

// Making them.
template <class H>
struct CpsCreated {
    Owned<H> composite;
    Owned<HModel> model;
    float scale = 1;  // that the model was given
};
enum CpsSizeClass : uint32_t { kCpsFullSize, kCpsHalfSize };  // of the textures
enum CpsPlayerFlags : uint32_t {
    kCpsSecondSkeleton = 0x1,  // the one for the screens before the game
    kCpsFullDetail = 0x2,
    kCpsOnlyBuiltItems = 0x4,  // it holds nothing in place of a white pillar
    kCpsShowsAtOnce = 0x20,    // whether its textures are there or not
    // One of a crowd, which several calls of CpsUpdate share.
    kCpsComesGradually = 0x8,     // bit by bit; until then it isn't whole
    kCpsChangesGradually = 0x10,  // likewise, but all of a change is seen at once
};
CpsCreated<HCompositePlayer> CpsPlayerCreate(uint32_t flags, CpsSizeClass size, AppearanceWord appearance,
                                             const Vec3& position = {});
CpsCreated<HComposite> CpsMonsterCreate(AgentId agent, uint32_t ownerCode, const Vec3& position = {});
CpsCreated<HComposite> CpsCreate(uint32_t modelFile, uint32_t geometryFile = 0, const Vec3& position = {});
HModel CpsGetModel(HComposite composite);
bool CpsIsWhole(HComposite composite);        // false: not to be drawn yet
void CpsSetDefault(HCompositePlayer player);  // or null. The own character: it stands in where a line says "or null"

// The link points of characters.
constexpr uint32_t kCpsLinkLeftHand = 0x0932B878, kCpsLinkRightHand = 0x5F19EA9B;
constexpr uint32_t kCpsLinkHead = 0x9A20, kCpsLinkMiddle = 0x8EBF, kCpsLinkLeftFoot = 0x0932A411,
                   kCpsLinkRightFoot = 0x5F19F6F2;
constexpr uint32_t kCpsLinkShield = 0x2AE38F;  // on the left arm

// Equipment, by EquipSlot. Item 0 empties the slot; a dye other than 0 takes the place of the item's own.
void CpsSetEquipment(HComposite composite, uint32_t slot, uint32_t item, uint32_t dye = 0);
uint32_t CpsGetEquipment(HComposite composite, uint32_t slot);
HModel CpsGetSlotModel(HComposite composite, uint32_t slot);         // of what it holds; or null
uint32_t CpsGetItemClassFlags(HComposite composite, uint32_t slot);  // the ModelGetFileFlags of what shows the item
void CpsItemChanged(uint32_t item);                                  // all who wear it look again
void CpsLinkAgentGeometry(HComposite monster, AgentId agent);        // the pieces of an NPC have changed

// The parts of a player. Each has a body and may have an item over it, or in its place.
enum CpsComponent : uint32_t {
    kCpsFace,
    kCpsHeadgear,
    kCpsHair,
    kCpsChest,
    kCpsFeet,
    kCpsHands,
    kCpsLegs,
    kCpsEmblem,
};
void CpsSetItem(HCompositePlayer playerOrNull, CompositeId id, uint32_t dye, uint32_t tint);  // armour that is no item
void CpsClearItems(HCompositePlayer playerOrNull);
// False: profession, campaign or sex differ, which takes a new composite.
bool CpsUpdateAppearance(HCompositePlayer playerOrNull, AppearanceWord appearance, float* scale = nullptr);
void CpsPlayerShowComponents(HCompositePlayer player, uint32_t showBody, uint32_t hideBody, uint32_t showItems,
                             uint32_t hideItems);  // a bit for each CpsComponent

constexpr uint32_t kCpsDefaultTint = 43;
struct CpsEquipmentInfo {  // the armour on head, chest, hands, legs and feet, without gaps
    AppearanceWord appearance = 0;
    uint32_t count = 0;
    std::array<CompositeId, 5> ids = {};
    std::array<uint32_t, 5> dyes = {}, tints = {};
};
bool CpsGetEquipmentInfo(HCompositePlayer playerOrNull, CpsEquipmentInfo& info);  // false: there is no composite

// Capes. Teams count from 1; with one, its colours take the place of the guild's.
void CpsSetTeamEmblem(HCompositePlayer player, uint32_t team);
void CpsSetEmblem(HCompositePlayer player, const GuildCape& cape, uint32_t team = 0);
void CpsClearEmblem(HCompositePlayer player);
HGrTexture CpsCreateEmblemTexture(CpsSizeClass size);
void CpsApplyTexture(HGrTexture texture, CpsSizeClass size, uint32_t team, const GuildCape* cape);  // one may be none

// Items by themselves, made for the default composite's sex.
HModel CpsCreateItemModel(uint32_t item, const Vec3& position);  // of one with kItemIsComposite
uint32_t CpsGetItemGeometry(CompositeId id);                     // a model file, or 0
// Their pictures for the interface; never null. With kItemIsComposite among the ItemFlags, `file` is a CompositeId.
HGrTexture LoadUiTexture(uint32_t file, uint32_t itemFlags, uint32_t dye, uint32_t tint);
HGrTexture CpsLoadUiTexture(uint32_t file);
HGrTexture CpsLoadUiTextureEx(uint32_t file, uint32_t itemFlags);
HGrTexture CpsLoadUiTextureDyed(uint32_t file, uint32_t itemFlags, uint32_t dye, uint32_t tint);
HGrTexture CpsLoadItemUiTexture(uint32_t item);

// What the composite file says.
constexpr uint32_t kCpsFirstItemClass = 14, kCpsNoClass = 20;
uint32_t CpsGetClass(CompositeId id);
bool CpsIsItemComposite(CompositeId id);
bool CpsMatchesClass(CompositeId id, uint32_t profession, uint32_t compositeClass);
void CpsCollectAllFiles(std::vector<uint32_t>& files);  // appends; with the textures at half size
void CpsCollectManifestFiles(std::span<const CompositeId> ids, std::vector<uint32_t>& files);
enum CpsList : uint32_t {
    kCpsSkeletons = 1,
    kCpsSecondSkeletons,
    kCpsBodyChests,
    kCpsBodyLegs,
    kCpsBodyFeet,
    kCpsBodyHands,
    kCpsEmblems = 9,
    kCpsWomenFaces,  // sex 1
    kCpsMenFaces,
    kCpsWomenHair,
    kCpsMenHair,
    kCpsLists = 20,
};
// Where a race has an empty list, that of the profession's own campaign stands in.
std::span<const uint16_t> CpsGetCompositeList(uint32_t list, uint32_t race, uint32_t profession);
