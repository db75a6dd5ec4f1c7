#include <gtest/gtest.h>

#include "test/Engine/Sound/Mp3/Mp3Sample.h"

namespace {

using Samples = std::vector<int16_t>;

Samples Decode(const Mp3Bytes& file, decltype(&Mp3DecodeOurs) decoder = Mp3DecodeOurs) {
    Samples samples(200000);
    samples.resize(decoder(file, samples));
    return samples;
}

int Loudest(const Samples& samples) {
    int loudest = 0;
    for (int16_t sample : samples) loudest = std::max(loudest, std::abs(sample));
    return loudest;
}

void ExpectLikeTheirs(const Mp3Bytes& file) {
    const Samples ours = Decode(file), theirs = Decode(file, Mp3DecodeTheirs);
    ASSERT_EQ(ours.size(), theirs.size());
    EXPECT_GT(Loudest(ours), 3000);
    int largest = 0;
    for (size_t i = 0; i < ours.size(); ++i) largest = std::max(largest, std::abs(ours[i] - theirs[i]));
    EXPECT_LE(largest, 2);
}

// Returns frames in mono, at 44.1 kHz.
Mp3Bytes SilentFrames(int count) {
    Mp3Bytes file;
    for (int i = 0; i < count; ++i) {
        file.insert(file.end(), {0xFF, 0xFB, 0x10, 0xC0});
        file.resize(file.size() + 100);
    }
    return file;
}

// Returns the position of each frame's header, in a file without CRCs.
std::vector<size_t> FindFrames(const Mp3Bytes& file) {
    std::vector<size_t> starts = {0};
    ByteCursor rest = file;
    for (Mp3Frame frame; Mp3FindFrame(rest, nullptr, frame); starts.push_back(file.size() - rest.size()))
        rest = rest.subspan(frame.mainDataBytes);
    starts.pop_back();
    return starts;
}

class Mp3Rate : public testing::TestWithParam<uint32_t> {};
INSTANTIATE_TEST_SUITE_P(All, Mp3Rate, testing::Values(8000, 11025, 12000, 16000, 22050, 24000, 32000, 44100, 48000));

TEST_P(Mp3Rate, DecodesAsLibmpg123Does) {
    const uint32_t rate = GetParam(), low = rate < 32000 ? 16 : 48, high = rate < 16000 ? 64 : rate < 32000 ? 160 : 320;
    const SoundEncoding encodings[] = {
        {rate, 1, low},
        {rate, 1, high, SoundEncoding::kConstant, false, true},
        {rate, 2, 2 * low, SoundEncoding::kConstant, true},
        {rate, 2, high, SoundEncoding::kAverage, false},
        {rate, 2, high, SoundEncoding::kVariable, true, true},
    };
    for (const SoundEncoding& encoding : encodings) {
        SCOPED_TRACE(&encoding - encodings);
        const Mp3Bytes file = Mp3MakeMusic(encoding, 16000);
        Mp3State state;
        const std::optional<Mp3Format> format = Mp3Open(state, file);
        ASSERT_TRUE(format);
        EXPECT_EQ(format->rate, rate);
        EXPECT_EQ(format->channels, encoding.channels);
        ExpectLikeTheirs(file);
    }
}

// The encoder never uses intensity stereo, but decoders do if the headers say so.
TEST(Mp3, ReadsIntensityStereo) {
    for (uint8_t extension : {0x10, 0x30}) {
        Mp3Bytes file = Mp3MakeMusic({44100, 2, 64}, 16000);
        for (size_t start : FindFrames(file)) file[start + 3] = 0x40 | extension;
        ExpectLikeTheirs(file);
    }
}

// The encoder never makes mixed blocks. If a block's low bands have no scale factors, it can be marked as mixed without
// moving any other bit.
TEST(Mp3, ReadsMixedBlocks) {
    Mp3Bytes file = Mp3MakeMusic({44100, 1, 320}, 40000);
    int mixed = 0;
    for (size_t start : FindFrames(file)) {
        ByteCursor rest = ByteCursor(file).subspan(start);
        Mp3Frame frame;
        Mp3FindFrame(rest, nullptr, frame);
        for (size_t index = 0; index < 2; ++index) {
            const Mp3Granule& granule = frame.granules[index][0];
            if (granule.block != Mp3Block::kShort || granule.scaleCompress > 3) continue;
            const size_t flag = 8 * start + 86 + 59 * index;
            file[flag / 8] |= 0x80 >> flag % 8;
            ++mixed;
        }
    }
    EXPECT_GT(mixed, 0);
    ExpectLikeTheirs(file);
}

TEST(Mp3, FullScaleComesOutFullScale) {
    std::vector<float> tone(20000);
    for (size_t i = 0; i < tone.size(); ++i) tone[i] = std::sin(float(i) * 0.1f);
    const std::string bytes = SoundEncode(tone, {44100, 1, 320}).bytes;
    EXPECT_GT(Loudest(Decode({bytes.begin(), bytes.end()})), 32500);
}

TEST(Mp3, AFileCutOutOfALongerOnePlaysFromItsFirstWholeFrame) {
    const Mp3Bytes whole = Mp3MakeMusic({44100, 1, 48}, 30000);
    const Samples all = Decode(whole), cut = Decode({whole.begin() + ptrdiff_t(FindFrames(whole)[3]), whole.end()});
    ASSERT_LT(cut.size(), all.size() - 3 * 1152);  // at least one frame needs data from before the cut
    ASSERT_GT(cut.size(), 15000u);
    EXPECT_TRUE(std::equal(cut.end() - 10000, cut.end(), all.end() - 10000));
}

TEST(Mp3, PassesOverWhatIsNoFrameOfItsKind) {
    const struct {
        Mp3Bytes between;
        size_t frames;
    } cases[] = {
        {{}, 4},
        {{0xFF, 0xFD, 0x10, 0xC0}, 4},  // Layer II
        {{0xFF, 0xFB, 0x14, 0xC0}, 4},  // another rate
        {{0xFF, 0xFB, 0x10, 0x00}, 4},  // stereo
        {{0xFF, 0xFB, 0xF0, 0xC0}, 4},  // no bit rate
        {Mp3Bytes(4000), 4},
        {Mp3Bytes(4097), 2},
    };
    for (const auto& [between, frames] : cases) {
        Mp3Bytes file = SilentFrames(4);
        file.insert(file.begin() + 208, between.begin(), between.end());
        EXPECT_EQ(Decode(file), Samples(frames * 1152)) << between.size();
    }
    Mp3Bytes late = SilentFrames(1);
    late.insert(late.begin(), 4097, 0);
    Mp3State state;
    EXPECT_FALSE(Mp3Open(state, late));
}

TEST(Mp3, LosesAFrameThatHasNoRoom) {
    const Mp3Bytes file = SilentFrames(2);
    Mp3State state;
    Mp3Open(state, file);
    uint8_t out[2304];
    std::span<uint8_t> small(out, 1000), enough(out);
    EXPECT_EQ(Mp3Decode(state, small), Mp3Result::kNoRoom);
    EXPECT_EQ(Mp3Decode(state, enough), Mp3Result::kDecoded);
    EXPECT_EQ(Mp3Decode(state, enough), Mp3Result::kEnd);
}

}  // namespace
