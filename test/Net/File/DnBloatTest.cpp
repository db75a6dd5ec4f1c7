#include <gtest/gtest.h>

#include <string_view>

#include "Net/File/DnBloat.h"

namespace {

DnBloatBytes Bytes(std::string_view text) { return {reinterpret_cast<const uint8_t*>(text.data()), text.size()}; }

// Expands the test's own format by adding a '+'. If the caller passes a job, this takes three calls instead of one.
bool Expand(uint32_t, DnBloatBytes data, Array<uint8_t>& out, DnBloatJob* job) {
    static int s_steps;
    if (job && s_steps < 2) {
        *job = &++s_steps;
        return true;
    }
    if (job) *job = nullptr;
    if (data.size() == 4) return false;
    out.Append(data);
    out.Add(uint8_t('+'));
    return true;
}

std::string Bloat(std::string_view text, DnBloatJob* job = nullptr) {
    Array<uint8_t> out;
    if (!DnBloatFile(7, Bytes(text), out, job)) return "failed";
    return {out.begin(), out.end()};
}

}  // namespace

TEST(DnBloat, ContentIsExpandedByTheOwnerOfItsFormat) {
    for (DnBloatKind kind : {DnBloatKind::kTexture, DnBloatKind::kTerrainTexture}) DnBloatSetExpander(kind, Expand);
    EXPECT_EQ(Bloat("VTEX1"), "VTEX1+");
    EXPECT_EQ(Bloat("VTEX"), "failed");
    EXPECT_EQ(Bloat("VTTX"), "");  // the game can read small terrain textures as they are
    EXPECT_EQ(Bloat("VTE"), "");
    for (const char* unexpected : {"ffvt\x01", "ffvt\x04", "ffvt\x06", "ffvt\x07"}) EXPECT_EQ(Bloat(unexpected), "");

    DnBloatJob job = nullptr;
    for (int step = 0; step < 2; ++step) {
        EXPECT_EQ(Bloat("VTEX1", &job), "");
        EXPECT_NE(job, nullptr);
    }
    EXPECT_EQ(Bloat("VTEX1", &job), "VTEX1+");
    EXPECT_EQ(job, nullptr);
}

TEST(DnBloat, OnlyMapsNeedTheMainThread) {
    EXPECT_EQ(DnBloatNeedsMainThread(Bytes("ffvt\x03")), kDnBloatMainThread | kDnBloatHeavy);
    EXPECT_EQ(DnBloatNeedsMainThread(Bytes("ffvt\x02")), 0u);
}
