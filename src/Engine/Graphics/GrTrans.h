// The transform stacks, through which everything is placed: the camera's projection and view, the world, texture
// coordinates and bump maps. An operation multiplies the current matrix of its stack; models then take over what is
// current, and the camera is frozen into a view snapshot.
//
//     GrTransPush(kGrStackWorld);
//     GrTransTranslate(kGrStackWorld, place);
//     GrModelSetTransform(model, 0);
//     GrTransPop(kGrStackWorld);
#pragma once

#include "Engine/Graphics/GrBounds.h"
#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrMatrix.h"

enum GrStack : uint32_t { kGrStackProjection, kGrStackView, kGrStackWorld, kGrStackTexture, kGrStackBump };

// Levels. What happens after a push is gone after the pop.
void GrTransPush(GrStack stack);
void GrTransPop(GrStack stack, uint32_t levels = 1);
void GrTransRestore(GrStack stack, uint32_t levels);  // back to where a level began; 1: this one, which stays open
void GrTransPopInverse(GrStack stack);                // pops, and applies the inverse of what was current
void GrTransLoadIdentity(GrStack stack);
void GrTransLoadMatrix(GrStack stack, const GrMatrix& matrix);  // as an identity is loaded; not for the camera
const GrMatrix& GrTransGetCurrent(GrStack stack);               // until the stack changes

void GrTransMultiplyMatrix(GrStack stack, const GrMatrixRows& rigid);
void GrTransTranslate(GrStack stack, const Vec3& v);
void GrTransRotate(GrStack stack, const Vec3& unitAxis, float angle);
void GrTransScaleUniform(GrStack stack, float factor);
void GrTransScale(GrStack stack, const Vec3& factors);
void GrTransScaleOffset(GrStack stack, const Vec3& factors, const Vec3& offset);
void GrTransMapRect(GrStack stack, const GrRect& from, const GrRect& to, Vec2 offset, Vec2 scale, bool isPerspective);
void GrTransMultiplyInverseView(GrStack stack);
void GrTransStrip(GrStack stack, uint32_t parts);

// The camera. Its space has x to the side, y up and z forward; depth 1 is the far plane, 1/1024 the near one.
void GrTransLookAt(GrStack stack, const Vec3& eye, const Vec3& target, const Vec3& unitUp);
void GrTransFrustum(GrStack stack, const GrRect& windowAtFar, float far);
void GrTransPerspectiveFov(GrStack stack, float diagonalAngle, float far);
void GrTransOrtho(GrStack stack, const GrRect& window, float far);

// Between spaces.
void GrTransTransformPoints(GrStack stack, bool isInverse, std::span<Vec3> points);
void GrTransTransformVectors(GrStack stack, bool isInverse, std::span<Vec3> vectors);
void GrTransTransformPlanes(std::span<GrPlane> planes);    // into the back-end's projection
Vec3 GrTransUnprojectPoint(bool isFar, float x, float y);  // from a place on the screen, -1 to 1
Vec3 GrTransUnprojectDirection(float x, float y);
Vec2 GrTransGetProjectionSlopes();  // half the window's size for each unit of distance
Vec3 GrTransTriangleNormal(const Vec3& a, const Vec3& b, const Vec3& c);

// The camera as it was when models were bound to it.
class GrViewSnapshot : public GrIdObject {
public:
    GrViewSnapshot() : GrIdObject(GrIdType::kView) {}
    // Cameras move in every frame: their snapshots come from a pool.
    static void* operator new(size_t size);
    static void operator delete(void* snapshot);

    GrFrustum Frustum() const { return {planes, depth, occluders}; }
    Vec3 Eye() const { return GrTransInversePoint(view, {}); }

    GrMatrix view;
    GrMatrix projection;
    float depth;        // from the near plane's centre to the far plane's
    GrPlane planes[5];  // four sides and the far plane
    Vec3 points[5];     // the eye, or the near plane's centre, and the far corners
    Array<GrOccluder> occluders;
};
GrRef<GrViewSnapshot> GrTransGetViewSnapshot();  // of the current camera
struct GrQuad {
    Vec3 corners[4];
};
void GrTransSetOccluders(std::span<const GrQuad> quads);  // once the camera is final
void GrTransShutdown();
