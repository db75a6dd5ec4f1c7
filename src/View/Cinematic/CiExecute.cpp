// What the commands of a cinematic do when their time has come.
#include "Base/rtl/Log.h"
#include "Client/AgentViews.h"
#include "Client/Char/ChCliDialog.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Map/Map.h"
#include "View/Cinematic/Cinematic.h"

namespace {

using enum CiOpcode;

constexpr uint32_t kSpokenLineMs = 10000;
constexpr float kRoughShakeUnit = 0.32f;  // what a strength of 1 in the script means for kChCliShake

float Seconds(uint32_t ms) { return float(ms) * 0.001f; }
float Share(uint32_t percent) { return float(percent) * 0.01f; }

struct CiColor {
    uint32_t color;
    GrBlend blend;
};
CiColor ColorOf(uint32_t index) {
    constexpr CiColor kColorTable[] = {
        {0xFF000000, kGrBlendByAlpha},    {0x8C001803, kGrBlendByAlpha}, {0x55000000, kGrBlendByAlpha},
        {0x23288CFF, kGrBlendAddByAlpha}, {0x4600051E, kGrBlendByAlpha}, {0x14FF5500, kGrBlendAddByAlpha},
        {0x5AF00050, kGrBlendAddByAlpha}, {0xFF5E2612, kGrBlendByAlpha}, {0xF0FFFFFF, kGrBlendAddByAlpha},
        {0xFFFFFFFF, kGrBlendAddByAlpha},
    };
    return kColorTable[index < std::size(kColorTable) ? index : 0];
}

void FadeOut(uint32_t ms, CiColor to) { FrameBroadcast(kCinematicFadeOut, {Seconds(ms), to.color, to.blend}); }

CodedString SpokenLine(const CiActorsAndPlaces::Character& speaker, const std::u16string& line) {
    constexpr TextId kTextSays = 754;
    return TextEncodeFormat(kTextSays, {{kCoded1, speaker.name.c_str()}, {kCoded2, line.c_str()}});
}

}  // namespace

// The comment on each case names the command's operands `a`, `b` and `c`.
void Cinematic::Execute(const Event& event) {
    const uint32_t a = event.operands[0], b = event.operands[1], c = event.operands[2];
    auto text = [this](uint32_t operand) { return m_script.texts[operand].c_str(); };
    switch (event.opcode) {
        case kWait: return;
        case kRepeatGroup:  // the number of repetitions
            if (a > 0) RepeatGroup(event.time, event.group, a - 1);
            return;

        case kFadeIn: return FrameBroadcast(kCinematicFadeIn, Seconds(a));                   // ms
        case kFadeOut: return FadeOut(a, ColorOf(0));                                        // ms
        case kFadeOutColor: return FadeOut(a, ColorOf(b));                                   // ms, colour
        case kSubtitle: return FrameBroadcast(kCinematicSubtitle, {text(a), b * 1000});      // text, seconds
        case kTitleCard: return FrameBroadcast(kCinematicTitleCard, {text(a), text(b), c});  // two texts, ms

        case kCameraShake:  // strength, ms
            return FrameBroadcast(kChCliShake, {float(a) * kRoughShakeUnit, Seconds(b)});
        case kCameraShakeSmooth: {  // strength, period in hundredths of a second, ms
            const float period = float(b) * 0.01f;
            return FrameBroadcast(kCinematicShakeSmooth, {float(a), period, Seconds(c)});
        }
        case kCameraHeightReset: m_camera.eyeHeightOffset = 0; return;

        case kSoundChannelFade: return FadeChannel(a, b, c);                // channel, percent, ms
        case kSoundPlayWorld: PlaySound(kSndChannelWorld, a, b); return;    // file, percent
        case kSoundPlayMusic: PlaySound(kSndChannelMusic, a, b); return;    // file, percent
        case kSoundPlaySpeech: PlaySound(kSndChannelSpeech, a, b); return;  // file, percent
        case kSoundPlayAtCharacter:                                         // character, file, percent
            PlaySound(kSndChannelWorld, b, c, PlaceOfCharacter(a));
            return;
        case kSoundPlayAtPosition: {  // position, file, percent
            const Vec3* place = m_actorsAndPlaces.FindPosition(a);
            PlaySound(kSndChannelWorld, b, c, place ? std::optional(*place) : std::nullopt);
            return;
        }
        case kCharacterSpeak: {  // character, file, percent
            const HSound speech = PlaySound(kSndChannelSpeech | kSndMetered, b, c, PlaceOfCharacter(a));
            if (const CiActorsAndPlaces::Character* speaker = m_actorsAndPlaces.FindCharacter(a); speaker && speech) {
                Views().AvCharacterAttachSpeech(speaker->agent, speech);
                m_speakers.push_back(speaker->agent);
            }
            return;
        }

        case kEnvironmentFade: return MapEnvFade(a, b, Seconds(c));  // area, area whose weather it gets, ms
        case kTerrainUpdate:                                         // whether the terrain may be updated
            if (MapIsLoaded()) MapSetTerrainUpdateFlag(a);
            return;
        case kPostProcOn: return PostProcSetIntensity(Seconds(a));                 // ms for fading in all effects
        case kPostProcOff: return PostProcReleaseIntensity(Seconds(a));            // ms for fading them out
        case kPostProcValue: return PostProcSetAmount(Share(a));                   // percent
        case kPostProcOffset: return PostProcSetMotionBlur({Share(a), Share(b)});  // share and growth, in percent
        case kPostProcFocusColor:  // percent of the colour, percent of the picture, colour
            return PostProcSetTint(ColorOf(c).color | 0xFF000000, {Share(a), Share(b)});

        default:
            if (const CiActorsAndPlaces::Character* character = m_actorsAndPlaces.FindCharacter(a))
                Direct(*character, event);
    }
}

// The commands whose first operand is a character. The comment on each case names the others, `b` and `c`.
void Cinematic::Direct(const CiActorsAndPlaces::Character& character, const Event& event) {
    constexpr float kUsualHeight = 80;
    constexpr bool kLoops = true, kRuns = true;
    constexpr uint32_t kNoOffset = 0;
    const AgentId agent = character.agent;
    const uint32_t b = event.operands[1], c = event.operands[2];
    auto animateAtOffset = [&](bool loops, const char* name) {
        if (c == kNoOffset) LogPrintf(kLogProblem, "%s will choose a random animation if offset is 0!", name);
        Views().AvCharacterAnimate(agent, b, loops, c);
    };
    switch (event.opcode) {
        case kCameraHeightFromCharacter:
            if (!Views().AvAgentIsValid(agent))
                return LogPrintf(kLogProblem, "Character token %d invalid agent", event.operands[0]);
            m_camera.eyeHeightOffset = Views().AvGetAgentHeight(agent) - kUsualHeight;
            return;

        case kCharacterSayWithCue:  // text, text for the cue
            m_cueSubtitle = SpokenLine(character, m_script.texts[c]);
            [[fallthrough]];
        case kCharacterSay:  // text
            return FrameBroadcast(kCinematicSubtitle, {SpokenLine(character, m_script.texts[b]), kSpokenLineMs});

        case kCharacterFade: return Views().AvCharacterFadeTo(agent, c, Share(b));  // opacity in percent, ms
        case kCharacterHideHeldItems:                                               // whether to hide them
            return Views().AvCharacterHideHeldItems(agent, b);
        // An animation. In the two commands with an offset, also the offset.
        case kCharacterAnimate: return Views().AvCharacterAnimate(agent, b, !kLoops, kNoOffset);
        case kCharacterAnimateLoopBegin: return Views().AvCharacterAnimate(agent, b, kLoops, kNoOffset);
        case kCharacterAnimateOffset: return animateAtOffset(!kLoops, "CharacterAnimateOffset");
        case kCharacterAnimateLoopBeginOffset: return animateAtOffset(kLoops, "CharacterAnimateLoopBeginOffset");
        case kCharacterAnimateLoopEnd: return Views().AvCharacterAnimateStop(agent);
        // A sequence. In kCharacterSequenceSetPosition, also the position in percent.
        case kCharacterSequencePlay: return Views().AvCharacterPlaySequence(agent, b, !kRuns);
        case kCharacterSequencePlayVariant: return Views().AvCharacterPlaySequence(agent, b, kRuns);
        case kCharacterSequenceStop: return Views().AvCharacterStopSequence(agent, b);
        case kCharacterSequenceSetPosition: return Views().AvCharacterSetSequencePosition(agent, b, Share(c));
        default: EdAssert("a command without an effect");
    }
}

HSound Cinematic::PlaySound(uint32_t flags, uint32_t file, uint32_t percent, std::optional<Vec3> place) {
    if (file == 0) {
        LogPrintf(kLogProblem, "Cinematic script plays no file");
        return nullptr;
    }
    flags |= kSndImportant;
    const HSound sound = place ? SndPlay3d(FileIdToName(file), flags, *place) : SndPlay(FileIdToName(file), flags);
    if (percent < 100) SndSetSoundVolume(sound, Share(percent));
    return m_sounds.emplace_back(sound);
}

std::optional<Vec3> Cinematic::PlaceOfCharacter(uint32_t token) const {
    const CiActorsAndPlaces::Character* character = m_actorsAndPlaces.FindCharacter(token);
    if (!character || !Views().AvAgentIsValid(character->agent)) return {};
    return Views().AvGetAgentPosition(character->agent);
}

void Cinematic::FadeChannel(uint32_t type, uint32_t percent, uint32_t ms) {
    constexpr SndChannel kChannels[] = {kSndChannelBackground, kSndChannelWorld, kSndChannelMusic, kSndChannelSpeech};
    if (type >= std::size(kChannels) || percent > 100)
        return LogPrintf(kLogProblem, "Cinematic script fades channel %u to %u percent", type, percent);
    SndFadeChannelVolume(kChannels[type], ms, Share(percent));
    m_hasFadedChannels = true;
}

void Cinematic::ShowCueSubtitle(UserWord cinematic) {
    const std::u16string& subtitle = reinterpret_cast<Cinematic*>(cinematic)->m_cueSubtitle;
    if (!subtitle.empty()) FrameBroadcast(kCinematicSubtitle, {subtitle.c_str(), kSpokenLineMs});
}
