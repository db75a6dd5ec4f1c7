#include "Net/Client/MsMsg.h"

namespace {

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<369, Drop, U8>,  // the map's state
    R<370, Drop>,      // the tournaments follow
    R<371, Drop>,      // the tournaments are complete
    R<372, Drop, U32, U8, Times<6, U32>, Times<5, U8>, Times<5, U16>, U32, U8, U8, U32, U8>,  // a tournament
    R<373, Drop, U32>,                                                                        // a tournament is gone
    R<374, Drop, U32>,  // a tournament's players are gone
    R<375, Drop, U32, U8, Times<6, U32>, Times<5, U8>, Times<5, U16>, U32, U8, U8, U32, U8>,  // a tournament anew
    R<376, Drop, U32, U16, U8, Str<64>>,  // a date: tournament, kind, value, name
    R<377, Drop, U32, U16>,               // a date is cancelled: tournament, kind
    R<378, Drop, U32, U16, U8, Str<64>>,  // a date has changed: tournament, kind, value, name
    // a player of a tournament
    R<379, Drop, U16, Str<64>, Str<6>, U16, Times<4, U8>, U16, U16, Times<4, U8>, U16, U16, Times<3, U32>, U8>,
    R<380, Drop, U32, U16, U8>,                                       // those players belong to: tournament, row, value
    R<381, Drop, U8>,                                                 // the text is complete: show it in this colour
    R<382, Drop>,                                                     // the text is complete: hand it to the interface
    R<383, Drop, U8, U8, U8, U8>,                                     // the account has changed
    R<384, Drop, Str<20>>,                                            // the own character's name
    R<385, Drop>,                                                     // the clock is gone
    R<386, Drop, U32>,                                                // the clock's time, ms
    R<387, Drop, Str<122>, U8, U32, U32>,                             // a clock: text, flags, time and limit in ms
    R<388, Drop, U32>,                                                // the clock stops at this time
    R<389, Drop, Str<122>, U8>,                                       // the clock's text and flag
    R<390, Drop, U32>,                                                // a number for the next announcement
    R<391, Drop, Blob<16>, Str<20>, U16, Bytes<1024>>,                // a character was made: key, name, map, summary
    R<392, Drop>,                                                     // no map yet: a character is to be made
    R<393, Drop>,                                                     // the character can be made now
    R<394, Drop, U32>,                                                // no character was made: why
    R<395, Drop, U8>,                                                 // a value to show
    R<396, Drop, U16>,                                                // no known effect
    R<397, Drop>,                                                     // maps have to be up to date
    R<398, Drop, U16, U16, U32>,                                      // the sky changes: from, to, ms
    R<399, Drop, U8, U32>,                                            // an announcement: kind, member
    R<400, Drop, U16>,                                                // back to another map
    R<401, Drop, U16, U8, U8, U8, U32, Str<64>, Repeat<8, Str<20>>>,  // a feat: board, place, score, text, names
    R<402, Drop, U16, U8>,                                            // a board of feats is complete: category, board
    R<403, Drop, U8>,                                                 // a mode of the map
    R<404, Drop, U32, Point, U16, U8, U8>,  // where the own character starts: map file, point, plane, direction, value
    R<405, Drop, Bytes<1024>>,              // a piece of the maps' file lists
    R<406, Drop, U8, U16, U32>,             // a map's file list is complete: kind, map, version
    R<407, Drop, U8>,                       // the file list's next step
    R<408, Drop, OwnPlayer, U16, U8, U32, U8, U8>,  // a map: player, map, kind, district, region, observer
    R<409, Drop, U16>,                              // the music's mood
    R<410, Drop, Str<122>>,                         // a text for the party
    R<411, Drop, U32, U16, U16, U8, U8, U8, Repeat<2, U8, U8, Times<5, U8>, U16, U8, Str<48>>>,  // a match to watch
    R<412, Drop>,                                                                                // all matches are told
    R<413, Drop, Repeat<16, U16, U32>>,                            // the versions of maps: map, version
    R<414, Drop, U8, Str<122>, Str<122>, U8, U32, U32, U32, U32>,  // a progress bar: index, texts, kind, values
    R<415, Drop, U8>,                                              // a progress bar is gone
    R<416, Drop, U8, U8, U32, U32, U32, U32>,  // a progress bar moves: index, kind, rate, value, displays
    R<417, Drop, U8, Str<122>, Str<122>>,      // a progress bar's texts
    R<418, Drop, OwnPlayer, U16, U8, U32, U8, U8, U32, Point, U16, U8, U8, Str<20>>,  // a map entered at once
    R<419, Drop, Blob<24>, U32, U8, U16, U8, U32>,  // on to another server: address, value, region, map, flag, key
    R<420, Drop, U8, U8, U32, Str<122>, U32, Str<122>, U32, U8, U8>,  // a score with a clock
    R<421, Drop, U8>,                                                 // the score is gone
    R<422, Drop, U8, U32>,                                            // the score's clock starts again
    R<423, Drop, U8, U32>,                                            // the score's clock stops
    R<424, Drop, U8>,                                                 // fireworks
    R<425, Drop, U32>,                                                // files may be announced: value
    R<426, Drop, U16, U32, U32, Str<20>>,                             // a member's numbers: member, two values, name
    R<427, Drop, U16, U32, U8, U8, U8, Str<20>>,  // a member of the mission: member, key, three values, name
    R<428, Drop, U16, Times<5, U8>, U16, U8, U32, U32, Str<32>, Str<6>>,  // a member's guild: cape, values, name, tag
    R<429, Drop, Str<122>>,                                               // a piece of the next text
    R<430, Drop, U32>,                                                    // the district's number
    R<431, Drop, U16, U8, U32>,  // a summary of the map is due: map, unused, value
};

}  // namespace

void MsMsgRegister() { MsgChannelRegister(kGameChannel, MissionSends::kRows, kReceives); }
