// The matrices and constants with which an item is drawn. Matrices multiply row vectors.
#pragma once

#include "Engine/Dx/DxDraw.h"

constexpr GrMatrix4x4 kDxIdentity = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
GrMatrix4x4 DxMultiply(const GrMatrix4x4& a, const GrMatrix4x4& b);

// Returns the world matrix of the item's first bone, or the identity if the vertices are transformed already.
GrMatrix4x4 DxWorldOf(const DxDevice& device, const DxDrawItem& item);
void DxLoadCamera(DxDevice& device, GrViewId view);  // for the next items; also adds the clip plane

Vec4 DxColorOf(GrArgb argb);
// Finds the value of a constant that the game has registered. A value for the model's part is used before one for the
// whole device. Returns null if there is neither.
const Vec4* DxFindConstant(const DxDevice& device, const GrDraw& draw, uint32_t constant);
