#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "Base/rtl/Product.h"
#include "Base/rtl/Time.h"
#include "Engine/Event/EvtContext.h"
#include "Platform/ExeIo.h"

using namespace std::string_literals;

namespace {

// What the handlers saw, one word per event: its type and its data.
std::string s_seen;

void See(const EvtInfo& info, const void* data) {
    s_seen += std::to_string(uint32_t(info.type));
    if (info.type == EvtType::kMessage) {
        auto& message = *static_cast<const EvtMessage*>(data);
        s_seen += ':' + std::string(static_cast<const char*>(message.Data()), message.size);
    } else if (info.size == sizeof(EvtNumber)) {
        s_seen += ':' + std::to_string(static_cast<const EvtNumber*>(data)->value);
    }
    s_seen += info.origin & kEvtReplayed ? "r " : " ";
}

void Start(const EvtInfo& info, const void* data) {
    for (EvtType type : {EvtType::kElapsed, EvtType::kMessage, EvtType::kFrame, EvtType::kQuit,
                         EvtType::kReplayMismatch, EvtType::kKeyDown})
        EvtHandlerAdd(type, See);
    auto& start = *static_cast<const EvtStart*>(data);
    EXPECT_EQ(info.size, sizeof start + start.size);
    EXPECT_EQ(TimeGetMs(), start.startMs);
    EXPECT_EQ(TimeGetFileTime(), uint64_t(start.fileTime));
    s_seen += "start:" + std::string(static_cast<const char*>(start.Data()), start.size) + ' ';
}

bool Post(EvtContext* context, const std::string& text) {
    return EvtPost(context, 1, 2, text.data(), uint32_t(text.size()));
}

class EvtContexts : public ::testing::Test {
protected:
    void SetUp() override {
        EvtRegister();
        m_path = std::filesystem::temp_directory_path() / ("events." + std::to_string(getpid()));
    }
    void TearDown() override { std::filesystem::remove(m_path); }

    std::string ReadFile() {
        std::ifstream file(m_path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    void WriteFile(const std::string& bytes) { std::ofstream(m_path, std::ios::binary) << bytes; }

    std::string Step(EvtContext* context, uint32_t after) {
        s_seen.clear();
        m_now = context->lastStepMs + after;
        m_goesOn = EvtContextStep(*context, m_now);
        return s_seen;
    }

    std::filesystem::path m_path;
    uint32_t m_now = 0;
    bool m_goesOn = true;
};

TEST_F(EvtContexts, StepThroughTimeEventsAndFrame) {
    EvtContext* context = EvtContextCreate(Start, {"data", 4});
    EXPECT_TRUE(Post(context, "early"));
    EXPECT_EQ(Step(context, 0), "start:data 30:early ");
    EXPECT_EQ(Step(context, 7), "1:7 2:7 ");
    EXPECT_EQ(TimeGetMs(), m_now);
    EXPECT_EQ(Step(context, uint32_t(-5)), "1:0 2:0 ");
    EXPECT_EQ(Step(context, 3'000'000), "1:600000 2:600000 ");

    EvtHandler answer = [](const EvtInfo&, const void*) { Post(EvtGetContext(), "answer"); };
    EvtHandlerAdd(EvtType::kMessage, answer);
    Post(context, "question");
    EXPECT_EQ(Step(context, 1), "1:1 30:question 2:1 ");
    EvtHandlerRemove(EvtType::kMessage, answer);
    EXPECT_EQ(Step(context, 1), "1:1 30:answer 2:1 ");

    EvtQuitContext();
    EXPECT_FALSE(Post(context, "late"));
    EXPECT_EQ(Step(context, 1), "1:1 6 ");
    EXPECT_FALSE(m_goesOn);
}

std::string AsBytes(uint32_t value) { return {reinterpret_cast<const char*>(&value), sizeof value}; }

// A recording of three steps. The context starts in the first one, handles a message after 7 ms in the second, and a
// finished file request after 8 ms in the third.
const std::string kRecording = "rtve" + AsBytes(BuildNumber()) +
                               "\x84\x14\0tickticktime\4\0\0\0data"s
                               "\x81\7\0\0\0"s
                               "\x9E\xF\0\2\0\0\0\1\0\0\0\3\0\0\0abc"s
                               "\x82\7\0\0\0"s
                               "\xA4\0\0\0\0\0\0\0\0"s
                               "\x81\x8\0\0\0"s
                               "\xA3\5\0\0\0"s
                               "\x82\x8\0\0\0"s
                               "\xA4\0\0\0\0\0\0\0\0"s;

TEST_F(EvtContexts, RecordWhatTheyDispatch) {
    EvtContext* context = EvtContextCreate(Start, {"data", 4}, m_path.u16string().c_str());
    Step(context, 0);
    Post(context, "abc");
    Step(context, 7);
    EvtSignalRequest(context, 5);
    Step(context, 8);
    EvtContextEnd(*context);

    std::string file = ReadFile();
    ASSERT_EQ(file.size(), kRecording.size());
    EXPECT_EQ(file.replace(11, 12, "tickticktime"), kRecording);
    EXPECT_EQ(std::filesystem::status(m_path).permissions(), std::filesystem::perms(0600));
}

TEST_F(EvtContexts, ReplayARecordingStepByStep) {
    WriteFile(kRecording);
    EvtContext* context = EvtContextCreatePlayback(Start, m_path.u16string().c_str());
    EXPECT_EQ(Step(context, 100), "start:data 1:7r 30:abcr 2:7r ");
    EXPECT_TRUE(EvtIsPlayback());
    EXPECT_TRUE(EvtPost(context, 0, 1, "dropped", 7));
    Post(context, "kept");
    EvtQuit();  // ignored: a replay only ends when the recording does
    PropSet(kPropFileRequests, 5);
    EXPECT_EQ(Step(context, 100), "1:8r ");  // the request isn't finished yet
    EXPECT_EQ(Step(context, 100), "");
    EvtSignalRequest(context, 5);
    EXPECT_EQ(Step(context, 100), "30:kept 2:8r ");
    EXPECT_EQ(Step(context, 100), "");
    EXPECT_EQ(Step(context, 100), "6 ");
    EXPECT_FALSE(m_goesOn);
}

TEST_F(EvtContexts, ReportWhenAReplayDiffers) {
    WriteFile(kRecording);
    EvtContext* context = EvtContextCreatePlayback(Start, m_path.u16string().c_str());
    Step(context, 0);
    PropSet(kPropFileRequests, 5);
    EvtHandlerAdd(EvtType::kFrame, [](const EvtInfo& info, const void*) { info.checksums->checkB += 1; });
    EvtSignalRequest(context, 5);
    EXPECT_EQ(Step(context, 0), "1:8r 2:8r ");
    EXPECT_EQ(Step(context, 0), "7r ");
    EvtContextEnd(*context);
}

TEST_F(EvtContexts, ReplayWithoutARequestThatIsNotMadeAgain) {
    WriteFile(kRecording);
    EvtContext* context = EvtContextCreatePlayback(Start, m_path.u16string().c_str());
    Step(context, 0);
    PropSet(kPropFileRequests, 4);
    EXPECT_EQ(Step(context, 0), "1:8r 2:8r ");
    EvtContextEnd(*context);
}

TEST_F(EvtContexts, RefuseAFileThatIsNoRecording) {
    auto replay = [&] { EvtContextCreatePlayback(Start, m_path.u16string().c_str()); };
    EXPECT_EXIT(replay(), ::testing::ExitedWithCode(1), "Failed to open playback file '/");
    WriteFile("rtvf1234");
    EXPECT_EXIT(replay(), ::testing::ExitedWithCode(1), "Invalid playback file '/");
    WriteFile("rtve\1\0\0\0"s);
    EXPECT_EXIT(replay(), ::testing::ExitedWithCode(1),
                "Incorrect build id .*: found 1, expected " + std::to_string(BuildNumber()));
}

TEST(EvtRecords, EndWhereTheyAreCutOrMakeNoSense) {
    struct {
        std::string bytes;
        size_t whole;
    } cases[] = {
        {"\x81\0\0\0\0"s
         "\x9E"s,
         5},  // the size is missing
        {"\x81\0\0\0\0"s
         "\x81\0\0"s,
         5},  // the data is cut short
        {"\x81\0\0\0\0"s
         "\x9E\x10\0"s +
             std::string(15, 0),
         5},                                                  // less data than its size says
        {"\x9E\xC\0"s + std::string(8, 0) + "\1\0\0\0"s, 0},  // a message that claims too much data
        {"\x9E\4\0\0\0\0\0"s, 0},                             // too short for a message
        {"\x6"s
         "\x7F"s
         "\x6"s,
         1},  // there is no such type
    };
    for (const auto& [bytes, whole] : cases) {
        EvtCursor cursor = std::as_bytes(std::span(bytes));
        for (EvtRecord record; EvtRecordRead(cursor, record);) {
        }
        EXPECT_EQ(bytes.size() - cursor.size(), whole) << &bytes - &cases[0].bytes;
    }
}

TEST(EvtRecords, StopWhenTheRecorderIsFull) {
    EvtRecorder recorder;
    recorder.limit = 10;
    EvtNumber elapsed{7};
    EvtRecord record{.type = EvtType::kElapsed, .isFromLiveSession = true, .size = sizeof elapsed, .data = &elapsed};
    EXPECT_TRUE(EvtRecorderAdd(recorder, record));
    EXPECT_TRUE(EvtRecorderAdd(recorder, record));
    EXPECT_FALSE(EvtRecorderAdd(recorder, record));
}

}  // namespace
