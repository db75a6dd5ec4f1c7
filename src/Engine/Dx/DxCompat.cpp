#include "Engine/Dx/DxCompat.h"

namespace {

constexpr uint32_t kNoRules = 0, kAti = 3, kIntel = 4, kNvidia = 6;  // families, by which kRules are chosen

constexpr struct {
    uint32_t vendor;
    uint32_t family;
    const char16_t* name;
} kFamilies[] = {
    {0x3D3D, kNoRules, u"3dlabs"}, {0x1002, kAti, u"ati"},       {0x8086, kIntel, u"intel"},
    {0x102B, kNoRules, u"matrox"}, {0x12D2, kNvidia, u"nvidia"}, {0x10DE, kNvidia, u"nvidia"},
    {0x1039, kNoRules, u"sis"},
};

// Chips with similar abilities belong to the same class. If several rows match a chip, the first one applies. Chips
// without a row have class 0.
constexpr uint32_t kLastClass = 56;
constexpr struct {
    uint16_t vendor, first, last;
    uint16_t chipClass;
} kChips[] = {
    {0x121A, 0x0003, 0x0004, 1},  {0x121A, 0x0005, 0x0005, 2},  {0x121A, 0x0007, 0x0007, 3},
    {0x121A, 0x0009, 0x0009, 4},  {0x3D3D, 0x0004, 0x0005, 5},  {0x3D3D, 0x1004, 0x1004, 5},
    {0x3D3D, 0x0007, 0x0007, 6},  {0x3D3D, 0x0009, 0x0009, 6},  {0x3D3D, 0x0100, 0x0100, 6},
    {0x3D3D, 0x0301, 0x0301, 6},  {0x3D3D, 0x3D04, 0x3D07, 6},  {0x3D3D, 0x000A, 0x000A, 7},
    {0x1002, 0x4742, 0x4750, 8},  {0x1002, 0x4C47, 0x4C54, 8},  {0x1002, 0x5041, 0x5058, 9},
    {0x1002, 0x5245, 0x534E, 9},  {0x1002, 0x4C46, 0x4C46, 9},  {0x1002, 0x4335, 0x4337, 10},
    {0x1002, 0x4337, 0x4337, 11}, {0x1002, 0x4C59, 0x4C5A, 11}, {0x1002, 0x4C57, 0x4C57, 12},
    {0x1002, 0x4237, 0x4237, 13}, {0x1002, 0x4437, 0x4437, 13}, {0x1002, 0x5159, 0x515A, 13},
    {0x1002, 0xCAB3, 0xCAB3, 13}, {0x1002, 0x5144, 0x5144, 14}, {0x1002, 0x5157, 0x5157, 15},
    {0x1002, 0x4242, 0x4242, 16}, {0x1002, 0x5148, 0x5155, 16}, {0x1002, 0x4966, 0x496F, 17},
    {0x1002, 0x4C64, 0x4C64, 17}, {0x1002, 0x4C66, 0x4C66, 17}, {0x1002, 0x4C67, 0x4C6F, 17},
    {0x1002, 0x514D, 0x516D, 18}, {0x1002, 0x5833, 0x5838, 18}, {0x1002, 0x7834, 0x7834, 18},
    {0x1002, 0x5960, 0x5964, 19}, {0x1002, 0x5940, 0x5942, 19}, {0x1002, 0x5D44, 0x5D44, 19},
    {0x1002, 0x5C41, 0x5C41, 19}, {0x1002, 0x5C43, 0x5C43, 19}, {0x1002, 0x5C61, 0x5C63, 19},
    {0x1002, 0x4150, 0x4152, 20}, {0x1002, 0x4E44, 0x4E45, 21}, {0x1002, 0x4E64, 0x4E65, 21},
    {0x1002, 0x4E50, 0x4E50, 21}, {0x1002, 0x4148, 0x4148, 22}, {0x1002, 0x4168, 0x4168, 22},
    {0x1002, 0x4E48, 0x4E49, 22}, {0x1002, 0x4E4A, 0x4E4B, 22}, {0x1002, 0x4E68, 0x4E6B, 22},
    {0x1002, 0x5B60, 0x5B60, 23}, {0x1002, 0x5B70, 0x5B70, 23}, {0x1002, 0x5B64, 0x5B64, 23},
    {0x1002, 0x5B74, 0x5B74, 23}, {0x1002, 0x3E50, 0x3E50, 24}, {0x1002, 0x3E70, 0x3E70, 24},
    {0x1002, 0x3E54, 0x3E54, 24}, {0x1002, 0x3E74, 0x3E74, 24}, {0x1002, 0x4A48, 0x4A4E, 25},
    {0x1002, 0x4A68, 0x4A6E, 25}, {0x1002, 0x5548, 0x5554, 25}, {0x1002, 0x5568, 0x5568, 25},
    {0x8086, 0x7800, 0x7800, 26}, {0x8086, 0x7120, 0x712A, 27}, {0x8086, 0x1132, 0x1132, 28},
    {0x8086, 0x2562, 0x2562, 29}, {0x8086, 0x2582, 0x2582, 30}, {0x8086, 0x2782, 0x2782, 30},
    {0x8086, 0x2592, 0x2592, 30}, {0x8086, 0x2792, 0x2792, 30}, {0x8086, 0x2772, 0x2772, 31},
    {0x8086, 0x2776, 0x2776, 31}, {0x8086, 0x27A2, 0x27A2, 31}, {0x8086, 0x27A6, 0x27A6, 31},
    {0x8086, 0x2972, 0x2973, 31}, {0x8086, 0x29A2, 0x29A3, 32}, {0x8086, 0x2A02, 0x2A03, 32},
    {0x8086, 0x2992, 0x2993, 32}, {0x102B, 0x1000, 0x1001, 33}, {0x102B, 0x0520, 0x0521, 34},
    {0x102B, 0x0525, 0x0525, 35}, {0x102B, 0x1525, 0x1525, 36}, {0x102B, 0x1527, 0x1527, 37},
    {0x102B, 0x2527, 0x2527, 37}, {0x12D2, 0x0018, 0x0019, 38}, {0x10DE, 0x0020, 0x0020, 39},
    {0x10DE, 0x0028, 0x002D, 40}, {0x10DE, 0x00A0, 0x00A0, 40}, {0x10DE, 0x002E, 0x002F, 40},
    {0x10DE, 0x0100, 0x010F, 41}, {0x10DE, 0x0110, 0x011F, 42}, {0x10DE, 0x0150, 0x015F, 42},
    {0x10DE, 0x0170, 0x0173, 42}, {0x10DE, 0x0174, 0x017C, 45}, {0x10DE, 0x0180, 0x018F, 42},
    {0x10DE, 0x0200, 0x020F, 43}, {0x10DE, 0x0250, 0x025F, 44}, {0x10DE, 0x0280, 0x028F, 44},
    {0x10DE, 0x0300, 0x030F, 46}, {0x10DE, 0x0310, 0x031F, 46}, {0x10DE, 0x0321, 0x0324, 47},
    {0x10DE, 0x0330, 0x0338, 46}, {0x10DE, 0x0341, 0x0343, 46}, {0x10DE, 0x031A, 0x031B, 48},
    {0x10DE, 0x0324, 0x032C, 48}, {0x10DE, 0x014F, 0x014F, 49}, {0x10DE, 0x0221, 0x0221, 49},
    {0x10DE, 0x00F3, 0x00F3, 49}, {0x10DE, 0x0161, 0x0162, 49}, {0x10DE, 0x0167, 0x0167, 49},
    {0x10DE, 0x0164, 0x0164, 49}, {0x10DE, 0x00F1, 0x00F2, 50}, {0x10DE, 0x0140, 0x0148, 50},
    {0x10DE, 0x0040, 0x004E, 51}, {0x10DE, 0x00F0, 0x00F0, 51}, {0x10DE, 0x00F9, 0x00F9, 51},
    {0x10DE, 0x00C0, 0x00C1, 51}, {0x10DE, 0x00C2, 0x00C2, 51}, {0x10DE, 0x00C8, 0x00C8, 51},
    {0x10DE, 0x00C9, 0x00C9, 51}, {0x10DE, 0x0091, 0x0092, 52}, {0x10DE, 0x0099, 0x0099, 52},
    {0x5333, 0x8A20, 0x8A21, 53}, {0x5333, 0x8A22, 0x8A23, 54}, {0x5333, 0x8C10, 0x8C12, 54},
    {0x5333, 0x9102, 0x9102, 55}, {0x1039, 0x6300, 0x6300, 56},
};

constexpr struct {
    uint32_t chipClass;
    uint32_t effectRating, shadowRating;
} kRatings[] = {
    {13, 1, 0}, {14, 1, 0}, {15, 1, 0}, {16, 1, 1}, {17, 1, 1}, {19, 1, 1}, {20, 1, 1}, {21, 1, 1}, {22, 1, 1},
    {23, 1, 1}, {24, 1, 1}, {25, 2, 2}, {26, 0, 0}, {27, 0, 0}, {28, 0, 0}, {29, 0, 0}, {30, 1, 1}, {31, 1, 1},
    {32, 1, 1}, {38, 0, 0}, {39, 0, 0}, {40, 0, 0}, {41, 0, 0}, {42, 0, 0}, {43, 1, 1}, {44, 1, 1}, {45, 0, 1},
    {46, 1, 1}, {47, 0, 1}, {48, 0, 1}, {49, 1, 1}, {50, 2, 2}, {51, 2, 2}, {52, 2, 2},
};

constexpr uint64_t Version(uint64_t a, uint64_t b, uint64_t c, uint64_t d) { return a << 48 | b << 32 | c << 16 | d; }
constexpr uint64_t kAnyVersion = ~uint64_t{0};

constexpr struct {
    uint32_t family;
    uint32_t firstClass, lastClass;
    uint64_t from, below;  // driver versions from `from` up to, but not including, `below`
    uint32_t quirks;
} kRules[] = {
    // Quirks without a name change nothing, but appear in crash reports.
    {kAti, 8, 9, 0, kAnyVersion, kDxNoTrueColorTextures},
    {kNvidia, 38, 38, 0, kAnyVersion, 0x20},
    {kNvidia, 0, kLastClass, 0, Version(6, 0, 0, 0), kDxShallowDepth},
    {kNvidia, 0, kLastClass, Version(4, 13, 1, 1240), Version(4, 13, 1, 1241), kDxPlainLocks},
    {kNvidia, 0, kLastClass, Version(5, 13, 1, 1240), Version(5, 13, 1, 1241), kDxPlainLocks},
    {kNvidia, 0, kLastClass, 0, Version(6, 13, 10, 4072), kDxTargetsNeedDepth},
    {kNvidia, 41, 43, 0, kAnyVersion, kDxBadDxt1Alpha},
    {kNvidia, 43, 43, 0, kAnyVersion, kDxNoBumpStage},
    {kNvidia, 0, kLastClass, 0, kAnyVersion, 0x1000000},
    {kAti, 13, 15, 0, kAnyVersion, kDxNoAnisotropy},
    {kNvidia, 46, 48, Version(4, 14, 10, 5664), Version(4, 14, 10, 5673), kDxNoHazeHeight},
    {kNvidia, 46, 48, Version(6, 14, 10, 5664), Version(6, 14, 10, 5673), kDxNoHazeHeight},
    {kIntel, 0, kLastClass, 0, kAnyVersion, kDxNoSync},
    {kAti, 13, 13, Version(4, 14, 10, 6094), Version(4, 14, 10, 6497), kDxSoftwareVertices},
    {kAti, 13, 13, Version(6, 14, 10, 6094), Version(6, 14, 10, 6497), kDxSoftwareVertices},
    {kAti, 10, 10, Version(4, 14, 10, 6094), Version(4, 14, 10, 6497), kDxSoftwareVertices},
    {kAti, 10, 10, Version(6, 14, 10, 6094), Version(6, 14, 10, 6497), kDxSoftwareVertices},
    {kIntel, 27, 27, 0, kAnyVersion, kDxNoTargetFormats},
    {kNvidia, 39, 40, 0, kAnyVersion, kDxNoTargetFormats},
    {kNvidia, 0, kLastClass, Version(4, 14, 10, 5664), Version(4, 14, 10, 5673), kDxNoMultisample},
    {kNvidia, 0, kLastClass, Version(6, 14, 10, 5664), Version(6, 14, 10, 5673), kDxNoMultisample},
    {kAti, 16, 19, 0, kAnyVersion, kDxSkinInSoftware},
    {kIntel, 30, 32, 0, kAnyVersion, kDxAssumeVertexShaders | kDxSoftwareVertices | kDxMemory64},
    {kIntel, 26, 29, 0, kAnyVersion, kDxMemory16},
    {kAti, 0, kLastClass, Version(4, 14, 10, 0), Version(4, 14, 10, 9138), kDxNotUsable},
    {kAti, 0, kLastClass, Version(6, 14, 10, 0), Version(6, 14, 10, 6476), kDxNotUsable},
    {kNvidia, 0, kLastClass, Version(4, 14, 10, 0), Version(4, 14, 10, 6176), kDxNotUsable},
    {kNvidia, 0, kLastClass, Version(6, 14, 10, 0), Version(6, 14, 10, 6177), kDxNotUsable},
};

}  // namespace

DxCompat DxCompatFind(uint32_t vendor, uint32_t chip, uint64_t driverVersion, uint32_t direct3DVersion) {
    const uint32_t usualRating = direct3DVersion == 8 ? 1 : 2;  // for chips that aren't in kRatings
    DxCompat found = {kDxNoClipPlanes, usualRating, usualRating, u""};
    uint32_t family = kNoRules, chipClass = 0;
    for (const auto& row : kFamilies) {
        if (row.vendor != vendor) continue;
        family = row.family;
        found.family = row.name;
    }
    for (const auto& row : kChips) {
        if (row.vendor != vendor || chip < row.first || chip > row.last) continue;
        chipClass = row.chipClass;
        break;
    }
    for (const auto& rule : kRules)
        if (rule.family == family && chipClass >= rule.firstClass && chipClass <= rule.lastClass &&
            driverVersion >= rule.from && driverVersion < rule.below)
            found.quirks |= rule.quirks;
    for (const auto& row : kRatings) {
        if (row.chipClass != chipClass) continue;
        found.effectRating = row.effectRating;
        found.shadowRating = row.shadowRating;
    }
    return found;
}
