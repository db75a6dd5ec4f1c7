// The messages about maps, missions and tournaments that the client sends to the game server. The comments name the
// fields.
#pragma once

#include "Const/ConstMission.h"
#include "Net/Client/GameMsg.h"

enum MsSend : uint16_t {
    kMsSendFilesArrived = 139,
    kMsSendReadyWithoutMap = 140,
    kMsSendReadyToCreate = 141,
    kMsSendCreate = 142,
    kMsSendMapFailed = 143,
    kMsSendListFeats = 144,
    kMsSendObserve = 145,
    kMsSendListMatches = 147,
    kMsSendMapLoaded = 148,
    kMsSendReady = 149,
    kMsSendUpToDateMaps = 150,
    kMsSendListFiles = 151,
    kMsSendTextLanguage = 152,
    kMsSendSpeechLanguage = 153,
    kMsSendListParties = 154,
};

namespace MsgTable {

using MapId = Below<kConstMaps, U16>;

using MissionSends = SendTable<S<kMsSendFilesArrived>,                    //
                               S<kMsSendReadyWithoutMap>,                 //
                               S<kMsSendReadyToCreate>,                   //
                               S<kMsSendCreate, Str<20>, FixedBytes<8>>,  // name, looks
                               S<kMsSendMapFailed>,                       //
                               S<kMsSendListFeats, U16, U8>,              // category, board
                               S<kMsSendObserve, U32>,                    // match
                               S<kMsSendListMatches>,                     //
                               S<kMsSendMapLoaded, FixedBytes<16>>,       // zeros
                               S<kMsSendReady, U8, U8>,                   // the languages of texts and speech
                               S<kMsSendUpToDateMaps, Bytes<112>>,    // a bit for each map whose files are up to date
                               S<kMsSendListFiles, U16>,              // map
                               S<kMsSendTextLanguage, U8>,            // language
                               S<kMsSendSpeechLanguage, U8>,          // language
                               S<kMsSendListParties, U32, U16, U8>>;  // tournament, list, known version

}  // namespace MsgTable

template <MsSend Id, class... Values>
void MsMsgSend(const Values&... values) {
    GameMsgSend<MsgTable::MissionSends, Id>(values...);
}
