// Scenes: scripts that the game server plays. They are text files, NAME.scene, in the folder that the setting
// Game.scenes names. The chat command "/scene NAME" starts a scene, unless it is playing already; services call Play. A
// map's section in the settings may list scenes that play when a player enters the map:
//     scenes = townsfolk, bells
// or while the client is still loading it, for what the client has to know from the first moment:
//     overture = ring-sides
// A line of a scene is one of these; '#' begins a comment:
//     send 160 u32:42 u32:me u32:100    sends the player a message: its id and its fields
//     all 93 words:"Look up!"           sends a message to everybody in the map
//     close 2 0 1000                    closes the map's prop 2, which stands at this place: nobody can walk over it
//     close 1 0 2400 1 9                the same. The prop plays its sequence 1 now, and 9 when it opens
//     open 2                            opens the prop again, unless another player's scene has closed it since
//     wait 1.5                          waits 1.5 seconds
//     play NAME                         starts another scene, which plays at the same time
//     play NAME 10                      the same, but only for characters of level 10 and above
//     greet NAME                        the same, but only for newcomers, who have no experience yet
//     again                             plays this scene again from the start
//     end NAME                          ends another scene, if it is playing: its remaining lines are left out
//     command learn 9                   does the same as "/learn 9" in the chat
//     character 100 1 300 -200 foe1     agent 100 appears at this place: NPC 1, on the side "foe1"
//     character 100 1 300 -200 play 3.1 the same, on the players' side, and facing west (in radians from the east)
//     gadget 101 0 300 -200             agent 101 appears at this place: a gadget of type 0
//     item claw 300 -200                a claw lies at this place for some minutes
//     item claw 300 -200 101            the same, as soon as agent 101 dies or opens
//     walk 100 500 -200                 agent 100 walks to this place
//     remove 100                        agent 100 disappears, and can appear again
//     stall 4                           the server's clock is silent for 4 seconds
//     hang-up                           closes the connection
//     on 63 7 NAME                      from now on, the player's message 63 starts a scene if its first field is 7
//     on 61 100 NAME                    from now on, talking to agent 100 starts a scene, once the player has come to
//                                       the agent. Messages 85 (use) and 42 (attack) wait for this, too
//     near 300 -200 150 NAME            starts a scene, once, when the player comes within 150 of this place
// The client's tables say what a message is for, such as R<128, ...> in src/Client. For example, agent 301 speaks with
// `send 128 words:"Good evening."` and then `send 129 u32:301`.
// A field is one of these:
//     u8:1 u16:1 u32:me float:x+200     a number, or a sum. `me` is the player's number and agent, `now` the clock, and
//                                       `x` and `y` are where the player stood when the scene began
//     u8s:1,2,3 u16s:1,2 u32s:1,2       a list of numbers
//     text:"..." name:me                a text as it is, or the player's name
//     words:"..." id:100                a coded string: of any text, or of one from the client's text files
//     text:"Hello"/"Hallo"              the second text is for players of the German game; `words` can have one, too
//     bytes:                            makes one list of all fields behind it, for a cinematic's script. Coded strings
//                                       in it end with a zero
#pragma once

#include <fstream>
#include <list>

#include "sample/servers/Common/World.h"

class Scenes : public GameService {
public:
    using GameService::GameService;
    bool Play(const std::string& name);  // returns false if there is no such scene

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
        int32_t waitMs = 0;    // below 0: the last wait ended this long ago, which shortens the next one
        bool isEnded = false;  // by another scene; it may start again before the next tick removes this entry
    };
    struct Area {
        Place place;
        float radius;
    };
    struct Sequences {
        uint32_t closing, opening;
    };
    struct Barrier {
        Place place;
        uint32_t player;                          // the player whose scene closed this prop last
        std::optional<Sequences> sequences = {};  // what the prop plays, if anything
    };
    using ClosedProps = std::map<uint32_t, Barrier>;  // props that nobody can walk over

    void PlayAll(const char16_t* setting);
    std::ifstream OpenFile(const std::string& name) const;  // not open: there is no such scene
    Running* FindPlaying(const std::string& name);          // null: the scene isn't playing
    void RunUntilNextWait(Running& scene);
    void MeetOrFollowAgent();  // begins the scene of m_meeting, or follows an agent who has walked on
    void MakeListenIfSpokenTo(uint32_t listener);  // otherwise, lets the agent go on
    void RunLine(Running& scene, const std::string& line);
    ClosedProps& ClosedPropsHere() const { return m_world.Shared<std::map<uint32_t, ClosedProps>>()[m_player.map]; }
    static void ShowClosed(Player& viewer, uint32_t prop, const Barrier& barrier, bool isClosed);
    void SetClosed(uint32_t prop, const Barrier& barrier, bool isClosed) const;
    void Open(uint32_t prop) const;

    std::list<Running> m_running;
    // The scenes that the player's requests start, by the request's id and first field.
    std::map<std::pair<uint32_t, uint32_t>, std::string> m_scenesByRequest;
    std::map<std::string, Area> m_areas;  // by scene, which begins when the player comes into its area
    struct Meeting {
        std::string scene;  // begins when the player has arrived
        uint32_t agent;
        Place place;  // where the agent was when the player set out
    };
    std::optional<Meeting> m_meeting;
    uint32_t m_partner = 0;  // the agent with whom the player is talking; 0: none
};
