// The pictures of one model, from all around.
#pragma once

#include <array>
#include <unordered_set>

#include "Engine/Image/Image.h"
#include "Engine/Model/MdlImpostor.h"

constexpr size_t kImpostorViews = 8;
uint32_t ImpostorOctantOf(float x, float y);  // the view whose camera looks this way

struct ImpostorView {
    void Release();  // its place in a sheet; quads that show it go blank

    Owned<HGrTexture> region;  // null: it has no picture
    GrRect rect = {};          // in fractions of the sheet
    Owned<HGrMaterial> material;
    std::unordered_set<ImpostorInstance*> shownBy;
    uint32_t lastUse = 0;
    uint32_t users = 0;  // at that time
};

struct ImpostorImage {
    ImpostorImage(const ModelFiles& files, const Vec3& center, Vec2 facing, uint32_t variant);
    ImpostorImage(const ImpostorImage&) = delete;
    ~ImpostorImage();

    void Render(size_t view) const;  // into its region
    HGrGeoset MakeQuad() const;

    const ModelFiles files;
    const uint32_t variant;
    const Vec3 center;  // of the first model that needed it: there the light falls on it
    const Vec2 facing;
    GrRect bounds;  // of what a camera sees of it, at the depth of its farthest corner
    float depth;
    ImgSize size;
    std::array<ImpostorView, kImpostorViews> views;
};
