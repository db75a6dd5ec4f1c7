#include "test/scene/Land.h"

#include <algorithm>
#include <cmath>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/scene/Shapes.h"

namespace {

constexpr Vec3 kSunlight = {0.60f, -0.62f, 0.50557f};
constexpr float kField = 96, kSide = 32 * kField;  // of a square of ground
constexpr Vec3 kModelPlaces[] = {{-260, -330, 0}, {-130, -350, 0}, {0, -360, 0}, {130, -350, 0}, {260, -330, 0}};
constexpr float kModelSize = 24, kModelHeight = 52;

float Altitude(float x, float y) {
    const float hill = 168 * std::exp(-(0.7f * x * x + y * y) / 740000) - 33;
    return hill + 16 * std::sin(x / 190) * std::cos(y / 230) + 6 * std::sin(x / 71 + 1) * std::sin(y / 83);
}
Vec3 OnGround(float x, float y) { return {x, y, -Altitude(x, y)}; }
Vec3 GroundNormal(float x, float y) {
    const float slopeX = (Altitude(x + 48, y) - Altitude(x - 48, y)) / 96;
    const float slopeY = (Altitude(x, y + 48) - Altitude(x, y - 48)) / 96;
    return MathVec3Normalize({-slopeX, -slopeY, -1});
}
bool IsGrass(float x, float y) { return Altitude(x, y) > 34 + 8 * std::sin(x / 60) * std::sin(y / 47); }
bool IsRock(float x, float y) { return Altitude(x, y) > 112 + 14 * std::sin(x / 77) * std::sin(y / 59); }

// Soft clouds of grain, which repeat from edge to edge.
float Noise(float u, float v, uint32_t cells) {
    float sum = 0, weight = 0.5f;
    for (int octave = 0; octave < 5; ++octave, cells *= 2, weight /= 2) {
        const float x = u * float(cells), y = v * float(cells);
        const auto column = uint32_t(x), row = uint32_t(y);
        auto ease = [](float t) { return t * t * (3 - 2 * t); };
        const float s = ease(x - float(column)), t = ease(y - float(row));
        auto at = [&](uint32_t i, uint32_t j) { return Grain((column + i) % cells + 7 * cells, (row + j) % cells); };
        sum += weight * ((at(0, 0) * (1 - s) + at(1, 0) * s) * (1 - t) + (at(0, 1) * (1 - s) + at(1, 1) * s) * t);
    }
    return sum;
}
float Ease(float from, float to, float x) {
    const float t = std::clamp((x - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}
uint32_t Mix(uint32_t a, uint32_t b, float t) {
    uint32_t mixed = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        const auto from = float(a >> shift & 0xFF), to = float(b >> shift & 0xFF);
        mixed |= uint32_t(from + (to - from) * t + 0.5f) << shift;
    }
    return mixed;
}

HGrMaterial LoadMaterial(uint32_t file, std::span<const HGrTexture> textures, std::span<const uint32_t> transforms = {},
                         uint32_t flags = 0) {
    return GrMaterialCreateFromFile(FileIdToName(file), textures, transforms, flags);
}

// A kind of ground, once for each way in which it can cover the corners of a field: 4 x 4 pictures.
constexpr uint32_t kPictures = 4;
constexpr float kInset = 0.06f;  // so much of a picture's edges isn't seen
float Repeated(float x) { return std::fmod(1 + (x - kInset) / (1 - 2 * kInset), 1.0f); }

HGrTexture MakeCover(uint32_t dark, uint32_t light) {
    constexpr uint32_t kPixels = 128;
    ImgPicture cover = Paint({kPixels * kPictures, kPixels * kPictures}, [&](uint32_t x, uint32_t y) {
        const uint32_t corners = x / kPixels + y / kPixels * kPictures;
        const float u = float(x % kPixels) / kPixels, v = float(y % kPixels) / kPixels;
        auto covers = [&](uint32_t corner) { return float(corners >> corner & 1); };
        const float covered =
            (covers(0) * (1 - u) + covers(1) * u) * (1 - v) + (covers(2) * (1 - u) + covers(3) * u) * v;
        const float grain = Noise(Repeated(u), Repeated(v), 12);
        const float alpha = Ease(0.42f, 0.58f, covered + 0.5f * (grain - 0.48f) * (corners == 15 ? 0.0f : 1.0f));
        return (Mix(dark, light, std::clamp(2.2f * grain - 0.6f, 0.0f, 1.0f)) & 0xFFFFFF) | uint32_t(alpha * 255) << 24;
    });
    cover.levelCount = 4;  // smaller ones would mix neighbors
    return GrTextureCreate(std::move(cover), kGrTextureHasOwnLevels);
}

struct GroundVertex {
    Vec3 position, normal;
    Vec2 layers[3], whole;
};

// Four vertices a field: each field has pictures of its own.
HGrGeoset MakeNearGround() {
    std::vector<GroundVertex> vertices;
    std::vector<uint16_t> indices;
    for (uint32_t field = 0; field < 32 * 32; ++field) {
        Vec3 corners[4];
        uint32_t grass = 0, rock = 0;
        for (uint32_t i = 0; i < 4; ++i) {
            const float column = float(field % 32 + i % 2), row = float(field / 32 + i / 2);
            corners[i] = OnGround(column * kField - kSide / 2, kSide / 2 - row * kField);
            grass |= uint32_t(IsGrass(corners[i].x, corners[i].y)) << i;
            rock |= uint32_t(IsRock(corners[i].x, corners[i].y)) << i;
        }
        const auto first = uint16_t(vertices.size());
        for (uint32_t i = 0; i < 4; ++i) {
            auto place = [&](uint32_t picture) {
                const float u = i % 2 ? 1 - kInset : kInset, v = i / 2 ? 1 - kInset : kInset;
                return Vec2{(float(picture % kPictures) + u) / kPictures, (float(picture / kPictures) + v) / kPictures};
            };
            const Vec3& corner = corners[i];
            const Vec2 whole = {corner.x / kSide + 0.5f, 0.5f - corner.y / kSide};
            vertices.push_back(
                {corner, GroundNormal(corner.x, corner.y), {place(15), place(grass), place(rock)}, whole});
        }
        for (int index : {0, 1, 2, 2, 1, 3}) indices.push_back(uint16_t(first + index));
    }
    constexpr GrFvf kFormat = kGrFvfPosition | kGrFvfNormal | 0xF * kGrFvfTexture0;
    return GrGeosetCreate(kFormat, uint32_t(vertices.size()), vertices.data(), indices);
}

// Blades, or flowers, on a clear ground.
uint32_t PaintPlant(float u, float v, bool isFlower) {
    uint32_t color = 0x00506030;
    for (uint32_t blade = 0; blade < 13; ++blade) {
        const float root = 0.2f + 0.05f * float(blade), lean = (Grain(blade, 1) - 0.5f) * 0.7f;
        const float height = 0.55f + 0.4f * Grain(blade, 2), up = (1 - v) / height;
        if (up > 1) continue;
        const float distance = std::abs(u - root - lean * up * up), width = 0.035f * (1 - up) + 0.008f;
        if (distance < width) color = 0xFF000000 | Mix(0x34451C, 0x93A84A, up * (0.7f + 0.3f * Grain(blade, 3)));
    }
    for (uint32_t flower = 0; isFlower && flower < 5; ++flower) {
        const float dx = u - 0.25f - 0.13f * float(flower), dy = v - 0.2f - 0.25f * Grain(flower, 5);
        const float distance = std::sqrt(dx * dx + dy * dy), petals = 0.05f + 0.012f * std::cos(5 * std::atan2(dy, dx));
        if (distance < petals) color = distance < 0.018f ? 0xFFE8B030 : Mix(0xFFD04868, 0xFFF0A8B8, distance / petals);
    }
    return color;
}

}  // namespace

Land::Land(HGrDevice device) : m_device(device), m_water(device, kSunlight) {
    MakeLights();
    MakeSky();
    MakeGround();
    MakePlants();
    MakeModels();
    MakeImpostors();
}

void Land::MakeLights() {
    HGrLight sun = Keep(GrLightCreate(GrLightKind::kDirectional, {196, 226, 255}, 0.85f));
    GrLightSetDirection(sun, kSunlight);
    GrLightSetSecondaryColor(sun, {204, 178, 153}, 0.6f);
    auto set = [&](const char* name, const Vec4& value) {
        GrDeviceSetShaderConstant(m_device, GrMaterialConstGet(name), value);
    };
    constexpr Vec4 kAmbient = {0.36f, 0.42f, 0.48f, 1};
    const float steepness = kSunlight.z;
    set("lightAmbient", kAmbient);
    set("lightDiffusePlusAmbient",
        {kAmbient.x + 0.85f * steepness, kAmbient.y + 0.75f * steepness, kAmbient.z + 0.65f * steepness, 1});

    constexpr float kWetBelow = 62;
    set("trnShinyScale", {1 / 190.0f, 1 / 190.0f, 1 / 190.0f, 1 / 190.0f});
    set("trnShinyStrength", {0.5f, 0.5f, 0.5f, 0.5f});
    set("trnShinyHeight", {-1 / (2 * kWetBelow), 0, 0, 0});
    set("trnNScale", {1.4f, 0, 0, 0});
    set("trnConst0", {1, 0, 0, 0});
    set("trnShinyStep", {-0.472f, 17.857141f, -2, 3});
    set("skyHazeScale", {30, 0, 0, 0});
}

void Land::MakeSky() {
    struct Vertex {
        Vec3 position;
        GrArgb color;
        Vec2 coords;
    };
    constexpr Vec3 kRings[] = {{0, 1, 1},
                               {0.03125f, 1, 0.96875f},
                               {0.0625f, 1, 0.9375f},
                               {0.125f, 1, 0.875f},
                               {0.25f, 1, 0.75f},
                               {1, 1, 0.25f},
                               {1, 0.5f, 0.125f},
                               {1, 0.25f, 0.0625f},
                               {1, 0.125f, 0.03125f},
                               {1, 0.0625f, 0.015625f},
                               {1, 0, 0.001953125f}};
    constexpr float kRadius = 33941;
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    for (const auto& [height, radius, v] : kRings)
        for (uint32_t i = 0; i < 24; ++i) {
            const float angle = float(i) / 23 * 6.2831853f;
            const auto gray = std::max(uint32_t((1 - v) * (1 - v) * 255), 1u);
            vertices.push_back(
                {{std::cos(angle) * kRadius * radius, std::sin(angle) * kRadius * radius, -kRadius * height},
                 0xFF000000 | gray * 0x010101,
                 {1 - float(i) / 23, v}});
        }
    for (uint32_t ring = 0; ring < 10; ++ring)
        for (uint32_t i = 24 * ring; i < 24 * ring + 23; ++i)
            for (uint32_t index : {i, i + 25, i + 1, i, i + 24, i + 25}) indices.push_back(uint16_t(index));
    HGrGeoset dome = Keep(GrGeosetCreate(kGrFvfPosition | kGrFvfColor | kGrFvfTexture0, uint32_t(vertices.size()),
                                         vertices.data(), indices));

    HGrTexture sky = Keep(GrTextureCreate(Paint(
        {4, 128}, [](uint32_t, uint32_t y) { return Mix(0xFF2F62A8, 0xFFA9C6DE, Ease(0.3f, 1.0f, float(y) / 127)); })));
    auto paintClouds = [&](float from, float to) {
        return Keep(GrTextureCreate(Paint({512, 256}, [&](uint32_t x, uint32_t y) {
            const float u = float(x) / 512, v = float(y) / 256, thick = Noise(u, v, 4);
            const float alpha = Ease(from, to, thick) * Ease(0, 0.3f, v);
            return (Mix(0xF4F2EC, 0xA8B2C0, Ease(0.5f, 0.75f, thick)) & 0xFFFFFF) | uint32_t(alpha * 235) << 24;
        })));
    };
    const HGrTexture domeTextures[] = {sky, paintClouds(0.44f, 0.58f)}, cloudTextures[] = {paintClouds(0.5f, 0.66f)};
    constexpr uint32_t kBehindAll = kGrMaterialTwoSided | kGrMaterialKeepsDepth;
    m_sky = {Keep(MakeModel(dome, Keep(LoadMaterial(kGrFileSky, domeTextures, {}, kBehindAll)))),
             Keep(MakeModel(
                 dome, Keep(LoadMaterial(kGrFileClouds, cloudTextures, {}, kBehindAll | kGrMaterialIgnoresHaze))))};

    ImgCube faces;
    for (uint32_t face = 0; face < 6; ++face)
        faces[face] = Paint({128, 128}, [face](uint32_t x, uint32_t y) {
            const float u = (float(x) + 0.5f) / 64 - 1, v = 1 - (float(y) + 0.5f) / 64;
            const Vec3 ways[] = {{1, v, -u}, {-1, v, u}, {u, 1, -v}, {u, -1, v}, {u, v, 1}, {-u, v, -1}};
            const Vec3 way = MathVec3Normalize(ways[face]);
            const float cloud = Ease(0.5f, 0.7f, Noise(0.5f + 0.45f * way.x, 0.5f + 0.45f * way.y, 4));
            const uint32_t sky = Mix(Mix(0xFF8FA4B8, 0xFF1C3C70, Ease(0, 0.6f, -way.z)), 0xFFC8C8C8, 0.6f * cloud);
            const float near = std::max(-Vec3Dot(way, kSunlight), 0.0f), sun = Ease(0.996f, 0.999f, near);
            return Mix(way.z > 0 ? 0xFF6A7460 : sky, 0xFFFFFFFF, std::max(sun, 0.9f * std::pow(near, 90.0f)));
        });
    m_around = Keep(GrTextureCubeCreate(std::move(faces)));
}

void Land::MakeGround() {
    // The sun, where neither the ground's slope nor what stands on it takes its light away.
    m_light = Keep(GrTextureCreate(Paint({256, 256}, [](uint32_t x, uint32_t y) {
        const Vec2 at = {(float(x) + 0.5f) / 256 * kSide - kSide / 2, kSide / 2 - (float(y) + 0.5f) / 256 * kSide};
        const float slope = std::clamp(-Vec3Dot(GroundNormal(at.x, at.y), kSunlight), 0.0f, 1.0f);
        float light = 1 - std::pow(1 - slope, 4.0f);
        for (const Vec3& model : kModelPlaces) {
            const float reach = kModelHeight / kSunlight.z;
            const float dx = at.x - model.x - reach * kSunlight.x, dy = at.y - model.y - reach * kSunlight.y;
            light *= Ease(16, 58, std::sqrt(dx * dx + dy * dy));
        }
        return uint32_t(255 - 255 * light) << 24;
    })));
    HGrTexture sand = Keep(MakeCover(0x6E5C40, 0xAC9668)), grass = Keep(MakeCover(0x55702F, 0x93A550)),
               rock = Keep(MakeCover(0x5E5A54, 0x9A948A));
    HGrTexture whole = Keep(GrTextureCreate(Paint({256, 256}, [](uint32_t x, uint32_t y) {
        const float u = float(x) / 256, v = float(y) / 256;
        const float altitude = Altitude((u - 0.5f) * kSide, (0.5f - v) * kSide) + 60 * (Noise(u, v, 16) - 0.5f);
        const uint32_t low = Mix(0xFFA08A62, 0xFF64763A, Ease(30, 44, altitude));
        return Mix(low, 0xFF807A70, Ease(100, 130, altitude));
    })));
    HGrTexture bumps = Keep(GrTextureCreate(Paint({128, 128}, [](uint32_t x, uint32_t y) {
        auto height = [](uint32_t i, uint32_t j) { return Noise(float(i % 128) / 128, float(j % 128) / 128, 6); };
        auto slope = [&](float difference) { return uint32_t(std::clamp(128 + 900 * difference, 0.0f, 255.0f)); };
        return 0xFF0000FF | slope(height(x, y) - height(x + 1, y)) << 16 | slope(height(x, y) - height(x, y + 1)) << 8;
    })));

    HGrGeoset near = Keep(MakeNearGround());
    // Another island, so far away that one picture is enough.
    HGrGeoset far = Keep(MakeNet(32, 32, [](float u, float v) {
        const float x = (u - 0.5f) * kSide, y = (0.5f - v) * kSide;
        return NetVertex{Vec3Add(OnGround(x, y), {-2300, 3300, 0}), GroundNormal(x, y), {u, v}};
    }));
    // The sea's floor.
    const HGrTexture floor[] = {Keep(GrTextureCreateSolid(0xFF8E7B55)), Keep(GrTextureCreateSolid(0))};
    HGrGeoset plain = Keep(MakeNet(1, 1, [](float u, float v) {
        return NetVertex{{(u - 0.5f) * 60000, (0.5f - v) * 60000, 42}, kUp, {u, v}};
    }));
    m_floor = Keep(MakeModel(plain, Keep(LoadMaterial(kGrFileGroundFarPlain, floor))));

    const std::vector<HGrTexture> nearOnes = {sand, grass, rock, m_light}, farOnes = {whole, m_light};
    auto add = [&](uint32_t nearFile, uint32_t farFile, std::initializer_list<HGrTexture> around) {
        auto join = [&](std::vector<HGrTexture> textures) {
            textures.insert(textures.end(), around);
            return textures;
        };
        m_ground.push_back(Keep(MakeModel(near, Keep(LoadMaterial(nearFile, join(nearOnes))))));
        m_ground.push_back(Keep(MakeModel(far, Keep(LoadMaterial(farFile, join(farOnes))))));
    };
    add(kGrFileGroundNear, kGrFileGroundFar, {});
    add(kGrFileGroundNearShine, kGrFileGroundFarShine, {bumps, m_around});
    add(kGrFileGroundNearMirror, kGrFileGroundFarMirror, {m_around});
}

void Land::MakePlants() {
    HGrTexture atlas = Keep(GrTextureCreate(Paint({512, 256}, [](uint32_t x, uint32_t y) {
        return PaintPlant(float(x % 256) / 256, float(y) / 256, x >= 256);
    })));
    HGrGeoset leaf = Keep(MakeNet(1, 3, [](float u, float v) {
        return NetVertex{{(u - 0.5f) * 36, 0, (v - 1) * 34}, kUp, {u, v}};
    }));
    std::vector<GrModelMergedPart> leaves;
    for (uint32_t i = 0; i < 2600; ++i) {
        const float x = (Grain(i, 11) - 0.5f) * 1500 + 5 * Grain(i, 12),
                    y = Grain(i, 13) * 1000 - 900 + 5 * Grain(i, 14);
        if (!IsGrass(x, y) || Altitude(x, y) < 40 || IsRock(x, y)) continue;
        const float size = 0.7f + 0.6f * Grain(i, 15), flower = Grain(i, 16) > 0.85f ? 0.5f : 0;
        const Vec3 root = OnGround(x, y);
        for (int turned = 0; turned < 2; ++turned) {
            const float angle = Grain(i, 17) * 3 + 1.57f * float(turned);
            const float c = size * std::cos(angle), s = size * std::sin(angle);
            leaves.push_back({leaf,
                              {{c, -s, 0, root.x}, {s, c, 0, root.y}, {0, 0, size, root.z + 1}},
                              {{0.5f, 0, flower}, {0, 1, 0}}});
        }
    }
    const HGrTexture textures[] = {atlas, m_light};
    constexpr uint32_t kTransforms[] = {0}, kHeightAndPlace = 0x120;
    HGrMaterial material = Keep(LoadMaterial(kGrFilePlantsInWind, textures, kTransforms));
    m_plants = Keep(GrModelCreateMerged(leaves, material, kHeightAndPlace));
}

void Land::MakeModels() {
    HGrTexture stone = Keep(GrTextureCreate(Paint({256, 128}, [](uint32_t x, uint32_t y) {
        return Mix(0xFF6E6A72, 0xFFBDB6B0, std::clamp(2 * Noise(float(x) / 256, float(y) / 128, 8) - 0.4f, 0.0f, 1.0f));
    })));
    HGrTexture glass = Keep(GrTextureCreateSolid(0x7080B0C8));
    HGrTexture gold = Keep(GrTextureCreate(Paint({256, 128}, [](uint32_t x, uint32_t y) {
        const float wave = 0.5f * std::sin(float(x) * 6.2832f / 256), line = float(y) / 64 - 1;
        const float alpha =
            std::max(Ease(0.3f, 0.22f, std::abs(line - wave)), Ease(0.3f, 0.22f, std::abs(line + wave)));
        return 0xE0AC48u | uint32_t(255 * alpha) << 24;
    })));
    HGrTexture shade = Keep(GrTextureCreate(Paint({128, 128}, [](uint32_t x, uint32_t y) {
        const uint32_t gray = uint32_t(112 + 50 * std::sin(float(x) * 0.0982f) * std::sin(float(y) * 0.0982f));
        return 0xFF000000 | gray * 0x010101;
    })));
    const struct {
        uint32_t file;
        std::vector<HGrTexture> textures;
    } kinds[] = {{kGrFileModelPairSolid, {stone, gold}},
                 {kGrFileModelPairSolidBright, {stone, gold}},
                 {kGrFileModelPair, {glass, gold}},
                 {kGrFileModelPairBright, {glass, gold}},
                 {kGrFileModelTriple, {stone, gold, shade}}};
    HGrGeoset knot = Keep(MakeKnotShape());
    for (const auto& [file, textures] : kinds) {
        const Vec3& place = kModelPlaces[m_models.size()];
        GrTransLoadIdentity(kGrStackWorld);
        GrTransTranslate(kGrStackWorld, Vec3Add(OnGround(place.x, place.y), {0, 0, -kModelHeight}));
        GrTransRotate(kGrStackWorld, {1, 0, 0}, 1.35f);
        GrTransScaleUniform(kGrStackWorld, kModelSize);
        m_models.push_back(Keep(MakeModel(knot, Keep(LoadMaterial(file, textures)))));
        GrModelSetTransform(m_models.back(), 0);
    }
}

// A picture of the first model, which stands for it farther up the hill.
void Land::MakeImpostors() {
    HGrTexture picture = Keep(GrTextureCreateRenderTarget({64, 64}, true));
    constexpr float kHalf = 2.2f * kModelSize, kDistance = 600;
    const Vec3 middle = Vec3Add(OnGround(kModelPlaces[0].x, kModelPlaces[0].y), {0, 0, -kModelHeight});
    GrTransLoadIdentity(kGrStackProjection);
    GrTransOrtho(kGrStackProjection, {-kHalf, -kHalf, kHalf, kHalf}, 2 * kDistance);
    GrTransLoadIdentity(kGrStackView);
    GrTransLookAt(kGrStackView, Vec3Sub(middle, {0, kDistance, 0}), middle, kUp);
    GrModelBindView(m_models[0]);
    GrDeviceSetHaze(m_device, 0, 0, 0);
    GrDeviceSetRenderTarget(m_device, picture, true);
    GrDeviceClear(m_device, kGrClearColor | kGrClearDepth, 0);
    GrDeviceRenderModels(m_device, {&m_models[0], 1});
    GrDeviceFlush(m_device);
    GrDeviceSetRenderTarget(m_device, nullptr, true);

    constexpr uint32_t kTransforms[] = {0};
    HGrMaterial material = Keep(LoadMaterial(kGrFileImpostor, {&picture, 1}, kTransforms, kGrMaterialKeepsDepth));
    HGrGeoset quad = Keep(MakeNet(1, 1, [&](float u, float v) {
        return NetVertex{{(2 * u - 1) * kHalf, 0, (2 * v - 1) * kHalf}, kUp, {u, 1 - v}};
    }));
    GrTransLoadIdentity(kGrStackTexture);
    GrTransTranslate(kGrStackTexture, {0, 1, 0});
    GrTransScale(kGrStackTexture, {1, -1, 1});
    for (float x : {-330.0f, -110.0f, 110.0f, 330.0f}) {
        GrTransLoadIdentity(kGrStackWorld);
        GrTransTranslate(kGrStackWorld, Vec3Add(OnGround(x, -60), {0, 0, -kModelHeight}));
        m_models.push_back(Keep(MakeModel(quad, material)));
        GrModelSetTransform(m_models.back(), 0);
        GrModelCaptureTransform(m_models.back(), 0);
    }
}

void Land::Step(float seconds) {
    m_time += seconds;
    m_water.Step(seconds);
    auto set = [&](const char* name, const Vec4& value) {
        GrDeviceSetShaderConstant(m_device, GrMaterialConstGet(name), value);
    };
    set("znAfs", {16, 0.2f, 0, std::fmod(2 * m_time, 6.2831853f)});
    set("skyCloudScroll1", {0.002f * m_time, 0, 0, 0});
    set("skyCloudScroll2", {0.3f + 0.005f * m_time, 0, 0, 0});
}

// All but the water, for a camera.
std::vector<HGrModel> Land::Look(const LandView& view) {
    GrTransLoadIdentity(kGrStackView);
    GrTransLookAt(kGrStackView, {}, Vec3Sub(view.target, view.eye), kUp);
    GrTransLoadIdentity(kGrStackWorld);
    GrModelSetTransform(m_sky[0], 0);
    GrTransScaleUniform(kGrStackWorld, 0.975f);
    GrModelSetTransform(m_sky[1], 0);
    GrModelBindViewList(m_sky);

    GrTransLoadIdentity(kGrStackView);
    GrTransLookAt(kGrStackView, view.eye, view.target, kUp);
    GrTransLoadIdentity(kGrStackTexture);
    GrTransScaleOffset(kGrStackTexture, {1 / kSide, -1 / kSide, 1}, {0, 1, 0});
    GrTransTranslate(kGrStackTexture, {kSide / 2, kSide / 2, 0});
    GrTransMultiplyInverseView(kGrStackTexture);
    GrModelCaptureTransform(m_plants, 0);

    std::vector<HGrModel> models = m_models;
    models.push_back(m_plants);
    const uint32_t ground = 2 * uint32_t(view.ground);
    models.insert(models.end(), {m_ground[ground], m_ground[ground + 1], m_floor});
    GrTransLoadIdentity(kGrStackWorld);
    for (HGrModel model : {m_ground[ground], m_ground[ground + 1], m_floor, m_plants}) GrModelSetTransform(model, 0);
    GrModelBindViewList(models);
    models.insert(models.end(), m_sky.begin(), m_sky.end());
    return models;
}

std::vector<HGrModel> Land::Models(const LandView& view) {
    GrDeviceSetModeSetting(m_device, GrDevMode::kWindowed, GrDevSetting::kShaderLevel, view.hasShaders ? 3 : 0);
    GrDeviceSetHaze(m_device, kLandHaze, 1500, 9000);
    GrDeviceSetHazeHeight(m_device, view.lowHaze.x, view.lowHaze.y);
    for (HGrModel model : m_models) GrModelSetAlpha(model, view.alpha);
    GrModelSetAlpha(m_plants, view.alpha);
    GrTransLoadIdentity(kGrStackProjection);
    GrTransPerspectiveFov(kGrStackProjection, 1.1f, 40000);
    LandView mirrored = view;
    mirrored.eye.z = -view.eye.z;
    mirrored.target.z = -view.target.z;
    m_water.Reflect(Look(mirrored));

    std::vector<HGrModel> models = Look(view);
    models.push_back(m_water.Place(view.eye));
    return models;
}
