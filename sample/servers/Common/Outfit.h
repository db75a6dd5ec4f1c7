// The armour of the sample's figures (sample/content/figures), and what each profession wears and wields at first.
#pragma once

#include <cstdint>
#include <iterator>

enum class ArmourSet : uint32_t { kNone, kWayfarer, kWarden };
enum class ArmourPiece : uint32_t { kHead, kChest, kFeet, kHands, kLegs };
constexpr uint32_t kArmourDyeMode = 43;  // selects how dyes colour armour

constexpr uint32_t ProfessionOfLooks(uint32_t looks) { return looks >> 20 & 0xF; }
constexpr uint32_t HomeCampaignOfLooks(uint32_t looks) { return (looks >> 30) + 1; }  // where the character comes from

// Returns the id of the composite that shows this piece. Each profession has its own.
constexpr uint32_t ArmourComposite(ArmourSet set, ArmourPiece piece, uint32_t profession) {
    return 100 * uint32_t(set) + 20 * uint32_t(piece) + profession;
}

struct ArmourStyle {
    ArmourSet set;
    uint32_t dye;  // the colour of all pieces
};
constexpr ArmourStyle FirstArmourOf(uint32_t profession) {
    enum Dye : uint32_t { kBlue = 2, kGreen, kPurple, kRed, kYellow, kBrown, kOrange, kSilver, kBlack };
    // By profession.
    constexpr Dye kDyes[] = {kRed, kBlue, kGreen, kYellow, kBlack, kPurple, kRed, kSilver, kBrown, kOrange, kBlue};
    constexpr uint32_t kGuard = 1, kCaptain = 9;
    const bool isWarden = profession == kGuard || profession == kCaptain;
    return {isWarden ? ArmourSet::kWarden : ArmourSet::kWayfarer, kDyes[profession % std::size(kDyes)]};
}

enum FirstWeapon : uint32_t { kSwordAndShield, kBow, kWand };
constexpr FirstWeapon FirstWeaponOf(uint32_t profession) {
    // By profession. All later ones begin with the sword and the shield.
    constexpr FirstWeapon kWeapons[] = {kSwordAndShield, kSwordAndShield, kBow, kWand, kWand,
                                        kWand,           kWand,           kBow, kWand};
    return profession < std::size(kWeapons) ? kWeapons[profession] : kSwordAndShield;
}
