// Clusters: many small things, as tufts of grass, that are drawn as one. Each piece is a model file with one mesh and
// one plain material; no model is made of it.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Engine/Graphics/GrTypes.h"

enum ModelClusterFlags : uint32_t {
    kModelClusterIsMarked = 0x1,  // by its file
    kModelClusterHasCoordinates = 0x2,
};
struct ModelClusterPiece {
    HGrGeoset geoset = nullptr;  // null: the file is missing, or unfit
    uint32_t texture = 0;        // a place in `textures`
    uint32_t flags = 0;
};
struct ModelClusters {                      // all handles are the caller's to close
    std::vector<ModelClusterPiece> pieces;  // as the names
    std::vector<HGrTexture> textures;       // each file once; they keep their pixels
};
ModelClusters ModelBuildClusters(std::span<const std::u16string> fileNames);
