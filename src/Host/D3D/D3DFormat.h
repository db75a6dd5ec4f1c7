// The pixel formats of Direct3D, and the matching formats of OpenGL.
#pragma once

#include <epoxy/gl.h>

#include "Host/D3D/D3DTypes.h"

struct D3DFormatInfo {
    uint32_t GetPitch(uint32_t width) const { return isCompressed ? (width + 3) / 4 * bytes : width * bytes; }
    uint32_t GetRows(uint32_t height) const { return isCompressed ? (height + 3) / 4 : height; }

    D3DFormat format;
    uint8_t bytes;  // the size of a pixel; in compressed formats, the size of a block of 4 x 4 pixels
    bool isCompressed;
    bool isTarget;  // the device can draw to pictures in this format
    GLint internal;
    GLenum order, type;
    GLint swizzle[4];  // the channels that shaders get as red, green, blue and alpha
};

const D3DFormatInfo* D3DFindFormat(D3DFormat format);  // returns null if textures can't have this format
bool D3DIsDepthFormat(D3DFormat format);
