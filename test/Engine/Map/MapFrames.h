// Draws a frame of the current map, as the game does.
#pragma once

#include <cmath>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Map.h"
#include "Engine/Model/MdlMaterial.h"
#include "Engine/Model/Model.h"

inline void MapFrameLookThrough(const MapCamera& camera) {
    GrTransLoadIdentity(kGrStackProjection);
    GrTransPerspectiveFov(kGrStackProjection, 1.3f, 48000);
    GrTransLoadIdentity(kGrStackView);
    GrTransLookAt(kGrStackView, camera.eye, camera.target, kModelUp);
}

// Returns the camera of a player who stands at `place`. The bearing is in degrees.
inline MapCamera MapFrameBehind(Vec2 place, float bearing) {
    const float angle = bearing * kMathDegree;
    const Vec3 head = {place.x, place.y, MapQueryTerrainAltitude(place, 0) - 80};
    return {head - Vec3{381 * std::sin(angle), 381 * std::cos(angle), 122}, head};
}

inline void MapFrameStartFireworks() {
    const std::u16string flash = FileIdToName(158346).text, star = FileIdToName(277110).text;
    MapEnvStartFireworks({{flash, star, FileIdToName(33265).text, star}, star});
}

inline std::vector<HGrModel> MapFrameCollect(const MapCamera& camera, float seconds, GrArgb* background = nullptr) {
    MapFrameLookThrough(camera);
    const Vec3 direction = MapUpdate(camera.eye, camera.target, seconds, kModelUp);
    ModelAdvanceTime(seconds);

    std::vector<HGrModel> models;
    MdlSuspendReadiness(true);  // models appear at once, and drawing them waits for their textures
    MapDrawPass({}, seconds);
    ModelViewChanged(camera.eye, direction);
    const std::optional<GrArgb> color = MapDraw(models, nullptr, seconds);
    if (background) *background = color.value_or(0xFF000000);
    MdlSuspendReadiness(false);
    return models;
}

// Draws the map, but leaves it to the caller to end the frame.
inline void MapFrameRender(const MapCamera& camera, float seconds) {
    GrArgb background;
    const std::vector<HGrModel> models = MapFrameCollect(camera, seconds, &background);
    PostProcManagerRender(models, {}, true, background);
}
