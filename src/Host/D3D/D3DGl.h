// The OpenGL context that this folder shares. It keeps track of what is bound, so that nothing is bound twice. Bind
// everything through these functions.
#pragma once

#include <epoxy/gl.h>

#include "Host/D3D/D3DVertexLayout.h"

// Calls are counted, and the last D3DGlRemoveContextUser destroys the context. Returns false if OpenGL 3.3 isn't
// available.
bool D3DGlAddContextUser();
void D3DGlRemoveContextUser();
void D3DGlForgetErrors();  // so that glGetError reports only later errors

void D3DGlUseProgram(GLuint program);
void D3DGlBindTexture(uint32_t unit, GLenum target, GLuint texture);
void D3DGlEditTexture(GLenum target, GLuint texture);  // calls such as glTexImage2D change this texture from now on
void D3DGlBindSampler(uint32_t unit, GLuint sampler);

// What a framebuffer draws to or reads from: one level of a texture, or a renderbuffer.
struct D3DGlAttachment {
    bool operator==(const D3DGlAttachment&) const = default;

    GLuint texture, renderbuffer;
    GLint level;
};
// `framebuffer` is GL_DRAW_FRAMEBUFFER or GL_READ_FRAMEBUFFER. `depth` is a renderbuffer, or 0.
void D3DGlSetFramebuffer(GLenum framebuffer, const D3DGlAttachment& color, GLuint depth);
void D3DGlSetWindowFramebuffer();
void D3DGlSetViewport(const D3DViewport& viewport);

constexpr uint8_t kD3DGlRgb = 7, kD3DGlRgba = 15;  // values of D3DGlRenderStates::colors
struct D3DGlRenderStates {
    GLenum blendFrom, blendTo;  // the factors for the new colour, and for the one that is there already
    GLenum cull;                // 0: none
    GLenum fill;                // GL_POINT, GL_LINE or GL_FILL
    GLenum depthFunction;       // 0: no depth test, and the depth isn't written
    bool writesDepth;
    uint8_t colors;  // channels to write, as in D3DRS_COLORWRITEENABLE: 1 red, 2 green, 4 blue, 8 alpha
    bool hasMultisampling;
};
void D3DGlSetRenderStates(const D3DGlRenderStates& states);

void D3DGlSetVertices(const D3DVertexLayout& layout, GLuint buffer, uint32_t stride);
void D3DGlSetIndices(GLuint buffer);

// OpenGL uses the names of deleted objects again, so these functions also forget what was bound.
void D3DGlDeleteTexture(GLuint texture);
void D3DGlDeleteRenderbuffer(GLuint renderbuffer);
void D3DGlDeleteBuffer(GLuint buffer);
