#include "sample/servers/Game/Scenes.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iomanip>
#include <sstream>

#include "Base/rtl/Log.h"
#include "sample/servers/Common/Friends.h"
#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/Ground.h"
#include "sample/servers/Game/Moving.h"
#include "sample/servers/Game/PlayerBasics.h"

namespace {

using namespace GameMessages;

std::string Narrow(std::u16string_view text) { return std::filesystem::path(text).string(); }
std::u16string Wide(const std::string& text) { return std::filesystem::path(text).u16string(); }

// Reads the number at the beginning of `text`. `used` becomes its length.
double ParseNumber(std::string_view text, size_t& used) try {
    return std::stod(std::string(text), &used);
} catch (const std::logic_error&) {  // from std::stod, which doesn't say what is wrong
    throw std::runtime_error(std::string(text) + " is no number");
}

// Reads a line of a scene, word by word. `me` and `origin` give the names in its numbers their values.
class Words {
public:
    Words(const std::string& line, const World& world, const Player& me, Place origin)
        : m_line(line), m_world(world), m_me(me), m_origin(origin) {}

    bool HasMore() { return (m_line >> std::ws).good() && m_line.peek() != '#'; }
    std::string Word() {
        std::string word;
        if (!HasMore() || !(m_line >> std::quoted(word))) throw std::runtime_error("something is missing");
        return word;
    }
    std::string Rest() {
        std::string rest;
        std::getline(m_line >> std::ws, rest);
        return rest;
    }
    double Number() { return Sum(Word()); }
    uint32_t Whole() { return ToWhole(Number()); }
    Place Position() { return {float(Number()), float(Number()), 0}; }

    Bytes Message() {
        const uint32_t id = Whole();
        return Bytes().U16(id).Add(Fields());
    }

private:
    // Reads a text. It may have a German wording after a slash.
    std::u16string Text() {
        const std::u16string english = Wide(Word());
        if (m_line.peek() != '/') return english;
        m_line.ignore();
        const std::u16string german = Wide(Word());
        return std::u16string(WordingFor(m_world, m_me, english, german));
    }
    static uint32_t ToWhole(double number) { return uint32_t(int64_t(number)); }  // -1 becomes 0xFFFFFFFF

    Bytes Fields() {
        Bytes fields;
        while (HasMore()) {
            std::string type;
            std::getline(m_line, type, ':');
            AddField(fields, type);
        }
        return fields;
    }
    Bytes Script() {
        m_isScript = true;
        return Fields();
    }

    double Sum(std::string_view text) const {
        const std::pair<std::string_view, double> kNames[] = {
            {"me", m_me.number}, {"x", m_origin.x}, {"y", m_origin.y}, {"now", ServerNow()}};
        double sum = 0;
        for (size_t used = 0; !text.empty(); text.remove_prefix(used)) {
            const auto* name = std::ranges::find_if(kNames, [&](auto& known) { return text.starts_with(known.first); });
            if (name == std::end(kNames)) {
                sum += ParseNumber(text, used);  // with the sign before the number
            } else {
                sum += name->second;
                used = name->first.size();
            }
        }
        return sum;
    }

    void AddField(Bytes& message, const std::string& type) {
        using Writer = Bytes& (Bytes::*)(uint32_t);
        constexpr std::pair<std::string_view, Writer> kNumbers[] = {
            {"u8", &Bytes::U8}, {"u16", &Bytes::U16}, {"u32", &Bytes::U32}};
        for (auto [name, write] : kNumbers) {
            if (type == name) {
                (message.*write)(Whole());
                return;
            }
            const bool isList = type == std::string(name) + 's';
            if (!isList) continue;
            std::vector<uint32_t> list;
            std::istringstream items(Word());
            for (std::string item; std::getline(items, item, ',');) list.push_back(ToWhole(Sum(item)));
            message.U16(uint32_t(list.size()));
            for (uint32_t item : list) (message.*write)(item);
            return;
        }
        if (type == "float")
            message.Float(float(Number()));
        else if (type == "text")
            message.CountedText(Text());
        else if (type == "name" && Word() == "me")  // reads the word behind "name:", which can only be "me"
            message.CountedText(m_me.character.name);
        else if (type == "words")
            AddCoded(message, EncodeWords(Text()));
        else if (type == "id")
            AddCoded(message, EncodeText(Whole()));
        else if (type == "bytes")
            message.CountedBytes(Script());
        else
            throw std::runtime_error("there is no field " + type);
    }
    void AddCoded(Bytes& message, const std::u16string& text) const {
        if (m_isScript)
            message.Text(text).U16(0);
        else
            message.CountedText(text);
    }

    std::istringstream m_line;
    bool m_isScript = false;
    const World& m_world;
    const Player& m_me;
    Place m_origin;
};

}  // namespace

std::ifstream Scenes::OpenFile(const std::string& name) const {
    const bool isPlainName = std::ranges::all_of(name, [](uint8_t c) { return std::isalnum(c) || c == '-'; });
    if (!isPlainName) return {};  // players type the name, so it mustn't lead out of the folder
    const std::filesystem::path folder = ProfileGetString(m_world.settings, u"Game", u"scenes", u"sample/scenes");
    return std::ifstream(folder / (name + ".scene"));
}

bool Scenes::Play(const std::string& name) {
    if (FindPlaying(name)) return true;
    std::ifstream file = OpenFile(name);
    if (!file.is_open()) return false;
    Running& scene = m_running.emplace_back(Running{.name = name, .origin = m_player.place});
    for (std::string line; std::getline(file, line);) scene.lines.push_back(line);
    RunUntilNextWait(scene);
    return true;
}

Scenes::Running* Scenes::FindPlaying(const std::string& name) {
    const auto found =
        std::ranges::find_if(m_running, [&](const Running& scene) { return scene.name == name && !scene.isEnded; });
    return found == m_running.end() ? nullptr : &*found;
}

void Scenes::RunUntilNextWait(Running& scene) {
    try {
        while (scene.waitMs <= 0 && scene.next < scene.lines.size()) RunLine(scene, scene.lines[scene.next++]);
    } catch (const std::exception& error) {
        LogPrintf(kLogProblem, "scene %s, line %u: %s", scene.name.c_str(), uint32_t(scene.next), error.what());
        scene.next = scene.lines.size();
    }
}

void Scenes::RunLine(Running& scene, const std::string& line) {
    Words words(line, m_world, m_player, scene.origin);
    if (!words.HasMore()) return;
    // Reads the name of a scene. A wrong one is a mistake in this line, even if the scene would only begin later.
    const auto takeScene = [&] {
        const std::string name = words.Word();
        if (!OpenFile(name).is_open()) throw std::runtime_error("there is no scene " + name);
        return name;
    };
    const std::string verb = words.Word();
    if (verb == "send") {
        Send(words.Message());
    } else if (verb == "all") {
        SendToMap(words.Message());
    } else if (verb == "close") {
        const uint32_t prop = words.Whole();
        Barrier barrier = {words.Position(), m_player.number};
        if (words.HasMore()) barrier.sequences = Sequences{words.Whole(), words.Whole()};
        ClosedPropsHere()[prop] = barrier;
        SetClosed(prop, barrier, true);
    } else if (verb == "open") {
        Open(words.Whole());
    } else if (verb == "wait") {
        scene.waitMs += int32_t(words.Number() * 1000);
    } else if (verb == "play" || verb == "greet") {
        const std::string name = takeScene();
        const Character& character = m_player.character;
        if (verb == "greet" && (character.level > 1 || character.experienceInLevel)) return;
        if (words.HasMore() && character.level < words.Whole()) return;
        Play(name);
    } else if (verb == "command") {
        const std::u16string command = Wide(words.Rest());
        const bool isKnown =
            std::ranges::any_of(m_player.services, [&](auto& service) { return service->OnCommand(command); });
        if (!isKnown) throw std::runtime_error("there is no such command");
    } else if (verb == "again") {
        scene.next = 0;
        ++scene.waitMs;  // until the next tick: a scene that never waits would go on forever
    } else if (verb == "end") {
        Running* other = FindPlaying(takeScene());
        if (!other) return;
        other->isEnded = true;
        other->next = other->lines.size();
    } else if (verb == "character" || verb == "gadget") {
        const uint32_t agent = words.Whole(), number = words.Whole();
        Place place = words.Position();
        if (verb == "gadget") return m_player.Get<Moving>().ShowGadget(agent, number, place);
        const uint32_t side = SideTag(words.Word());
        if (words.HasMore()) place.facing = float(words.Number());
        m_player.Get<Moving>().ShowCharacter(agent, number, place, side);
    } else if (verb == "item") {
        const std::string key = words.Word();
        const Place place = words.Position();
        if (!FindItemKind(key)) throw std::runtime_error("there is no item " + key);
        const uint32_t holder = words.HasMore() ? words.Whole() : 0;
        m_player.Get<Ground>().Drop(Item::Make(key), place, m_player.number, holder);
    } else if (verb == "walk") {
        const uint32_t agent = words.Whole();
        m_player.Get<Moving>().Walk(agent, words.Position());
    } else if (verb == "remove") {
        m_player.Get<Moving>().RemoveFromView(words.Whole());
    } else if (verb == "stall") {
        m_player.Get<PlayerBasics>().PauseTicks(uint32_t(words.Number() * 1000));
    } else if (verb == "hang-up") {
        m_player.HangUp();
    } else if (verb == "on") {
        const std::pair<uint32_t, uint32_t> request{words.Whole(), words.Whole()};
        m_scenesByRequest[request] = takeScene();
    } else if (verb == "near") {
        const Area area = {words.Position(), float(words.Number())};
        m_areas[takeScene()] = area;
    } else {
        throw std::runtime_error("there is no line " + verb);
    }
}

void Scenes::ShowClosed(Player& viewer, uint32_t prop, const Barrier& barrier, bool isClosed) {
    constexpr uint32_t kStaysAtItsEnd = 2;
    constexpr uint32_t kFirstGate = 0x1;  // a prop can have several gates, with a bit each
    const uint32_t closed = isClosed ? kFirstGate : 0, changed = kFirstGate;
    viewer.Tell(Message(kPropGates).U16(prop).U32(closed).U32(changed));
    if (!barrier.sequences) return;
    const uint32_t sequence = isClosed ? barrier.sequences->closing : barrier.sequences->opening;
    viewer.Tell(Message(kPropAnimation).U16(prop).U8(sequence).U32(kStaysAtItsEnd));
}

void Scenes::SetClosed(uint32_t prop, const Barrier& barrier, bool isClosed) const {
    Ways::Of(m_world, m_player.map).SetOpen(barrier.place, !isClosed);
    for (Player* viewer : PlayersInMap()) ShowClosed(*viewer, prop, barrier, isClosed);
}

void Scenes::Open(uint32_t prop) const {
    const auto found = ClosedPropsHere().find(prop);
    if (found == ClosedPropsHere().end() || found->second.player != m_player.number) return;
    SetClosed(prop, found->second, false);
    ClosedPropsHere().erase(found);
}

// Ends the player's scenes. Their remaining messages to everybody are sent now: otherwise a scene that has made it dark
// would never bring back the daylight. Props that these scenes have closed open again.
void Scenes::OnLeave() {
    const auto isLeftOut = [](const std::string& line) {
        const bool isAboutPlayer = line.find(":me") != line.npos;  // nobody sees the player any more
        return !line.starts_with("all ") || isAboutPlayer;
    };
    for (Running& scene : m_running) {
        std::ranges::replace_if(scene.lines, isLeftOut, std::string());
        scene.waitMs = 0;
        RunUntilNextWait(scene);
    }
    const ClosedProps copy = ClosedPropsHere();  // Open removes props from the original
    for (const auto& [prop, barrier] : copy) Open(prop);
}

void Scenes::OnConnect() {
    if (m_player.map) PlayAll(u"overture");  // map 0: the player is creating a character
}

void Scenes::OnEnter() {
    for (const auto& [prop, barrier] : ClosedPropsHere()) ShowClosed(m_player, prop, barrier, true);
    if (!m_player.HasAgent()) Play("duel");  // something to watch
    PlayAll(u"scenes");
}

void Scenes::PlayAll(const char16_t* setting) {
    const std::u16string section = MapSettingsSection(m_player.map);
    for (uint32_t i = 0;; ++i) {
        const std::string name = Narrow(ProfileGetString(m_world.settings, section.c_str(), setting, u"", i));
        if (name.empty()) break;
        if (!Play(name)) LogPrintf(kLogProblem, "there is no scene %s", name.c_str());
    }
}

void Scenes::OnMessage(const ClientMessage& message) {
    // The player goes to the agent first, and the scene begins when they meet.
    const bool goesThere = message.id == kAttack || message.id == kTalkTo || message.id == kUseGadget;
    const bool isSkill = message.id == kUseAttackSkill || message.id == kUseSkill;
    if (Moving::EndsCurrentAction(message)) m_meeting.reset();
    if (isSkill && message.Number(2) >= Fight::kFirstFoe) return;  // Fight handles skills that are used on foes
    const uint32_t firstField = message.fields.empty() ? 0 : message.Number(0);
    const auto found = m_scenesByRequest.find({message.id, firstField});
    if (found == m_scenesByRequest.end()) return;
    if (!goesThere) {
        Play(std::string(found->second));  // a copy, because the scene can change m_scenesByRequest
        return;
    }
    const uint32_t agent = firstField;
    // If the agent has no place, the player has nowhere to go, and the scene begins at once.
    m_meeting = {found->second, agent, m_player.Get<Moving>().PlaceOf(agent).value_or(m_player.place)};
}

void Scenes::MeetOrFollowAgent() {
    constexpr float kFewSteps = 50;
    if (m_player.Get<Fight>().HasFallen()) return m_meeting.reset();
    Moving& moving = m_player.Get<Moving>();
    const Place place = moving.PlaceOf(m_meeting->agent).value_or(m_meeting->place);  // it may have disappeared
    if (Distance(place, m_meeting->place) > kFewSteps) {
        m_meeting->place = place;
        return moving.Approach(m_meeting->agent);
    }
    const std::string scene = m_meeting->scene;
    m_partner = m_meeting->agent;
    m_meeting.reset();
    Play(scene);
}

// Makes `listener` look at a player who has come to talk and is still near: at this player, or else at a friend.
void Scenes::MakeListenIfSpokenTo(uint32_t listener) {
    constexpr float kEarshot = 400;
    Moving& moving = m_player.Get<Moving>();
    const std::optional<Place> place = moving.PlaceOf(listener);
    const std::vector<Player*> players = PlayersInMap();
    const bool isPlayer = std::ranges::count(players, listener, &Player::number);
    if (!place || isPlayer) return;  // only the people of scenes listen
    const auto speaks = [&](const Player* player) {
        const Scenes& theirs = player->Get<Scenes>();
        const uint32_t partner = theirs.m_meeting ? theirs.m_meeting->agent : theirs.m_partner;
        return partner == listener && Distance(*place, player->place) < kEarshot;
    };
    if (m_partner == listener && !speaks(&m_player)) m_partner = 0;
    const auto speaker = std::find_if(players.rbegin(), players.rend(), speaks);  // from the end, where this player is
    if (speaker != players.rend())
        moving.MakeListen(listener, (*speaker)->place);
    else
        moving.GoOnAfterListening(listener);
}

void Scenes::OnTick(uint32_t ms) {
    if (m_meeting && !m_player.Get<Moving>().IsOnItsWay()) MeetOrFollowAgent();
    // First all scenes wait, and then they go on: a scene that another one starts now hasn't waited yet.
    for (Running& scene : m_running) scene.waitMs -= int32_t(ms);
    for (Running& scene : m_running) RunUntilNextWait(scene);
    m_running.remove_if([](const Running& scene) { return scene.next == scene.lines.size(); });
    for (const auto& [request, scene] : m_scenesByRequest)
        if (request.first == kTalkTo) MakeListenIfSpokenTo(request.second);
    for (auto next = m_areas.begin(); next != m_areas.end();) {
        const auto found = next++;
        const auto [place, radius] = found->second;
        const bool isNear = Distance(m_player.place, place) < radius;
        if (!isNear) continue;
        const std::string scene = found->first;
        m_areas.erase(found);  // before the scene begins, because it may set the same area again
        Play(scene);
    }
}

bool Scenes::OnCommand(std::u16string_view line) {
    constexpr std::u16string_view kCommand = u"scene ";
    if (!line.starts_with(kCommand)) return false;
    line.remove_prefix(kCommand.size());
    const bool isAscii = std::ranges::all_of(line, [](char16_t c) { return c < 0x80; });
    return isAscii && Play(Narrow(line));  // Narrow throws an exception if the text is invalid
}
