// An alternative way to find paths, for the few maps that have a navigation mesh. While a mesh is loaded, it replaces
// the path layer for routes, traces and altitudes. It only supports integer coordinates and a single plane.
#pragma once

#include "Engine/Path/PathApi.h"

struct PeAdapter;

PeAdapter* PeCreate();
PeAdapter* PeImport(ByteCursor payload);  // null: the mesh is damaged; a mesh of an unknown kind is ignored
void PeDestroy(PeAdapter* adapter);
bool PeIsLoaded(const PeAdapter* adapter);

// These functions need a loaded mesh. Outside the mesh, PeQueryAltitude returns false and sets `altitude` to 0.
bool PeQueryAltitude(const PeAdapter* adapter, const MapPoint& point, float& altitude);
// Unlike PathFindPath, this writes the start as the first point.
uint32_t PeFindPath(const PeAdapter* adapter, const MapPoint& start, const MapPoint& goal, std::span<PathPoint> points);
// `way` leads to the end of the trace. PathTrace takes its direction and length separately.
uint32_t PeTrace(const PeAdapter* adapter, const MapPoint& start, Vec2 way, PathTraceMode mode,
                 std::span<PathPoint> points);
