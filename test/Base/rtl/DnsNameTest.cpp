#include <gtest/gtest.h>

#include <string>

#include "Base/rtl/DnsName.h"

namespace {

TEST(DnsName, JoinsServiceNumberAndDomain) {
    auto build = [](uint32_t number, uint32_t subNumber, uint32_t flags) {
        char16_t name[128];
        DnsNameBuild(0, u"File", number, subNumber, name, std::size(name), flags);
        return std::u16string(name);
    };
    std::u16string plain = build(12, 1, 0);
    std::u16string domain = plain.substr(6);  // ".domain.top"
    EXPECT_EQ(plain, u"File12" + domain);
    EXPECT_EQ(build(12, 3, 0), u"File12.3" + domain);
    EXPECT_EQ(build(1, 99, kDnsNameAbsolute), u"File1.99" + domain + u".");
}

}  // namespace
