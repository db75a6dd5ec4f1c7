// The keys under which a model's file lists the sounds that the game plays for the model.
#pragma once

#include "Base/rtl/NameKey.h"

// In the order of AvModelSound.
constexpr auto kAvModelSoundKeys = NameKeys({"mland", "vacquir", "vdmgmin", "vdmgmod", "vdmgmaj", "gswing"});

// The keys of steps come from names such as "flmdirt", the name for foot 0, profession 1 and surface 1. In these names,
// the second letter stands for the foot (l or r), the third for the profession (m and the letters after it), and the
// fifth for the surface (i and the letters after it).
constexpr uint32_t kAvStepProfessions = 10, kAvStepSurfaces = 12;
constexpr uint32_t AvStepSoundKey(uint32_t foot, uint32_t profession, uint32_t surface) {
    // How much the next letter of the alphabet adds to the key, at the name's second, third and fifth place.
    constexpr uint32_t kSecond = kNameKeyBase, kThird = kSecond * kNameKeyBase,
                       kFifth = kThird * kNameKeyBase * kNameKeyBase;
    constexpr uint32_t kLeftToRight = NameKeyDigit('r') - NameKeyDigit('l');
    return NameKey("flmdirt") + kLeftToRight * kSecond * foot + kThird * (profession - 1) + kFifth * (surface - 1);
}

// The blows of a creature without a weapon, by the material that they hit. The first key is tried, then the second,
// then kAvAnyBlowSoundKey. Most keys are plain numbers without a name.
constexpr uint32_t kAvMaterials = 10;
constexpr uint32_t kAvBlowSoundKeys[kAvMaterials][2] = {
    {NameKey("cbone"), NameKey("csolid")},
    {NameKey("cchain"), NameKey("cmetal")},
    {0x37137502, 0x37137602},
    {0x37137503, 0x37137603},
    {0x37137504, 0x37137604},
    {0x37137505, 0x37137605},
    {0x37137506, 0x37137606},
    {0x37137507, 0x37137607},
    {0x37137508, 0x37137608},
    {0x37137509, 0x37137609},
};
constexpr uint32_t kAvAnyBlowSoundKey = NameKey("cdeflt");
