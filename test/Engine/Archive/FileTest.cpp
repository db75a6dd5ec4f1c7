#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "Engine/Archive/ExeFile.h"
#include "Engine/Archive/File.h"
#include "Host/HostFile.h"
#include "Platform/ExeIo.h"

namespace {

namespace fs = std::filesystem;

class FileTest : public ::testing::Test {
protected:
    FileTest() { fs::create_directories(folder); }
    ~FileTest() override {
        ExeFileWaitIo(1);
        fs::remove_all(folder);
    }

    std::u16string Path(const char* name) const { return (folder / name).u16string(); }
    std::string OnDisk(const char* name) const {
        std::ifstream file(folder / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    void Put(const char* name, const std::string& bytes) const {
        std::ofstream(folder / name, std::ios::binary) << bytes;
    }

    fs::path folder = fs::temp_directory_path() / ("file-test-" + std::to_string(getpid()));
};

std::string Read(HFile file) {
    uint32_t size;
    const void* data = FileGetData(file, size);
    std::string bytes(static_cast<const char*>(data), size);
    FileReleaseData(file, data);
    return bytes;
}

void Write(HFile file, const std::string& bytes) { FileSetData(file, bytes.data(), uint32_t(bytes.size())); }

// Returns when nothing of the archive is left in memory any more.
void Close(HArchive archive) {
    HandleClose(archive);
    ExeFileWaitIo(1);
}

// ReadStream and WriteStream open a stream, use it once, and close it.
std::string ReadStream(HArchive archive, uint32_t id, uint8_t stream = 0) {
    HFile file = FileArchiveOpenFile(archive, id, stream, kFileRead);
    if (!file) return "(missing)";
    std::string bytes = Read(file);
    HandleClose(file);
    return bytes;
}
void WriteStream(HArchive archive, uint32_t id, uint8_t stream, const std::string& bytes) {
    HFile file = FileArchiveOpenFile(archive, id, stream, kFileWrite);
    Write(file, bytes);
    HandleClose(file);
}

TEST(FileName, WritesNumbersAsCharactersThatNoPathHas) {
    struct {
        uint32_t id;
        uint8_t stream;
        std::u16string name;
    } cases[] = {
        {1, 0, {256, 256}},      {65280, 0, {65535, 256}},  {65281, 0, {256, 257}},
        {5, 3, {260, 256, 259}}, {175192, 0, {44887, 258}}, {0x80001001, 255, {37120, 33152, 511}},
    };
    for (const auto& [id, stream, name] : cases) {
        EXPECT_EQ(std::u16string(FileIdStreamToName(id, stream)), name);
        uint8_t parsed;
        EXPECT_EQ(FileNameParseId(name.c_str(), parsed), id);
        EXPECT_EQ(parsed, stream);
    }
    for (std::u16string path : {std::u16string{256, 256, 65}, std::u16string{300, 400, 259, 256}, std::u16string(u"a"),
                                std::u16string{300}, std::u16string()})
        EXPECT_EQ(FileNameGetId(path.c_str()), 0u);
}

TEST_F(FileTest, KeepsStreamsInAnArchive) {
    std::string text = "again and again and again and again and again and again and again and again and again";
    std::string noise = "x7$Q";
    HArchive archive = FileArchiveOpen(Path("a.dat").c_str(), kFileRead | kFileWrite);
    WriteStream(archive, 7, 0, text);
    WriteStream(archive, 7, 2, noise);
    WriteStream(archive, 8, 0, "");
    EXPECT_EQ(ReadStream(archive, 7), text);
    Close(archive);

    archive = FileArchiveOpen(Path("a.dat").c_str(), kFileRead);
    EXPECT_EQ(ReadStream(archive, 7), text);
    EXPECT_EQ(ReadStream(archive, 7, 2), noise);
    EXPECT_EQ(ReadStream(archive, 8), "");
    EXPECT_EQ(ReadStream(archive, 7, 1), "(missing)");
    EXPECT_FALSE(FileArchiveHasStream(archive, 9, 0));
    Close(archive);
}

TEST_F(FileTest, SharesAStreamAmongAllOpenFiles) {
    HArchive archive = FileArchiveOpen(Path("a.dat").c_str(), kFileRead | kFileWrite);
    WriteStream(archive, 7, 0, "old");
    ExeFileArchiveAlias(FileGetArchiveObject(archive), 107, 7);
    HFile reader = FileArchiveOpenFile(archive, 107, 0, kFileRead);
    HFile writer = FileArchiveOpenFile(archive, 7, 0, kFileRead | kFileWrite);
    Write(writer, "new");
    EXPECT_EQ(Read(reader), "new");

    // A file that is removed while it is open can still be used, even when another file takes its place in the tables.
    EXPECT_TRUE(FileArchiveRemoveId(archive, 7));
    EXPECT_TRUE(FileArchiveRemoveId(archive, 107));
    WriteStream(archive, 8, 0, "other");
    EXPECT_EQ(Read(reader), "new");
    EXPECT_EQ(ReadStream(archive, 8), "other");
    Write(writer, "back");
    EXPECT_EQ(ReadStream(archive, 7), "back");
    HandleClose(reader);
    HandleClose(writer);
    Close(archive);
}

TEST_F(FileTest, ReadsADamagedStreamAsEmptyAndRepairsTheArchive) {
    HArchive archive = FileArchiveOpen(Path("a.dat").c_str(), kFileWrite);
    WriteStream(archive, 7, 0, "damaged");
    WriteStream(archive, 8, 0, "whole");
    Close(archive);
    std::string bytes = OnDisk("a.dat");
    bytes.replace(bytes.find("damaged"), 1, "D");
    Put("a.dat", bytes);

    archive = FileArchiveOpen(Path("a.dat").c_str(), kFileRead | kFileWrite);
    EXPECT_EQ(ReadStream(archive, 7), "");
    Close(archive);
    archive = FileArchiveOpen(Path("a.dat").c_str(), kFileRead | kFileWrite);
    EXPECT_EQ(ReadStream(archive, 7), "(missing)");
    EXPECT_EQ(ReadStream(archive, 8), "whole");
    Close(archive);
}

TEST_F(FileTest, FindsTheDefaultArchiveByNumber) {
    HArchive archive = FileArchiveOpen(Path("a.dat").c_str(), kFileRead | kFileWrite);
    int error;
    EXPECT_FALSE(FileOpenId(7, kFileRead, &error));
    EXPECT_EQ(error, 1);
    FileArchiveSetDefault(archive);
    EXPECT_FALSE(FileOpen(FileIdToName(7), kFileRead, &error));
    EXPECT_EQ(error, 2);
    WriteStream(nullptr, 7, 0, "seven");
    EXPECT_EQ(ReadStream(nullptr, 7), "seven");
    EXPECT_TRUE(FileDelete(FileIdToName(7), &error));
    EXPECT_FALSE(FileDelete(FileIdToName(7), &error));
    EXPECT_EQ(error, 2);
    Close(archive);
    EXPECT_FALSE(FileOpenId(7, kFileRead, &error));
}

TEST_F(FileTest, ServesSeveralThreads) {
    HArchive archive = FileArchiveOpen(Path("a.dat").c_str(), kFileRead | kFileWrite);
    WriteStream(archive, 1, 0, "0");
    std::vector<std::thread> threads;
    for (uint32_t id = 10; id < 14; ++id)
        threads.emplace_back([archive, id] {
            for (uint32_t i = 0; i < 100; ++i) {
                std::string own = std::to_string(id) + std::string(i * id, 'x');
                WriteStream(archive, id, 0, own);
                EXPECT_EQ(ReadStream(archive, id), own);
                WriteStream(archive, 1, 0, std::string(i, 's'));
                EXPECT_EQ(ReadStream(archive, 1).find_first_not_of("s"), std::string::npos);
                if (i % 10 == 0) FileArchiveRemoveId(archive, id);
            }
        });
    for (std::thread& thread : threads) thread.join();
    Close(archive);
    archive = FileArchiveOpen(Path("a.dat").c_str(), kFileRead);
    EXPECT_EQ(ReadStream(archive, 13), "13" + std::string(99 * 13, 'x'));
    Close(archive);
}

TEST_F(FileTest, CopiesWholeFilesThatTheOtherArchiveLacks) {
    HArchive disc = FileArchiveOpen(Path("disc.dat").c_str(), kFileRead | kFileWrite);
    HArchive local = FileArchiveOpen(Path("local.dat").c_str(), kFileRead | kFileWrite);
    auto store = [](HArchive archive, uint32_t baseId, uint32_t fileId, const std::string& bytes, uint8_t streams) {
        for (uint8_t stream = 0; stream < streams; ++stream) WriteStream(archive, fileId, stream, bytes);
        ExeFileArchiveAlias(FileGetArchiveObject(archive), baseId, fileId);
    };
    store(disc, 1, 101, "not here yet", 2);
    store(disc, 2, 102, "here in part", 2);
    store(local, 2, 92, "old", 1);
    store(disc, 3, 103, "here already", 1);
    store(local, 3, 103, "the same", 1);
    store(disc, 4, 104, "here and newer", 2);
    store(local, 4, 114, "newer", 1);
    store(disc, 5, 105, "scratched", 2);
    store(local, 5, 95, "old but whole", 1);
    WriteStream(local, 101 | 0x80000000, 5, "left by a copy that never ended");

    Close(disc);
    std::string bytes = OnDisk("disc.dat");
    bytes[bytes.find("scratched")] = 'S';
    Put("disc.dat", bytes);
    disc = FileArchiveOpen(Path("disc.dat").c_str(), kFileRead);
    ExeFileArchive* from = FileGetArchiveObject(disc);
    ExeFileArchive* to = FileGetArchiveObject(local);

    // The first copy is cancelled after one stream, and leaves no trace.
    auto cancel = [](void*, uint64_t, uint64_t) { return false; };
    EXPECT_FALSE(ExeFileArchiveCopy(from, to, cancel, nullptr));
    EXPECT_EQ(ReadStream(local, 1), "(missing)");
    EXPECT_EQ(ReadStream(local, 2), "old");

    uint64_t last = 0;
    auto goOn = [](void* user, uint64_t done, uint64_t total) {
        *static_cast<uint64_t*>(user) = total - done;
        return true;
    };
    EXPECT_TRUE(ExeFileArchiveCopy(from, to, goOn, &last));
    EXPECT_EQ(last, 0u);
    Array<ArchiveListRecord> streams;
    ExeFileArchiveList(to, streams);
    std::set<std::string> list;
    for (const ArchiveListRecord& stream : streams)
        list.insert(std::to_string(stream.lowestId) + "-" + std::to_string(stream.highestId) + ":" +
                    std::to_string(stream.stream) + " " + ReadStream(local, stream.lowestId, stream.stream));
    EXPECT_EQ(list, (std::set<std::string>{"1-101:0 not here yet", "1-101:1 not here yet", "2-102:0 here in part",
                                           "2-102:1 here in part", "3-103:0 the same", "4-114:0 newer",
                                           "5-95:0 old but whole"}));
    Close(disc);
    Close(local);
}

TEST_F(FileTest, StopsTheProgramWhenTheArchiveCannotBeWritten) {
    HArchive archive = FileArchiveOpen(Path("a.dat").c_str(), kFileRead | kFileWrite);
    WriteStream(archive, 7, 0, "safe");
    Close(archive);
    static const ExeIoDisk kBroken = {
        .read = HostFileRead,
        .write = HostFileWrite,
        .flush =
            [](int) {
                errno = EIO;
                return -1;
            },
        .truncate = HostFileTruncate,
    };
    auto storeMore = [this] {
        HArchive archive = FileArchiveOpen(Path("a.dat").c_str(), kFileRead | kFileWrite);
        ExeIoSetDisk(&kBroken);
        WriteStream(archive, 7, 0, "lost");
        FileArchiveFlush(archive);
    };
    ::testing::GTEST_FLAG(death_test_style) = "threadsafe";
    EXPECT_EXIT(storeMore(), ::testing::ExitedWithCode(1), "could not be written");
    archive = FileArchiveOpen(Path("a.dat").c_str(), kFileRead);
    EXPECT_EQ(ReadStream(archive, 7), "safe");
    Close(archive);
}

std::string s_steps;  // what kRecorder has done to the file

TEST_F(FileTest, KeepsTheOldContentsUntilTheNewOnesFit) {
    static const ExeIoDisk kRecorder = {
        .read = HostFileRead,
        .write =
            [](int file, const void* data, size_t size, uint64_t offset) {
                s_steps += "write " + std::to_string(size) + " at " + std::to_string(offset) + ", ";
                return HostFileWrite(file, data, size, offset);
            },
        .flush =
            [](int file) {
                s_steps += "flush, ";
                return HostFileFlush(file);
            },
        .truncate =
            [](int file, uint64_t size) {
                s_steps += "cut at " + std::to_string(size) + ", ";
                return HostFileTruncate(file, size);
            },
    };
    struct {
        uint32_t flags;
        uint32_t size;
        std::string steps;
    } cases[] = {
        {kFileSafe, 300, "write 200 at 100, flush, write 100 at 0, "},
        {kFileSafe, 10, "write 10 at 0, cut at 10, flush, "},
        {kFileSafe, 100, "write 100 at 0, "},
        {0, 300, "write 300 at 0, "},
        {0, 10, "write 10 at 0, cut at 10, "},  // cut when the file closes
    };
    for (const auto& [flags, size, steps] : cases) {
        Put("a.txt", std::string(100, 'x'));
        s_steps.clear();
        ExeIoSetDisk(&kRecorder);
        HFile file = FileOpen(Path("a.txt").c_str(), kFileWrite | flags);
        Write(file, std::string(size, 'y'));
        HandleClose(file);
        ExeFileWaitIo(1);
        ExeIoSetDisk(nullptr);
        EXPECT_EQ(s_steps, steps);
        EXPECT_EQ(OnDisk("a.txt"), std::string(size, 'y'));
    }
}

TEST_F(FileTest, ReportsWhetherAFileWasSaved) {
    EXPECT_TRUE(FileSave(Path("a.txt").c_str(), "abc", 3));
    EXPECT_EQ(OnDisk("a.txt"), "abc");
    EXPECT_FALSE(FileSave(Path("no folder/a.txt").c_str(), "abc", 3));
}

TEST_F(FileTest, SharesOpenFilesByPath) {
    int error;
    EXPECT_FALSE(FileOpen(Path("a.txt").c_str(), kFileRead, &error));
    EXPECT_EQ(error, kExeIoNotFound);
    HFile writer = FileOpen(Path("a.txt").c_str(), kFileWrite);
    Write(writer, "new");
    HFile reader = FileOpen(Path("A.TXT").c_str(), kFileRead);
    EXPECT_EQ(Read(reader), "new");
    EXPECT_FALSE(FileDelete(Path("a.txt").c_str(), &error));
    EXPECT_EQ(error, kExeIoShared);
    EXPECT_FALSE(FileArchiveOpen(Path("a.txt").c_str(), kFileRead, &error));
    EXPECT_EQ(error, kExeIoShared);
    HandleClose(writer);
    HandleClose(reader);
    ExeFileWaitIo(1);
    EXPECT_TRUE(FileDelete(Path("a.txt").c_str()));
}

TEST_F(FileTest, ReadsTextInAnyEncoding) {
    struct {
        std::string bytes;
        std::u16string text;
    } cases[] = {
        {std::string("\xFF\xFE"
                     "a\0\xAC\x20",
                     6),
         u"\uFEFFa\u20AC"},
        {std::string("\xFE\xFF\0a\x20\xAC", 6), u"\uFEFFa\u20AC"},
        {"a\xE2\x82\xAC", u"\uFEFFa\u20AC"},
        {"a\x80", u"\uFEFFa\u20AC"},
        {"", u"\uFEFF"},
    };
    for (const auto& [bytes, text] : cases) {
        Put("a.txt", bytes);
        HFile file = FileOpen(Path("a.txt").c_str(), kFileRead);
        uint32_t length;
        const char16_t* read = FileGetText(file, length);
        EXPECT_EQ(std::u16string(read), text);
        EXPECT_EQ(length, text.size());
        FileReleaseData(file, read);
        HandleClose(file);
    }
}

}  // namespace
