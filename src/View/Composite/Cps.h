// Composites: the models of characters, put together while the game runs. A player is a skeleton, a face, hair, body
// parts and armour, painted and dyed on a few shared textures; a monster is one model. Both can hold items in their
// hands.
//     CpsCreated<HCompositePlayer> hero = CpsPlayerCreate(0, kCpsFullSize, appearance, place);
//     CpsSetEquipment(hero.composite, kEquipChest, item);
//     CpsUpdate();  // once a frame, before models are drawn: applies all changes since the last frame
//     ModelUpdate(hero.model, &drawn, seconds);
//
// If a file is missing, its part of the composite appears when the file has arrived. Invalid composite ids are logged
// and ignored. The caller closes all returned handles. Call these functions only on the game thread.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "Base/rtl/Owned.h"
#include "Client/Agent/Agent.h"
#include "Client/CharData.h"
#include "Client/Guild/GuCli.h"
#include "Const/ConstItem.h"
#include "Engine/Model/Model.h"

struct HCompositeRec : HandleRec {};
struct HCompositePlayerRec : HCompositeRec {};
using HComposite = HCompositeRec*;
using HCompositePlayer = HCompositePlayerRec*;
using CompositeId = uint32_t;  // the number of a record in the composite file; 0: none

// Reads the composite file. If it is missing or damaged, the program ends, and the next start downloads it again.
void CpsStartup();
void CpsDataRelease();                   // forgets the composite file: call this last
void CpsUpdate(bool isHurried = false);  // `isHurried`: finishes even large crowds in this call
void CpsShutdown();  // releases the default composite and all caches; new composites can still be created

// Creating composites.
template <class H>
struct CpsCreated {
    Owned<H> composite;
    Owned<HModel> model;
    float scale = 1;
};
enum CpsSizeClass : uint32_t { kCpsFullSize, kCpsHalfSize };  // the size of the textures
enum CpsPlayerFlags : uint32_t {
    kCpsSecondSkeleton = 0x1,  // the skeleton for the screens before the game
    kCpsFullDetail = 0x2,
    kCpsOnlyBuiltItems = 0x4,  // hands stay empty instead of holding a white pillar
    kCpsShowsAtOnce = 0x20,    // doesn't wait for its textures
    // For the figures of a crowd: several calls of CpsUpdate share the work.
    kCpsComesGradually = 0x8,     // a new figure can't be drawn (CpsCanBeDrawn) until the work is done
    kCpsChangesGradually = 0x10,  // a change only becomes visible when it is complete
};
CpsCreated<HCompositePlayer> CpsPlayerCreate(uint32_t flags, CpsSizeClass size, AppearanceWord appearance,
                                             const Vec3& position = {});
// `ownerCode` is an OwnerCode (ChCli.h): it says which kind of monster this is.
CpsCreated<HComposite> CpsMonsterCreate(AgentId agent, uint32_t ownerCode, const Vec3& position = {});
CpsCreated<HComposite> CpsCreate(uint32_t modelFile, uint32_t geometryFile = 0, const Vec3& position = {});
HModel CpsGetModel(HComposite composite);
bool CpsCanBeDrawn(HComposite composite);  // false: it is still being put together
// The player's character, or null. It is used wherever `playerOrNull` is null.
void CpsSetDefault(HCompositePlayer player);

// The link points of characters.
constexpr uint32_t kCpsLinkLeftHand = 0x0932B878, kCpsLinkRightHand = 0x5F19EA9B;
constexpr uint32_t kCpsLinkHead = 0x9A20, kCpsLinkMiddle = 0x8EBF, kCpsLinkLeftFoot = 0x0932A411,
                   kCpsLinkRightFoot = 0x5F19F6F2;
constexpr uint32_t kCpsLinkShield = 0x2AE38F;  // on the left arm

// Equipment, by EquipSlot. Item 0 empties the slot; a dye other than 0 replaces the item's own.
void CpsSetEquipment(HComposite composite, uint32_t slot, uint32_t item, uint32_t dye = 0);
uint32_t CpsGetEquipment(HComposite composite, uint32_t slot);
HModel CpsGetSlotModel(HComposite composite, uint32_t slot);  // the model of a held item, or null
// Returns the ModelGetFileFlags of the model that shows the item.
uint32_t CpsGetItemClassFlags(HComposite composite, uint32_t slot);
void CpsItemChanged(uint32_t item);                            // updates all composites that wear the item
void CpsLinkAgentGeometry(HComposite monster, AgentId agent);  // call it when the pieces of an NPC's model change

// The parts of a player. Each has a body part, and may have an item over it or instead of it.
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
// Puts on a piece of armour that isn't an item. With `tint` 0, `dye` is a packed colour change (ConstColor.h).
void CpsSetItem(HCompositePlayer playerOrNull, CompositeId id, uint32_t dye, uint32_t tint);
void CpsClearItems(HCompositePlayer playerOrNull);
// Dresses a new player in the armour of the one that it replaces. Both must have the same appearance.
void CpsTakeItems(HCompositePlayer player, HCompositePlayer replaced);
// Returns false if the profession, the campaign or the sex differs: that needs a new composite. Otherwise, `scale` gets
// the scale of the model.
bool CpsUpdateAppearance(HCompositePlayer playerOrNull, AppearanceWord appearance, float* scale = nullptr);
void CpsPlayerShowComponents(HCompositePlayer player, uint32_t showBody, uint32_t hideBody, uint32_t showItems,
                             uint32_t hideItems);  // a bit for each CpsComponent; showing wins over hiding

constexpr uint32_t kCpsDefaultTint = 43;
struct CpsOutfit {  // the armour on head, chest, hands, legs and feet; empty slots are left out
    AppearanceWord appearance = 0;
    uint32_t count = 0;
    std::array<CompositeId, 5> ids = {};
    std::array<uint32_t, 5> dyes = {}, tints = {};  // with tint 0, the dye is a packed colour change
};
// Returns false if `playerOrNull` is null and there is no default composite.
bool CpsGetEquipmentInfo(HCompositePlayer playerOrNull, CpsOutfit& info);

// Capes. In these names, an emblem is a whole cape. Teams are numbered from 1. The colours of a team replace those of
// the guild for the background and the pattern.
void CpsSetTeamEmblem(HCompositePlayer player, uint32_t team);
void CpsSetEmblem(HCompositePlayer player, const GuildCape& cape, uint32_t team = 0);
void CpsClearEmblem(HCompositePlayer player);
HGrTexture CpsCreateEmblemTexture(CpsSizeClass size);
// Paints the cape of a guild (`team` is 0), of a team (`cape` is null), or of a guild that plays for a team.
void CpsApplyTexture(HGrTexture texture, CpsSizeClass size, uint32_t team, const GuildCape* cape);

// Items that nobody wears. Armour has the shape for the sex of the default composite (CpsSetDefault).
HModel CpsCreateItemModel(uint32_t item, const Vec3& position);  // only for items with kItemIsComposite
uint32_t CpsGetItemGeometry(CompositeId id);                     // a model file, or 0
// The pictures of items for the interface; never null. With kItemIsComposite in `itemFlags`, `file` is a CompositeId.
HGrTexture LoadUiTexture(uint32_t file, uint32_t itemFlags, uint32_t dye, uint32_t tint);
HGrTexture CpsLoadUiTexture(uint32_t file);  // this and the two functions below add kItemDyed to the flags
HGrTexture CpsLoadUiTextureEx(uint32_t file, uint32_t itemFlags);
HGrTexture CpsLoadUiTextureDyed(uint32_t file, uint32_t itemFlags, uint32_t dye, uint32_t tint);
HGrTexture CpsLoadItemUiTexture(uint32_t item);

// Contents of the composite file.
constexpr uint32_t kCpsFirstItemClass = 14, kCpsNoClass = 20;
uint32_t CpsGetClass(CompositeId id);
bool CpsIsItemComposite(CompositeId id);
bool CpsMatchesClass(CompositeId id, uint32_t profession, uint32_t compositeClass);
void CpsCollectAllFiles(std::vector<uint32_t>& files);  // adds the files of all composites, with textures at half size
void CpsCollectManifestFiles(std::span<const CompositeId> ids, std::vector<uint32_t>& files);
enum CpsList : uint32_t {
    kCpsSkeletons = 1,
    kCpsSecondSkeletons,
    kCpsBodyChests,
    kCpsBodyLegs,
    kCpsBodyFeet,
    kCpsBodyHands,
    kCpsEmblems = 9,
    kCpsWomenFaces,  // women have sex 1, men have sex 0
    kCpsMenFaces,
    kCpsWomenHair,
    kCpsMenHair,
    kCpsLists = 20,  // those without a name aren't used
};
// Returns a CpsList of composites. If the race has none, returns the list of the profession's home race.
std::span<const uint16_t> CpsGetCompositeList(uint32_t list, uint32_t race, uint32_t profession);
