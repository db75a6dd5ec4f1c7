#include <gtest/gtest.h>

#include "sample/pack/Sound.h"

namespace {

TEST(Sound, SaysWhichLineMakesNoSense) {
    const struct {
        const char* source;
        const char* error;
    } cases[] = {
        {"", "it has no length"},
        {"format 22050 0 48", "line 1: MP3 has no such format"},
        {"format 0 1 48", "line 1: MP3 has no such format"},
        {"length 601", "line 1: no time may be longer than ten minutes"},
        {"length 1\nscatter 4000000000", "line 2: a sound can't be repeated that often"},
        {"length 1\nnotes C4 H4", "line 2: no such note: H4"},
        {"length 1\nlevel 9\nnotes C4", "it is too loud"},
    };
    for (const auto& [source, error] : cases) try {
            SoundSynthesize(source);
            ADD_FAILURE() << source;
        } catch (const std::exception& found) {
            EXPECT_STREQ(found.what(), error);
        }
}

}  // namespace
