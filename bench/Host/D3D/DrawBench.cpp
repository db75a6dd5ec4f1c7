// Compares 2,000 draws through Direct3D with the same draws in plain OpenGL. "speed" should stay above 0.67.

#include <epoxy/gl.h>

#include <cstdlib>
#include <cstring>

#include "Host/D3D/D3D9.h"
#include "Host/HostWindow.h"
#include "bench/Compare.h"

namespace {

constexpr uint32_t kItems = 2000, kTextures = 4, kMatrix = 4;

// mov oPos = position * the matrix in c0 to c3; mov oT0 = texture coordinates
constexpr uint32_t kShader[] = {0xFFFE0101, 31,         0x80000000, 0x900F0000, 31,         0x80000005, 0x900F0007, 20,
                                0xC00F0000, 0x90E40000, 0xA0E40000, 1,          0xE00F0000, 0x90E40007, 0x0000FFFF};
constexpr char kVertexText[] =
    "#version 330 core\n"
    "layout(location = 0) in vec4 position;\n"
    "layout(location = 7) in vec4 coordinates;\n"
    "uniform vec4 c[4];\n"
    "out vec4 texture0;\n"
    "void main() {\n"
    "    gl_Position = vec4(dot(position, c[0]), dot(position, c[1]), dot(position, c[2]), dot(position, c[3]));\n"
    "    texture0 = coordinates;\n"
    "}\n";
constexpr char kPixelText[] =
    "#version 330 core\n"
    "in vec4 texture0;\n"
    "uniform sampler2D picture;\n"
    "out vec4 target;\n"
    "void main() { target = texture(picture, texture0.xy); }\n";

GLuint Link() {
    GLuint program = glCreateProgram();
    for (auto [kind, text] : {std::pair{GL_VERTEX_SHADER, kVertexText}, {GL_FRAGMENT_SHADER, kPixelText}}) {
        GLuint shader = glCreateShader(GLenum(kind));
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
    }
    glLinkProgram(program);
    return program;
}

void DrawItems(benchmark::State& state) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    D3DPtr<IDirect3D9> direct3D(Direct3DCreate9());
    HostWindow* window = HostWindowCreate("", {0, 0, 64, 64}, kHostWindowOpenGl);
    IDirect3DDevice9* device = nullptr;
    direct3D->CreateDevice(
        0, 0, {.window = window, .width = 64, .height = 64, .depthFormat = D3DFMT_D24S8, .windowed = true}, device);
    IDirect3DVertexShader9* shader = nullptr;
    device->CreateVertexShader(kShader, shader);
    device->SetVertexShader(shader);
    device->SetFVF(D3DFVF_XYZ | 1 << kD3DFvfTexCountShift);

    constexpr float kVertices[] = {0, 0, 0, 0, 0, 0.02f, 0, 0, 1, 0, 0, -0.02f, 0, 0, 1};
    constexpr uint16_t kIndices[] = {0, 1, 2};
    constexpr uint32_t kUsage = D3DUSAGE_WRITEONLY | D3DUSAGE_DYNAMIC;
    IDirect3DBuffer *vertices = nullptr, *indices = nullptr;
    device->CreateVertexBuffer(sizeof kVertices, kUsage, D3DPOOL_DEFAULT, vertices);
    device->CreateIndexBuffer(sizeof kIndices, kUsage, D3DPOOL_DEFAULT, indices);
    void* bytes;
    vertices->Lock(0, 0, bytes, 0);
    std::memcpy(bytes, kVertices, sizeof kVertices);
    vertices->Unlock();
    indices->Lock(0, 0, bytes, 0);
    std::memcpy(bytes, kIndices, sizeof kIndices);
    indices->Unlock();
    device->SetStreamSource(vertices, 20);
    device->SetIndices(indices);
    IDirect3DTexture* textures[kTextures];
    for (IDirect3DTexture*& texture : textures)
        device->CreateTexture(4, 4, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, texture);

    float matrix[kMatrix * 4] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    auto place = [&](uint32_t item) { matrix[3] = float(item) / kItems; };
    auto ours = [&] {
        for (uint32_t i = 0; i < kItems; ++i) {
            place(i);
            device->SetTexture(0, textures[i % kTextures]);
            device->SetVertexShaderConstantF(0, matrix);
            device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, 3, 0, 1);
        }
        glFinish();
    };
    ours();

    // OpenGL draws the same vertices into the same target, with textures of the same kind.
    GLint ourProgram, ourTexture;
    glGetIntegerv(GL_CURRENT_PROGRAM, &ourProgram);
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &ourTexture);
    GLuint program = Link(), names[kTextures];
    GLint registers = glGetUniformLocation(program, "c");
    glGenTextures(kTextures, names);
    for (GLuint name : names) {
        glBindTexture(GL_TEXTURE_2D, name);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 4, 4, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, nullptr);
    }
    auto theirs = [&] {
        glUseProgram(program);
        for (uint32_t i = 0; i < kItems; ++i) {
            place(i);
            glBindTexture(GL_TEXTURE_2D, names[i % kTextures]);
            glUniform4fv(registers, kMatrix, matrix);
            glDrawElementsBaseVertex(GL_TRIANGLES, 3, GL_UNSIGNED_SHORT, nullptr, 0);
        }
        glFinish();
        glUseProgram(GLuint(ourProgram));
        glBindTexture(GL_TEXTURE_2D, GLuint(ourTexture));
    };
    theirs();
    Compare(state, ours, theirs);

    for (IDirect3DTexture* texture : textures) texture->Release();
    vertices->Release();
    indices->Release();
    shader->Release();
    device->Release();
    HostWindowClose(window);
}
BENCHMARK(DrawItems)->Unit(benchmark::kMillisecond);

}  // namespace
