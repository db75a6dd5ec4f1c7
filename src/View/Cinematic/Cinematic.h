// One cinematic. Starting a track turns its commands into keys of the camera and into events, on a clock of its own.
#pragma once

#include <list>

#include "Base/rtl/Owned.h"
#include "Engine/Sound/Sound.h"
#include "View/Cinematic/CiCamera.h"

class Cinematic {
public:
    explicit Cinematic(ByteCursor script);
    Cinematic(const Cinematic&) = delete;
    ~Cinematic();  // takes back what its commands have done to characters, sounds and the picture

    void AddCharacterToken(uint32_t token, uint32_t agent, CodedString name);
    void Begin();
    void StartTrack(uint32_t track);  // track 1 starts the clock anew
    CinematicView Advance(float seconds);
    void Finish() { m_isFinishing = true; }  // it is over when no event waits
    void Stop();                             // none does
    void EndFades();                         // of the sound channels

    bool HasBegun() const { return m_hasBegun; }

private:
    using Event = CinematicCommand;  // with its time on the clock

    void RepeatGroup(float time, uint32_t group, uint32_t count);

    // CiExecute.cpp
    void Execute(const Event& event);
    void Direct(const CiTokens::Character& character, const Event& event);
    HSound PlaySound(uint32_t flags, uint32_t file, uint32_t percent, std::optional<Vec3> place = {});
    std::optional<Vec3> PlaceOfCharacter(uint32_t token) const;
    void FadeChannel(uint32_t type, uint32_t percent, uint32_t ms);
    static void OnSoundCue(UserWord cinematic);

    CiScript m_script;
    std::map<uint32_t, std::vector<const CinematicCommand*>> m_groups;  // what each of them repeats
    CiTokens m_tokens;
    CiCamera m_camera;

    float m_clock = 0;
    std::list<Event> m_events;
    uint32_t m_repeatedEvents = 0;
    bool m_hasBegun = false, m_isFinishing = false;

    std::vector<Owned<HSound>> m_sounds;
    std::vector<uint32_t> m_speakers;
    std::u16string m_cueSubtitle;  // shown when a sound asks for it
    bool m_hasFadedChannels = false;
};
