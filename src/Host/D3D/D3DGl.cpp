#include "Host/D3D/D3DGl.h"

#include <algorithm>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Host/HostGl.h"

namespace {

constexpr int kNeededVersion = 33;  // 3.3

// If a framebuffer's attachment is deleted, s_bound gets these values instead. They differ from every real attachment,
// so the next one is attached even if OpenGL gives it the deleted one's name.
constexpr D3DGlAttachment kDeletedAttachment = {.level = -1};
constexpr GLuint kDeletedDepth = GLuint(-1);

struct Framebuffer {
    GLuint name;
    D3DGlAttachment color;
    GLuint depth;
};

struct Bound {
    GLuint program;
    GLuint flatTextures[kD3DStages], cubeTextures[kD3DStages], samplers[kD3DStages];
    uint32_t unit;  // the active one
    Framebuffer drawn, read;
    bool isWindow;  // drawing goes to the window, not to `drawn`
    D3DViewport viewport;
    D3DGlRenderStates states;
    uint32_t layout;  // D3DVertexLayout::number
    GLuint vertices, indices;
    uint32_t stride;
};

uint32_t s_users;
Bound s_bound;

void Enable(GLenum what, bool isOn) {
    if (isOn)
        glEnable(what);
    else
        glDisable(what);
}

void Attach(GLenum framebuffer, GLenum point, const D3DGlAttachment& attachment) {
    if (attachment.texture)
        glFramebufferTexture2D(framebuffer, point, GL_TEXTURE_2D, attachment.texture, attachment.level);
    else  // a renderbuffer, or 0 to attach nothing
        glFramebufferRenderbuffer(framebuffer, point, GL_RENDERBUFFER, attachment.renderbuffer);
}

void Forget(GLuint& bound, GLuint name) {
    if (bound == name) bound = 0;
}

}  // namespace

bool D3DGlAddContextUser() {
    if (s_users) {
        ++s_users;
        return true;
    }
    if (!HostGlStart()) return false;
    if (epoxy_gl_version() < kNeededVersion) {
        LogPrintf(kLogProblem, "OpenGL %d is too old", epoxy_gl_version());
        HostGlStop();
        return false;
    }
    s_users = 1;
    // OpenGL begins with these states.
    s_bound = {.states = {.blendFrom = GL_ONE,
                          .blendTo = GL_ZERO,
                          .fill = GL_FILL,
                          .writesDepth = true,
                          .colors = kD3DGlRgba,
                          .hasMultisampling = true}};
    GLuint names[2], vertexArray;
    glGenFramebuffers(2, names);
    s_bound.drawn.name = names[0];
    s_bound.read.name = names[1];
    s_bound.isWindow = true;
    glBindFramebuffer(GL_READ_FRAMEBUFFER, names[1]);
    glGenVertexArrays(1, &vertexArray);
    glBindVertexArray(vertexArray);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    return true;
}

void D3DGlRemoveContextUser() {
    if (--s_users == 0) HostGlStop();
}

void D3DGlForgetErrors() {
    while (glGetError() != GL_NO_ERROR) continue;
}

void D3DGlUseProgram(GLuint program) {
    if (Assign(s_bound.program, program)) glUseProgram(program);
}

void D3DGlBindTexture(uint32_t unit, GLenum target, GLuint texture) {
    auto& textures = target == GL_TEXTURE_2D ? s_bound.flatTextures : s_bound.cubeTextures;
    if (!Assign(textures[unit], texture)) return;
    if (Assign(s_bound.unit, unit)) glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(target, texture);
}

void D3DGlEditTexture(GLenum target, GLuint texture) {
    D3DGlBindTexture(0, target, texture);
    // If the texture was bound already, a different unit may be active.
    if (Assign(s_bound.unit, 0u)) glActiveTexture(GL_TEXTURE0);
}

void D3DGlBindSampler(uint32_t unit, GLuint sampler) {
    if (Assign(s_bound.samplers[unit], sampler)) glBindSampler(unit, sampler);
}

void D3DGlSetFramebuffer(GLenum framebuffer, const D3DGlAttachment& color, GLuint depth) {
    bool isDrawn = framebuffer == GL_DRAW_FRAMEBUFFER;
    Framebuffer& bound = isDrawn ? s_bound.drawn : s_bound.read;
    if (isDrawn && Assign(s_bound.isWindow, false)) glBindFramebuffer(framebuffer, bound.name);
    if (Assign(bound.color, color)) Attach(framebuffer, GL_COLOR_ATTACHMENT0, color);
    if (Assign(bound.depth, depth)) Attach(framebuffer, GL_DEPTH_STENCIL_ATTACHMENT, {.renderbuffer = depth});
}

void D3DGlSetWindowFramebuffer() {
    if (Assign(s_bound.isWindow, true)) glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
}

void D3DGlSetViewport(const D3DViewport& viewport) {
    if (Assign(s_bound.viewport, viewport))
        glViewport(GLint(viewport.x), GLint(viewport.y), GLsizei(viewport.width), GLsizei(viewport.height));
}

void D3DGlSetRenderStates(const D3DGlRenderStates& states) {
    D3DGlRenderStates& bound = s_bound.states;
    auto isBlended = [](const D3DGlRenderStates& r) { return r.blendFrom != GL_ONE || r.blendTo != GL_ZERO; };
    if (isBlended(states) != isBlended(bound)) Enable(GL_BLEND, isBlended(states));
    if (states.blendFrom != bound.blendFrom || states.blendTo != bound.blendTo)
        glBlendFunc(states.blendFrom, states.blendTo);
    if (states.cull != bound.cull) {
        Enable(GL_CULL_FACE, states.cull != 0);
        if (states.cull) glCullFace(states.cull);
    }
    if (states.fill != bound.fill) glPolygonMode(GL_FRONT_AND_BACK, states.fill);
    if (states.depthFunction != bound.depthFunction) {
        Enable(GL_DEPTH_TEST, states.depthFunction != 0);
        if (states.depthFunction) glDepthFunc(states.depthFunction);
    }
    if (states.writesDepth != bound.writesDepth) glDepthMask(states.writesDepth);
    if (states.colors != bound.colors)
        glColorMask(states.colors & 1, states.colors >> 1 & 1, states.colors >> 2 & 1, states.colors >> 3 & 1);
    if (states.hasMultisampling != bound.hasMultisampling) Enable(GL_MULTISAMPLE, states.hasMultisampling);
    bound = states;
}

void D3DGlSetVertices(const D3DVertexLayout& layout, GLuint buffer, uint32_t stride) {
    if (s_bound.layout == layout.number && s_bound.vertices == buffer && s_bound.stride == stride) return;
    s_bound.layout = layout.number;
    s_bound.vertices = buffer;
    s_bound.stride = stride;
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    for (uint32_t i = 0; i < kD3DAttributes; ++i) {
        const D3DVertexLayout::Attribute& attribute = layout.attributes[i];
        if (!attribute.isPresent) {
            glDisableVertexAttribArray(i);
            const GLfloat value = i == kD3DColor0 || i == kD3DColor1 ? 1 : 0;  // missing colours are white
            glVertexAttrib4f(i, value, value, value, 1);
            continue;
        }
        auto* offset = reinterpret_cast<const void*>(uintptr_t(attribute.offset));
        glEnableVertexAttribArray(i);
        if (attribute.type == D3DDECLTYPE_D3DCOLOR) {
            glVertexAttribPointer(i, GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE, GLsizei(stride), offset);
        } else {
            const GLint count = D3DGetSize(attribute.type) / GLint(sizeof(float));
            glVertexAttribPointer(i, count, GL_FLOAT, GL_FALSE, GLsizei(stride), offset);
        }
    }
}

void D3DGlSetIndices(GLuint buffer) {
    if (Assign(s_bound.indices, buffer)) glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffer);
}

void D3DGlDeleteTexture(GLuint texture) {
    for (uint32_t i = 0; i < kD3DStages; ++i) {
        Forget(s_bound.flatTextures[i], texture);
        Forget(s_bound.cubeTextures[i], texture);
    }
    for (Framebuffer* framebuffer : {&s_bound.drawn, &s_bound.read})
        if (framebuffer->color.texture == texture) framebuffer->color = kDeletedAttachment;
    glDeleteTextures(1, &texture);
}

void D3DGlDeleteRenderbuffer(GLuint renderbuffer) {
    for (Framebuffer* framebuffer : {&s_bound.drawn, &s_bound.read}) {
        if (framebuffer->color.renderbuffer == renderbuffer) framebuffer->color = kDeletedAttachment;
        if (framebuffer->depth == renderbuffer) framebuffer->depth = kDeletedDepth;
    }
    glDeleteRenderbuffers(1, &renderbuffer);
}

void D3DGlDeleteBuffer(GLuint buffer) {
    if (s_bound.vertices == buffer) s_bound.layout = 0;  // equals no layout, so D3DGlSetVertices will set all again
    Forget(s_bound.indices, buffer);
    glDeleteBuffers(1, &buffer);
}
