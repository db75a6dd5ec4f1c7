#include "View/Cinematic/CiScript.h"

#include <cmath>

#include "Base/rtl/Log.h"
#include "Engine/Map/Map.h"

namespace {

template <class Wire>
bool TakeNumber(ByteCursor& bytes, uint32_t& word) {
    Wire value;
    if (!ByteCursorTake(bytes, value)) return false;
    word = value;
    return true;
}

template <class Wire>
bool TakeReal(ByteCursor& bytes, uint32_t& word, bool isAngle) {
    Wire value;
    if (!ByteCursorTake(bytes, value)) return false;
    word = std::bit_cast<uint32_t>(isAngle ? CiWrapAngle(float(value) * kMathDegree) : float(value));
    return true;
}

bool TakeText(ByteCursor& bytes, uint32_t& word, CiScript& script) {
    std::optional<std::u16string> text = StrListNext(bytes);
    if (!text) return false;
    word = uint32_t(script.texts.size());
    script.texts.push_back(std::move(*text));
    return true;
}

bool TakeOperand(ByteCursor& bytes, CiOperand operand, uint32_t& word, CiScript& script) {
    constexpr bool kIsAngle = true;
    switch (operand) {
        case CiOperand::kNone: break;
        case CiOperand::kByte: return TakeNumber<uint8_t>(bytes, word);
        case CiOperand::kShort: return TakeNumber<uint16_t>(bytes, word);
        case CiOperand::kWord: return TakeNumber<uint32_t>(bytes, word);
        case CiOperand::kText: return TakeText(bytes, word, script);
        case CiOperand::kShortDistance: return TakeReal<uint16_t>(bytes, word, !kIsAngle);
        case CiOperand::kDistance: return TakeReal<int32_t>(bytes, word, !kIsAngle);
        case CiOperand::kByteAngle: return TakeReal<int8_t>(bytes, word, kIsAngle);
        case CiOperand::kShortAngle: return TakeReal<int16_t>(bytes, word, kIsAngle);
    }
    return true;
}

bool IsOnTerrain(Vec2 place) {
    if (!MapIsLoaded()) return false;
    const Vec4 rect = MapGetRect();
    return place.x >= rect.x && place.y >= rect.y && place.x < rect.z && place.y < rect.w;
}

void DefinePosition(CiScript& script, const CinematicCommand& command) {
    const uint32_t token = command.operands[0];
    Vec3 point = {command.Real(1), command.Real(2), command.Real(3)};
    if (command.opcode == CiOpcode::kDefineGroundPosition) {
        if (!IsOnTerrain({point.x, point.y}))
            return LogPrintf(kLogProblem, "Position token %d is off the terrain", token);
        point.z = MapQueryTerrainAltitude({point.x, point.y}, 0);
    }
    script.positions[token] = point;
}

void Add(CiScript& script, const CinematicCommand& command) {
    if (command.track >= script.tracks.size()) script.tracks.resize(command.track + 1);
    CiScript::Track& track = script.tracks[command.track];
    if (script.commands.empty() || script.commands.back().track != command.track)
        track = {uint32_t(script.commands.size())};
    ++track.count;
    script.commands.push_back(command);
}

bool CinematicParseCommand(ByteCursor& bytes, bool hasGroups, CiScript& script) {
    uint32_t opcode;
    const CiCommandFormat* definition = TakeNumber<uint8_t>(bytes, opcode) ? CiCommandGet(opcode) : nullptr;
    if (!definition) return false;

    CinematicCommand command = {definition->opcode};
    if (definition->HasStartTime()) {
        int32_t ms;
        if (hasGroups && !TakeNumber<uint8_t>(bytes, command.group)) return false;
        if (!TakeNumber<uint8_t>(bytes, command.track) || !ByteCursorTake(bytes, ms)) return false;
        command.time = float(ms) * 0.001f;
    }
    for (size_t i = 0; i < command.operands.size(); ++i)
        if (!TakeOperand(bytes, definition->operands[i], command.operands[i], script)) return false;

    if (definition->HasStartTime())
        Add(script, command);
    else
        DefinePosition(script, command);
    return true;
}

}  // namespace

CiScript CinematicParse(ByteCursor bytes) {
    CiScript script;
    uint8_t hasGroups;
    bool isWhole = ByteCursorTake(bytes, hasGroups);
    while (isWhole && !bytes.empty()) isWhole = CinematicParseCommand(bytes, hasGroups, script);
    if (!isWhole) LogPrintf(kLogProblem, "Invalid cinematic script received");
    return script;
}

float CiWrapAngle(float radians) {
    const float rest = std::fmod(radians, kCiFullTurn);
    return rest > kCiHalfTurn ? rest - kCiFullTurn : rest < -kCiHalfTurn ? rest + kCiFullTurn : rest;
}
