// Matrix arithmetic. A matrix's flags say which shortcuts an operation may take.
#pragma once

#include "Engine/Graphics/GrTypes.h"

using GrMatrixRows = float[3][4];

void GrMatrixIdentity(GrMatrix& matrix);
void GrMatrixSetRows(GrMatrix& matrix, const GrMatrixRows& rows);          // derives the flags from the rows
void GrMatrixSet2d(GrMatrix& matrix, const Vec3& row0, const Vec3& row1);  // the last number of a row is the movement
// Transforms points into the space of a plane through `origin`: x and y lie in the plane, with y towards `side`, and z
// points along `normal`.
void GrMatrixFromPlane(GrMatrix& matrix, const Vec3& origin, const Vec3& normal, const Vec3& side);

// a x b: `b` is applied first. `out` must be neither of them.
void GrMatrixMultiply(GrMatrix& out, const GrMatrix& a, const GrMatrix& b);
// `flags` are those of the matrix that is given only by its rows.
void GrMatrixMultiplyRows(GrMatrix& out, const GrMatrix& a, const GrMatrixRows& b, uint32_t flags);
void GrMatrixRowsMultiply(GrMatrix& out, const GrMatrixRows& a, uint32_t flags, const GrMatrix& b);
void GrMatrixTranslateLocal(GrMatrix& out, const GrMatrix& matrix, const Vec3& v);  // applied before the matrix
void GrMatrixTranslateWorld(GrMatrix& out, const GrMatrix& matrix, const Vec3& v);  // applied after the matrix

void GrMatrixInvert(GrMatrix& matrix);       // all zero if the matrix mirrors or can't be inverted
void GrMatrixInvertRigid(GrMatrix& matrix);  // for rotation, translation and uniform scale; anything else is fatal
enum GrMatrixParts : uint32_t { kGrPartTranslation = 1, kGrPartRotation = 2, kGrPartScale = 4 };
void GrMatrixStrip(GrMatrix& matrix, uint32_t parts);  // removes these parts
float GrMatrixMaxScale(const GrMatrix& matrix);

Vec3 GrTransForwardPoint(const GrMatrix& matrix, const Vec3& point);
Vec3 GrMatrixTransformVector(const GrMatrix& matrix, const Vec3& vector);  // without the translation
// These apply the inverse of the matrix, which must not scale unevenly.
Vec3 GrTransInversePoint(const GrMatrix& matrix, const Vec3& point);
Vec3 GrMatrixInverseVector(const GrMatrix& matrix, const Vec3& vector);

// For back-ends, which multiply row vectors.
GrMatrix4x4 GrMatrixToRows4x4(const GrMatrix& matrix);
// Depth 0 is at 1/1024 of the far distance, depth 1 at the far distance.
GrMatrix4x4 GrMatrixToProjection4x4(const GrMatrix& matrix);
GrMatrix4x4 GrMatrixToTexture4x4(const GrMatrix& matrix);
Vec4 GrMatrixToBump2x2(const GrMatrix& matrix);
