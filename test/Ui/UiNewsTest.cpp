#include <chrono>
#include <filesystem>

#include "Engine/Archive/ExeFile.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Net/Client/Gc.h"
#include "Ui/Login/UiAnnounce.h"
#include "Ui/Login/UiLogin.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Ui/CodedText.h"

namespace {

// The archive has to be opened before the event context is created, and closed after the context has ended.
class Content {
public:
    Content() : m_archive(FileArchiveOpen(m_path.u16string().c_str(), kFileRead | kFileWrite)) {
        FileArchiveSetDefault(m_archive);
    }
    ~Content() {
        FileArchiveSetDefault(nullptr);
        HandleClose(m_archive);
        ExeFileWaitIo(1);
        std::filesystem::remove(m_path);
    }
    static void Write(uint32_t id, std::string_view text) {
        HFile file = FileOpenId(id, kFileWrite);
        FileSetData(file, text.data(), uint32_t(text.size()));
        HandleClose(file);
    }

private:
    const std::filesystem::path m_path =
        std::filesystem::temp_directory_path() / ("content." + std::to_string(getpid()) + ".dat");
    HArchive m_archive;
};

class UiNews : Content, public ControlTest {
protected:
    static std::string Headers(uint32_t language, int32_t region, std::chrono::sys_seconds time) {
        std::string headers;
        const auto seconds = uint32_t(time.time_since_epoch().count());
        for (const UiAnnouncement& news : UiAnnouncementsGet(language, region, seconds))
            headers += ReadCoded(news.header.c_str()) + ' ';
        return headers;
    }
    using Content::Write;
};

TEST_F(UiNews, ComeBackWithTheSeasonsAndWeeks) {
    using namespace std::chrono;
    const struct {
        sys_seconds time;
        const char* headers;
    } cases[] = {
        {sys_days(2025y / 10 / 20) + 12h, "(99855) (99853) (100073) (100061) "},
        {sys_days(2025y / 12 / 12) + 20h, "(100071) (100065) "},
        {sys_days(2025y / 12 / 12) + 20h + 1s, "(99859) (100071) (100065) "},
        {sys_days(2026y / 1 / 1) + 10h, "(99859) (100077) (100059) "},
        {sys_days(2026y / 1 / 2) + 20h, "(100077) (100059) "},
    };
    for (const auto& [time, headers] : cases) EXPECT_EQ(Headers(0, 0, time), headers);
}

TEST_F(UiNews, AreShownOnlyToPlayersWhomTheyConcern) {
    Write(10, R"(
[All]
header = "Hello, all"
[ChatFilter]
header = Filter
[Britain]
exact = LangEnglish  loceurope
header = Britain
[Alps]
exact = LocEurope
partial = "LangFrench LangGerman"
header = Alps
[Typo]
partial = LangEnglish LangElvish
header = Typo
)");
    const struct {
        uint32_t language;
        int32_t region;
        const char* headers;
    } cases[] = {
        {0, 2, "(8 Hello, all) (8 Britain) (100079) (100061) "},
        {3, 2, "(8 Hello, all) (8 Alps) (100079) (100061) "},
        {0, -1, "(8 Hello, all) (100079) (100061) "},
        {17, 40, "(8 Hello, all) (100079) (100061) "},  // newer servers may have more languages and regions
    };
    for (const auto& [language, region, headers] : cases)
        EXPECT_EQ(Headers(language, region, std::chrono::sys_days(std::chrono::year(2026) / 1 / 10)), headers);
}

TEST_F(UiNews, AreShownAsSoonAsTheyArrive) {
    HFrame panel = Make(UiMotdProc, 0, {0, 0, 360, 400});
    Step(500);
    EXPECT_EQ(FrameGetAlpha(panel), 0);

    const HFrame list = FrameGetChild(panel, 1);
    auto post = [&](GcPosted id) {
        const uint32_t region = 2;
        FrPosted posted = {uint32_t(id), 0, sizeof region, &region};
        FrameBroadcastCode(kFrPosted, &posted);
        Step(500);
        const HFrame first = CtlFrameListEnumItem(list, {kCtlListFirst}).frame;
        return ReadCoded(CtlTextMlGetTextBeforeMark(FrameGetChild(first, 1)).c_str());
    };
    EXPECT_NE(post(GcPosted::kLoginServerKnown), "(8 Today)");
    EXPECT_EQ(FrameGetAlpha(panel), 1);
    Write(10, "[Today]\nexact = LocEurope\nheader = Today\ntext = Something new\n");
    EXPECT_EQ(post(GcPosted::kMotdChanged), "(8 Today)");

    // A click folds the text away.
    const HFrame first = CtlFrameListEnumItem(list, {kCtlListFirst}).frame, text = FrameGetChild(first, 2);
    EXPECT_TRUE(FrameIsVisible(text));
    Click(FrameGetChild(first, 0), {8, 8});
    EXPECT_FALSE(FrameIsVisible(text));
}

TEST_F(UiNews, DontHideTheLicence) {
    constexpr uint32_t kAmerica = 1020000;
    Write(kAmerica, "One line.\r\n\r\nAnother line.");
    HFrame licence = Make(UiEulaProc, 0, {0, 0, 400, 400});
    Step();
    const HFrame lines = FrameGetChild(licence, 1);
    int count = 0;
    for (CtlListItem line = CtlFrameListEnumItem(lines, {kCtlListFirst}); line.frame; ++count)
        line.frame = FrameEnumChild(FrameGetParent(line.frame), FrEnum::kNext, line.frame);
    EXPECT_EQ(count, 3);
    CtlBtnActivate(FrameGetChild(licence, 2));
    EXPECT_EQ(TakeNotices(), "7:6=17");
    CtlBtnActivate(FrameGetChild(licence, 3));
    EXPECT_EQ(TakeNotices(), "");
}

}  // namespace
