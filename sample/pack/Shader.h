// Assembles shaders: vertex shaders 1.1, and pixel shaders 1.1 and 2.0.
//
//     define corner 2 -1 0 1
//     mad oPos, position, corner.xxzz, corner.yyww
//     mov oT0, texcoord0
//     mul oD0, color, BloomAmount
//
// The elements of a vertex have names, such as `position`. Any other name is a constant that the game sets, or one that
// is defined here. A matrix takes as many registers as its instruction reads; matrix[1] is its second row.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

struct ShaderConstant {
    std::string name;
    uint32_t first, count;  // registers
};
struct Shader {
    std::vector<uint32_t> words;
    std::vector<ShaderConstant> constants;
    uint32_t Version() const { return words[0] & 0xFFFF; }
};

enum class ShaderKind { kVertex, kPixel };

// Assembles a shader line by line. Throws if a line is wrong.
class ShaderAssembler {
public:
    ShaderAssembler(ShaderKind kind, const std::string& version);
    void Add(std::string line);
    Shader Finish();

private:
    struct Constant {
        uint32_t count = 1;
        std::vector<float> values;    // empty: the game sets the constant
        std::vector<size_t> readers;  // the indices in m_words where the constant's register has to be filled in
    };

    uint32_t ReadTarget(std::string text);
    void AddSourceOperand(std::string text, uint32_t rows);  // `rows`: how many registers the operand takes up
    // Returns 0 if there is no such register. Declares inputs when they are used for the first time.
    uint32_t UseRegister(const std::string& name);
    void Declare(uint32_t usage, uint32_t target);
    // Instructions contain their length, in words, from version 2.0 on.
    uint32_t LengthBits(uint32_t words) const { return m_version >= 0x200 ? words << 24 : 0; }

    bool m_isPixel;
    uint32_t m_version;
    std::vector<uint32_t> m_words;
    std::vector<uint32_t> m_declarations;
    std::map<std::string, uint32_t> m_inputs;  // the declared registers, by name
    std::vector<std::pair<std::string, Constant>> m_constants;
};
