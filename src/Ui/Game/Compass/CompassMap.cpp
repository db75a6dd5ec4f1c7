#include "Ui/Game/Compass/CompassMap.h"

#include <cstring>

#include "Base/rtl/Log.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Archive/File.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Map/Map.h"
#include "Ui/Game/Common/GmArt.h"

namespace {

constexpr int32_t kBlockSide = 4, kTileSide = 512;
constexpr uint64_t kClearBlock = ~uint64_t(0);  // in DXT1: all texels are transparent
constexpr bool kRepeats = true;

// Finds the block that holds a texel. Pictures repeat in both directions.
uint8_t* FindBlock(const ImgView& picture, int32_t x, int32_t y) {
    const auto wrap = [](int32_t texel, uint32_t side) {
        const auto length = int32_t(side);
        return size_t((texel % length + length) % length / kBlockSide);
    };
    const size_t block = wrap(y, picture.size.height) * (picture.size.width / kBlockSide) + wrap(x, picture.size.width);
    return static_cast<uint8_t*>(picture.levels[0]) + block * sizeof(uint64_t);
}

uint64_t ReadBlock(const ImgView& picture, int32_t x, int32_t y) {
    uint64_t block;
    std::memcpy(&block, FindBlock(picture, x, y), sizeof block);
    return block;
}

ImgPicture LoadFromArchive(const char16_t* fileName) {
    ImgPicture picture;
    return GrImageLoadFile(fileName, picture) ? std::move(picture) : ImgPicture();
}

}  // namespace

CompassTerrain::CompassTerrain(const Source& source, Loader load)
    : m_source(source),
      m_load(std::move(load)),
      m_wholeMap{0, 0, MathRoundInt((source.bounds.z - source.bounds.x) / kCompassGrid),
                 MathRoundInt((source.bounds.w - source.bounds.y) / kCompassGrid)},
      m_picture(kImgDxt1, {kTextureSide, kTextureSide}, 1) {
    m_picture.ZeroPixels();
    LoadAll();
}

// Loads the pictures, and has the next update copy all texels from them.
void CompassTerrain::LoadAll() {
    m_missingFiles.clear();
    m_pattern = Load(FileIdToName(kArtCompassPattern));
    if (!std::has_single_bit(m_pattern.size.width) || !std::has_single_bit(m_pattern.size.height)) m_pattern = {};
    m_minimap = m_source.minimap ? Load(FileIdToName(m_source.minimap)) : ImgPicture();
    m_tiles = {};
    m_loadedPart = {};
}

ImgPicture CompassTerrain::Load(const char16_t* fileName, bool logsConversion) {
    if (!fileName) return {};
    const uint32_t file = FileNameGetId(fileName);
    if (!FileExists(file)) m_missingFiles.insert(file);
    ImgPicture picture = m_load(fileName);
    if (!picture || picture.size.width % kBlockSide || picture.size.height % kBlockSide) return {};
    if (picture.format == kImgDxt1) return picture;
    if (logsConversion) LogPrintf(kLogNotice, "Converting world minimap texture to DXT1.\n");
    ImgPicture converted(kImgDxt1, picture.size, 1);
    GrImageBlt(converted, ImgGetLevel(picture, 0));
    return converted;
}

const ImgPicture& CompassTerrain::GetWorldMapTile(int32_t column, int32_t row) {
    auto tile =
        std::ranges::find_if(m_tiles, [=](const Tile& cached) { return cached.column == column && cached.row == row; });
    if (tile == m_tiles.end()) {
        tile = std::ranges::min_element(m_tiles, {}, &Tile::lastUse);
        *tile = {column, row, 0, Load(ConstWorldMapGetTile(m_source.world, {uint32_t(column), uint32_t(row)}), true)};
        if (tile->picture.size != ImgSize{kTileSide, kTileSide}) tile->picture = {};
    }
    tile->lastUse = m_updates;
    return tile->picture;
}

uint64_t CompassTerrain::GetBlockOfTexel(int32_t x, int32_t y) {
    const MapRecord::Rect& onWorld = m_source.onWorld;
    const bool isOnWorld = onWorld.left != onWorld.right && onWorld.left >= 0 && onWorld.top >= 0 &&
                           onWorld.left % kBlockSide == 0 && onWorld.top % kBlockSide == 0;
    if (m_wholeMap.Contains(x, y) && m_minimap) return ReadBlock(m_minimap, x, y);
    // The world map doesn't stand in for a minimap that couldn't be loaded.
    if (m_wholeMap.Contains(x, y) && !m_source.minimap && isOnWorld) {
        const int32_t worldX = onWorld.left + x, worldY = onWorld.top + y;
        if (const ImgPicture& tile = GetWorldMapTile(worldX / kTileSide, worldY / kTileSide))
            return ReadBlock(tile, worldX, worldY);
    }
    return m_pattern ? ReadBlock(m_pattern, x, y) : kClearBlock;
}

bool CompassTerrain::Update(Vec2 center) {
    // The loaded part moves in steps, so that the picture doesn't change all the time. It is never wider than
    // kTextureSide.
    constexpr float kStep = 32, kReach = kCompassRange / kCompassGrid, kFarthest = 1e6f;
    if (std::ranges::any_of(m_missingFiles, FileExists)) LoadAll();
    const Vec2 texel = ToTexture(center) * kTextureSide;
    if (!(CompassHypot(texel) < kFarthest)) return false;  // also if `center` isn't finite
    const auto down = [](float at) { return int32_t(std::floor((at - kReach) / kStep) * kStep); };
    const auto up = [](float at) { return int32_t(std::ceil((at + kReach) / kStep) * kStep); };
    const MapTexelRect wanted = {down(texel.x), down(texel.y), up(texel.x), up(texel.y)};
    if (m_loadedPart.Contains(wanted.x0, wanted.y0) && m_loadedPart.Contains(wanted.x1 - 1, wanted.y1 - 1))
        return false;

    ++m_updates;
    for (int32_t y = wanted.y0; y < wanted.y1; y += kBlockSide)
        for (int32_t x = wanted.x0; x < wanted.x1; x += kBlockSide) {
            if (m_loadedPart.Contains(x, y)) continue;
            const uint64_t block = GetBlockOfTexel(x, y);
            std::memcpy(FindBlock(m_picture, x, y), &block, sizeof block);
        }
    m_loadedPart = wanted;
    return true;
}

Vec2 CompassTerrain::ToTexture(Vec2 world) const {
    return Vec2{world.x - m_source.bounds.x, m_source.bounds.w - world.y} * (1 / (kTextureSide * kCompassGrid));
}

MapRecord::Rect CompassGetWorldMapRect() {
    if (MsCliGetMapId() == kMapNone) return {};
    const MapRecord& map = ConstMissionGet(MsCliGetMapId());
    return MsCliGetInstanceType() == kInstanceTown ? map.townRect : map.fieldRect;
}

CompassMap::CompassMap()
    : m_terrain({.bounds = MapGetRect(),
                 .minimap = MsCliGetMapId() == kMapNone ? 0 : ConstMissionGet(MsCliGetMapId()).minimap,
                 .world = MsCliGetMapRegionKind(),  // also the number of a world map
                 .onWorld = CompassGetWorldMapRect()},
                LoadFromArchive),
      m_disc(Owned(GrTextureCreateSolid(0xFF000000)), kGrBlendReplace, kGrSortByMaterial, kRepeats),
      m_rose(kArtCompassRose, kGrBlendByAlpha, kGrSortLate),
      m_rim(kArtCompassRim, kGrBlendByAlpha),
      m_gloss(kArtCompassGloss, kGrBlendAddByAlpha, kGrSortLate) {}

void CompassMap::Update(const CompassView& view) {
    if (m_terrain.Update(view.center))
        m_disc.SetTexture(
            Owned(GrTextureCreate(m_terrain.GetPicture(), kGrTextureHasFullDetail | kGrTextureHasOneLevel)));
    m_disc.AddDisc(view, kCompassWhite, [&](Vec2 disc) { return m_terrain.ToTexture(view.DiscToWorld(disc)); });

    const CompassMesh::Sprite bezel = {view.DiscToFrame({}), view.size};
    m_rose.Add({.middle = bezel.middle, .size = bezel.size, .angle = std::atan2(view.facing.x, view.facing.y)});
    m_rim.Add(bezel);
    m_gloss.Add(bezel);
    for (CompassMesh* mesh : {&m_disc, &m_rose, &m_rim, &m_gloss}) mesh->Flush();
}

void CompassMap::Paint(HFrame frame, const FrPaint& paint) const {
    m_disc.Paint(frame, paint, kFrLayerFill);
    for (const CompassMesh* mesh : {&m_rim, &m_rose, &m_gloss}) mesh->Paint(frame, paint, kFrLayerImage);
}
