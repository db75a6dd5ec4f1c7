#include "Base/rtl/DnsName.h"

#include "Base/rtl/Str.h"

namespace {

// Operators of servers put their own domain here. This one is reserved, so the game never contacts a stranger's server.
constexpr const char* kDomains[] = {"quellmark"};
constexpr const char16_t* kTopLevel = u"example";
constexpr const char16_t* kTopLevelAbsolute = u"example.";

}  // namespace

void DnsNameBuild(uint32_t domain, const char16_t* prefix, uint32_t number, uint32_t subNumber, char16_t* out,
                  size_t size, uint32_t flags) {
    EdCheck(domain < std::size(kDomains) && subNumber < 100);
    char16_t sub[4] = {};
    if (subNumber != 1) StrPrintfW(sub, std::size(sub), u".%d", subNumber);
    StrPrintfW(out, size, u"%s%u%s.%S.%s", prefix, number, sub, kDomains[domain],
               flags & kDnsNameAbsolute ? kTopLevelAbsolute : kTopLevel);
}
