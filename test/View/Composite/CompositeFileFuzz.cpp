// Loads a damaged composite file. If it is accepted, all queries have to work, and every appearance has to give a whole
// body or none.
#include <fuzzer/FuzzedDataProvider.h>

#include "Const/Const.h"
#include "View/Composite/CpsLooks.h"
#include "sample/pack/Composites.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const std::string good = CompositesCompile(
        "record 1\nlist 1\nlist 3\nlist 4\nlist 5\nlist 6\nlist 10\nlist 11\nlist 12\nlist 13\n"
        "man 50 skin 60 dyed\nwoman 51\narmour 2 15\nman 52 clothes 70\nplain 53");
    for (ConstFile palette : {ConstFile::kSkin, ConstFile::kHair})
        ConstLoadTable(palette, "index\tcampaign\tprofession\n0\t0\t0\n1\t0\t1\n2\t2\t9\n");

    FuzzedDataProvider input(data, size);
    std::vector<uint8_t> file(good.begin(), good.end());
    const auto word = input.ConsumeIntegral<AppearanceWord>();
    file.resize(file.size() - input.ConsumeIntegralInRange<size_t>(0, file.size()) * input.ConsumeBool());
    while (input.remaining_bytes() && !file.empty())
        file[input.ConsumeIntegralInRange<size_t>(0, file.size() - 1)] = input.ConsumeIntegral<uint8_t>();
    std::optional<CpsData> parsed = CpsDataParse(file);
    if (!parsed) return 0;
    CpsDataSet(std::move(*parsed));

    std::vector<uint32_t> files;
    CpsCollectAllFiles(files);
    for (uint32_t id : files) EdCheck(id && id < 0x80000000);
    for (CompositeId id = 0; id < 16; ++id) {
        CpsDataGetCoveredComponent(id);
        CpsGetItemGeometry(id);
    }
    if (const std::optional<CpsBuild> build = CpsPlayerFindAssets(word, kCpsSkeletons)) {
        EdCheck(CpsDataGetRecord(build->Face(word)) && CpsDataGetRecord(build->Hair(word)) && build->Scale(word) > 0);
        build->SkinColor(word);
        build->HairColor(word);
    }
    return 0;
}
