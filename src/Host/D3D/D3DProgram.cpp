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

D3DProgram::D3DProgram(const D3DVertexStage& vertexShader, GLuint pixelShader, uint32_t pixelConstantCount)
    : m_name(glCreateProgram()) {
    glAttachShader(m_name, vertexShader.shader);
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
    m_settingsPlace = glGetUniformLocation(m_name, "settings");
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
    glUniform4fv(m_settingsPlace, kD3DSettings, settings[0]);
}

template <uint32_t kCount>
void D3DProgram::Prepare(Sent<kCount>& sent, const char* name, uint32_t count) {
    sent.count = count;
    sent.time = 0;  // the first call of Send sends all constants that were ever set
    for (uint32_t i = 0; i < std::size(sent.places); ++i) {
        std::string first = name + ("[" + std::to_string(i * D3DConstants<kCount>::kBlock) + "]");
        sent.places[i] = glGetUniformLocation(m_name, first.c_str());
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
            glUniform4fv(sent.places[first], GLsizei(std::min(i * kBlock, sent.count) - first * kBlock),
                         constants.values[first * kBlock]);
    }
    sent.time = constants.time;
}

size_t D3DPrograms::KeyHash::operator()(const Key& key) const {
    static_assert(std::has_unique_object_representations_v<D3DPixelKey>);  // no gaps between the members
    const void* stages[] = {key.vertexShader, key.pixelStage};
    return HashComputeBytes(&key.pixel, sizeof key.pixel, HashComputeBytes(stages, sizeof stages));
}

D3DPrograms::D3DPrograms() {
    D3DShaderText text = D3DWriteVerticesInPixels();
    m_verticesInPixels = {Compile(GL_VERTEX_SHADER, text.text), text.constantCount};
}

D3DPrograms::~D3DPrograms() {
    m_programs.clear();
    for (const auto& [text, shader] : m_shaders) glDeleteShader(shader);
}

GLuint D3DPrograms::Compile(GLenum kind, const std::string& text) {
    auto [place, isNew] = m_shaders.try_emplace(text, 0);
    if (!isNew) return place->second;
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
    return place->second = shader;
}

const D3DVertexStage* D3DPrograms::AddVertexShader(std::span<const uint32_t> tokens) {
    auto [place, isNew] = m_vertexStages.try_emplace(GetBytes(tokens));
    D3DVertexStage& stage = place->second;
    D3DShaderCode code;
    if (isNew && D3DReadShader(tokens, code) && !code.isPixel) {
        D3DShaderText text = D3DWriteVertexShader(code);
        stage = {Compile(GL_VERTEX_SHADER, text.text), text.constantCount};
    }
    return stage.shader ? &stage : nullptr;
}

const D3DVertexStage* D3DPrograms::GetFixedVertices(const D3DFixedKey& key) {
    auto [place, isNew] = m_fixedVertices.try_emplace(key);
    if (isNew) {
        D3DShaderText text = D3DWriteFixedVertices(key);
        place->second = {Compile(GL_VERTEX_SHADER, text.text), text.constantCount};
    }
    return &place->second;
}

const D3DPixelStage* D3DPrograms::AddPixelShader(std::span<const uint32_t> tokens) {
    auto [place, isNew] = m_pixelStages.try_emplace(GetBytes(tokens));
    D3DPixelStage& stage = place->second;
    if (!isNew) return stage.version ? &stage : nullptr;  // the version of an invalid shader is 0
    // The real states are known only when something is drawn, but any states show whether the shader compiles.
    D3DPixelKey key{.alphaFunction = D3DCMP_ALWAYS};
    for (D3DPixelKey::Stage& texture : key.stages) texture.texture = D3DTextureKind::kFlat;
    const bool isSound = D3DReadShader(tokens, stage) && stage.isPixel &&
                         Compile(GL_FRAGMENT_SHADER, D3DWritePixelShader(stage, key).text);
    if (isSound) return &stage;
    stage = {};
    return nullptr;
}

D3DProgram* D3DPrograms::Find(const D3DVertexStage* vertexShader, const D3DPixelStage* pixelStage,
                              const D3DPixelKey& key) {
    auto [place, isNew] = m_programs.try_emplace(Key{vertexShader, pixelStage, key});
    if (!isNew) return place->second.get();
    D3DShaderText text = pixelStage ? D3DWritePixelShader(*pixelStage, key) : D3DWriteStages(key);
    GLuint pixelShader = Compile(GL_FRAGMENT_SHADER, text.text);
    if (!pixelShader) return nullptr;
    auto program = std::make_unique<D3DProgram>(*vertexShader, pixelShader, text.constantCount);
    if (program->IsSound()) place->second = std::move(program);
    return place->second.get();
}
