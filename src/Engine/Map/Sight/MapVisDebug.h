// Shows developers which cells count as visible: as a map in a corner of the screen, and as boxes around the camera.
#pragma once

#include "Engine/Map/Sight/MapVis.h"
#include "Engine/Terrain/Terrain.h"

class MapVisDebug {
public:
    void Build(const MapVis& vis, const TrnTerrain& terrain, float waterZ);  // call this after MapVis::Update
    void AddBoxes(std::vector<HGrModel>& models) const;  // adds the boxes, which are drawn with the camera of the game
    void AddOverview(std::vector<HGrModel>& models) const;  // adds the map in the corner, which has a camera of its own

private:
    void BuildOverview(const MapVis& vis, const TrnTerrain& terrain, float waterZ);
    void BuildBoxes(const MapVis& vis, const Vec4& mapRect);

    Owned<HGrModel> m_overview, m_boxes;
    Owned<HGrDynaset> m_edges;
};
