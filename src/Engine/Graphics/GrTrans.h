// The transform stacks, which place everything: the camera's projection and view, the world, texture coordinates and
// bump maps. An operation multiplies the current matrix of its stack. Models copy the current matrices, and view
// snapshots copy the camera.
//
//     GrTransPush(kGrStackWorld);
//     GrTransTranslate(kGrStackWorld, place);
//     GrModelSetTransform(model, 0);
//     GrTransPop(kGrStackWorld);
#pragma once

#include "Engine/Graphics/GrBounds.h"
#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrMatrix.h"

// The order matters: the camera's stacks come first, and those for textures last.
enum GrStack : uint32_t { kGrStackProjection, kGrStackView, kGrStackWorld, kGrStackTexture, kGrStackBump };

// Saving and restoring a stack. A pop undoes everything since the matching push.
void GrTransPush(GrStack stack);
void GrTransPop(GrStack stack, uint32_t levels = 1);
// Undoes everything since an earlier push, but not the push itself. `levels` 1 stands for the last push. With
// 0, this is the same as GrTransPush.
void GrTransRestore(GrStack stack, uint32_t levels);
void GrTransPopInverse(GrStack stack);  // pops, then applies the inverse of the matrix that was current
void GrTransLoadIdentity(GrStack stack);
// Replaces the current matrix. The camera's stacks don't allow this.
void GrTransLoadMatrix(GrStack stack, const GrMatrix& matrix);
const GrMatrix& GrTransGetCurrent(GrStack stack);  // valid until the stack changes

void GrTransMultiplyMatrix(GrStack stack, const GrMatrixRows& rigid);
void GrTransTranslate(GrStack stack, const Vec3& v);
void GrTransRotate(GrStack stack, const Vec3& unitAxis, float angle);  // in radians
void GrTransScaleUniform(GrStack stack, float factor);
void GrTransScale(GrStack stack, const Vec3& factors);
void GrTransScaleOffset(GrStack stack, const Vec3& factors, const Vec3& offset);
// Scales by the ratio of the rectangles and by `scale`, then moves by the distance of their centres and by `offset`. If
// `isPerspective` is set, distant points move farther.
void GrTransMapRect(GrStack stack, const GrRect& from, const GrRect& to, Vec2 offset, Vec2 scale, bool isPerspective);
void GrTransMultiplyInverseView(GrStack stack);
void GrTransStrip(GrStack stack, uint32_t parts);  // removes these GrMatrixParts

// The camera. In its space, x points right, y up and z forward. Depth 1 is the far plane, 1/1024 the near one.
void GrTransLookAt(GrStack stack, const Vec3& eye, const Vec3& target, const Vec3& unitUp);
void GrTransFrustum(GrStack stack, const GrRect& windowAtFar, float far);
void GrTransPerspectiveFov(GrStack stack, float diagonalAngle, float far);  // between two opposite corners, in radians
void GrTransOrtho(GrStack stack, const GrRect& window, float far);

// Conversions between spaces.
void GrTransTransformPoints(GrStack stack, std::span<Vec3> points, bool byInverse = false);
void GrTransTransformVectors(GrStack stack, std::span<Vec3> vectors, bool byInverse = false);
// Multiplies each plane by the projection that back-ends use, as if (a, b, c, d) were a point.
void GrTransTransformPlanes(std::span<GrPlane> planes);
enum class GrDepth { kNear, kFar };                           // the view's near or far plane
Vec3 GrTransUnprojectPoint(GrDepth depth, float x, float y);  // `x` and `y` run from -1 to 1 across the screen
Vec3 GrTransUnprojectDirection(float x, float y);
Vec2 GrTransGetProjectionSlopes();  // half the width and height of the view at distance 1
Vec3 GrTransTriangleNormal(const Vec3& a, const Vec3& b, const Vec3& c);

// The camera as it was when models were bound to it.
class GrViewSnapshot : public GrIdObject {
public:
    GrViewSnapshot() : GrIdObject(GrIdType::kView) {}
    // Cameras move in every frame, so their snapshots come from a pool.
    static void* operator new(size_t size);
    static void operator delete(void* snapshot);

    GrFrustum Frustum() const { return {planes, depth, occluders}; }
    Vec3 Eye() const { return GrTransInversePoint(view, {}); }

    GrMatrix view;
    GrMatrix projection;
    float depth;        // from the near plane's centre to the far plane's
    GrPlane planes[5];  // four sides and the far plane
    Vec3 points[5];     // the eye (orthographic: the near plane's centre), then the far corners
    Array<GrOccluder> occluders;
};
GrRef<GrViewSnapshot> GrTransGetViewSnapshot();  // copies the current camera
struct GrQuad {
    Vec3 corners[4];
};
// Sets the quads that hide what is behind them. Call this after the last change of the camera.
void GrTransSetOccluders(std::span<const GrQuad> quads);
void GrTransShutdown();
