#include "Host/D3D/D3DProgram.h"

#include <cstring>
#include <type_traits>
#include <utility>

#include "Base/rtl/Log.h"

namespace {

// Vertex and pixel shaders have different names for their constants. Otherwise OpenGL would treat the two arrays as
// one.
constexpr char kVertexConstants[] = "c";
constexpr char kPixelConstants[] = "p";

std::string GetBytes(std::span<const uint32_t> tokens) {
    return {reinterpret_cast<const char*>(tokens.data()), tokens.size_bytes()};
}

template <class GetLog>
void LogFailure(const char* what, GLuint name, GetLog getLog) {
    char text[512] = "";
    getLog(name, sizeof text, nullptr, text);
    LogPrintf(kLogProblem, "OpenGL refused a %s: %s", what, text);
}

}  // namespace

D3DProgram::D3DProgram(const D3DVertexShader& vertexShader, GLuint pixelShader, uint32_t pixelConstantCount)
    : m_name(glCreateProgram()) {
    glAttachShader(m_name, vertexShader.glShader);
    glAttachShader(m_name, pixelShader);
    glLinkProgram(m_name);
    GLint isLinked = 0;
    glGetProgramiv(m_name, GL_LINK_STATUS, &isLinked);
    if (!isLinked) {
        LogFailure("program", m_name, glGetProgramInfoLog);
        glDeleteProgram(std::exchange(m_name, 0));
        return;
    }
    D3DGlUseProgram(m_name);
    for (uint32_t i = 0; i < kD3DStages; ++i)
        glUniform1i(glGetUniformLocation(m_name, ("sampler" + std::to_string(i)).c_str()), GLint(i));
    m_settingsLocation = glGetUniformLocation(m_name, "settings");
    Prepare(m_vertexConstants, kVertexConstants, vertexShader.constantCount);
    Prepare(m_pixelConstants, kPixelConstants, pixelConstantCount);
}

D3DProgram::~D3DProgram() {
    D3DGlUseProgram(0);  // the next program may get the same name, and has to be bound then
    glDeleteProgram(m_name);
}

void D3DProgram::Use(const D3DConstants<kD3DVertexConstants>& vertexConstants,
                     const D3DConstants<kD3DPixelConstants>& pixelConstants, const float (&settings)[kD3DSettings][4]) {
    D3DGlUseProgram(m_name);
    Send(m_vertexConstants, vertexConstants);
    Send(m_pixelConstants, pixelConstants);
    if (std::memcmp(m_settings, settings, sizeof settings) == 0) return;
    std::memcpy(m_settings, settings, sizeof settings);
    glUniform4fv(m_settingsLocation, kD3DSettings, settings[0]);
}

template <uint32_t kCount>
void D3DProgram::Prepare(Sent<kCount>& sent, const char* name, uint32_t count) {
    sent.count = count;
    sent.time = 0;  // the first call of Send sends all constants that were ever set
    for (uint32_t i = 0; i < std::size(sent.locations); ++i) {
        std::string first = name + ("[" + std::to_string(i * D3DConstants<kCount>::kBlock) + "]");
        sent.locations[i] = glGetUniformLocation(m_name, first.c_str());
    }
}

template <uint32_t kCount>
void D3DProgram::Send(Sent<kCount>& sent, const D3DConstants<kCount>& constants) {
    if (sent.time == constants.time) return;
    constexpr uint32_t kBlock = D3DConstants<kCount>::kBlock;
    for (uint32_t i = 0; i * kBlock < sent.count; ++i) {
        // Changed blocks in a row are sent together. The block after them is unchanged, so the loop can skip it.
        const uint32_t first = i;
        while (i * kBlock < sent.count && constants.changes[i] > sent.time) ++i;
        if (i > first)
            glUniform4fv(sent.locations[first], GLsizei(std::min(i * kBlock, sent.count) - first * kBlock),
                         constants.values[first * kBlock]);
    }
    sent.time = constants.time;
}

size_t D3DPrograms::KeyHash::operator()(const Key& key) const {
    static_assert(std::has_unique_object_representations_v<D3DPixelKey>);  // no gaps between the members
    const void* shaders[] = {key.vertexShader, key.pixelShader};
    return HashComputeBytes(&key.pixelStates, sizeof key.pixelStates, HashComputeBytes(shaders, sizeof shaders));
}

D3DPrograms::D3DPrograms() {
    D3DShaderText text = D3DWriteVerticesInPixels();
    m_shaderForVerticesInPixels = {Compile(GL_VERTEX_SHADER, text.text), text.constantCount};
}

D3DPrograms::~D3DPrograms() {
    m_programs.clear();
    for (const auto& [text, shader] : m_glShaders) glDeleteShader(shader);
}

GLuint D3DPrograms::Compile(GLenum kind, const std::string& text) {
    auto [found, isNew] = m_glShaders.try_emplace(text, 0);
    if (!isNew) return found->second;
    GLuint shader = glCreateShader(kind);
    const char* source = text.c_str();
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint isCompiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &isCompiled);
    if (!isCompiled) {
        LogFailure("shader", shader, glGetShaderInfoLog);
        glDeleteShader(std::exchange(shader, 0));
    }
    return found->second = shader;
}

const D3DVertexShader* D3DPrograms::AddVertexShader(std::span<const uint32_t> tokens) {
    auto [found, isNew] = m_vertexShaders.try_emplace(GetBytes(tokens));
    D3DVertexShader& shader = found->second;
    D3DShaderCode code;
    if (isNew && D3DReadShader(tokens, code) && !code.isPixel) {
        D3DShaderText text = D3DWriteVertexShader(code);
        shader = {Compile(GL_VERTEX_SHADER, text.text), text.constantCount};
    }
    return shader.glShader ? &shader : nullptr;
}

const D3DVertexShader* D3DPrograms::GetFixedVertexShader(const D3DFixedKey& key) {
    auto [found, isNew] = m_fixedVertexShaders.try_emplace(key);
    if (isNew) {
        D3DShaderText text = D3DWriteFixedVertices(key);
        found->second = {Compile(GL_VERTEX_SHADER, text.text), text.constantCount};
    }
    return &found->second;
}

const D3DPixelShader* D3DPrograms::AddPixelShader(std::span<const uint32_t> tokens) {
    auto [found, isNew] = m_pixelShaders.try_emplace(GetBytes(tokens));
    D3DPixelShader& shader = found->second;
    if (!isNew) return shader.version ? &shader : nullptr;  // the version of an invalid shader is 0
    // The real states are known only when something is drawn, but any states show whether the shader compiles.
    D3DPixelKey key{.alphaFunction = D3DCMP_ALWAYS};
    for (D3DPixelKey::Stage& texture : key.stages) texture.texture = D3DTextureKind::kFlat;
    const bool isValid = D3DReadShader(tokens, shader) && shader.isPixel &&
                         Compile(GL_FRAGMENT_SHADER, D3DWritePixelShader(shader, key).text);
    if (isValid) return &shader;
    shader = {};
    return nullptr;
}

D3DProgram* D3DPrograms::Find(const D3DVertexShader* vertexShader, const D3DPixelShader* pixelShader,
                              const D3DPixelKey& key) {
    auto [found, isNew] = m_programs.try_emplace(Key{vertexShader, pixelShader, key});
    if (!isNew) return found->second.get();
    D3DShaderText text = pixelShader ? D3DWritePixelShader(*pixelShader, key) : D3DWriteStages(key);
    GLuint glPixelShader = Compile(GL_FRAGMENT_SHADER, text.text);
    if (!glPixelShader) return nullptr;
    auto program = std::make_unique<D3DProgram>(*vertexShader, glPixelShader, text.constantCount);
    if (program->IsValid()) found->second = std::move(program);
    return found->second.get();
}
