// The OpenGL context that everything in this folder shares, and what is bound in it: whoever binds something does it
// here, so that nothing is sent twice.
#pragma once

#include <epoxy/gl.h>

#include "Host/D3D/D3DVertexLayout.h"

bool D3DGlStart();  // counted: the context lives as long as anybody needs it. False: no OpenGL 3.3 here
void D3DGlStop();
void D3DGlForgetErrors();  // so that glGetError tells of what follows

void D3DGlUseProgram(GLuint program);
void D3DGlBindTexture(uint32_t unit, GLenum target, GLuint texture);
void D3DGlEditTexture(GLenum target, GLuint texture);  // the one that OpenGL's texture calls mean from now on
void D3DGlBindSampler(uint32_t unit, GLuint sampler);

// A picture to draw to, to copy or to read: one level of a texture, or a renderbuffer.
struct D3DGlPicture {
    bool operator==(const D3DGlPicture&) const = default;

    GLuint texture, renderbuffer;
    GLint level;
};
// For GL_DRAW_FRAMEBUFFER or GL_READ_FRAMEBUFFER. Depth: a renderbuffer, 0 for none.
void D3DGlSetFramebuffer(GLenum framebuffer, const D3DGlPicture& color, GLuint depth);
void D3DGlSetWindowFramebuffer();
void D3DGlSetViewport(const D3DViewport& viewport);

struct D3DGlRaster {
    GLenum blendFrom, blendTo;
    GLenum cull;           // 0: none
    GLenum fill;           // GL_FILL...
    GLenum depthFunction;  // 0: no depth test, and nothing written
    bool writesDepth;
    uint8_t colors;  // written: 1 red, 2 green, 4 blue, 8 alpha
    bool hasMultisampling;
};
void D3DGlSetRaster(const D3DGlRaster& raster);

void D3DGlSetVertices(const D3DVertexLayout& layout, GLuint buffer, uint32_t stride);
void D3DGlSetIndices(GLuint buffer);

// Names are used again, so what is deleted is forgotten too.
void D3DGlDeleteTexture(GLuint texture);
void D3DGlDeleteRenderbuffer(GLuint renderbuffer);
void D3DGlDeleteBuffer(GLuint buffer);
