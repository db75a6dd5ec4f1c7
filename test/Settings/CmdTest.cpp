#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <string>

#include "Engine/Archive/ExeFile.h"
#include "Settings/Cmd.h"

namespace {

enum Id : uint32_t { kMute, kNoSound, kSndAsio, kSndFastBuf, kFps, kEmail };
constexpr CmdRow kTable[] = {
    {u"mute", kMute},
    {u"nosound", kNoSound},
    {u"sndasio", kSndAsio},
    {u"sndfastbuf", kSndFastBuf},
    {u"fps", kFps, CmdType::kUInt},
    {u"email", kEmail, CmdType::kString},
};

TEST(Cmd, ReadsOptionsInEveryWayOfWritingThem) {
    constexpr int kNoError = -1;
    struct {
        const char16_t* line;
        std::map<uint32_t, uint32_t> values;  // all others stay 0
        int error = kNoError;
        const char16_t* email = u"";
    } cases[] = {
        {u"-fps 60", {{kFps, 60}}},
        {u"-fps=60", {{kFps, 60}}},
        {u"-fps:60", {{kFps, 60}}},
        {u"/fps60", {{kFps, 60}}},
        {u"--fps=60", {{kFps, 60}}},
        {u"-fps=0x3C", {{kFps, 60}}},
        {u"-fps=60x", {{kFps, 60}}, int(CmdError::kInvalidValue)},
        {u"-mute-", {}},
        {u"-mute+", {{kMute, 1}}},
        {u"-MUTE -mute", {{kMute, 1}}},
        {u"-muteX", {{kMute, 1}}, int(CmdError::kInvalidArgument)},
        {u"-mu", {}, int(CmdError::kInvalidArgument)},
        {u"-mutenosound", {{kMute, 1}, {kNoSound, 1}}},
        {u"-mute/nosound", {{kMute, 1}, {kNoSound, 1}}},
        {u"-sndasiofastbuf", {{kSndAsio, 1}, {kSndFastBuf, 1}}},
        {u"- -mute", {{kMute, 1}}},
        {u"stray -mute", {}, int(CmdError::kTooMany)},
        {u"-email \"a b\" -mute", {{kMute, 1}}, kNoError, u"a b"},
        {u"-email= \"a b\"", {}, int(CmdError::kTooMany)},
        {u"@no-such-file", {}, int(CmdError::kInvalidFile)},
    };
    for (const auto& [line, values, error, email] : cases) {
        SCOPED_TRACE(testing::Message() << std::string(line, line + std::u16string_view(line).size()));
        HCmdParser parser = CmdParserCreate(kTable);
        int firstError = kNoError;
        CmdParse(
            parser, line,
            [](const char16_t*, CmdError kind, const char16_t*, const char16_t*, UserWord user) {
                int& first = *reinterpret_cast<int*>(user);
                if (first == kNoError) first = int(kind);
            },
            nullptr, UserWord(&firstError));
        EXPECT_EQ(firstError, error);
        for (uint32_t id : {kMute, kNoSound, kSndAsio, kSndFastBuf, kFps})
            EXPECT_EQ(CmdGetValue(parser, id), values.contains(id) ? values.at(id) : 0) << id;
        EXPECT_EQ(std::u16string(reinterpret_cast<const char16_t*>(CmdGetValue(parser, kEmail))), email);
        HandleClose(parser);
    }
}

TEST(Cmd, ReadsOptionsFromFilesButNotForever) {
    char folder[] = "/tmp/cmd.XXXXXX";
    ASSERT_TRUE(mkdtemp(folder));
    const std::string options = folder + std::string("/options"), loop = folder + std::string("/loop");
    std::ofstream(options) << "-mute\r\n-fps 30";
    std::ofstream(loop) << "-nosound @" << loop;
    auto parse = [](HCmdParser parser, const std::string& path) {
        std::u16string line = u"@" + std::u16string(path.begin(), path.end());
        return CmdParse(parser, line.c_str(), nullptr);
    };

    HCmdParser parser = CmdParserCreate(kTable);
    EXPECT_TRUE(parse(parser, options));
    EXPECT_EQ(CmdGetValue(parser, kMute), 1u);
    EXPECT_EQ(CmdGetValue(parser, kFps), 30u);
    EXPECT_FALSE(parse(parser, loop)) << "the file names itself";
    EXPECT_EQ(CmdGetValue(parser, kNoSound), 1u);
    HandleClose(parser);
    ExeFileWaitIo(1);
    std::filesystem::remove_all(folder);
}

}  // namespace
