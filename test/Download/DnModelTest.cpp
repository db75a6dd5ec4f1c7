// A model's way from the file server into the archive.
#include <gtest/gtest.h>

#include <fstream>

#include "Download/DnApi.h"
#include "Engine/Model/Expand/MdlBloat.h"
#include "Engine/Model/Format/MdlChunks.h"
#include "Engine/Model/Format/MdlRead.h"
#include "Net/File/DnBloat.h"
#include "test/Net/File/Player.h"
#include "test/QmServers.h"

namespace {

TEST(DnModel, ArrivesExpandedAndAfterTheFilesThatItNames) {
    Player player;
    const std::filesystem::path folder = player.folder / "content";
    std::filesystem::create_directory(folder);
    std::ofstream(folder / "5001.model") << "material a 5003\nuse a\nbox 0 0 0 9 9 9\nmerge 5002";
    std::ofstream(folder / "5002.model") << "sequence 2 1";
    std::ofstream(folder / "5003") << "a texture";
    DnBloatSetExpander(DnBloatKind::kModel, MdlBloatDownloaded);
    QmServers servers{{"Files.content=" + folder.string()}};
    Game game{player, servers.port};

    DnRequestFiles(std::initializer_list<uint32_t>{5001}, 0);
    ASSERT_TRUE(game.WaitUntil([] {
        DnPoll();
        return FileArchiveHasStream(nullptr, 5001, kMdlStreamSource);
    }));
    EXPECT_TRUE(FileArchiveHasStream(nullptr, 5003, 0));
    EXPECT_TRUE(FileArchiveHasStream(nullptr, 5001, kMdlStreamCollision));
    const std::vector<uint8_t> expanded = FileLoad(FileIdStreamToName(5001, kMdlStreamModel));
    EXPECT_EQ(MdlReadNames(MdlChunks(ByteCursor(expanded))[kMdlMergedNamesChunk]).size(), 1u);
}

}  // namespace
