// One cinematic. Starting a track turns its commands into keys of the camera and into events, on the cinematic's own
// clock.
#pragma once

#include <list>

#include "Base/rtl/Owned.h"
#include "Engine/Sound/Sound.h"
#include "View/Cinematic/CiCamera.h"

class Cinematic {
public:
    explicit Cinematic(ByteCursor script);
    Cinematic(const Cinematic&) = delete;
    ~Cinematic();  // undoes what its commands have done to characters, sounds and the picture

    void AddCharacterToken(uint32_t token, uint32_t agent, CodedString name);
    void Begin();                            // takes over the camera; the tracks are started one by one
    void StartCommandTrack(uint32_t track);  // track 1 resets the clock; track 0 adds no start keys to the camera
    CinematicView Advance(float seconds);
    void EndWhenDone() { m_endsWhenDone = true; }  // after its last pending event
    void StopAtNextAdvance();                      // drops most pending events
    void UndoSoundFades();                         // at once

    bool HasBegun() const { return m_hasBegun; }

private:
    using Event = CinematicCommand;  // `time` is counted by `m_clock` here, not from the start of the track

    void RepeatGroup(float time, uint32_t group, uint32_t repetitionsLeft);

    // Defined in CiExecute.cpp.
    void Execute(const Event& event);
    void Direct(const CiActorsAndPlaces::Character& character, const Event& event);
    HSound PlaySound(uint32_t flags, uint32_t file, uint32_t percent, std::optional<Vec3> place = {});
    std::optional<Vec3> PlaceOfCharacter(uint32_t token) const;
    void FadeChannel(uint32_t type, uint32_t percent, uint32_t ms);
    static void ShowCueSubtitle(UserWord cinematic);

    CiScript m_script;
    // The commands that kRepeatGroup repeats, by group.
    std::map<uint32_t, std::vector<const CinematicCommand*>> m_groups;
    CiActorsAndPlaces m_actorsAndPlaces;
    CiCamera m_camera;

    float m_clock = 0;
    std::list<Event> m_events;
    uint32_t m_repeatedEvents = 0;
    bool m_hasBegun = false, m_endsWhenDone = false;

    std::vector<Owned<HSound>> m_sounds;
    std::vector<uint32_t> m_speakers;
    std::u16string m_cueSubtitle;  // shown when a sound asks for it
    bool m_hasFadedChannels = false;
};
