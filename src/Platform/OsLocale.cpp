#include "Platform/OsLocale.h"

#include <algorithm>
#include <string_view>

#include "Host/HostLocale.h"

namespace {

struct Locale {
    std::string_view language;
    OsLanguage texts;
    OsCodePage codePage;
};
constexpr Locale kLocales[] = {
    {"ko", OsLanguage::kKorean, OsCodePage::kKorean},
    {"fr", OsLanguage::kFrench, OsCodePage::kWestern},
    {"de", OsLanguage::kGerman, OsCodePage::kWestern},
    {"it", OsLanguage::kItalian, OsCodePage::kWestern},
    {"es", OsLanguage::kSpanish, OsCodePage::kWestern},
    {"ca", OsLanguage::kSpanish, OsCodePage::kWestern},
    {"eu", OsLanguage::kSpanish, OsCodePage::kWestern},
    {"gl", OsLanguage::kSpanish, OsCodePage::kWestern},
    {"zh_CN", OsLanguage::kSimplifiedChinese, OsCodePage::kSimplifiedChinese},
    {"zh_SG", OsLanguage::kSimplifiedChinese, OsCodePage::kSimplifiedChinese},
    {"zh_TW", OsLanguage::kTraditionalChinese, OsCodePage::kTraditionalChinese},
    {"zh_HK", OsLanguage::kTraditionalChinese, OsCodePage::kTraditionalChinese},
    {"zh_MO", OsLanguage::kTraditionalChinese, OsCodePage::kTraditionalChinese},
    {"ja", OsLanguage::kJapanese, OsCodePage::kJapanese},
    {"pl", OsLanguage::kPolish, OsCodePage::kCentralEuropean},
    {"ru", OsLanguage::kRussian, OsCodePage::kCyrillic},
    // Languages without texts of their own: their players get the English ones.
    {"cs", OsLanguage::kEnglish, OsCodePage::kCentralEuropean},
    {"hr", OsLanguage::kEnglish, OsCodePage::kCentralEuropean},
    {"hu", OsLanguage::kEnglish, OsCodePage::kCentralEuropean},
    {"ro", OsLanguage::kEnglish, OsCodePage::kCentralEuropean},
    {"sk", OsLanguage::kEnglish, OsCodePage::kCentralEuropean},
    {"sl", OsLanguage::kEnglish, OsCodePage::kCentralEuropean},
    {"be", OsLanguage::kEnglish, OsCodePage::kCyrillic},
    {"bg", OsLanguage::kEnglish, OsCodePage::kCyrillic},
    {"sr", OsLanguage::kEnglish, OsCodePage::kCyrillic},
    {"uk", OsLanguage::kEnglish, OsCodePage::kCyrillic},
};
// The languages whose character set is OsCodePage::kOther. "zh" stands for Chinese in countries that aren't listed
// above. Languages that are in neither list count as Western.
constexpr std::string_view kOthers[] = {"ar", "el", "et", "fa", "he", "lt", "lv", "th", "tr", "vi", "zh"};

Locale Find() {
    HostLocale host = HostLocaleGet();
    for (const Locale& locale : kLocales) {
        if (locale.language == host.language || locale.language == host.language + '_' + host.country) return locale;
    }
    bool isOther = std::ranges::find(kOthers, host.language) != std::end(kOthers);
    return {{}, OsLanguage::kEnglish, isOther ? OsCodePage::kOther : OsCodePage::kWestern};
}

}  // namespace

OsLanguage OsLocaleLanguage() { return Find().texts; }
OsCodePage OsLocaleCodePage() { return Find().codePage; }

int32_t OsLocaleCountry() {
    std::string country = HostLocaleGet().country;
    if (country == "US" || country == "CA") return 0;
    return country == "KR" ? 1 : -1;
}
