#include <gtest/gtest.h>

#include <vector>

#include "Base/rtl/Handle.h"

namespace {

using ::testing::ExitedWithCode;

struct HThingRec : HandleRec {};
using HThing = HThingRec*;

struct Thing : HandleObject {
    explicit Thing(bool* isAlive) : isAlive(isAlive) { *isAlive = true; }
    ~Thing() override { *isAlive = false; }
    bool* isAlive;
};

constexpr uint32_t kKey = HandleKey("thng");

HThing MakeThing(bool* isAlive) { return HandleCreate<HThing>(new Thing(isAlive), "HThing", kKey); }

TEST(Handle, ObjectIsDestroyedWithItsLastHandle) {
    bool isAlive;
    HThing handle = MakeThing(&isAlive);
    HThing copy = HandleDuplicate(handle);
    HandleClose(handle);
    EXPECT_TRUE(isAlive);
    EXPECT_EQ(HandleGet<Thing>(copy, kKey)->isAlive, &isAlive);
    HandleClose(copy);
    EXPECT_FALSE(isAlive);

    EXPECT_EQ(HandleGet<Thing>(nullptr, kKey), nullptr);
    EXPECT_EQ(HandleDuplicate<HThing>(nullptr), nullptr);
    HandleCloseSafe(nullptr);
}

TEST(Handle, WrongUseIsFatal) {
    EXPECT_EQ(kKey, 0x74686E67u);
    bool isAlive, isOtherAlive;
    HThing handle = MakeThing(&isAlive);
    HThing other = MakeThing(&isOtherAlive);
    EXPECT_EXIT(HandleGet<Thing>(handle, 0), ExitedWithCode(1),
                "accessKey \\(0x0\\) != rec->accessKey \\(0x74686e67\\)");
    HandleClose(handle);
    EXPECT_EXIT(HandleGet<Thing>(handle, kKey), ExitedWithCode(1), "");
    EXPECT_EXIT(HandleClose(handle), ExitedWithCode(1), "");
    HandleClose(other);
}

TEST(Handle, ClosedRecordRestsBeforeItIsReused) {
    bool isAlive[600];
    std::vector<HThing> handles;
    for (bool& alive : isAlive) handles.push_back(MakeThing(&alive));
    HThing closed = handles.back();
    HandleClose(closed);
    handles.back() = MakeThing(&isAlive[599]);
    EXPECT_NE(handles.back(), closed);
    for (HThing handle : handles) HandleClose(handle);
    for (bool alive : isAlive) EXPECT_FALSE(alive);
}

}  // namespace
