// For developers: what the camera is thought to see, as a map in a corner of the screen and as boxes around the camera.
#pragma once

#include "Engine/Map/Sight/MapVis.h"
#include "Engine/Terrain/Terrain.h"

class MapVisDebug {
public:
    void Build(const MapVis& vis, const TrnTerrain& terrain, float waterZ);  // after the update
    void AddBoxes(std::vector<HGrModel>& models) const;                      // for the map's view
    void AddQuad(std::vector<HGrModel>& models) const;                       // it has its own

private:
    void BuildOverview(const MapVis& vis, const TrnTerrain& terrain, float waterZ);
    void BuildBoxes(const MapVis& vis, const Vec4& rect);

    Owned<HGrModel> m_quad, m_boxes;
    Owned<HGrDynaset> m_edges;
};
