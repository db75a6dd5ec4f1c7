// Clusters: many small objects, such as tufts of grass, that are drawn as one model. Each piece of a cluster comes from
// a model file with one mesh and one plain material. A piece has no HModel of its own.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Engine/Graphics/GrTypes.h"

enum ModelClusterFlags : uint32_t {
    kModelClusterSways = 0x1,           // in the wind
    kModelClusterHasCoordinates = 0x2,  // has texture coordinates
};
struct ModelClusterPiece {
    HGrGeoset geoset = nullptr;  // null: the file is missing, or unfit
    uint32_t texture = 0;        // index in ModelClusterPieces::textures
    uint32_t flags = 0;
};
struct ModelClusterPieces {                 // the caller closes all handles
    std::vector<ModelClusterPiece> pieces;  // in the order of `fileNames`
    std::vector<HGrTexture> textures;       // each file only once; their pixels can be read
};
ModelClusterPieces ModelBuildClusters(std::span<const std::u16string> fileNames);
