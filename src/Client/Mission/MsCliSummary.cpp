#include "Client/Mission/MsCliSummary.h"

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/UpgradeChain.h"
#include "Client/CharData.h"

namespace {

constexpr uint16_t kVersion = 6;

#pragma pack(push, 1)
struct Header {  // since version 4
    uint16_t version;
    uint16_t map;
    uint32_t serverValue;
    uint32_t appearance;
    GcId guild;
    uint32_t campaign : 4;
    uint32_t level : 5;
    uint32_t isForArena : 1;
    uint32_t secondProfession : 4;
    uint32_t showsHeadgear : 1;  // since version 5
    uint32_t spare : 17;
    uint8_t itemCount;
    uint32_t reserved;
};
struct Item {
    uint16_t id, dye;
    uint8_t tint;  // since version 6
};
struct Header3 {  // of version 3, the oldest that can be read
    uint16_t version;
    uint16_t map;
    uint32_t serverValue;
    uint32_t appearance;
    uint32_t unused;
    GcId guild;
    uint8_t itemCount;
};
#pragma pack(pop)
static_assert(sizeof(Header) == 37 && sizeof(Item) == 5 && sizeof(Header3) == 33);
constexpr size_t kOldItemSize = offsetof(Item, tint);

template <class Record>
void Append(Array<uint8_t>& out, const Record& record) {
    out.Append(ByteCursorOf(record));
}

template <class AnyHeader>
bool Split(ByteCursor bytes, size_t itemSize, AnyHeader& header, ByteCursor& items) {
    return ByteCursorTake(bytes, header) && header.itemCount <= MsCharacterSummary::kMostItems &&
           ByteCursorTakeBytes(bytes, header.itemCount * itemSize, items);
}

bool From3(ByteCursor bytes, void* lacksCampaign, Array<uint8_t>& out) {
    if (lacksCampaign) *static_cast<bool*>(lacksCampaign) = true;
    Header3 old;
    ByteCursor items;
    // An old record without items is shorter than a new header, and isn't accepted.
    if (bytes.size() < sizeof(Header) || !Split(bytes, kOldItemSize, old, items)) return false;
    const uint32_t profession = CharDataUnpackField(kAppearanceProfession, old.appearance);
    Append(out, Header{.version = 4,
                       .map = old.map,
                       .serverValue = old.serverValue,
                       .appearance = old.appearance,
                       .guild = old.guild,
                       // The old version had no campaign, so the profession decides: 7 and 8 belong to the second one.
                       .campaign = profession == 7 || profession == 8 ? 2u : 1u,
                       .itemCount = old.itemCount});
    out.Append(items);
    return true;
}

bool From4(ByteCursor bytes, void*, Array<uint8_t>& out) {
    Header header;
    ByteCursor items;
    if (!Split(bytes, kOldItemSize, header, items)) return false;
    header.version = 5;
    header.showsHeadgear = true;
    Append(out, header);
    out.Append(items);
    return true;
}

bool From5(ByteCursor bytes, void*, Array<uint8_t>& out) {
    Header header;
    ByteCursor items;
    if (!Split(bytes, kOldItemSize, header, items)) return false;
    header.version = 6;
    Append(out, header);
    for (ByteCursor item; ByteCursorTakeBytes(items, kOldItemSize, item);) {
        out.Append(item);
        out.Add(0);  // no tint
    }
    return true;
}

constexpr UpgradeStep kSteps[kVersion] = {nullptr, nullptr, nullptr, From3, From4, From5};

}  // namespace

std::vector<uint8_t> MsCliSummaryWrite(const MsCharacterSummary& summary) {
    EdCheck(summary.items.size() <= MsCharacterSummary::kMostItems);
    Array<uint8_t> out;
    Append(out, Header{.version = kVersion,
                       .map = uint16_t(summary.map),
                       .serverValue = summary.serverValue,
                       .appearance = summary.appearance,
                       .guild = summary.guild,
                       .campaign = summary.campaign,
                       .level = summary.level,
                       .isForArena = summary.isForArena,
                       .secondProfession = summary.secondProfession,
                       .showsHeadgear = summary.showsHeadgear,
                       .itemCount = uint8_t(summary.items.size())});
    for (const MsCharacterSummary::Item& item : summary.items) Append(out, Item{item.id, item.dye, item.tint});
    return {out.begin(), out.end()};
}

std::optional<MsCharacterSummary> MsCliSummaryRead(std::span<const uint8_t> bytes, bool* lacksCampaign) {
    if (lacksCampaign) *lacksCampaign = false;
    uint16_t version;
    if (ByteCursor first = bytes; !ByteCursorTake(first, version) || version > kVersion) return {};
    Array<uint8_t> current;
    Header header;
    ByteCursor items;
    const uint32_t reached = UpgradeChainApply(bytes, version, kVersion, kSteps, lacksCampaign, current);
    if (reached != kVersion || !Split(current, sizeof(Item), header, items)) return {};
    MsCharacterSummary summary = {.map = header.map,
                                  .serverValue = header.serverValue,
                                  .appearance = header.appearance,
                                  .guild = header.guild,
                                  .campaign = header.campaign,
                                  .level = header.level,
                                  .isForArena = header.isForArena != 0,
                                  .secondProfession = header.secondProfession,
                                  .showsHeadgear = header.showsHeadgear != 0};
    for (Item item; ByteCursorTake(items, item);) summary.items.push_back({item.id, item.dye, item.tint});
    return summary;
}
