// The composite file: which model and texture files make up each skeleton, face, hair style, body part and piece of
// armour, and which of them each race and profession has.
#pragma once

#include <optional>

#include "Base/rtl/ByteCursor.h"
#include "View/Composite/Cps.h"

constexpr uint32_t kCpsDataFile = 13290;
constexpr uint32_t kCpsRaces = 3, kCpsSexes = 2;

// The files that a record can have: these five for each sex, and one for both.
enum CpsFileSlot : uint32_t {
    kCpsSlotGeometry,
    kCpsSlotClothes,
    kCpsSlotClothesMask,
    kCpsSlotSkin,
    kCpsSlotSkinMask,
    kCpsSlotsPerSex,
    kCpsSlotPlainModel = kCpsSlotsPerSex * kCpsSexes,  // the model of the item when nobody wears it
    kCpsFileSlots,
};
constexpr bool CpsDataIsTextureSlot(uint32_t slot) {
    return slot != kCpsSlotPlainModel && slot % kCpsSlotsPerSex != kCpsSlotGeometry;
}
constexpr uint32_t CpsDataHalfSizeFile(uint32_t texture) { return texture + 1; }  // the same texture at half size

struct CompositeRecord {
    enum Flags : uint32_t { kDyesSkinWhole = 0x800, kKeepsBody = 0x4000, kInDevelopment = 0x20000 };
    static constexpr uint32_t kProfessionShift = 18, kClassShift = 22;

    uint32_t Profession() const { return word >> kProfessionShift & 0xF; }
    uint32_t Class() const { return word >> kClassShift; }
    uint32_t File(uint32_t sex, uint32_t slot) const { return files[sex * kCpsSlotsPerSex + slot]; }

    uint32_t word = 0;  // the lowest bits say which files are stored
    std::array<uint32_t, kCpsFileSlots> files = {};
};

struct CpsData {
    // Unlike CpsGetCompositeList, returns the race's own list even if it is empty.
    std::span<const uint16_t> List(uint32_t list, uint32_t race, uint32_t profession) const;
    uint32_t RaceCount() const;

    std::vector<std::vector<uint16_t>> lists;  // by race, profession and CpsList
    std::vector<CompositeRecord> records;
};
// Returns nothing if the file is cut short, or has invalid numbers.
std::optional<CpsData> CpsDataParse(ByteCursor file);
void CpsDataLoad(uint32_t file);
void CpsDataSet(CpsData data);

const CompositeRecord* CpsDataGetRecord(CompositeId id);  // returns null if there is no such record
uint32_t CpsDataGetCoveredComponent(CompositeId id);      // the component that an item covers, or kComponentNone
uint32_t CpsDataGetHomeRace(uint32_t profession);
void CpsAddCompositeFiles(const CompositeRecord& record, CpsSizeClass size, std::vector<uint32_t>& files);
