#include "sample/pack/SoundScript.h"

#include <map>

#include "Base/rtl/NameKey.h"
#include "Base/rtl/Owned.h"
#include "Engine/Archive/File.h"
#include "Engine/Sound/SndCategory.h"
#include "Engine/Sound/SndScript.h"
#include "Engine/Sound/SndScriptOps.h"
#include "sample/pack/Blob.h"
#include "sample/pack/Lines.h"

namespace {

// The names of the instructions, in the order of SndOp.
constexpr std::string_view kWords[] = {"load",
                                       "store",
                                       "push",
                                       "drop",
                                       "add",
                                       "subtract",
                                       "less",
                                       "jump-unless",
                                       "jump-if",
                                       "jump",
                                       "end",
                                       "wait",
                                       "random",
                                       "play",
                                       "pan",
                                       "volume",
                                       "pitch",
                                       "3d",
                                       "priority",
                                       "loop",
                                       "volume-point",
                                       "pan-point",
                                       "pitch-point",
                                       "volume-mb",
                                       "category",
                                       "get-music-mode",
                                       "music",
                                       "wait-for-silence",
                                       "equal",
                                       "environment",
                                       "is-music-playing",
                                       "stop-music",
                                       "set-music-mode",
                                       "is-important",
                                       "get-music-bits",
                                       "get-music-bit",
                                       "meter",
                                       "fire",
                                       "fade-music",
                                       "random-but",
                                       "not-equal",
                                       "fade-channel",
                                       "fade-occlusion",
                                       "distance",
                                       "set-value",
                                       "get-value",
                                       "set-global",
                                       "get-global"};
static_assert(std::size(kWords) == size_t(SndOp::kCount));

class ScriptAssembler : LineReader {
public:
    explicit ScriptAssembler(const std::string& source) { ParseLines(source); }

    std::string Finish() {
        for (const auto& [at, label] : m_jumps) {
            if (!m_labels.contains(label)) Refuse("no such place: " + label);
            for (uint32_t i = 0; i < 2; ++i) m_code.bytes[at + i] = char(m_labels[label] >> 8 * i);
        }
        Blob file = {std::string("ffvt") + char(kRiffSound)};  // the head of a chunk file (Base/rtl/Riff.h)
        auto addChunk = [&](uint32_t id, const Blob& chunk) {
            if (!chunk.Size()) return;
            file.Add({id, chunk.Size()});
            file.bytes += chunk.bytes;
        };
        addChunk(kSndScriptNamesChunk, m_names);
        addChunk(kSndScriptCodeChunk, m_code);
        return file.bytes;
    }

private:
    void ParseLine(const std::string& word, const std::string&) override {
        if (word.ends_with(':')) {
            m_labels[word.substr(0, word.size() - 1)] = m_code.Size();
            return;
        }
        const auto op = SndOp(std::ranges::find(kWords, word) - kWords);
        if (op == SndOp::kCount) Refuse("no such instruction: " + word);
        if (op == SndOp::kPush) return PushNumbers();
        if (op == SndOp::kCategory) Push(NameKey(Read<std::string>()));
        if (op == SndOp::kMusic)  // needs three values for the music plug-in before the file
            for (int transition = 0; transition < 3; ++transition) Push(0);
        if (op == SndOp::kPlay || op == SndOp::kMusic) PushFile();
        if (!SndOperandBytes(op)) PushNumbers();  // only an operand would have to follow the instruction

        Emit(op);
        if (SndOperandBytes(op) == 1) m_code.bytes += char(Read<uint32_t>());  // a local variable
        if (SndOperandBytes(op) == 2) {                                        // a jump
            m_jumps[m_code.Size()] = Read<std::string>();
            m_code.bytes.append(2, '\0');
        }
    }

    void Emit(SndOp op) { m_code.bytes += char(op); }
    void Push(uint32_t value) {
        Emit(SndOp::kPush);
        m_code.Add(value);
    }
    // Pushes a number from `first` to `last`, which is chosen each time that the script runs.
    void PushOneOf(uint32_t first, uint32_t last) {
        Push(first);
        if (last == first) return;
        Push(last);
        Emit(SndOp::kRandom);
    }
    void PushNumbers() {  // those on the rest of the line
        while (HasMoreWords()) PushNumber(Read<std::string>());
    }
    void PushNumber(const std::string& text) {
        auto parse = [](const std::string& digits) { return uint32_t(std::stoll(digits, nullptr, 0)); };
        const size_t dots = text.find("..");
        const std::string last = dots == text.npos ? text : text.substr(dots + 2);
        PushOneOf(parse(text), parse(last));  // parse(text) stops at the dots
    }
    // Adds the files on this line to the list of names, and pushes the index of one of them.
    void PushFile() {
        const uint32_t first = m_nameCount;
        do {
            const std::u16string name(FileIdToName(CheckFileId(Read<uint32_t>())).text);
            m_names.bytes.append(reinterpret_cast<const char*>(name.c_str()), (name.size() + 1) * sizeof(char16_t));
            ++m_nameCount;
        } while (HasMoreWords());
        PushOneOf(first, m_nameCount - 1);
    }

    Blob m_names, m_code;
    uint32_t m_nameCount = 0;
    std::map<std::string, uint32_t> m_labels;
    std::map<uint32_t, std::string> m_jumps;  // the label that a jump leads to, by the offset of the jump's operand
};

}  // namespace

std::string SoundScriptCompile(const std::string& source) { return ScriptAssembler(source).Finish(); }

std::vector<uint32_t> SoundScriptFindFiles(const std::string& compiled) {
    const ByteCursor bytes(reinterpret_cast<const uint8_t*>(compiled.data()), compiled.size());
    if (!SndIsScript(bytes)) return {};
    const Owned riff(RiffOpen(kRiffInPlace, bytes));
    ByteCursor names = RiffGetChunk(riff, kSndScriptNamesChunk);
    if (names.empty()) return {};
    std::vector<uint32_t> ids;
    while (std::optional<std::u16string> name = StrListNext(names)) ids.push_back(FileNameGetId(name->c_str()));
    RiffReleaseChunk(riff, kSndScriptNamesChunk);
    return ids;
}
