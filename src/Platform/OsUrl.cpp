#include "Platform/OsUrl.h"

#include <algorithm>
#include <iterator>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Product.h"
#include "Base/rtl/Str.h"
#include "Host/HostProcess.h"
#include "Host/HostText.h"
#include "Platform/Path.h"

namespace {

enum class Kind {
    kSupport,  // in the user's language
    kArticle,  // in the user's language
    kFixed,
    kWiki,
    kAccountHelp,
};
struct Page {
    Kind kind;
    std::string_view name;
    const char* site = kGameSite;
};
constexpr Page kPages[] = {
    {Kind::kSupport, "3d-init-failure"},  // 1
    {Kind::kSupport, "unsupported-hardware"},
    {Kind::kSupport, "fan-site-listing"},
    {Kind::kSupport, "game-home"},
    {Kind::kSupport, "game-manuals"},
    {Kind::kSupport, "graphics-driver-failure"},
    {Kind::kSupport, "hardware-failure"},
    {Kind::kSupport, "networknews"},
    {Kind::kSupport, "new-player-faq"},
    {Kind::kFixed, "", kAccountSite},  // 10
    {Kind::kFixed, "/ResetPassword", kAccountSite},
    {Kind::kFixed, "/Account/ChangePassword/", kAccountSite},
    {Kind::kSupport, "blocked-region"},
    {Kind::kSupport, "gold-buying"},
    {Kind::kSupport, "log-in-security"},
    {Kind::kSupport, "open-proxy"},
    {Kind::kSupport, "support"},
    {Kind::kAccountHelp, ""},
    {Kind::kSupport, "update-notes"},
    {Kind::kWiki, "", kWikiSite},  // 20
    {Kind::kArticle, "2"},
    {Kind::kArticle, "4"},
    {Kind::kArticle, "5"},
    {Kind::kArticle, "1"},
    {Kind::kArticle, "3"},
    {Kind::kFixed, "/support/account_create-chs.html"},
    {Kind::kFixed, "/support/account_create-jpn.html"},
    {Kind::kFixed, "/support/account_create-kr.html"},
    {Kind::kFixed, "", kStoreSite},
    {Kind::kFixed, "/support/account_create-cht.html"},  // 30
    {Kind::kFixed, "/support/account_edit-chs.html"},
    {Kind::kFixed, "/support/account_edit-jpn.html"},
    {Kind::kFixed, "/cgi-bin/accountManagement.pl", kPublisherSite},
    {Kind::kFixed, "/support/account_edit-velmor.html"},
    {Kind::kFixed, "/support/account_edit-cht.html"},
    {Kind::kFixed, "/support/account_edit_password-cht.html"},
    {Kind::kFixed, "/login", kPublisherSite},
    {Kind::kFixed, "", kNextGameSite},
    {Kind::kArticle, "6"},
    {Kind::kArticle, "11"},  // 40
    {Kind::kArticle, "12"},
    {Kind::kArticle, "13"},
    {Kind::kArticle, "14"},
    {Kind::kArticle, "15"},
    {Kind::kArticle, "16"},
    {Kind::kArticle, "17"},
    {Kind::kArticle, "18"},
    {Kind::kFixed, "", kStoreSite},
    {Kind::kArticle, "20"},
    {Kind::kArticle, "21"},  // 50
    {Kind::kArticle, "23"},
};
static_assert(std::size(kPages) == 51);

// The language codes in the addresses, in the order of OsLanguage.
constexpr const char* kLanguages[] = {"en", "kr", "fr", "de", "it", "es", "cht", "chs", "jpn", "pl", "ru"};
static_assert(std::size(kLanguages) == size_t(OsLanguage::kCount));

uint32_t s_language = UINT32_MAX;  // not set

std::string LanguageCode() {
    EdCheck(s_language < std::size(kLanguages));
    return kLanguages[s_language];
}

std::string AccountHelp() {
    switch (OsLanguage(s_language)) {
        case OsLanguage::kJapanese: return std::string(kPublisherSite) + "/account/forget_pw.aspx";
        case OsLanguage::kFrench: return std::string(kHelpSite) + "/answer?p_faqid=5215";
        case OsLanguage::kGerman: return std::string(kHelpSite) + "/answer?p_faqid=2536";
        case OsLanguage::kItalian: return std::string(kHelpSite) + "/answer?p_faqid=2482";
        case OsLanguage::kSpanish: return std::string(kHelpSite) + "/answer?p_faqid=5235";
        default: return std::string(kHelpSite) + "/answer?p_faqid=4401";
    }
}

bool IsWebAddress(const std::string& text) {
    bool isWeb = StrCmpIA(text.c_str(), "http://", 7) == 0 || StrCmpIA(text.c_str(), "https://", 8) == 0;
    return isWeb && std::ranges::all_of(text, [](char c) { return c > ' ' && c < 0x7F; });
}

bool OpenOnDesktop(const std::string& what) { return HostProcessStart({"xdg-open", what}) == kHostOk; }

}  // namespace

void OsUrlSetLanguage(uint32_t language) {
    s_language = language < std::size(kLanguages) ? language : uint32_t(OsLanguage::kEnglish);
}

std::string OsUrlBuild(uint32_t page, std::string_view argument) {
    EdCheck(page >= 1 && page <= std::size(kPages));
    const Page& entry = kPages[page - 1];
    EdCheck(argument.empty() || page == kOsUrlWikiPage);
    const std::string site = entry.site, name(entry.name);
    switch (entry.kind) {
        case Kind::kSupport: {
            const bool isEnglish = OsLanguage(s_language) == OsLanguage::kEnglish;
            const std::string language = isEnglish ? "" : '-' + LanguageCode();
            return site + "/support/" + name + language + ".html";
        }
        case Kind::kArticle: return site + "/herald/default.php?id=" + name + "&lang=" + LanguageCode();
        case Kind::kFixed: return site + name;
        case Kind::kWiki: return site + "/wiki/" + std::string(argument.empty() ? "Main_Page" : argument);
        case Kind::kAccountHelp: return AccountHelp();
    }
    return {};
}

std::string OsUrlOpenSearch(const char16_t* text) {
    EdCheck(*text);
    return OsUrlBuild(kOsUrlWikiPage, "?search=" + OsUrlEncode(TextToHost(text)));
}

std::string OsUrlEncode(std::string_view text) {
    std::string encoded;
    for (char c : text) {
        bool isPlain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
        if (isPlain)
            encoded += c;
        else if (c == ' ')
            encoded += '+';
        else
            encoded += {'%', StrHexDigit(uint8_t(c) >> 4), StrHexDigit(c & 15)};
    }
    return encoded;
}

bool OsUrlOpenPage(uint32_t page) { return OsUrlShellOpen(OsUrlBuild(page)); }
bool OsUrlShellOpen(const std::string& address) { return IsWebAddress(address) && OpenOnDesktop(address); }

bool OsUrlShellOpenW(const char16_t* text) {
    HostFileInfo file = HostFileGetInfo(PathToHost(text));
    const bool isDocument = *text == u'/' && file.kind == HostFileKind::kFile && !file.isProgram;
    if (isDocument) return OpenOnDesktop(HostPathCorrectCase(PathToHost(text)));
    return OsUrlShellOpen(TextToHost(text));
}
