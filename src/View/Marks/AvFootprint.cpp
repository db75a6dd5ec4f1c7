#include "View/Marks/AvFootprint.h"

#include <algorithm>
#include <map>
#include <memory>

#include "Base/rtl/Owned.h"
#include "Base/rtl/Random.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrDynaset.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Map/Map.h"
#include "Engine/Services/MapSortOrder.h"
#include "View/Marks/AvDynamicModel.h"
#include "View/Marks/AvFootprintShape.h"
#include "View/Marks/AvTrail.h"
#include "View/Stage/AvContext.h"

namespace {

constexpr uint32_t kReliefFile = 191423, kPlainFile = 87548;  // each texture has 4 x 2 pictures
constexpr Vec2 kHalfPicture = {0.125f, 0.25f};
constexpr float kSquareSize = 3072;
constexpr size_t kMostSquares = 256;
constexpr float kHalfLength = 7, kHalfWidth = 3.5f;
constexpr float kLeastStep = 3;

struct Directions {
    Vec3 normal, tangent, bitangent;
};
struct ReliefVertex {
    Vec3 position;
    Directions directions;
    Vec2 uv;
};
constexpr GrFvf kPlainFormat = kGrFvfPosition | kGrFvfTexture0;
constexpr GrFvf kReliefFormat = kPlainFormat | kGrFvfNormal | kGrFvfTangent | kGrFvfBinormal;

struct Surface {
    uint32_t code;                 // from MapGetSurfaceCode
    float depth;                   // how strong the relief is, faint on sand and snow; 0: no prints on this surface
    uint32_t reliefRow, plainRow;  // the rows of pictures in the two textures
};
constexpr Surface kSurfaces[] = {
    // code, depth, relief row, plain row
    {8, 0, 0, 0},       // stone
    {12, 0, 0, 0},      // a floor
    {16, 4, 0, 1},      // soft ground
    {24, 0.1f, 0, 0},   // sand
    {28, 0, 0, 0},      // some props
    {40, 0, 0, 0},      // some props
    {44, 0.15f, 0, 0},  // snow
    {48, 4, 1, 0},      // ash
};

Surface SurfaceOf(uint32_t code) {
    const Surface* found = std::ranges::find(kSurfaces, code, &Surface::code);
    return found != std::end(kSurfaces) ? *found : Surface{code, 1, 0, 1};
}

using SquareKey = std::pair<int32_t, int32_t>;
SquareKey KeyOf(const Vec3& point) {
    return {MathFloorInt(point.x / kSquareSize), MathFloorInt(point.y / kSquareSize)};
}

struct Square {
    AvDynamicModel drawn;
    AvPrintRing ring;
    float top = 0, bottom = 0;
    uint64_t lastUse = 0;
};

struct Footprints {
    Square& SquareAt(SquareKey key);
    void Store(const Vec3& position, const Directions& directions);

    bool hasRelief = false;
    Owned<HGrMaterial> material;
    std::map<SquareKey, Square> squares;
    uint64_t uses = 0;       // the clock for Square::lastUse
    Vec3 lastPosition = {};  // where the latest step was, whoever took it
    AvPrintShape shape;
};
std::unique_ptr<Footprints> s_footprints;

Square& Footprints::SquareAt(SquareKey key) {
    if (const auto found = squares.find(key); found != squares.end()) return found->second;
    if (squares.size() == kMostSquares)
        squares.erase(std::ranges::min_element(squares, {}, [](const auto& entry) { return entry.second.lastUse; }));
    Square square = {.drawn = AvDynamicModel(hasRelief ? kReliefFormat : kPlainFormat, material), .lastUse = ++uses};
    return squares.emplace(key, std::move(square)).first->second;
}

// Stores `shape`. With relief, all of its vertices get the same directions.
void Footprints::Store(const Vec3& position, const Directions& directions) {
    const SquareKey key = KeyOf(position);
    Square& square = SquareAt(key);
    uint32_t slot = square.ring.Add(uint32_t(shape.vertices.size()), shape.indices);
    void* vertices = GrDynasetLockVertices(square.drawn.dynaset, square.ring.VertexCount());
    for (const AvPrintVertex& vertex : shape.vertices) {
        if (hasRelief)
            static_cast<ReliefVertex*>(vertices)[slot] = {vertex.position, directions, vertex.uv};
        else
            static_cast<AvPrintVertex*>(vertices)[slot] = vertex;
        slot = (slot + 1) % square.ring.VertexCount();
    }
    // On a steep slope, a print reaches about this far up and down.
    square.top = std::min(square.top, position.z - kHalfLength);
    square.bottom = std::max(square.bottom, position.z + kHalfLength);
    const float x = float(key.first) * kSquareSize, y = float(key.second) * kSquareSize;
    GrDynasetUnlockVertices(square.drawn.dynaset, {x, y, square.top},
                            {x + kSquareSize, y + kSquareSize, square.bottom});
    GrDynasetSetIndices(square.drawn.dynaset, uint32_t(square.ring.Indices().size()), square.ring.Indices().data());
}

HGrMaterial CreateMaterial(bool hasRelief) {
    const Owned texture(GrTextureLoad(FileIdToName(hasRelief ? kReliefFile : kPlainFile), kGrTextureHasFullDetail));
    const GrMaterialStage stage = {texture, kGrBlendModulateTwice, kGrStageClampU | kGrStageClampV};
    return hasRelief ? GrMaterialCreateFromFile(FileIdToName(kGrFileFootprint), {&stage.texture, 1})
                     : GrMaterialCreate({&stage, 1}, kGrMaterialKeepsDepth, kMapSortOnGround);
}

bool IsInsideMap(const Vec3& point, float reach) {
    const Vec4 map = MapGetRect();
    return point.x - reach >= map.x && point.x + reach <= map.z && point.y - reach >= map.y && point.y + reach <= map.w;
}

}  // namespace

void AvFootprintStartup() {
    s_footprints = std::make_unique<Footprints>();
    // The relief comes from a material file, which devices with kGrCapsNeedsPrograms can't use.
    s_footprints->hasRelief =
        GrDeviceHasCaps(kGrCapsPixelShaders | kGrCapsVertexShaders) && !GrDeviceHasCaps(kGrCapsNeedsPrograms);
    s_footprints->material.Reset(CreateMaterial(s_footprints->hasRelief));
    AvTrailReset(MapGetRect());
}

void AvFootprintShutdown() {
    AvTrailFree();
    s_footprints.reset();
}

void AvFootprintAdd(const MapPoint& ground, const Vec3& position, const AvFoot& foot) {
    if (!s_footprints || !s_footprints->material || !IsInsideMap(position, kHalfLength * foot.size)) return;
    // One print is enough where two characters tread one after the other.
    if (Vec3LengthSquared(position - s_footprints->lastPosition) < kLeastStep * kLeastStep) return;
    s_footprints->lastPosition = position;
    if (ground.plane != 0) return;  // on a prop
    const Surface surface = SurfaceOf(MapGetSurfaceCode(ground));
    if (surface.depth == 0) return;

    const Vec3 normal = MapGetTerrainNormal(ground, 0);
    const Vec3 forward = MathVec3Normalize(Vec3Cross(normal, Vec3Cross({foot.facing.x, foot.facing.y, 0}, normal)));
    const Vec3 side = Vec3Cross(normal, forward) * (kHalfWidth * foot.size);
    const Vec3 along = forward * (kHalfLength * foot.size);

    const float mirror = foot.isRight ? -1 : 1;
    // A row has two pictures of men's prints, followed by two of women's.
    const uint32_t variant = RandomGetU32() & 1, column = foot.isFemale ? 2 + variant : variant;
    const uint32_t row = s_footprints->hasRelief ? surface.reliefRow : surface.plainRow;
    const Vec2 middle = {kHalfPicture.x * float(2 * column + 1), kHalfPicture.y * float(2 * row + 1)};
    auto corner = [&](float across, float ahead) {
        return AvPrintVertex{position + (side * across + along * ahead),
                             {middle.x + kHalfPicture.x * across * mirror, middle.y - kHalfPicture.y * ahead}};
    };
    const AvPrintVertex corners[] = {corner(-1, 1), corner(1, 1), corner(1, -1), corner(-1, -1)};
    AvPrintCut(
        corners,
        [](Vec2 place) {
            return MapGetAltitude({place.x, place.y, 0}, 0);
        },
        s_footprints->shape);
    const bool fitsIntoRing = s_footprints->shape.vertices.size() <= AvPrintRing::kMostVerticesPerPrint;
    if (!fitsIntoRing) return;  // a giant's print
    s_footprints->Store(
        position, {.normal = normal, .tangent = side * (mirror * surface.depth), .bitangent = along * -surface.depth});
}

void AvFootprintCollect(std::vector<HGrModel>& models) {
    const SquareKey center = KeyOf(AvCameraGetEye());
    for (int32_t y = center.second - 1; y <= center.second + 1; ++y) {
        for (int32_t x = center.first - 1; x <= center.first + 1; ++x) {
            const auto found = s_footprints->squares.find({x, y});
            if (found == s_footprints->squares.end()) continue;
            found->second.lastUse = ++s_footprints->uses;
            models.push_back(found->second.drawn.model);
        }
    }
}
