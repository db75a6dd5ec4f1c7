// Direct3D's pixel formats, and the matching ones of OpenGL.
#pragma once

#include <epoxy/gl.h>

#include "Host/D3D/D3DTypes.h"

struct D3DFormatInfo {
    uint32_t GetPitch(uint32_t width) const { return isCompressed ? (width + 3) / 4 * bytes : width * bytes; }
    uint32_t GetRows(uint32_t height) const { return isCompressed ? (height + 3) / 4 : height; }

    D3DFormat format;
    uint8_t bytes;  // per pixel; in compressed formats, per block of 4 x 4 pixels
    bool isCompressed;
    bool isTarget;  // can be drawn to
    // Arguments of glTexImage2D: the format in the texture, and the layout of the pixels in memory.
    GLint internal;
    GLenum order, type;
    GLint swizzle[4];  // what shaders see as red, green, blue and alpha
};

const D3DFormatInfo* D3DFindFormat(D3DFormat format);  // null: textures can't have this format
bool D3DIsDepthFormat(D3DFormat format);
