#include "Host/D3D/D3DScreen.h"

#include "Host/HostGl.h"
#include "Host/HostWindow.h"

namespace {

constexpr uint32_t kPictureUnit = 0, kGammaUnit = 1;
constexpr int kGammaSteps = 256;

// One triangle covers the window. The picture has its top row first, the window its bottom row.
constexpr char kVertexShader[] =
    "#version 330 core\n"
    "out vec2 place;\n"
    "void main() {\n"
    "    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;\n"
    "    place = vec2(corner.x, 1.0 - corner.y);\n"
    "    gl_Position = vec4(corner * 2.0 - 1.0, 0.0, 1.0);\n"
    "}\n";
constexpr char kPixelShader[] =
    "#version 330 core\n"
    "uniform sampler2D picture, gamma;\n"
    "uniform bool hasGamma;\n"
    "in vec2 place;\n"
    "out vec4 target;\n"
    "void main() {\n"
    "    target = vec4(texture(picture, place).rgb, 1.0);\n"
    "    if (!hasGamma) return;\n"
    "    ivec3 step = ivec3(target.rgb * 255.0 + 0.5);\n"
    "    target.r = texelFetch(gamma, ivec2(step.r, 0), 0).r;\n"
    "    target.g = texelFetch(gamma, ivec2(step.g, 0), 0).g;\n"
    "    target.b = texelFetch(gamma, ivec2(step.b, 0), 0).b;\n"
    "}\n";

GLuint Link() {
    GLuint program = glCreateProgram();
    auto attach = [program](GLenum kind, const char* text) {
        GLuint shader = glCreateShader(kind);
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        glDeleteShader(shader);
    };
    attach(GL_VERTEX_SHADER, kVertexShader);
    attach(GL_FRAGMENT_SHADER, kPixelShader);
    glLinkProgram(program);
    return program;
}

}  // namespace

D3DScreen::D3DScreen() : m_program(Link()) {
    D3DGlUseProgram(m_program);
    glUniform1i(glGetUniformLocation(m_program, "picture"), kPictureUnit);
    glUniform1i(glGetUniformLocation(m_program, "gamma"), kGammaUnit);
    m_hasGammaLocation = glGetUniformLocation(m_program, "hasGamma");

    glGenSamplers(1, &m_sampler);
    glSamplerParameteri(m_sampler, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glSamplerParameteri(m_sampler, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glSamplerParameteri(m_sampler, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);

    D3DGammaRamp straight;  // leaves all colours as they are: 0 to 255 become 0 to 65535
    for (int i = 0; i < kGammaSteps; ++i) straight.red[i] = straight.green[i] = straight.blue[i] = uint16_t(i * 257);
    glGenTextures(1, &m_gammaTexture);
    SetGamma(straight);
}

D3DScreen::~D3DScreen() {
    D3DGlUseProgram(0);  // the next program may get the same name, and has to be bound then
    glDeleteProgram(m_program);
    glDeleteSamplers(1, &m_sampler);
    D3DGlDeleteTexture(m_gammaTexture);
}

void D3DScreen::SetGamma(const D3DGammaRamp& ramp) {
    uint16_t pixels[kGammaSteps][3];
    for (int i = 0; i < kGammaSteps; ++i) {
        pixels[i][0] = ramp.red[i];
        pixels[i][1] = ramp.green[i];
        pixels[i][2] = ramp.blue[i];
    }
    D3DGlEditTexture(GL_TEXTURE_2D, m_gammaTexture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB16, kGammaSteps, 1, 0, GL_RGB, GL_UNSIGNED_SHORT, pixels);
}

void D3DScreen::Show(const D3DTexture& picture, HostWindow* window, bool hasGamma, bool waitsForScreen) {
    HostGlSetWindow(window);
    HostRect place = HostWindowGetPlace(window);
    D3DGlSetWindowFramebuffer();
    D3DGlSetViewport({0, 0, uint32_t(place.width), uint32_t(place.height)});
    D3DGlSetRenderStates({.blendFrom = GL_ONE, .blendTo = GL_ZERO, .fill = GL_FILL, .colors = kD3DGlRgba});
    D3DGlBindTexture(kPictureUnit, GL_TEXTURE_2D, picture.GetName());
    D3DGlBindTexture(kGammaUnit, GL_TEXTURE_2D, m_gammaTexture);
    D3DGlBindSampler(kPictureUnit, m_sampler);
    D3DGlBindSampler(kGammaUnit, m_sampler);
    D3DGlUseProgram(m_program);
    glUniform1i(m_hasGammaLocation, hasGamma);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    HostGlSwap(waitsForScreen);
}
