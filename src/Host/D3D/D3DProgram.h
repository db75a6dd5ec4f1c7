// OpenGL programs. Each has a vertex shader, and a pixel shader or the texture stages. It also does what OpenGL has no
// states for, such as the alpha test. Compiling a program takes a moment, so all are kept.
#pragma once

#include <cstring>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>

#include "Base/rtl/Hash.h"
#include "Host/D3D/D3D9.h"
#include "Host/D3D/D3DCounted.h"
#include "Host/D3D/D3DFixedVertices.h"
#include "Host/D3D/D3DShaderText.h"

// Constant registers belong to the device, but OpenGL keeps a copy in each program. So each block of registers
// remembers when it last changed.
template <uint32_t kCount>
struct D3DConstants {
    static constexpr uint32_t kBlock = 16;

    void Set(uint32_t first, std::span<const float> from) {
        ++time;
        while (!from.empty()) {
            const size_t restOfBlock = size_t{4} * (kBlock - first % kBlock);
            std::span part = from.first(std::min(from.size(), restOfBlock));
            if (std::memcmp(values[first], part.data(), part.size_bytes()) != 0) {
                std::memcpy(values[first], part.data(), part.size_bytes());
                changes[first / kBlock] = time;
            }
            from = from.subspan(part.size());
            first += uint32_t(part.size() / 4);
        }
    }

    float values[kCount][4];
    uint64_t changes[kCount / kBlock];  // the `time` at which each block last changed
    uint64_t time;                      // counts the calls of Set
};

struct D3DVertexShader {
    GLuint glShader;
    uint32_t constantCount;
};
using D3DPixelShader = D3DShaderCode;  // compiled later, because its text depends on the states, too

class D3DProgram {
public:
    D3DProgram(const D3DVertexShader& vertexShader, GLuint pixelShader, uint32_t pixelConstantCount);
    ~D3DProgram();

    bool IsValid() const { return m_name; }  // false: OpenGL has refused it, which is logged

    void Use(const D3DConstants<kD3DVertexConstants>& vertexConstants,
             const D3DConstants<kD3DPixelConstants>& pixelConstants, const float (&settings)[kD3DSettings][4]);

private:
    template <uint32_t kCount>
    struct Sent {
        GLint locations[kCount / D3DConstants<kCount>::kBlock];  // each block's uniform location
        uint32_t count;                                          // how many constants the shader has
        uint64_t time;                                           // D3DConstants::time when they were last sent
    };
    template <uint32_t kCount>
    void Prepare(Sent<kCount>& sent, const char* name, uint32_t count);
    template <uint32_t kCount>
    static void Send(Sent<kCount>& sent, const D3DConstants<kCount>& constants);

    GLuint m_name;
    Sent<kD3DVertexConstants> m_vertexConstants;
    Sent<kD3DPixelConstants> m_pixelConstants;
    GLint m_settingsLocation;
    float m_settings[kD3DSettings][4]{};  // as last sent; OpenGL, too, begins with zeros
};

class D3DPrograms {
public:
    D3DPrograms();
    ~D3DPrograms();

    // These two return null if the shader is invalid, which is logged. The result lives as long as this object.
    const D3DVertexShader* AddVertexShader(std::span<const uint32_t> tokens);
    const D3DPixelShader* AddPixelShader(std::span<const uint32_t> tokens);
    const D3DVertexShader* GetShaderForVerticesInPixels() const { return &m_shaderForVerticesInPixels; }
    const D3DVertexShader* GetFixedVertexShader(const D3DFixedKey& key);

    // If `pixelShader` is null, the texture stages in `key` are used. Returns null if OpenGL refuses the combination.
    D3DProgram* Find(const D3DVertexShader* vertexShader, const D3DPixelShader* pixelShader, const D3DPixelKey& key);

private:
    struct Key {
        bool operator==(const Key&) const = default;

        const D3DVertexShader* vertexShader;
        const D3DPixelShader* pixelShader;
        D3DPixelKey pixelStates;
    };
    struct KeyHash {
        size_t operator()(const Key& key) const;
    };

    GLuint Compile(GLenum kind, const std::string& text);  // 0: refused

    std::map<std::string, GLuint> m_glShaders;               // by source text
    std::map<std::string, D3DVertexShader> m_vertexShaders;  // by the shader's tokens
    std::map<std::string, D3DPixelShader> m_pixelShaders;    // by the shader's tokens
    std::unordered_map<Key, std::unique_ptr<D3DProgram>, KeyHash> m_programs;
    std::map<D3DFixedKey, D3DVertexShader> m_fixedVertexShaders;
    D3DVertexShader m_shaderForVerticesInPixels;
};
