#include "Base/rtl/DnsName.h"

#include "Base/rtl/Product.h"
#include "Base/rtl/Str.h"

void DnsNameBuild(uint32_t domain, const char16_t* service, uint32_t number, uint32_t subNumber, char16_t* out,
                  size_t size, uint32_t flags) {
    EdCheck(domain == 0 && subNumber < 100);
    char16_t sub[4] = {};
    if (subNumber != 1) StrPrintfW(sub, std::size(sub), u".%d", subNumber);
    StrPrintfW(out, size, u"%s%u%s.%S%s", service, number, sub, kServerDomain, flags & kDnsNameAbsolute ? u"." : u"");
}
