// What all models of a file share on the side of the graphics layer.
#pragma once

#include <vector>

#include "Engine/Graphics/GrTypes.h"

struct MdlGraphics {
    MdlGraphics() = default;
    MdlGraphics(const MdlGraphics&) = delete;
    ~MdlGraphics() {
        for (const std::vector<HGrGeoset>& level : levels)
            for (HGrGeoset mesh : level) HandleClose(mesh);
    }

    std::vector<HGrGeoset> levels[3];  // a geoset for each mesh
};
