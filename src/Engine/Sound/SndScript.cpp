#include "Engine/Sound/SndScript.h"

#include <algorithm>
#include <map>

#include "Base/rtl/Log.h"
#include "Base/rtl/Random.h"
#include "Engine/Sound/SndCategory.h"
#include "Engine/Sound/SndMain.h"
#include "Engine/Sound/SndMusic.h"
#include "Engine/Sound/SndRoom.h"
#include "Engine/Sound/SndScriptOps.h"
#include "Platform/Path.h"

namespace {

constexpr uint32_t kCodeKey = HandleKey("scod"), kContextKey = HandleKey("sctx");
constexpr uint32_t kInheritedFlags = kSndUnowned | kSndMetered | kSndNextMusicWaits | kSndImportant;
constexpr uint32_t kMostInstructions = 499;                 // between two waits
constexpr int32_t kLongestWait = 300000;                    // in ms
constexpr uint32_t kSilencePoll = 500, kCollectPoll = 100;  // in ms
constexpr float kUnitsPerFoot = 12;

// These limits keep a script from filling the memory.
constexpr size_t kMostSounds = 256, kMostPoints = 1024, kMostValues = 4096;

RandomPm s_random = {.seed = 1, .state = 1};

int32_t RandomBetween(int32_t a, int32_t b) {
    return int32_t(RandomNextRange(s_random, uint32_t(std::min(a, b)), uint32_t(std::max(a, b))));
}

int32_t RandomBut(int32_t a, int32_t b, int32_t avoided) {
    const int32_t lowest = std::min(a, b), highest = std::max(a, b);
    int32_t drawn = RandomBetween(lowest, highest);
    if (drawn != avoided) return drawn;
    // Moves on by a random number, and continues at the start of the range. This can't reach the number just before
    // `avoided`, unless it is the only other one.
    drawn += RandomBetween(1, std::max(highest - lowest - 1, 1));
    return drawn > highest ? drawn + lowest - highest - 1 : drawn;
}

struct SndScriptCode : HandleObject {
    // Returns the file that a script means by `name`, or an empty name if the script may not open it: scripts from the
    // archive must not reach the player's own files.
    std::u16string Resolve(const std::u16string& name) const {
        if (!folder) {
            if (FileNameGetId(name.c_str())) return name;
            LogPrintfOnce(kLogProblem, __FILE__, __LINE__, "Sound: A script of the archive names the path '%S'",
                          name.c_str());
            return {};
        }
        char16_t path[260];  // longer paths are cut
        PathJoin(path, folder->c_str(), name.c_str(), std::size(path));
        return path;
    }

    std::vector<uint8_t> bytes;
    std::vector<std::u16string> names;
    std::optional<std::u16string> folder;  // none: the script came from the archive
};

class SndScriptContext : public HandleObject {
public:
    SndScriptContext(HSndScriptCode code, const SndPlayParams& voice)
        : m_codeHandle(HandleDuplicate(code)),
          m_code(*HandleGet<SndScriptCode>(code, kCodeKey)),
          m_initialFlags((voice.flags & kInheritedFlags) | kSndChannelWorld) {
        params.flags = m_initialFlags;
        params.userVolume = voice.userVolume;
        params.distanceScale = voice.distanceScale;
        params.position = voice.position;
    }

    uint32_t Run();
    void Stop() { m_counter = kStopped; }
    void Restart() {
        sounds.clear();
        music.Reset();
        m_counter = m_depth = 0;
        m_stack = m_locals = {};
    }

    SndPlayParams params;  // for the next sound
    std::vector<Owned<HSound>> sounds;
    Owned<HMusic> music;
    std::map<uint32_t, int32_t> values;
    uint32_t environment = 0;
    bool wantsEnvironment = false;

private:
    static constexpr uint32_t kStopped = ~0u;

    bool IsStopped() const { return m_counter == kStopped; }
    bool IsHeard() const { return !sounds.empty() || music; }
    void Jump(uint32_t to) {
        if (!IsStopped()) m_counter = to;  // popping the condition may have stopped the script
    }

    // On a fault, these functions stop the script, and return a harmless value so that the instruction can finish.
    void Push(int32_t value) {
        if (m_depth == m_stack.size()) return Stop();
        m_stack[m_depth++] = value;
    }
    int32_t Pop() {
        if (m_depth) return m_stack[--m_depth];
        Stop();
        return m_stack[0];
    }
    int32_t PopRange(int32_t lowest, int32_t highest) {
        const int32_t value = Pop();
        if (value >= lowest && value <= highest) return value;
        Stop();
        return lowest;
    }
    float PopPercent(int32_t lowest, int32_t highest) { return float(PopRange(lowest, highest)) / 100; }
    float PopPan() { return PopPercent(-100, 100); }
    float PopPitch() { return PopPercent(20, 200); }
    template <size_t kCount>
    std::array<int32_t, kCount> PopMany() {  // the top of the stack first
        std::array<int32_t, kCount> popped;
        for (int32_t& value : popped) value = Pop();
        return popped;
    }
    int32_t& Local(uint32_t index) {
        if (index < m_locals.size()) return m_locals[index];
        Stop();
        return m_locals[0];
    }
    template <class Operation>
    void Combine(Operation operation) {
        const auto [second, first] = PopMany<2>();
        Push(operation(first, second));
    }

    bool Compute(SndOp op, uint32_t operand);
    bool Prepare(SndOp op);
    void Act(SndOp op);
    void AddPoint(SndEnvelope& envelope, uint32_t flags, float value);
    std::u16string NameOf(int32_t index);
    void PlaySound(int32_t index);
    void PlayMusic(int32_t index, const std::array<int32_t, 3>& transition);

    const Owned<HSndScriptCode> m_codeHandle;
    const SndScriptCode& m_code;
    const uint32_t m_initialFlags;
    uint32_t m_counter = 0;  // the offset of the next instruction, or kStopped
    uint32_t m_depth = 0;    // of the stack
    std::array<int32_t, 32> m_stack = {}, m_locals = {};
};

uint32_t SndScriptContext::Run() {
    std::erase_if(sounds, [](HSound sound) { return !SndIsActive(sound); });
    if (music && !SndMusicIsPlaying(music)) music.Reset();

    for (uint32_t done = 0; m_counter < m_code.bytes.size(); ++done) {
        const auto op = SndOp(m_code.bytes[m_counter]);
        const uint32_t next = m_counter + 1 + SndOperandBytes(op);
        if (done == kMostInstructions || op >= SndOp::kCount || next > m_code.bytes.size()) break;
        if (op == SndOp::kWaitForSilence && IsHeard()) return kSilencePoll;
        uint32_t operand = 0;
        std::memcpy(&operand, m_code.bytes.data() + m_counter + 1, SndOperandBytes(op));
        m_counter = next;
        if (op == SndOp::kWait) return uint32_t(PopRange(1, kLongestWait));
        const bool isDone = Compute(op, operand) || Prepare(op);
        if (!isDone) Act(op);
    }
    Stop();
    return IsHeard() ? kCollectPoll : 0;  // a stopped script is kept until its sounds have ended
}

// Runs the instructions that only compute or jump. Returns false if `op` isn't one of them.
bool SndScriptContext::Compute(SndOp op, uint32_t operand) {
    switch (op) {
        case SndOp::kLoad: Push(Local(operand)); break;
        case SndOp::kStore: {
            const int32_t value = Pop();
            Local(operand) = value;
            Push(value);
            break;
        }
        case SndOp::kPush: Push(int32_t(operand)); break;
        case SndOp::kDrop: Pop(); break;
        case SndOp::kAdd: Combine(std::plus()); break;
        case SndOp::kSubtract: Combine(std::minus()); break;
        case SndOp::kLess: Combine(std::less()); break;
        case SndOp::kEqual: Combine(std::equal_to()); break;
        case SndOp::kNotEqual: Combine(std::not_equal_to()); break;
        case SndOp::kRandom: Combine(RandomBetween); break;
        case SndOp::kRandomBut: Push(std::apply(RandomBut, PopMany<3>())); break;
        case SndOp::kJumpIfZero:
            if (Pop() == 0) Jump(operand);
            break;
        case SndOp::kJumpIfNotZero:
            if (Pop() != 0) Jump(operand);
            break;
        case SndOp::kJump: Jump(operand); break;
        case SndOp::kEnd: Stop(); break;
        case SndOp::kWaitForSilence: break;  // Run has waited
        case SndOp::kGetMusicMode: Push(SndGetMusicMode()); break;
        case SndOp::kGetMusicBits: Push(SndGetGlobalValue(kSndKeyMusicBits)); break;
        case SndOp::kGetMusicBit: Push(int32_t(1u << (Pop() & 31)) & SndGetGlobalValue(kSndKeyMusicBits)); break;
        case SndOp::kIsMusicPlaying: Push(music && SndMusicIsPlaying(music)); break;
        case SndOp::kIsImportant: Push(int32_t(params.flags & kSndImportant)); break;
        case SndOp::kGetGlobal: Push(SndGetGlobalValue(uint32_t(Pop()))); break;
        case SndOp::kGetValue: {
            auto found = values.find(uint32_t(Pop()));
            Push(found == values.end() ? 0 : found->second);
            break;
        }
        default: return false;
    }
    return true;
}

// Runs the instructions that set how the next sound is played. Returns false if `op` isn't one of them.
bool SndScriptContext::Prepare(SndOp op) {
    auto set = [&](uint32_t flag, auto& field, auto value) {
        params.flags |= flag;
        field = value;
    };
    switch (op) {
        case SndOp::kPan: set(kSndHasPan, params.pan, PopPan()); break;
        case SndOp::kPitch: set(kSndHasPitch, params.pitch, PopPitch()); break;
        case SndOp::kVolume: set(kSndHasVolume, params.baseVolume, SndVolumeToMb(PopPercent(0, 100))); break;
        case SndOp::kVolumeMb: set(kSndHasVolume, params.baseVolume, PopRange(kSndSilence, 0)); break;
        case SndOp::kPanPoint: AddPoint(params.panEnvelope, kSndPanEnvelope | kSndHasPan, PopPan()); break;
        case SndOp::kPitchPoint: AddPoint(params.pitchEnvelope, kSndPitchEnvelope | kSndHasPitch, PopPitch()); break;
        case SndOp::kVolumePoint:
            AddPoint(params.volumeEnvelope, kSndVolumeEnvelope | kSndHasVolume, float(PopRange(kSndSilence, 0)));
            break;
        case SndOp::kDistance: params.distanceScale = float(Pop()) * kUnitsPerFoot; break;
        case SndOp::kMeter: params.flags |= kSndMetered; break;
        case SndOp::kPriority: PopRange(0, 4); break;
        case SndOp::k3dMode:
            if (auto mode = uint32_t(Pop()); mode < std::size(kSnd3dModes) && !(params.flags & kSndHasPan))
                params.flags |= kSnd3dModes[mode];
            break;
        case SndOp::kLoop:
            params.playTime = uint32_t(Pop());
            if (params.playTime)
                params.flags |= kSndLoopForTime;
            else if (!(m_initialFlags & kSndUnowned))  // only an owner can end an endless loop
                params.flags |= kSndLoop;
            break;
        case SndOp::kCategory:
            set(kSndHasCategory, params.category, uint32_t(Pop()));
            params.flags = (params.flags & ~kSndChannelMask) | SndCategoryGet(params.category).channel;
            break;
        default: return false;
    }
    return true;
}

// Runs the remaining instructions, which have effects outside the script. After a fault, kFadeChannel and
// kFadeOcclusion do nothing, because a missing percentage counts as 0, which would mean silence.
void SndScriptContext::Act(SndOp op) {
    switch (op) {
        case SndOp::kPlay: return PlaySound(Pop());
        case SndOp::kMusic: {
            const int32_t name = Pop();
            return PlayMusic(name, PopMany<3>());
        }
        case SndOp::kStopMusic: return SndMusicStop();
        case SndOp::kFadeMusic: return SndMusicFadeOut(uint32_t(Pop()));
        case SndOp::kSetMusicMode: return SndSetMusicState(Pop());
        case SndOp::kFireWatcher: return SndFireWatcher(uint32_t(Pop()));
        case SndOp::kEnvironment: {
            const auto preset = uint32_t(Pop());
            if (preset >= SndCountEnvironments())
                return LogPrintfOnce(kLogProblem, __FILE__, __LINE__, "Sound: There is no environment %u", preset);
            environment = preset;
            wantsEnvironment = true;
            return;
        }
        case SndOp::kFadeChannel: {
            const auto channel = uint32_t(PopRange(0, kSndChannels - 1));
            const float target = PopPercent(0, 100);
            const auto ms = uint32_t(Pop());
            if (!IsStopped()) SndFadeChannelVolume(channel, ms, target);
            return;
        }
        case SndOp::kFadeOcclusion: {
            const float target = PopPercent(0, 100);
            const auto ms = uint32_t(Pop());
            if (!IsStopped()) SndGlobalOcclusionFade(target, ms);
            return;
        }
        case SndOp::kSetValue: {
            const auto [key, value] = PopMany<2>();
            if (values.size() >= kMostValues) return Stop();
            values[uint32_t(key)] = value;
            return;
        }
        case SndOp::kSetGlobal: {
            const auto [key, value] = PopMany<2>();
            if (SndCountGlobalValues() >= kMostValues) return Stop();
            return SndSetGlobalValue(uint32_t(key), value);
        }
        default: EdAssert("an instruction without a meaning");
    }
}

void SndScriptContext::AddPoint(SndEnvelope& envelope, uint32_t flags, float value) {
    if (envelope.points.size() >= kMostPoints) return Stop();
    envelope.Add(value, uint32_t(Pop()));
    params.flags |= flags;
}

// Returns the name of the file to play, or an empty one if there is nothing to play.
std::u16string SndScriptContext::NameOf(int32_t index) {
    if (uint32_t(index) >= m_code.names.size() || sounds.size() >= kMostSounds) Stop();
    return IsStopped() ? u"" : m_code.Resolve(m_code.names[uint32_t(index)]);
}

void SndScriptContext::PlaySound(int32_t index) {
    if ((params.flags & kSndChannelMask) == kSndChannelMusic) {
        params.flags |= kSndMusicFromFile;
        PlayMusic(index, {});
    } else if (const std::u16string name = NameOf(index); !name.empty()) {
        const uint32_t category = params.flags & kSndHasCategory ? params.category : kSndCategoryDefault;
        params.flags |= kSnd3dModes[SndCategoryGet(category).mode3d];
        sounds.emplace_back(SndCreate(name.c_str(), params));
    }
    params.flags = m_initialFlags;
    params.volumeEnvelope = params.pitchEnvelope = params.panEnvelope = {};
    // The other settings may stay: they are ignored without their flags.
}

void SndScriptContext::PlayMusic(int32_t index, const std::array<int32_t, 3>& transition) {
    const std::u16string name = NameOf(index);
    if (name.empty()) return;
    // The channel stays after kMusic, so that the next kPlay also plays music.
    params.flags = (params.flags & ~kSndChannelMask) | kSndChannelMusic;
    SndMusicSetTransition(transition);
    music.Reset();  // ends the old piece, which SndMusicOpen then removes if it is still waiting
    music.Reset(SndMusicOpen(name.c_str(), params));
}

SndScriptContext& Get(HSndScriptContext context) {
    EdCheck(context);
    return *HandleGet<SndScriptContext>(context, kContextKey);
}

std::vector<uint8_t> CopyChunk(HRiff riff, uint32_t id) {
    const ByteCursor chunk = RiffGetChunk(riff, id);
    std::vector<uint8_t> copy(chunk.begin(), chunk.end());
    if (!chunk.empty()) RiffReleaseChunk(riff, id);
    return copy;
}

}  // namespace

void SndScriptSeed(uint32_t seed) { RandomSeed(s_random, seed); }
bool SndIsScript(ByteCursor file) { return RiffGetType(file) == kRiffSound; }

HSndScriptCode SndScriptCodeLoad(const char16_t* fileName, HRiff riff) {
    auto* code = new SndScriptCode;
    code->bytes = CopyChunk(riff, kSndScriptCodeChunk);
    code->bytes.push_back(uint8_t(SndOp::kEnd));  // for scripts that lack it

    std::vector<uint8_t> names = CopyChunk(riff, kSndScriptNamesChunk);
    if (!names.empty()) {
        names.resize(names.size() / 2 * 2);  // whole UTF-16 characters
        names.resize(names.size() + 2);      // adds a terminator, because the last name may lack it
    }
    for (ByteCursor rest = names; std::optional<std::u16string> name = StrListNext(rest);) code->names.push_back(*name);

    if (!FileNameGetId(fileName)) {
        char16_t folder[kPathSize];
        PathGetDir(folder, fileName, kPathSize);
        code->folder = folder;
    }
    return HandleCreate<HSndScriptCode>(code, "HSndScriptCode", kCodeKey);
}

HSndScriptContext SndScriptContextCreate(HSndScriptCode code, const SndPlayParams& voice) {
    return HandleCreate<HSndScriptContext>(new SndScriptContext(code, voice), "HSndScriptContext", kContextKey);
}

uint32_t SndScriptRun(HSndScriptContext context) { return Get(context).Run(); }
void SndScriptRestart(HSndScriptContext context) { Get(context).Restart(); }

void SndScriptStop(HSndScriptContext context, uint32_t fadeMs) {
    SndScriptContext& script = Get(context);
    script.Stop();
    for (HSound sound : script.sounds) SndStop(sound, fadeMs);
    script.sounds.clear();
    script.music.Reset();
}

void SndScriptSetPosition(HSndScriptContext context, const Vec3& position) {
    Get(context).params.position = position;
    for (HSound sound : Get(context).sounds) SndSetSoundPosition(sound, position);
}

void SndScriptSetVolume(HSndScriptContext context, float volume) {
    SndScriptContext& script = Get(context);
    script.params.userVolume = SndVolumeToMb(volume);
    for (HSound sound : script.sounds) SndSetSoundVolume(sound, volume);
    if (script.music) SndMusicSetVolume(script.music, volume);
}

float SndScriptGetLevel(HSndScriptContext context) {
    for (HSound sound : Get(context).sounds)
        if (float level = SndGetSoundLevel(sound); level != 0) return level;
    return 0;
}

void SndScriptSetValue(HSndScriptContext context, uint32_t key, int32_t value) { Get(context).values[key] = value; }
bool SndScriptTakeEnvironmentRequest(HSndScriptContext context) {
    return std::exchange(Get(context).wantsEnvironment, false);
}
uint32_t SndScriptGetEnvironment(HSndScriptContext context) { return Get(context).environment; }
