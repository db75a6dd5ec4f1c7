// Reads the sections of a model file's drawing side. Each function returns false if the section isn't valid.
#pragma once

#include "Engine/Model/Format/MdlFormat.h"
#include "Engine/Model/Format/MdlRead.h"

struct MdlGeometryReader {
    MdlGeometryHeader header;
    MdlReader in;
    ModelFileGeometry& geometry;

    bool HasMaterial(uint32_t material) const {
        return material < geometry.materials.size() + geometry.shaderMaterials.size();
    }
    bool UseBone(uint32_t bone);  // counts the bone as a transform slot; false: its index is too large
    // Reads groups of bones. False: a group is empty or too large, or there are too few slots.
    bool TakeBoneGroups(uint64_t groups, uint64_t slots, GrGeosetGroups& read);
};

bool MdlReadMaterials(MdlGeometryReader& reader);
bool MdlReadCloth(MdlGeometryReader& reader);
bool MdlReadLightning(MdlGeometryReader& reader);
bool MdlReadStreaks(MdlGeometryReader& reader);
bool MdlReadClouds(MdlGeometryReader& reader);
