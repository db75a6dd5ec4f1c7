#include "Ui/Game/Common/GmApi.h"

#include <algorithm>

#include "Const/ConstItem.h"
#include "Const/ConstKey.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrMouse.h"
#include "Ui/Game/Common/GmParts.h"

namespace {

Vec2 s_viewSize = {};

constexpr TextId kTextInscription = 39906, kTextArmorPrefix = 53717, kTextArmorSuffix = 8629;
constexpr uint32_t kArmor[] = {kItemTypeSalvageArmor,  // armour that nobody can wear
                               kItemTypeFeet,         kItemTypeChest, kItemTypeHands, kItemTypeHead, kItemTypeLegs};

struct UpgradeTexts {
    uint32_t itemType;
    TextId prefix, suffix;
};
constexpr UpgradeTexts kWeaponUpgrades[] = {
    {kItemTypeAxe, 8624, 8636},      {kItemTypeBow, 8625, 8637},        {kItemTypeFocus, kTextNone, 39659},
    {kItemTypeHammer, 8626, 8638},   {kItemTypeWand, kTextNone, 39660}, {kItemTypeShield, kTextNone, 39661},
    {kItemTypeStaff, 8627, 8639},    {kItemTypeSword, 8628, 8640},      {kItemTypeDaggers, 21694, 21697},
    {kItemTypeScythe, 39535, 39539}, {kItemTypeSpear, 39536, 39540},
};

}  // namespace

float GmTextDisplaySeconds(std::u16string_view text) {
    constexpr float kSecondsPerLetter = 0.075f, kSecondsToNotice = 1;
    return float(text.size()) * kSecondsPerLetter + kSecondsToNotice;
}

TextId GmMapTypeGetTextId(uint32_t itemType, uint32_t itemFlags) {
    if (itemFlags & kItemInscription) return kTextInscription;
    if (std::ranges::count(kArmor, itemType))
        return itemFlags & kItemPrefixUpgrade ? kTextArmorPrefix : kTextArmorSuffix;
    for (const UpgradeTexts& texts : kWeaponUpgrades) {
        if (texts.itemType != itemType) continue;
        if (itemFlags & kItemPrefixUpgrade && texts.prefix != kTextNone) return texts.prefix;
        if (itemFlags & kItemSuffixUpgrade) return texts.suffix;
    }
    return kTextNone;
}

OsKeyCode GmCommandGetKey(uint32_t command) {
    uint32_t iterator = 0;
    OsKeyCode key;
    return FrameKeyFindBinding(command, iterator, key) ? key : kKeyCount;
}

CodedString GmCommandGetKeyName(uint32_t command) {
    const OsKeyCode key = GmCommandGetKey(command);
    return key == kKeyCount ? TextEncodeId(kTextEmpty) : ConstKeyGetName(key);
}

Vec2 GmViewGetSize() { return s_viewSize; }

void GmViewStoreSize(Vec2 size) { s_viewSize = size; }

UserWord GmBlankProc(const FrameMsg& msg, void* data, void*) {
    if (msg.code == kFrCreate) FrameIgnoreMouse(msg.frame);
    if (msg.code == kFrMeasure) *FrameData<FrMeasure>(data).wanted = {};
    return 0;
}
