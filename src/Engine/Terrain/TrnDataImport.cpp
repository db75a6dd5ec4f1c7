// Loads an expanded terrain layer.

#include <numbers>

#include "Base/rtl/Log.h"
#include "Engine/Services/MsChunk.h"
#include "Engine/Terrain/TrnTerrain.h"

namespace {

constexpr uint64_t kMostSamples = 4096 * 4096;
constexpr float kWidestRadius = 63 * kTrnChunkSize;  // the largest TrnDeliveredHeader::radius
constexpr float kHighestSun = std::numbers::pi_v<float> / 2, kFaintestLight = 0.01f;

class Loader {
public:
    Loader(const MapParams& params, ByteCursor expanded) : m_params(params), m_in(expanded, MsForm::kBloated) {}

    TrnTerrainPtr Run(MapFileList files, MsProgress& progress) {
        constexpr struct {
            void (Loader::*read)();
            float share;
        } kSteps[] = {{&Loader::Version, 0.04f},     {&Loader::Header, 0.1f},     {&Loader::Heights, 0.1f},
                      {&Loader::Types, 0.1f},        {&Loader::Layers, 0.1f},     {&Loader::Surfaces, 0.1f},
                      {&Loader::CellVariants, 0.1f}, {&Loader::Intensity, 0.12f}, {&Loader::Shadows, 0.12f},
                      {&Loader::Shine, 0.04f},       {&Loader::End, 0.08f}};
        for (const auto& [read, share] : kSteps) {
            MsProgressShare step(progress, share);
            (this->*read)();
            if (!m_in.Ok()) return nullptr;
        }
        CoverAllTypes();
        if (m_params.flags & kTrnHasShineTexture && !files.empty()) {
            m_terrain->tex.shineTextureName = files.front();
            files = files.subspan(1);
        }
        TrnTexSetTextures(m_terrain->tex, files, Map().typeLayers.size());
        return std::move(m_terrain);
    }

private:
    TrnMap& Map() { return m_terrain->map; }

    void Version() { m_in.Require(m_in.U32() == kTrnDataMagic && m_in.U32() == kTrnDataVersion); }

    void Header() {
        m_in.ExpectTag(kTrnTagHeader);
        const TrnSize size = {m_in.U32(), m_in.U32()};
        const float radius = m_in.F32(), elevation = m_in.F32();
        const uint16_t shadowColor = m_in.U16();
        const float ambient = m_in.F32(), diffuse = m_in.F32();

        auto spans = [](uint32_t cells, float length) {
            return cells > 0 && cells % kTrnChunkCells == 0 && float(cells) * kTrnCellSize == length;
        };
        const Vec4& rect = m_params.rect;
        const uint64_t samples = uint64_t(size.columns) * size.rows;
        m_in.Require(spans(size.columns, rect.z - rect.x) && spans(size.rows, rect.w - rect.y));
        m_in.Require(radius >= 0 && radius <= kWidestRadius && elevation >= 0 && elevation <= kHighestSun);
        if (!m_in.Require(samples <= kMostSamples) || !m_in.RequireRest(samples, sizeof(float))) return;

        m_terrain.reset(new TrnTerrain(m_params, size));
        TrnSetRadius(m_terrain->update, radius);
        TrnTexSetLight(*m_terrain,
                       {std::max(ambient, kFaintestLight), std::max(diffuse, kFaintestLight), elevation, shadowColor});
    }

    void Heights() {
        Grid(kTrnTagHeights, Map().heights);
        auto isSane = [](float z) { return std::abs(z) <= kMapMaxCoordinate; };
        if (m_in.Require(std::ranges::all_of(Map().heights.FileSamples(), isSane))) TrnMapComputeChunkBounds(Map());
    }
    void Types() { Grid(kTrnTagTypes, Map().types); }
    void Intensity() { Grid(kTrnTagIntensity, Map().intensity); }

    void Layers() {
        m_in.ExpectTag(kTrnTagTypeLayers);
        Map().typeLayers = m_in.Many<uint8_t>(m_in.U8());
    }
    void Surfaces() {
        constexpr uint8_t kSurfaceBits = 0x7F;  // the top bit has no meaning
        m_in.ExpectTag(kTrnTagTypeSurfaces);
        for (uint8_t surface : m_in.Take(m_in.U8())) Map().typeSurfaces.push_back(surface & kSurfaceBits);
    }
    void CellVariants() { Fill(kTrnTagCellVariants, std::span(Map().cellVariants)); }

    void Shadows() {
        MsReader store = m_in.Record(kTrnTagShadows);
        for (TrnChunkShadow& shadow : Map().shadows) {
            const ByteCursor runs = store.Take(store.U32());
            shadow = {{runs.begin(), runs.end()}, store.Get<TrnDarkCells>()};
        }
        m_in.Require(store.Ok());
    }

    void Shine() {
        if (!m_in.NextIs(kTrnTagShine)) return;
        m_in.ExpectTag(kTrnTagShine);
        m_in.U8();  // the spare byte
        m_terrain->tex.shine = {m_in.F32(), m_in.F32(), m_in.F32(), m_in.F32()};
    }

    void End() { m_in.ExpectTag(kMsTagEnd); }

    template <class T>
    void Fill(uint8_t tag, std::span<T> values) {
        m_in.ExpectTag(tag);
        const ByteCursor bytes = m_in.Take(values.size_bytes());
        if (m_in.Ok()) MemCopy(values.data(), bytes.data(), bytes.size());
    }
    template <class T>
    void Grid(uint8_t tag, TiledGrid<T>& grid) {
        Fill(tag, grid.FileSamples());
        grid.FillLastColumnAndRow();
    }

    // Extends the tables to all types in use. Files may leave out the last entries if they are 0.
    void CoverAllTypes() {
        const size_t count = std::max<size_t>(std::ranges::max(Map().types.FileSamples()) + 1, Map().typeLayers.size());
        Map().typeLayers.resize(count);
        Map().typeSurfaces.resize(count);
    }

    const MapParams& m_params;
    MsReader m_in;
    TrnTerrainPtr m_terrain;
};

}  // namespace

TrnTerrainPtr TrnImport(const MapParams& params, ByteCursor expanded, MapFileList textures, MsProgress& progress) {
    TrnTerrainPtr terrain = Loader(params, expanded).Run(textures, progress);
    if (!terrain) LogPrintf(kLogProblem, "Terrain: Failed to import data.");
    return terrain;
}
