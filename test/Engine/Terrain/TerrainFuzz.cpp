// Reads the terrain layer in its compact and in its expanded form, the data of its two codecs, and the grounds'
// textures. The first byte chooses what is read. Random bytes would never make a whole file, so for files the input is
// a list of changes to a good one.

#include "Engine/Graphics/GrImage.h"
#include "Engine/Terrain/TrnCodecHeight.h"
#include "Engine/Terrain/TrnTerrain.h"
#include "test/Engine/Terrain/SmallestLayer.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Positions count from both ends of the file, because its headers and trailers are there.
Bytes Changed(ByteCursor good, ByteCursor changes) {
    struct [[gnu::packed]] Change {
        int16_t place;
        uint8_t value;
    };
    Bytes bytes(good.begin(), good.end());
    for (Change change; ByteCursorTake(changes, change);)
        bytes[(bytes.size() * 32768 + size_t(change.place)) % bytes.size()] = change.value;
    if (changes.size() == 2) bytes.resize(bytes.size() - changes[0] % bytes.size());
    return bytes;
}

void Load(ByteCursor expanded) {
    MsProgress progress;
    const TrnTerrainPtr terrain = TrnImport(kSmallestMap, expanded, {}, progress);
    if (!terrain) return;
    float answer;
    Vec3 normal;
    TrnQueryAltitude(*terrain, {{100, 3000}, 300}, answer, &normal);
    TrnIntersectSegmentFraction(*terrain, {0, 3072, -5000}, {3072, 0, 5000}, answer);
    TrnGetSampleSurface(*terrain, {1, 1});

    TrnChunk chunk = {.textureLevel = 3};
    TrnChunkComputeErrors(chunk, terrain->map);
    TrnChunkChooseSplits(chunk, terrain->map, {});
    for (TrnTexBeginChunk(terrain->tex); terrain->tex.work.stage != TrnTexWork::Stage::kMips;)
        TrnTexStep(terrain->tex, terrain->map, chunk);
}

Array<uint8_t> Bloat(ByteCursor delivered) {
    MsProgress progress;
    Array<uint8_t> expanded;
    return TrnDataBloatRun(kSmallestMap, delivered, progress, expanded) ? expanded : Array<uint8_t>();
}

struct GoodFiles {
    GoodFiles() {
        GrImageSaveMemory(texture, u"vttx", ImgGetLevel(TrnTexFileEntryCreateSolid().full, 0));
        EdCheck(TrnTexFileBloat(texture, expandedTexture) && !expanded.IsEmpty());
    }
    Bytes delivered = SmallestLayer();
    Array<uint8_t> expanded = Bloat(delivered), texture, expandedTexture;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const GoodFiles kGood;
    ByteCursor input(data, size);
    uint8_t choice = 0;
    ByteCursorTake(input, choice);
    if (choice == 0xFF) {  // seldom: it takes long
        Array<uint8_t> expanded;
        TrnTexFileEntry entry;
        if (TrnTexFileBloat(Changed(kGood.texture, input), expanded)) EdCheck(TrnTexFileRead(expanded, entry));
    } else if (choice % 5 == 0) {
        Load(Bloat(Changed(kGood.delivered, input)));
    } else if (choice % 5 == 1) {
        Load(Changed(kGood.expanded, input));
    } else if (choice % 5 == 2) {
        Bytes padded(input.begin(), input.end());
        padded.resize(padded.size() + 400);
        float tile[kTileArea];
        input = padded;
        TrnHeightDecode(input, tile);
    } else if (choice % 5 == 3) {
        Bytes runs(input.begin(), input.end());
        for (uint32_t row = 0; row < kTrnShadowSide; ++row) runs.insert(runs.end(), {255, 18});
        TrnShadowImage image, again;
        if (TrnCodecShadowDecode(runs, image))
            EdCheck(TrnCodecShadowDecode(TrnCodecShadowEncode(image), again) && again == image);
    } else if (TrnTexFileEntry entry; TrnTexFileRead(Changed(kGood.expandedTexture, input), entry)) {
        TrnTexPaintAtlas(TrnAtlas(1), {&entry, 1});
    }
    return 0;
}
