// Expands the drawing side of a model file. Most sections are the same in both forms, except that their counts move
// into the header.
#include "Engine/Model/Expand/MdlDecomp.h"
#include "Engine/Model/Format/MdlFileGeometry.h"

namespace {

// For counts that only their field limits. The numbers in the code below are limits of the format.
constexpr uint32_t kMostIn16Bits = 0xFFFF;

class GeometryExpander {
public:
    GeometryExpander(MsReader& in, Array<uint8_t>& out)
        : m_in(in), m_out(out), m_header(MdlTakePartialHeader<MdlGeometryHeader>(in, kMdlSourceGeometryHeaderSize)) {}

    MdlGeometryHeader Expand() {
        if (Has(kMdlLights)) {
            m_header.lights = uint8_t(MdlTakeCount(m_in, 0, 4));
            Copy<MdlLightRecord>(m_header.lights);
        }
        if (Has(kMdlLightAnims)) CopyLightAnims();
        CopyMaterials();
        CopyShaderMaterials();
        if (Has(kMdlClothPieces)) MdlExpandCloth(m_in, m_out);
        if (Has(kMdlLightnings)) CopyLightning();
        if (Has(kMdlMeshes)) m_header.meshes = ExpandEach(254, [&] { MdlExpandMesh(m_in, m_header, m_out); });
        if (Has(kMdlCollisions))
            m_header.collisions = uint16_t(ExpandEach(kMostIn16Bits, [&] { CopyTriangles<MdlCollisionRecord>(); }));
        if (Has(kMdlUnusedMeshes))
            m_header.unusedMeshes = uint16_t(ExpandEach(kMostIn16Bits, [&] { CopyTriangles<MdlUnusedMeshRecord>(); }));
        if (Has(kMdlStreaks)) CopyStreaks();
        if (Has(kMdlVisibilityLists))
            m_header.visibilityLists =
                ExpandEach(kMdlNoLimit, [&] { Copy<MdlSwitchableRecord>(CopyRecord<uint32_t>()); });
        if (Has(kMdlClouds)) CopyClouds();
        return m_header;
    }

private:
    bool Has(MdlSection section) const { return m_header.sections & section; }

    template <class T = uint8_t>
    void Copy(uint64_t count) {
        m_out.Bytes(m_in.Take(count * sizeof(T)));
    }
    template <class T>
    T CopyRecord() {
        const T record = m_in.Get<T>();
        m_out.Put(record);
        return record;
    }
    // Reads a count, and calls `expand` that many times.
    uint32_t ExpandEach(uint32_t most, auto expand) {
        const uint32_t count = MdlTakeCount(m_in, 0, most);
        for (uint32_t i = 0; i < count && m_in.Ok(); ++i) expand();
        return count;
    }

    void CopyLightAnims() {
        m_header.lightAnims = uint16_t(ExpandEach(kMostIn16Bits, [&] {
            const auto anim = CopyRecord<MdlLightAnimRecord>();
            // Each key has a time and a value.
            Copy(anim.keys[0] * (sizeof(float) + sizeof(GrColorBytes)));
            Copy<float>(2 * (uint64_t(anim.keys[1]) + anim.keys[2] + anim.keys[3]));
        }));
    }

    // Returns the size of a stage's flags, its texture and, if the model uses slots, its slot.
    size_t ShaderStageSize() const { return sizeof(uint16_t) + 1 + (m_header.stagesHaveSlots ? 1 : 0); }

    void CopyMaterials() {
        m_in.Require(m_header.materials < 255 && m_header.stages < 128 && m_header.stagesHaveSlots <= 7);
        Copy<MdlMaterialRecord>(m_header.materials);
        Copy(m_header.stages * (ShaderStageSize() + 1 + sizeof(uint32_t) + 1));  // coordinates, transform, operation
    }

    void CopyShaderMaterials() {
        m_in.Require(m_header.shaderMaterials < 255 && m_header.constants <= 255 && m_header.textureTransforms <= 255);
        Copy<MdlShaderMaterialRecord>(m_header.shaderMaterials);
        Copy(m_header.shaderStages * ShaderStageSize());
        Copy<uint32_t>(2u * m_header.constants);
        // Copies the names, each up to its zero. Beyond the end of the data, the reader gives zeros.
        for (uint32_t names = 0; names < m_header.constants;)
            if (CopyRecord<char>() == '\0') ++names;
        Copy<uint32_t>(2u * m_header.textureTransforms);
    }

    void CopyLightning() {
        m_header.lightning = uint16_t(MdlTakeCount(m_in, 1, kMostIn16Bits));
        const uint32_t sources = MdlTakeCount(m_in, 1, kMdlNoLimit), targets = MdlTakeCount(m_in, 1, kMdlNoLimit);
        Copy<MdlLightningRecord>(m_header.lightning);
        Copy<MdlLightningSourceRecord>(sources);
        Copy<MdlLightningTargetRecord>(targets);
    }

    template <class Record>
    void CopyTriangles() {
        const auto record = CopyRecord<Record>();
        m_in.Require(record.indices && record.vertices);
        Copy<uint16_t>(record.indices);
        Copy<Vec3>(record.vertices);
    }

    void CopyStreaks() {
        m_header.streaks = uint8_t(MdlTakeCount(m_in, 1, 32));
        m_header.ribbons = uint8_t(MdlTakeCount(m_in, 1, 255));
        Copy<MdlStreakRecord>(m_header.streaks);
        Copy<MdlRibbonRecord>(m_header.ribbons);
    }

    void CopyClouds() {
        m_header.cloudBytes = m_in.U32();
        m_header.clouds = MdlTakeCount(m_in, 1, kMdlNoLimit);
        m_header.emitters = MdlTakeCount(m_in, 1, kMdlNoLimit);
        m_header.planes = m_in.U32();
        Copy(m_header.cloudBytes);
    }

    MsReader& m_in;
    MsWriter m_out;
    MdlGeometryHeader m_header;
};

}  // namespace

void MdlExpandGeometry(MsReader& in, Array<uint8_t>& out) {
    Array<uint8_t> sections;
    const MdlGeometryHeader header = GeometryExpander(in, sections).Expand();
    in.Require(in.Rest().empty());
    MsWriter(out).Put(header).Bytes(sections);
}
