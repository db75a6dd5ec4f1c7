#include "View/Cinematic/Cinematic.h"

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Base/rtl/NameKey.h"
#include "Client/AgentViews.h"
#include "Engine/Graphics/GrPostProc.h"

namespace {

using enum CiOpcode;

// Sound scripts call the function kSoundCueKey to show a subtitle. The value kSoundInCinematicKey tells them whether a
// cinematic runs.
constexpr uint32_t kSoundCueKey = NameKey("caption"), kSoundInCinematicKey = NameKey("cinem");

// The most events that kRepeatGroup may add: a group with two commands that repeat it would double in each round.
constexpr uint32_t kMostRepeatedEvents = 30000;

// The most commands that can be pending, because the server may start a track any number of times. No script has as
// many.
constexpr size_t kMostPendingCommands = 200'000;

// kRepeatGroup leaves out some commands of its group, such as those for sounds and the camera.
bool IsRepeated(CiOpcode opcode) {
    constexpr CiOpcode kRepeated[] = {
        kWait,
        kFadeIn,
        kFadeOut,
        kFadeOutColor,
        kSubtitle,
        kCharacterSay,
        kCharacterSayWithCue,
        kCharacterAnimate,
        kCharacterAnimateLoopBegin,
        kCharacterAnimateLoopEnd,
        kCharacterSequencePlay,
        kCharacterSequenceStop,
        kCharacterSequenceSetPosition,
        kCharacterSequencePlayVariant,
        kTitleCard,
        kTerrainUpdate,
        kRepeatGroup,
    };
    return std::ranges::count(kRepeated, opcode) > 0;
}

constexpr uint32_t kAtOnce = 0;  // the duration of a fade

void RestoreChannels(uint32_t fadeMs) {
    for (uint32_t channel = 0; channel < kSndChannels; ++channel) SndFadeChannelVolume(channel, fadeMs, 1);
}

}  // namespace

Cinematic::Cinematic(ByteCursor script) : m_script(CinematicParse(script)) {
    m_actorsAndPlaces.positions = std::move(m_script.positions);
    for (const CinematicCommand& command : m_script.commands)
        if (IsRepeated(command.opcode)) m_groups[command.group].push_back(&command);
    SndAddGlobalWatcher(ShowCueSubtitle, kSoundCueKey, reinterpret_cast<UserWord>(this));
    SndSetGlobalValue(kSoundInCinematicKey, 1);
}

Cinematic::~Cinematic() {
    constexpr uint32_t kSoundsFadeMs = 500, kChannelsFadeMs = 250;
    constexpr float kOpaque = 1;
    for (AgentId speaker : m_speakers) Views().AvCharacterDetachSpeech(speaker);
    for (HSound sound : m_sounds) SndStop(sound, kSoundsFadeMs);
    SndSetGlobalValue(kSoundInCinematicKey, 0);
    SndRemoveGlobalWatcher(kSoundCueKey);
    if (!m_hasBegun) return;
    for (const auto& [token, character] : m_actorsAndPlaces.characters)
        Views().AvCharacterFadeTo(character.agent, kAtOnce, kOpaque);
    PostProcReleaseIntensity(kAtOnce);
    RestoreChannels(kChannelsFadeMs);
}

void Cinematic::AddCharacterToken(uint32_t token, uint32_t agent, CodedString name) {
    m_actorsAndPlaces.characters[token] = {agent, name};
}

void Cinematic::Begin() {
    m_hasBegun = true;
    RestoreChannels(kAtOnce);
    m_camera.StartFromGameView();
}

// Only ends the fades. The volumes themselves belong to the player, who may have changed them meanwhile.
void Cinematic::UndoSoundFades() {
    if (m_hasFadedChannels) RestoreChannels(kAtOnce);
}

void Cinematic::StartCommandTrack(uint32_t track) {
    if (track >= m_script.tracks.size()) return;
    const auto [first, count] = m_script.tracks[track];
    if (m_events.size() + m_camera.CountKeys() + count > kMostPendingCommands)
        return LogPrintf(kLogProblem, "Cinematic track %u is started too often", track);
    if (track == 1) {
        m_clock = 0;
        m_camera.StartFromGameView();  // the game's camera may have moved since Begin
    }
    if (track != 0) m_camera.AddStartKeys(m_clock);
    for (Event event : std::span(m_script.commands).subspan(first, count)) {
        event.time += m_clock;
        const bool isForCamera = m_camera.AddKey(event, event.time);
        if (!isForCamera) m_events.push_back(event);
    }
}

CinematicView Cinematic::Advance(float seconds) {
    m_clock += seconds;
    m_camera.Advance(m_clock, m_actorsAndPlaces);
    while (!m_events.empty() && m_events.front().time <= m_clock) {
        const auto event = m_events.begin();  // Execute may insert other events before this one
        Execute(*event);
        m_events.erase(event);
    }
    CinematicView view = m_camera.GetView(m_clock);
    view.isOver = m_endsWhenDone && m_events.empty();
    return view;
}

// Poses and changes of the environment outlast the cinematic, so pending events that undo them are still executed.
void Cinematic::StopAtNextAdvance() {
    EndWhenDone();
    for (const Event& event : m_events)
        if (event.opcode == kCharacterSequenceStop || event.opcode == kEnvironmentFade) Execute(event);
    m_events.clear();
    m_camera.ReturnToCapturedView();
}

void Cinematic::RepeatGroup(float time, uint32_t group, uint32_t repetitionsLeft) {
    auto place = m_events.begin();
    for (const CinematicCommand* command : m_groups[group]) {
        if (m_repeatedEvents >= kMostRepeatedEvents) return;
        if (++m_repeatedEvents == kMostRepeatedEvents) LogPrintf(kLogProblem, "Cinematic script repeats too much");
        Event event = *command;
        event.time += time;
        if (event.opcode == kRepeatGroup) event.operands[0] = repetitionsLeft;
        place = std::find_if(place, m_events.end(), [&](const Event& other) { return other.time > event.time; });
        place = m_events.insert(place, event);
    }
}
