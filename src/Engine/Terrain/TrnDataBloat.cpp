// Expands a terrain layer, as the file server delivers it, into the form that the game loads.

#include "Engine/Services/MsChunk.h"
#include "Engine/Terrain/TrnBitStore.h"
#include "Engine/Terrain/TrnCodecHeight.h"
#include "Engine/Terrain/TrnData.h"
#include "Engine/Terrain/TrnMap.h"

namespace {

template <class T>
ByteCursor BytesOf(std::span<T> values) {
    return {reinterpret_cast<const uint8_t*>(values.data()), values.size_bytes()};
}

class Converter {
public:
    Converter(const MapParams& params, ByteCursor delivered, Array<uint8_t>& expanded)
        : m_rect(params.rect), m_in(delivered, MsForm::kStripped), m_out(expanded, MsForm::kBloated) {}

    bool Run(MsProgress& progress) {
        // The shares add up to 0.92. The progress skips the rest when the caller's share ends.
        constexpr struct {
            void (Converter::*convert)();
            float share;
        } kSteps[] = {{&Converter::Version, 0.04f},     {&Converter::Header, 0.1f},    {&Converter::Heights, 0.1f},
                      {&Converter::Types, 0.1f},        {&Converter::Layers, 0.1f},    {&Converter::Surfaces, 0.1f},
                      {&Converter::CellVariants, 0.1f}, {&Converter::Intensity, 0.1f}, {&Converter::Shadows, 0.1f},
                      {&Converter::Shine, 0.04f},       {&Converter::End, 0.04f}};
        for (const auto& [convert, share] : kSteps) {
            MsProgressShare step(progress, share);
            (this->*convert)();
            if (!m_in.Ok()) return false;
        }
        return true;
    }

private:
    void Version() {
        m_in.Require(m_in.U32() == kTrnDataMagic && m_in.U32() == kTrnDataVersion);
        m_out.U32(kTrnDataMagic).U32(kTrnDataVersion);
    }

    void Header() {
        constexpr TrnDeliveredHeader kUsual = {};
        constexpr float kStrengthStep = 2.0f / 255;
        m_in.ExpectTag(kTrnTagHeader);
        const auto header = m_in.Get<TrnDeliveredHeader>();
        m_size = {(header.lastChunkColumn + 1u) * kTrnChunkCells, (header.lastChunkRow + 1u) * kTrnChunkCells};
        m_in.Require(header.mark == kUsual.mark && header.spacing == kUsual.spacing);
        m_in.Require(m_rect.z - m_rect.x == float(m_size.columns) * kTrnCellSize &&
                     m_rect.w - m_rect.y == float(m_size.rows) * kTrnCellSize);
        // The types alone take a byte per sample, so a short file can't demand a huge grid.
        m_in.RequireRest(Samples(), 1);
        // 254 becomes pi / 2: the factors are 90 pi and 1 / (180 * 254). A single factor would round differently.
        m_sunElevation = float(header.sunElevation) * 282.74335f * 0.000021872265f;
        m_out.Record(kTrnTagHeader, [&] {
            m_out.U32(m_size.columns).U32(m_size.rows).F32(float(header.radius) * kTrnChunkSize).F32(m_sunElevation);
            m_out.U16(header.shadowColor);
            m_out.F32(float(header.ambient) * kStrengthStep).F32(float(header.diffuse) * kStrengthStep);
        });
    }

    void Heights() {
        m_in.ExpectTag(kTrnTagHeights);
        m_heights.emplace(m_size.columns, m_size.rows);
        ByteCursor rest = m_in.Rest();
        if (!m_in.Require(TrnHeightDecode(rest, m_heights->FileSamples()))) return;
        m_in.Take(m_in.Rest().size() - rest.size());  // skips what TrnHeightDecode has read
        m_out.Record(kTrnTagHeights, [&] { m_out.Bytes(BytesOf(m_heights->FileSamples())); });
    }

    void Types() { Copy(kTrnTagTypes, Samples()); }
    void Layers() { Table(kTrnTagTypeLayers); }
    void Surfaces() { Table(kTrnTagTypeSurfaces); }
    void CellVariants() { Copy(kTrnTagCellVariants, Samples() / 4); }  // 2 bits per cell

    void Intensity() {
        m_heights->FillLastColumnAndRow();
        TiledGrid<uint8_t> intensity(m_size.columns, m_size.rows);
        TrnTexIntensityGrid(*m_heights, {0, 0, m_size.columns, m_size.rows}, TrnLightDirection(m_sunElevation),
                            intensity);
        m_out.Record(kTrnTagIntensity, [&] { m_out.Bytes(intensity.FileSamples()); });
    }

    void Shadows() {
        // Without this record, all chunks get empty runs. The game then logs a problem for each, and draws no shadows.
        const bool isThere = m_in.NextIs(kTrnTagShadows);
        if (isThere) m_in.ExpectTag(kTrnTagShadows);
        m_out.Record(kTrnTagShadows, [&] {
            const uint32_t chunks = Samples() / (kTrnChunkCells * kTrnChunkCells);
            for (uint32_t chunk = 0; chunk < chunks && m_in.Ok(); ++chunk) {
                ByteCursor runs;
                TrnDarkCells darkCells;
                if (isThere) {
                    runs = m_in.Take(m_in.U32());
                    darkCells = m_in.Get<TrnDarkCells>();
                }
                m_out.U32(runs.size()).Bytes(runs).Put(darkCells);
            }
        });
    }

    void Shine() {
        if (m_in.NextIs(kTrnTagShine)) Copy(kTrnTagShine, 1 + sizeof(TrnShine));  // a spare byte comes first
    }

    void End() {
        m_in.ExpectTag(kMsTagEnd);
        m_out.EmptyRecord(kMsTagEnd);
    }

    void Copy(uint8_t tag, size_t size) {
        m_in.ExpectTag(tag);
        m_out.Record(tag, [&] { m_out.Bytes(m_in.Take(size)); });
    }

    void Table(uint8_t tag) {
        m_in.ExpectTag(tag);
        TrnBitStore bits(m_in.Rest());
        const uint32_t count = bits.Read(8), width = count > 0 ? bits.Read(3) : 0;  // an empty table has none
        if (!m_in.Require(width > 0 || count == 0)) return;
        m_out.Record(tag, [&] {
            m_out.U8(count);
            for (uint32_t i = 0; i < count; ++i) m_out.U8(bits.Read(width));
        });
        m_in.Take(bits.BytesRead());
    }

    // How many samples a file stores: all but the last column and row.
    uint32_t Samples() const { return m_size.columns * m_size.rows; }

    Vec4 m_rect;
    MsReader m_in;
    MsWriter m_out;
    TrnSize m_size{};
    float m_sunElevation = 0;
    std::optional<TiledGrid<float>> m_heights;
};

}  // namespace

bool TrnDataBloatRun(const MapParams& params, ByteCursor delivered, MsProgress& progress, Array<uint8_t>& expanded) {
    return Converter(params, delivered, expanded).Run(progress);
}
