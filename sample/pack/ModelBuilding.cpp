// Reads the lines of a model that build houses and other things with straight walls and roofs.
#include <utility>

#include "sample/pack/ModelParser.h"

void ModelParser::ReadNamedPicturePart() {
    const auto name = Read<std::string>();
    const uint32_t material = ReadMaterial();
    ModelShape::Mapping mapping = {.part = {Read() / 100, Read() / 100, Read() / 100, Read() / 100}};
    if (HasMoreWords()) {
        const auto kind = Read<std::string>();
        mapping.isOneColor = kind == "plain";
        mapping.letsLightThrough = kind == "sheer";
        if (!mapping.isOneColor && !mapping.letsLightThrough) Refuse("only \"plain\" or \"sheer\" can follow");
    }
    m_namedPictureParts[name] = {material, mapping};
}

void ModelParser::ReadPicturePartForNextShapes() {
    const auto part = m_namedPictureParts.find(Read<std::string>());
    if (part == m_namedPictureParts.end()) Refuse("no such swatch");
    ReadBonesForNextShapes(part->second.first);
    CurrentShape().mapping = part->second.second;
}

void ModelParser::ReadPlacement() {
    m_placement = {m_origin.Placed(ReadVec3()), m_origin.angle, m_origin.scale};
    if (HasMoreWords()) m_placement.angle += Read() * kMathDegree;
    if (HasMoreWords()) m_placement.scale *= Read();
}

void ModelParser::ReadPlacedInclude() {
    const std::string name = Read<std::string>() + ".txt";
    const ModelShape::Placement placement = m_placement, origin = m_origin;
    m_origin = m_placement;  // ReadPlacement counts from here
    ReadPlacement();
    m_origin = m_placement;  // and so do the lines of the file
    IncludeLines(name, ReadFile(name));
    m_placement = placement;
    m_origin = origin;
}

void ModelParser::ReadRod() {
    const Vec3 from = ReadVec3(), to = ReadVec3();
    CurrentShape().AddRod(from, to, Read());
}

void ModelParser::ReadLump() {
    const Vec3 middle = ReadVec3(), radii = ReadVec3();
    CurrentShape().AddLump(middle, radii, Read<uint32_t>());
}

namespace {

// Returns points of a box: x and y go from -1 to 1, and z from 0 to 1.
struct Box {
    Vec3 operator()(float x, float y, float z) const { return foot + size * Vec3{x / 2, y / 2, z}; }
    Vec3 foot, size;
};

}  // namespace

void ModelParser::ReadGable() {
    const Box at = {ReadVec3(), ReadVec3()};
    for (float end : {-1.0f, 1.0f}) CurrentShape().AddFace({at(end, -end, 0), at(end, end, 0), at(end, 0, 1)});
}

void ModelParser::ReadRoof() {
    const Box at = {ReadVec3(), ReadVec3()};
    for (float side : {-1.0f, 1.0f})
        CurrentShape().AddFace({at(side, side, 0), at(-side, side, 0), at(-side, 0, 1), at(side, 0, 1)});
}

void ModelParser::ReadHip() {
    const Box at = {ReadVec3(), ReadVec3()};
    const float ridge = std::max(1 - at.size.y / at.size.x, 0.0f);  // its ends are at -ridge and ridge; 0: a pyramid
    for (float side : {-1.0f, 1.0f}) {
        std::vector<Vec3> slope = {at(side, side, 0), at(-side, side, 0), at(-side * ridge, 0, 1)};
        if (ridge > 0) slope.push_back(at(side * ridge, 0, 1));
        CurrentShape().AddFace(slope);
        CurrentShape().AddFace({at(side, -side, 0), at(side, side, 0), at(side * ridge, 0, 1)});
    }
}
