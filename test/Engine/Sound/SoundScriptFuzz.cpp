// Runs arbitrary bytes as a script's code, and loads them as a script's file. A script can play a sound, a missing file
// and itself.

#include "test/Engine/Sound/SoundStage.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static SoundStage s_stage;
    static const FileName s_tone = s_stage.PutTone(10, 0.05f), s_recursive = s_stage.PutScript(11, "wait 99; play 11");
    static const FileName s_rooms = s_stage.Put(3, "[hall]\n");
    SndLoadEnvironments(s_rooms);
    s_stage.Start(SndDeviceType::kMute);
    s_stage.log.clear();

    std::vector<uint8_t> file = {'f', 'f', 'v', 't', 8};
    if (size % 4 == 0) file.insert(file.end(), data, data + size);
    Owned riff(RiffOpen(kRiffWritable, file));
    if (size % 4) {
        for (const FileName& name : {s_tone, s_recursive, FileIdToName(12)})
            file.insert(file.end(), reinterpret_cast<const uint8_t*>(name.text),
                        reinterpret_cast<const uint8_t*>(name.text + 3));
        RiffBeginChunk(riff, 1).Append(ByteCursor(file).subspan(5));
        RiffEndChunk(riff, 1);
        Array<uint8_t>& code = RiffBeginChunk(riff, 2);
        // Fills the stack with numbers that are in range, because random code seldom does.
        for (uint8_t i = 0; i < 20; ++i)
            code.Append(std::array<uint8_t, 5>{2, uint8_t(data[i % size] % (i % 2 ? 3 : 101))});
        code.Append(ByteCursor(data, size));
        RiffEndChunk(riff, 2);
    }
    Owned context(SndScriptContextCreate(Owned(SndScriptCodeLoad(s_recursive, riff)), {}));
    for (int run = 0; run < 4 && SndScriptRun(context); ++run) s_stage.Pass(1, 1);
    context.Reset();
    SndShutdown();
    return 0;
}
