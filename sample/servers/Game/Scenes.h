// Scenes: what the game server plays from readable files, NAME.scene in the folder that the setting Game.scenes names.
// A chat line "/scene NAME" starts one that doesn't play already, and so can any service. A map's section may name
// those that play on entering:
//     scenes = townsfolk, bells
// or while the client still loads the map, for what it must know from the first moment:
//     overture = ring-sides
// A line of a scene is one of these; '#' begins a comment:
//     send 160 u32:42 u32:me u32:100    a message to the player: its id and its fields
//     all 93 words:"Look up!"           the same to everybody in the map
//     close 2 0 1000                    nobody can walk over the map's prop 2 now, which stands at this place
//     close 1 0 2400 1 9                the same, and it shows its sequence 1; 9 when it opens
//     open 2                            everybody can again, unless another player's scene has closed it since
//     wait 1.5                          seconds
//     play NAME                         starts another scene beside this one
//     play NAME 10                      the same for characters of level 10 and above
//     greet NAME                        the same for newcomers, who have no experience yet
//     again                             starts this one anew
//     command learn 9                   as if the player had typed "/learn 9"
//     character 100 1 300 -200 foe1     agent 100, of NPC 1, appears at this place, on this side ("play" is ours)
//     character 100 1 300 -200 play 3.1 the same, looking to the west: in radians from the east
//     gadget 101 0 300 -200             agent 101 appears, a gadget of type 0
//     item claw 300 -200 101            it lies there for some minutes; with an agent, from when that dies or opens
//     walk 100 500 -200                 it walks there
//     remove 100                        it goes, and can appear again
//     stall 4                           the server's clock is silent for so many seconds
//     hang-up                           the connection breaks
//     on 63 7 NAME                      from now on the player's message 63 starts a scene, if its first field is 7
//     on 61 100 NAME                    to talk to agent 100, as to use it with 85 and to attack it with 42, the player
//                                       has to come to it first
//     near 300 -200 150 NAME            coming within 150 of this place starts one, once
// What a message is for stands where the client receives it, as R<128, ...> in src/Client. Agent 301 speaks with
// `send 128 words:"Good evening."` and then `send 129 u32:301`.
// Fields are u8:, u16:, u32: and float: with a number; u8s:, u16s: and u32s: with a list like 1,2,3; text:"..." as it
// is, and name:me for the player's name; words:"..." and id:NUMBER as coded strings. A number may be a sum of numbers,
// me (the player's number and agent), x and y (where the player stood when the scene began) and now (the clock), as in
// float:x+200.
// bytes: makes one list of all fields behind it, as a cinematic's script is. Coded strings end with a zero in there.
#pragma once

#include <list>

#include "sample/servers/Common/World.h"

class Scenes : public GameService {
public:
    using GameService::GameService;
    bool Play(const std::string& name);  // false: there is none

    void OnConnect() override;
    void OnEnter() override;
    void OnLeave() override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t ms) override;
    bool OnCommand(std::u16string_view line) override;

private:
    struct Running {
        std::string name;
        std::vector<std::string> lines;
        Place origin;
        size_t next = 0;
        int32_t waitMs = 0;
    };
    struct Spot {
        Place place;
        float radius;
    };
    struct Barrier {
        Place place;
        uint32_t player;                                        // whose scene has closed it last
        std::optional<std::array<uint32_t, 2>> sequences = {};  // how it opens and closes
    };
    using Closed = std::map<uint32_t, Barrier>;  // props that nobody can walk over

    void PlayAll(const char16_t* setting);
    void Advance(Running& scene);
    void Arrive();
    void Attend(uint32_t person);
    void RunLine(Running& scene, const std::string& line);
    Closed& ClosedHere() const { return m_world.Shared<std::map<uint32_t, Closed>>()[m_player.map]; }
    static void Show(Player& viewer, uint32_t prop, const Barrier& barrier, bool isClosed);
    void SetClosed(uint32_t prop, const Barrier& barrier, bool isClosed) const;
    void Open(uint32_t prop) const;

    std::list<Running> m_running;
    std::map<std::pair<uint32_t, uint32_t>, std::string> m_answers;  // by message and first field
    std::map<std::string, Spot> m_spots;                             // by the scene that begins there
    struct Meeting {
        std::string scene;  // begins at the end of the player's way
        uint32_t agent;
        Place place;  // where the agent was when the player set out
    };
    std::optional<Meeting> m_meeting;
    uint32_t m_partner = 0;  // whom the player has come to and is still with
};
