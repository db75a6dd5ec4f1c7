#include "Engine/Dx9/Dx9ShaderGen.h"

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Engine/Dx9/Dx9ShaderWriter.h"

namespace {

using Register = DxRegister;
using Source = DxSource;

class Generator : Dx9ShaderWriter {
public:
    Generator(Array<uint32_t>& tokens, Array<Dx9Constant>& constants, uint32_t key, DxFvf format,
              std::span<const uint32_t> coords, uint32_t boneCapacity)
        : Dx9ShaderWriter(tokens, constants, boneCapacity),
          m_key(key),
          m_format(format),
          m_coords(coords),
          m_isSkinned(DxFvfIsSkinned(format)),
          m_hasNormal(format & D3DFVF_NORMAL || format & kDxFvfFrame) {}

    bool Run() {
        DeclareInputs();
        if (m_isSkinned) {
            // Selects the bone's matrix, which has three registers. The bone's index arrives as a fraction of 255, in
            // z: it is the lowest byte of a colour, which is blue. The factor is slightly larger than 3 * 255, because
            // the address register rounds down.
            Register index = Take();
            Emit(kMul, {index, kX}, {Source(kBoneIndex).Z(), Literal(768)});
            Emit(kMov, {Register{Register::kAddress}, kX}, {Source(index).X()});
            Free(index);
        }
        if (m_format & kDxFvfFrame)
            for (Source* direction : {&m_tangent, &m_binormal, &m_normal}) {
                Register unpacked = Take();
                Emit(kMad, {unpacked, kXyz}, {*direction, Literal(2), Literal(-1)});  // 0 to 1 becomes -1 to 1
                *direction = unpacked;
            }
        WritePosition();
        if (m_key & (kDx9VsMainLight | kDx9VsOtherLights)) WriteLight();
        for (uint32_t i = 0; i < m_coords.size(); ++i) WriteOutput(i);
        WriteHaze();
        return Finish();
    }

private:
    // Register 6 would be for a second colour, which no vertex has.
    static constexpr Register kPosition{Register::kInput, 0}, kBoneIndex{Register::kInput, 1},
        kNormal{Register::kInput, 2}, kTangent{Register::kInput, 3}, kBinormal{Register::kInput, 4},
        kDiffuse{Register::kInput, 5}, kFirstSet{Register::kInput, 7};
    static constexpr Register kOutPosition{Register::kRaster, 0}, kOutFog{Register::kRaster, 1};

    void DeclareInputs() {
        Declare(D3DDECLUSAGE_POSITION, kPosition);
        if (m_isSkinned) Declare(D3DDECLUSAGE_BLENDINDICES, kBoneIndex);
        if (m_hasNormal) Declare(D3DDECLUSAGE_NORMAL, kNormal);
        if (m_format & (kDxFvfTangent | kDxFvfFrame)) Declare(D3DDECLUSAGE_TANGENT, kTangent);
        if (m_format & (kDxFvfBinormal | kDxFvfFrame)) Declare(D3DDECLUSAGE_BINORMAL, kBinormal);
        if (m_format & D3DFVF_DIFFUSE) Declare(D3DDECLUSAGE_COLOR, kDiffuse);
        for (uint32_t set = 0; set < DxFvfTextureCount(m_format); ++set)
            Declare(D3DDECLUSAGE_TEXCOORD, {Register::kInput, kFirstSet.number + set}, set);
    }

    // Positions and directions. Each is computed when it is first needed, and then kept.

    // A row of the vertex's world matrix: its bone's or, without bones, the model's.
    Source WorldRow(uint32_t row) { return m_isSkinned ? BoneRow(row) : Constant(kDx9World, 3, row); }

    Source WorldPosition() {
        if (m_worldPosition) return m_worldPosition;
        Register place = Take();
        Emit(kM4x3, {place, kXyz}, {kPosition, WorldRow(0)});
        Emit(kMov, {place, kW}, {Literal(1)});
        return m_worldPosition = place;
    }
    Source ViewPosition() {
        if (m_viewPosition) return m_viewPosition;
        Source from = m_isSkinned ? WorldPosition() : Source(kPosition);
        Register place = Take();
        Emit(kM4x3, {place, kXyz}, {from, Constant(m_isSkinned ? kDx9View : kDx9WorldView, 3)});
        Emit(kMov, {place, kW}, {Literal(1)});
        return m_viewPosition = place;
    }
    Source ViewDepth() {
        if (m_viewPosition) return m_viewPosition.Z();
        if (m_viewDepth) return m_viewDepth;
        Register depth = Take();
        if (m_worldPosition)
            Emit(kDp4, {depth, kZ}, {m_worldPosition, Constant(kDx9View, 3, 2)});
        else
            Emit(kDp4, {depth, kZ}, {kPosition, Constant(kDx9WorldView, 3, 2)});
        return m_viewDepth = Source(depth).Z();
    }

    Source WorldNormal() {
        if (m_worldNormal) return m_worldNormal;
        Register normal = Take();
        Emit(kM3x3, {normal, kXyz}, {m_normal, WorldRow(0)});
        Normalize(normal);
        return m_worldNormal = normal;
    }
    Source ViewNormal() {
        if (m_viewNormal) return m_viewNormal;
        Source from = m_isSkinned ? WorldNormal() : m_normal;
        Register normal = Take();
        Emit(kM3x3, {normal, kXyz}, {from, Constant(m_isSkinned ? kDx9View : kDx9WorldView, 3)});
        Normalize(normal);
        return m_viewNormal = normal;
    }
    Source TangentNormal() {
        if (m_tangentNormal) return m_tangentNormal;
        Register normal = Take();
        Emit(kMov, {normal, kXy}, {Literal(0)});
        Emit(kMov, {normal, kZw}, {Literal(1)});
        return m_tangentNormal = normal;
    }

    Source WorldEye() {  // towards the viewer
        if (m_worldEye) return m_worldEye;
        Source place = WorldPosition();
        Register eye = Take();
        Emit(kAdd, {eye, kXyz}, {Constant(kDx9CameraPosition), -place});
        Normalize(eye);
        return m_worldEye = eye;
    }
    Source ViewEye() {
        if (m_viewEye) return m_viewEye;
        Source place = ViewPosition();
        Register eye = Take();
        Emit(kDp3, {eye, kW}, {place, place});
        Emit(kRsq, {eye, kW}, {Source(eye).W()});
        Emit(kMul, {eye, kXyz}, {-place, Source(eye).W()});
        return m_viewEye = eye;
    }
    Source TangentEye() {  // away from the viewer, unlike WorldEye and ViewEye
        if (!m_tangentEye) m_tangentEye = ToTangentSpace(-WorldEye());
        return m_tangentEye;
    }

    Source WorldHalf() {  // the direction halfway between the viewer and the first light
        if (m_worldHalf) return m_worldHalf;
        Source eye = WorldEye();
        Register half = Take();
        Emit(kAdd, {half, kXyz}, {eye, -Constant(kDx9LightDirDir)});
        Normalize(half);
        return m_worldHalf = half;
    }
    Source ViewHalf() {
        if (m_viewHalf) return m_viewHalf;
        Source from = WorldHalf();
        Register half = Take();
        Emit(kM3x3, {half, kXyz}, {from, Constant(kDx9View, 3)});
        return m_viewHalf = half;
    }
    Source TangentHalf() {
        if (!m_tangentHalf) m_tangentHalf = ToTangentSpace(WorldHalf());
        return m_tangentHalf;
    }

    Source WorldLight() {  // towards the first light
        if (m_worldLight) return m_worldLight;
        Register light = Take();
        Emit(kMov, light, {-Constant(kDx9LightDirDir)});
        return m_worldLight = light;
    }
    Source ModelLight() {
        if (!m_modelLight) m_modelLight = ToModelSpace(WorldLight());
        return m_modelLight;
    }
    Source TangentLight() {
        if (!m_tangentLight) m_tangentLight = ToTangentSpace(WorldLight());
        return m_tangentLight;
    }

    // Multiplies by the transposed world matrix, which undoes its rotation.
    Register ToModelSpace(Source direction) {
        Register r = Take();
        Emit(kMul, r, {direction.X(), WorldRow(0)});
        Emit(kMad, r, {direction.Y(), WorldRow(1), r});
        Emit(kMad, r, {direction.Z(), WorldRow(2), r});
        return r;
    }
    Register ToTangentSpace(Source direction) {
        Register inModel = ToModelSpace(direction), r = Take();
        Emit(kDp3, {r, kX}, {m_tangent, inModel});
        Emit(kDp3, {r, kY}, {m_binormal, inModel});
        Emit(kDp3, {r, kZ}, {m_normal, inModel});
        Normalize(r);
        Free(inModel);
        return r;
    }

    // The shader's outputs.

    void WritePosition() {
        // Shaders can't read their outputs. If the position is needed again, a temporary register keeps it.
        bool isRead = std::ranges::find(m_coords, uint32_t(kDx9CoordDepth)) != m_coords.end();
        Register place = isRead ? Take() : kOutPosition;
        if (m_isSkinned) {
            Source world = WorldPosition();
            Emit(kM4x4, place, {world, Constant(kDx9ViewProj, 4)});
        } else {
            Emit(kM4x4, place, {kPosition, Constant(kDx9WorldViewProj, 4)});
        }
        if (!isRead) return;
        Emit(kMov, kOutPosition, {place});
        m_clipPosition = place;
    }

    // Turns the cosine of a light's angle to the surface into the amount of light that arrives. With kDx9VsViewAngle,
    // this can be negative, and the light then darkens the surface.
    void ShapeLight(Register cosine) {
        if (!(m_key & kDx9VsViewAngle)) return Emit(kMax, {cosine, kX}, {Source(cosine).X(), Literal(0)});
        if (!m_viewCosine) {
            Source eye = WorldEye(), normal = WorldNormal();
            Register place = Take();
            Emit(kDp3, {place, kX}, {eye, normal});
            m_viewCosine = Source(place).X();
        }
        Emit(kMul, {cosine, kX}, {Source(cosine).X(), m_viewCosine});
    }

    void AddDirectionalLight(uint32_t light, Register sum) {
        Source normal = WorldNormal();
        Register amount = Take();
        Source x = Source(amount).X();
        Emit(kDp3, {amount, kX}, {normal, -Constant(kDx9LightDirDir + light)});
        if (m_key & kDx9VsWrapped) {
            Emit(kMad, {amount, kX}, {x, Literal(0.5f), Literal(0.5f)});
            Emit(kMul, {amount, kX}, {x, x});
        }
        ShapeLight(amount);
        Emit(kMad, sum, {x, Constant(kDx9LightDirDiffuse + light), sum});
        Free(amount);
    }

    void AddPointLight(uint32_t light, Register sum) {
        Source place = WorldPosition();
        Register toLight = Take(), amount = Take();
        Source lightPlace = Constant(kDx9LightPtPos + light);
        Emit(kAdd, toLight, {lightPlace, -place});
        Normalize(toLight);
        Source normal = WorldNormal();
        Emit(kDp3, {amount, kX}, {normal, toLight});
        ShapeLight(amount);
        Source color = Constant(kDx9LightPtDiffuse + light);
        Attenuate(amount, toLight, lightPlace, color);
        Emit(kMad, sum, {Source(amount).X(), color, sum});
        Free(toLight);
        Free(amount);
    }

    void WriteLight() {
        bool hasMain = m_key & kDx9VsMainLight, hasOthers = m_key & kDx9VsOtherLights;
        const Register outMain{Register::kColor, 0}, outOthers{Register::kColor, 1};
        if (m_format & D3DFVF_DIFFUSE || !m_hasNormal) {
            Source color = m_format & D3DFVF_DIFFUSE ? Source(kDiffuse) : Literal(1);
            if (hasMain) Emit(kMov, outMain, {color});
            if (hasOthers) Emit(kMov, outOthers, {color});
            return;
        }
        const uint32_t directional = Dx9VsDirectionalLights(m_key), point = Dx9VsPointLights(m_key);
        Register main, others;
        if (hasMain) {
            main = Take();
            Emit(kMov, main, {hasOthers ? Literal(0) : Constant(kDx9LightAmbient)});
        }
        if (hasOthers) {
            others = Take();
            Emit(kMov, others, {Constant(kDx9LightAmbient)});
        }
        const Register rest = hasOthers ? others : main;  // receives all lights but the first
        if (hasMain && directional > 0) AddDirectionalLight(0, main);
        for (uint32_t i = 1; i < directional; ++i) AddDirectionalLight(i, rest);
        for (uint32_t i = 0; i < point; ++i) AddPointLight(i, rest);

        if (hasMain && hasOthers && directional + point != 1) {
            // If the sum of the ambient light and the other lights is negative, it darkens the main colour, too.
            // Shaders with exactly one light leave this out, but those without any don't.
            Register dark = Take();
            Emit(kMin, dark, {others, Literal(0)});
            Emit(kAdd, main, {main, dark});
            Free(dark);
        }
        // The main colour keeps its alpha only beside a second colour. Otherwise, it is opaque.
        if (hasMain) WriteColor(outMain, main, hasOthers ? kXyzw : kXyz);
        if (hasOthers) WriteColor(outOthers, others, kXyz);
    }
    void WriteColor(Register out, Register color, uint32_t mask) {
        if (m_key & kDx9VsHalfColors)
            Emit(kMul, {out, mask}, {color, Literal(0.5f)});
        else
            Emit(kMov, {out, mask}, {color});
        if (mask == kXyz) Emit(kMov, {out, kW}, {Literal(1)});
        Free(color);
    }

    // The spaces as numbers, after the shift from Dx9TexCoordDesc. Model space is 0.
    static constexpr uint32_t kTangentSpace = 1, kViewSpace = 2, kWorldSpace = 3;

    Source Vector(uint32_t kind, uint32_t space) {
        if (kind == kDx9CoordDepth) {
            EdCheck(bool(m_clipPosition));
            Register depth = Take();
            Emit(kRcp, {depth, kY}, {m_clipPosition.W()});
            Emit(kMul, {depth, kX}, {m_clipPosition.Z(), Source(depth).Y()});
            return depth;
        }
        switch (kind << 4 | space) {
            case kDx9CoordEye << 4 | kTangentSpace: return TangentEye();
            case kDx9CoordEye << 4 | kViewSpace: return ViewEye();
            case kDx9CoordEye << 4 | kWorldSpace: return WorldEye();
            case kDx9CoordHalf << 4 | kTangentSpace: return TangentHalf();
            case kDx9CoordHalf << 4 | kViewSpace: return ViewHalf();
            case kDx9CoordHalf << 4 | kWorldSpace: return WorldHalf();
            case kDx9CoordLight << 4: return ModelLight();
            case kDx9CoordLight << 4 | kTangentSpace: return TangentLight();
            case kDx9CoordLight << 4 | kWorldSpace: return WorldLight();
            case kDx9CoordNormal << 4: return m_normal;
            case kDx9CoordNormal << 4 | kTangentSpace: return TangentNormal();
            case kDx9CoordNormal << 4 | kViewSpace: return ViewNormal();
            case kDx9CoordNormal << 4 | kWorldSpace: return WorldNormal();
            case kDx9CoordPosition << 4:
            case kDx9CoordPosition << 4 | kTangentSpace: return kPosition;
            case kDx9CoordPosition << 4 | kViewSpace: return ViewPosition();
            case kDx9CoordPosition << 4 | kWorldSpace: return WorldPosition();
            default: break;
        }
        EdCheck(kind <= kDx9CoordDepth);
        LogPrintf(kLogProblem, "Unhandled vector / space combination %u, %u.", kind, space);
        return Literal(0);
    }

    void WriteOutput(uint32_t index) {
        uint32_t desc = m_coords[index], kind = desc & kDx9CoordSource, space = desc >> 4 & 0xF;
        bool isColor = desc != kDx9NoCoords && desc & kDx9CoordAsColor;
        Register out =
            isColor ? Register{Register::kColor, m_nextColor++} : Register{Register::kCoords, m_nextCoords++};
        const bool isFromVertex = kind < kDx9CoordEye;
        if (desc == kDx9NoCoords || (isFromVertex && kind >= DxFvfTextureCount(m_format)))
            return Emit(kMov, {out, isColor ? kXyzw : kXy}, {Literal(0)});

        Source value = isFromVertex ? Source(Register{Register::kInput, kFirstSet.number + kind}) : Vector(kind, space);
        // Whether the value has three components instead of two.
        bool isThree = desc & kDx9CoordThree || kind == kDx9CoordHalf || kind == kDx9CoordLight ||
                       (kind == kDx9CoordEye && space == kTangentSpace);
        if (value.literal >= 0) isThree = false;  // Vector couldn't compute it

        Register scratch[4];  // registers for this output only
        uint32_t scratches = 0;
        auto take = [&] {
            const Register taken = Take();
            scratch[scratches++] = taken;
            return taken;
        };
        if (desc & kDx9CoordReflected) {
            Source normal = Vector(kDx9CoordNormal, space);
            Register r = take();
            // Reflects `value`: 2 * dot(value, normal) * normal - value
            Emit(kDp3, r, {value, normal});
            Emit(kAdd, r, {r, r});
            Emit(kMad, {r, kXyz}, {r, normal, -value});
            value = r;
        }
        if (desc & kDx9CoordSphere) {
            Register r = take();
            Emit(kMad, {r, kX}, {value.X(), Literal(0.5f), Literal(0.5f)});
            Emit(kMad, {r, kY}, {-value.Y(), Literal(0.5f), Literal(0.5f)});
            value = r;
            isThree = false;
        }
        if (desc & (kDx9CoordTransform2 | kDx9CoordTransform3)) {
            if (!(desc & kDx9CoordTransform3)) isThree = false;
            Register whole = take(), r = take();
            Transform(r, whole, value, index, desc, isThree);
            value = r;
        }
        while (scratches) Free(scratch[--scratches]);  // only the next instruction still reads them
        if (isColor) {
            if (desc & kDx9CoordSwapped) value = value.Swizzled(3, 1, 2, 0);
            return Emit(kMad, out, {value, Literal(0.5f), Literal(0.5f)});
        }
        Emit(kMov, {out, desc & kDx9CoordProjected ? kXyzw : isThree ? kXyz : kXy}, {value});
    }

    void Transform(Register r, Register whole, Source value, uint32_t index, uint32_t desc, bool isThree) {
        bool takesThree = desc & kDx9CoordTransform3;
        Emit(kMov, {whole, takesThree ? kXyz : kXy}, {value});
        Emit(kMov, {whole, takesThree ? kW : kZw}, {Literal(1)});
        Emit(kDp4, {r, kX}, {whole, Constant(kDx9TexTrans + index, 3, 0)});
        Emit(kDp4, {r, kY}, {whole, Constant(kDx9TexTrans + index, 3, 1)});
        // Writes z to w, too, because the device divides projected coordinates by w.
        if (desc & kDx9CoordProjected || isThree) Emit(kDp4, {r, kZw}, {whole, Constant(kDx9TexTrans + index, 3, 2)});
    }

    void WriteHaze() {
        uint32_t mode = m_key & kDx9VsHaze;
        if (mode == kDx9VsNoHaze) return;
        if (mode != kDx9VsHazeHeight) {
            Source depth = ViewDepth(), params = Constant(kDx9HazeParams);
            return Emit(kMad, kOutFog, {-depth, params.Z(), params.W()});
        }
        Source place = WorldPosition(), depth = ViewDepth();
        Register haze = Take();
        Emit(kMov, {haze, kW}, {Literal(1)});
        MixHazes(kOutFog, haze, depth, place.Z(), Constant(kDx9HazeParams), Constant(kDx9HazeHeight));
    }

    uint32_t m_key;
    DxFvf m_format;
    std::span<const uint32_t> m_coords;
    bool m_isSkinned, m_hasNormal;
    uint32_t m_nextCoords = 0, m_nextColor = 0;

    Source m_normal = kNormal, m_tangent = kTangent, m_binormal = kBinormal;
    Source m_worldPosition, m_viewPosition, m_viewDepth, m_clipPosition;
    Source m_worldNormal, m_viewNormal, m_tangentNormal;
    Source m_worldEye, m_viewEye, m_tangentEye;
    Source m_worldHalf, m_viewHalf, m_tangentHalf;
    Source m_worldLight, m_modelLight, m_tangentLight;
    Source m_viewCosine;
};

}  // namespace

bool Dx9ShaderGenerate(Array<uint32_t>& tokens, Array<Dx9Constant>& constants, uint32_t key, DxFvf format,
                       std::span<const uint32_t> coords, uint32_t boneCapacity) {
    return Generator(tokens, constants, key, format, coords, boneCapacity).Run();
}
