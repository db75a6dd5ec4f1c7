// What a drawing is transformed and shaded with. The matrices multiply row vectors.
#pragma once

#include "Engine/Dx/DxDraw.h"

constexpr GrMatrix4x4 kDxIdentity = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
GrMatrix4x4 DxMultiply(const GrMatrix4x4& a, const GrMatrix4x4& b);

GrMatrix4x4 DxWorldOf(const DxDevice& device, const DxDrawItem& item);  // of its first bone
void DxSetView(DxDevice& device, GrViewId view);                        // the camera for what follows

Vec4 DxColorOf(GrArgb argb);
// A constant that the game registered: the part's own value, or the one for the whole device. Null: there is none.
const Vec4* DxFindConstant(const DxDevice& device, const GrDraw& draw, uint32_t constant);
