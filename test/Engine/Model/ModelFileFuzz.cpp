// No model file may end the program. Random bytes would hardly ever get far, so the input says how to damage a good
// file: which file, and then which words to put where. The input may also be a whole file.
#include "test/Engine/Model/ModelFixture.h"
#include "test/Engine/Model/ModelTrial.h"

namespace {

std::vector<std::string> MakeGoodFiles() {
    ModelRecords everything = MakeTestModel();
    AddTrialExtras(everything);
    return {ModelWriteCompactFile(everything), ModelCompile(kTestPiece)};
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static ModelTrial& s_trial = []() -> ModelTrial& {
        auto* trial = new ModelTrial;
        std::atexit([] { delete &s_trial; });
        return *trial;
    }();
    static const std::vector<std::string> s_good = MakeGoodFiles();
    if (size == 0 || RiffGetType({data, size})) return s_trial.Try({data, size}), 0;

    std::vector<uint8_t> file(s_good[data[0] % s_good.size()].begin(), s_good[data[0] % s_good.size()].end());
    struct [[gnu::packed]] Damage {
        uint16_t place;
        uint8_t size;
        uint32_t word;
    } damage;
    for (ByteCursor rest(data + 1, size - 1); ByteCursorTake(rest, damage);) {
        const uint32_t word = damage.word;
        std::memcpy(&file[damage.place % (file.size() - sizeof word)], &word, damage.size % sizeof word + 1);
    }
    s_trial.Try(file);
    return 0;
}
