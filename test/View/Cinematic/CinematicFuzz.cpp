// Plays arbitrary bytes as a script to its end. The camera must always get a valid view.
#include <cmath>

#include "Base/rtl/Prop.h"
#include "Client/AgentViews.h"
#include "Client/Mission/MsCli.h"
#include "View/Cinematic/Cinematic.h"

namespace {

struct OneCharacter : AgentViews {
    bool AvAgentIsValid(AgentId agent) override { return agent == 1; }
} s_views;

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static PropContext* const s_context = (TextRegister(), MsCliRegister(), SetViews(&s_views), PropContextCreate(0));
    PropContextSetCurrent(s_context);

    Cinematic cinematic({data, size});
    for (uint32_t token : {0, 1}) cinematic.AddCharacterToken(token, token, TextEncodeId(3));
    cinematic.Begin();
    for (uint32_t track : {0, 1, 2, 1, 255}) {
        cinematic.StartCommandTrack(track);
        for (float seconds : {0.f, 0.1f, 60.f, 1e6f}) {
            const CinematicView view = cinematic.Advance(seconds);
            EdCheck(std::isfinite(Vec3LengthSquared(view.eye)) && view.fieldOfView > 0);
        }
    }
    cinematic.UndoSoundFades();
    TextBufferRelease();
    return 0;
}
