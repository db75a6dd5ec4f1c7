// The impostor pictures of a model, from eight directions.
#pragma once

#include <array>
#include <unordered_set>

#include "Engine/Image/Image.h"
#include "Engine/Model/MdlImpostor.h"

constexpr size_t kImpostorViews = 8;
uint32_t ImpostorOctantOf(float x, float y);  // index of the view whose camera looks in this direction

struct ImpostorView {
    void Release();  // frees its space in the sheet; quads that show it turn blank

    Owned<HGrTexture> region;  // null: there is no picture
    GrRect rect = {};          // in fractions of the sheet
    Owned<HGrMaterial> material;
    std::unordered_set<ImpostorInstance*> shownBy;
    uint32_t lastUse = 0;
    uint32_t requests = 0;  // how many models wanted the picture at `lastUse`
};

struct ImpostorImage {
    ImpostorImage(const ModelFiles& files, const Vec3& center, Vec2 facing, uint32_t variant);
    ImpostorImage(const ImpostorImage&) = delete;
    ~ImpostorImage();

    // Returns false if the model is too small or too large for a camera at the distance of its impostor.
    bool HasUsableSize() const;
    void Render(size_t view) const;  // draws the picture into its region
    HGrGeoset MakeQuad() const;

    const ModelFiles files;
    const uint32_t variant;
    const Vec3 center;  // the position of the first model that needed the pictures, which show the light at this place
    const Vec2 facing;
    GrRect bounds;  // the model's bounding box as a camera sees it, projected to `depth`
    float depth;    // from the camera to the farthest corner of the bounding box
    ImgSize size;
    std::array<ImpostorView, kImpostorViews> views;
};
