#include <gtest/gtest.h>

#include <string>

#include "Base/rtl/Prop.h"
#include "Platform/ExeThread.h"

namespace {

bool IsListed(const char16_t* name) {
    struct Search {
        std::u16string name;
        bool isFound = false;
    } search{name};
    auto compare = [](ExeThreadRecord& thread, void* context) {
        auto& search = *static_cast<Search*>(context);
        if (search.name == thread.name) search.isFound = true;
    };
    ExeThreadVisit(compare, &search);
    return search.isFound;
}

TEST(ExeThread, IsListedUnderItsNameWhileItRuns) {
    HostEvent* mayEnd = HostEventCreate();
    HostThread* thread = ThreadCreate(
        [](ExeThreadRecord& self) {
            HostEventWait(reinterpret_cast<HostEvent*>(self.data), kHostNoLimit);
            return PropContextCurrent() ? 1u : 7u;
        },
        reinterpret_cast<UserWord>(mayEnd), u"ANameOfSixteen__");
    EXPECT_TRUE(IsListed(u"ANameOfSixteen_"));
    EXPECT_FALSE(HostThreadWait(thread, 0));

    HostEventSet(mayEnd);
    uint32_t exitCode = 0;
    EXPECT_TRUE(HostThreadWait(thread, kHostNoLimit, &exitCode));
    EXPECT_EQ(exitCode, 7u);
    EXPECT_FALSE(IsListed(u"ANameOfSixteen_"));
    HostThreadClose(thread);
    HostEventClose(mayEnd);
}

}  // namespace
