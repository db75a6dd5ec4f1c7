#include <gtest/gtest.h>

#include "Net/File/FcDep.h"

namespace {

using Words = std::vector<uint32_t>;

std::span<const uint8_t> Bytes(const Words& words) {
    return {reinterpret_cast<const uint8_t*>(words.data()), words.size() * 4};
}

// The ids of the files that would be fetched.
Words Expand(Words baseIds, bool withoutDependencies = false) {
    Array<FcVersion> files;
    for (uint32_t id : baseIds) files.Add(FcVersion{0, id});
    FcDepExpand(files, withoutDependencies);
    Words fileIds;
    for (FcVersion file : files) fileIds.push_back(file.fileId);
    return fileIds;
}

}  // namespace

TEST(FcDep, ListsEachFileOnceBehindWhatItNeeds) {
    // File 1 needs 2 and 3, 4 needs 3, 5 and 6 need each other. File 7 is listed twice, and needs 99, which isn't
    // there. Files 8 and 106 are skipped, because another file already has one of their ids.
    Words list = {0, 101, 1, 2, 3, 0,   102, 2,  0, 103, 3, 0, 104, 4, 3, 0,   105, 5, 6,
                  0, 106, 6, 5, 0, 107, 7,   99, 0, 108, 7, 0, 107, 8, 0, 109, 106, 0};
    ASSERT_EQ(FcDepLoad(Bytes(list)), FcDepError::kNone);
    EXPECT_EQ(Expand({1}), Words({103, 102, 101}));
    EXPECT_EQ(Expand({2, 4, 1}), Words({102, 103, 104, 101}));
    EXPECT_EQ(Expand({4, 1, 4}, true), Words({104, 101}));
    EXPECT_EQ(Expand({5}), Words({106, 105}));
    EXPECT_EQ(Expand({50, 7, 8, 106}), Words({107}));
}

TEST(FcDep, ABrokenListLeavesNothing) {
    struct Case {
        Words list;
        size_t cut;  // bytes missing at the end
        FcDepError error;
    };
    for (const Case& c : {
             Case{{0}, 0, FcDepError::kNone},
             Case{{0}, 1, FcDepError::kTooShort},
             Case{{0, 101}, 2, FcDepError::kTooShort},
             Case{{1}, 0, FcDepError::kFormat},
             Case{{0, 101, 1, 0, 0, 2, 0}, 0, FcDepError::kNoFileId},
             Case{{0, 101, 1, 0, 102, 0, 0}, 0, FcDepError::kNoBaseId},
             Case{{0, 101, 1, 0, 102, 2, 3}, 0, FcDepError::kNoEnd},
             Case{{0, 101, 1, 0, 102, 2, 0}, 1, FcDepError::kNoEnd},
         }) {
        std::span<const uint8_t> bytes = Bytes(c.list);
        EXPECT_EQ(FcDepLoad(bytes.first(bytes.size() - c.cut)), c.error);
        EXPECT_EQ(Expand({1}), Words());
    }
}
