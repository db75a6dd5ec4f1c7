#include <gtest/gtest.h>
#include <turbojpeg.h>

#include <memory>
#include <vector>

#include "Host/HostJpeg.h"

namespace {

TEST(HostJpeg, WritesWhatOthersRead) {
    constexpr int kWidth = 32, kHeight = 16;
    std::vector<uint32_t> pixels(kWidth * kHeight);
    auto* bytes = reinterpret_cast<uint8_t*>(pixels.data());
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = i % kWidth < kWidth / 2 ? 0x00FF0000 : 0x000000FF;
    Array<uint8_t> file;
    ASSERT_TRUE(HostJpegEncode(bytes, kWidth, kHeight, 95, file));

    std::unique_ptr<void, int (*)(tjhandle)> decoder(tjInitDecompress(), tjDestroy);
    ASSERT_EQ(tjDecompress2(decoder.get(), file.Data(), file.Count(), bytes, kWidth, 0, kHeight, TJPF_BGRX, 0), 0);
    EXPECT_NEAR(bytes[4 * 4 + 2], 255, 8);  // red on the left
    EXPECT_NEAR(bytes[4 * 4], 0, 8);
    EXPECT_NEAR(bytes[28 * 4], 255, 8);  // blue on the right
    EXPECT_NEAR(bytes[28 * 4 + 2], 0, 8);

    std::vector<uint8_t> wide(65501 * 4);
    EXPECT_FALSE(HostJpegEncode(wide.data(), 65501, 1, 95, file));
}

}  // namespace
