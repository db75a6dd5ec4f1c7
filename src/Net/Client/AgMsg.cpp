#include "Net/Client/AgMsg.h"

namespace {

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<31, Drop, U32>,  // the clock's tick: ms since the last
    R<32, Drop, U32>,  // the clock's time
    // An agent appears: agent, looks, kind, flags, place, plane, facing and its mode, speed and a factor, radius, side,
    // inner radius; when it arrives, stops turning and was there; detours, velocity, goal, target, next corner.
    R<33, Drop, Agent, U32, U8, U8, Point, U16, Point, U8, Float, Float, Float, U32, Float, U32, U32, U32, U32, Point,
      Point, U16, Agent, Point, U16>,
    R<34, Drop, Agent>,                          // an agent is gone
    R<35, Drop, Agent, U32>,                     // an agent is announced: agent, value; agent 0: all are gone
    R<36, Drop, Agent, U32>,                     // does the place agree: agent, its checksum
    R<37, Drop, Agent, U32>,                     // an agent's looks
    R<38, Drop, Agent, Point, U8>,               // an agent faces a way: agent, direction, mode
    R<39, Drop, Agent, U8>,                      // an agent's flags
    R<40, Drop, Agent, Float>,                   // an agent's speed
    R<41, Drop, Agent>,                          // an agent stops
    R<42, Drop, Agent, Point, U16, U16>,         // an agent moves: agent, goal, plane, parameter
    R<43, Drop, Agent, Point, U16, U16, Agent>,  // an agent moves to another: agent, goal, plane, parameter, target
    R<44, Drop, Agent, Float, U8>,               // how an agent moves: agent, factor, mode
    R<45, Drop, Agent, Point, U16>,              // an agent is somewhere else: agent, place, plane
    R<46, Drop, Agent>,                          // an agent stops turning
    R<47, Drop, Agent, U32, U32>,                // an agent turns: agent, angle and rate as floats
    R<48, Drop, Agent, U32>,                     // an agent's side
};

}  // namespace

void AgMsgRegister() { MsgChannelRegister(kGameChannel, AgentSends::kRows, kReceives); }
