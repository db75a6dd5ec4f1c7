#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "Base/rtl/Product.h"
#include "Platform/OsUrl.h"

namespace {

TEST(OsUrl, BuildsTheAddressOfEveryKindOfPage) {
    struct {
        uint32_t language, page;
        const char *site, *path;
    } cases[] = {
        {0, 17, kGameSite, "/support/support.html"},
        {3, 17, kGameSite, "/support/support-de.html"},
        {8, 21, kGameSite, "/herald/default.php?id=2&lang=jpn"},
        {12, 51, kGameSite, "/herald/default.php?id=23&lang=en"},
        {3, 11, kAccountSite, "/ResetPassword"},
        {3, 18, kHelpSite, "/answer?p_faqid=2536"},
        {10, 18, kHelpSite, "/answer?p_faqid=4401"},
        {8, 18, kPublisherSite, "/account/forget_pw.aspx"},
        {8, 20, kWikiSite, "/wiki/Main_Page"},
    };
    for (const auto& [language, page, site, path] : cases) {
        OsUrlSetLanguage(language);
        EXPECT_EQ(OsUrlBuild(page), std::string(site) + path);
    }
    EXPECT_EQ(OsUrlBuild(20, "Armor"), std::string(kWikiSite) + "/wiki/Armor");
    EXPECT_EQ(OsUrlOpenSearch(u"a b-c \u00E9"), std::string(kWikiSite) + "/wiki/?search=a+b%2Dc+%C3%A9");
    for (uint32_t page : {0, 52}) EXPECT_EXIT(OsUrlBuild(page), ::testing::ExitedWithCode(1), "");
    EXPECT_EXIT(OsUrlBuild(17, "x"), ::testing::ExitedWithCode(1), "");
}

// The desktop's opener accepts far more than web addresses, so it must never get anything else.
TEST(OsUrl, OpensWebAddressesAndDocumentsOnly) {
    char name[] = "/tmp/url-XXXXXX";
    const std::string folder = mkdtemp(name), pipe = folder + "/opened";
    mkfifo(pipe.c_str(), 0600);
    std::ofstream(folder + "/xdg-open") << "#!/bin/sh\nprintf '%s\\n' \"$#\" \"$1\" > " << pipe << "\n";
    std::filesystem::permissions(folder + "/xdg-open", std::filesystem::perms::owner_all);
    std::ofstream(folder + "/a report.log") << "text";
    setenv("PATH", (folder + ":" + getenv("PATH")).c_str(), 1);
    auto opened = [&] {
        std::ifstream stream(pipe);
        std::string count, what;
        std::getline(stream, count);
        std::getline(stream, what);
        return count == "1" ? what : "not one argument";
    };

    for (const char* refused : {"file:///bin/sh", "-x", "a; b", "", "https", "javascript:1", "http://a b"})
        EXPECT_FALSE(OsUrlShellOpen(refused)) << refused;
    for (const char16_t* refused : {u"/bin/sh", u"a report.log", u"/tmp", u"/dev/null", u"/nowhere"})
        EXPECT_FALSE(OsUrlShellOpenW(refused));

    EXPECT_TRUE(OsUrlShellOpen("https://a.example/?b=1&c;d"));
    EXPECT_EQ(opened(), "https://a.example/?b=1&c;d");
    std::string report = folder + "/a report.log";
    EXPECT_TRUE(OsUrlShellOpenW(std::u16string(report.begin(), report.end()).c_str()));
    EXPECT_EQ(opened(), report);
    std::filesystem::remove_all(folder);
}

TEST(OsLocale, KnowsTheUsersLanguage) {
    struct {
        const char* name;
        OsLanguage language;
        OsCodePage codePage;
        int32_t country;
    } cases[] = {
        {"en_US.UTF-8", OsLanguage::kEnglish, OsCodePage::kWestern, 0},
        {"de_AT", OsLanguage::kGerman, OsCodePage::kWestern, -1},
        {"gl_ES@euro", OsLanguage::kSpanish, OsCodePage::kWestern, -1},
        {"ko_KR.UTF-8", OsLanguage::kKorean, OsCodePage::kKorean, 1},
        {"zh_SG", OsLanguage::kSimplifiedChinese, OsCodePage::kSimplifiedChinese, -1},
        {"zh_HK", OsLanguage::kTraditionalChinese, OsCodePage::kTraditionalChinese, -1},
        {"zh", OsLanguage::kEnglish, OsCodePage::kOther, -1},
        {"cs_CZ", OsLanguage::kEnglish, OsCodePage::kCentralEuropean, -1},
        {"C", OsLanguage::kEnglish, OsCodePage::kWestern, -1},
    };
    for (const auto& [name, language, codePage, country] : cases) {
        setenv("LC_ALL", name, 1);
        EXPECT_EQ(OsLocaleLanguage(), language) << name;
        EXPECT_EQ(OsLocaleCodePage(), codePage) << name;
        EXPECT_EQ(OsLocaleCountry(), country) << name;
    }
}

}  // namespace
