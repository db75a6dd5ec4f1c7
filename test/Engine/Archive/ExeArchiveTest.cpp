#include <gtest/gtest.h>

#include <bit>
#include <map>

#include "Base/rtl/Random.h"
#include "Engine/Archive/ExeArchive.h"
#include "test/Engine/Archive/MemoryDisk.h"

namespace {

// What an archive holds: the stored bytes, by id and stream.
using Stored = std::map<std::pair<uint32_t, uint8_t>, std::string>;

std::unique_ptr<ExeArchive> Open(MemoryDisk& disk, bool canWrite = true) {
    return ExeArchiveOpen(disk, canWrite, disk.contents.size(), nullptr);
}

void Store(ExeArchive& archive, uint32_t id, uint8_t stream, const std::string& bytes) {
    ExeArchiveWrite(archive, id, stream, ExeFileBuffer::CreateCopy(bytes.data(), uint32_t(bytes.size())));
}

uint32_t Generation(const ExeArchive& archive) { return std::bit_cast<MftHead>(archive.table.entries[0]).generation; }

Stored ReadAll(const ExeArchive& archive, MemoryDisk& disk) {
    Stored stored;
    for (const ArchiveDirSlot& slot : archive.directory.slots) {
        for (uint32_t index = slot.fileId ? slot.base : 0; index; index = archive.table.entries[index].next) {
            const MftEntry& entry = archive.table.entries[index];
            std::string& bytes = stored[{slot.fileId, entry.stream}];
            bytes.resize(entry.size);
            disk.ReadNow(bytes.data(), entry.offset, entry.size);
        }
    }
    return stored;
}

// Stores, removes and renames at random on a slow disk, and remembers what each commit holds.
struct Session {
    explicit Session(uint32_t seed) { RandomSeed(random, seed); }

    void Run(int steps) {
        std::unique_ptr<ExeArchive> archive = Open(disk);
        Note(*archive);
        for (int i = 0; i < steps; ++i) {
            if (RandomNextRange(random, 0, 1))
                Act(*archive);
            else
                disk.Complete(*archive);
            Note(*archive);
        }
    }
    void Act(ExeArchive& archive) {
        uint32_t id = RandomNextRange(random, 1, 9);
        uint32_t other = RandomNextRange(random, 1, 9);
        auto stream = uint8_t(RandomNextRange(random, 0, 2));
        std::string bytes(RandomNextRange(random, 0, 1500), char('a' + RandomNextRange(random, 0, 25)));
        switch (RandomNextRange(random, 0, 9)) {
            case 0:
                if (ExeArchiveRemove(archive, id)) Forget(id);
                break;
            case 1:
                if (!ExeArchiveAlias(archive, id, other) || id == other) break;
                Forget(id);
                for (auto& [key, contents] : Stored(now))
                    if (key.first == other) now[{id, key.second}] = contents;
                break;
            case 2: ExeArchiveSetAutoCommit(archive, RandomNextRange(random, 0, 1)); break;
            default:
                Store(archive, id, stream, bytes);
                for (uint32_t name = 1; name <= 9; ++name)
                    if (ArchiveDirFind(archive.directory, name) == ArchiveDirFind(archive.directory, id))
                        now[{name, stream}] = bytes;
        }
    }
    void Forget(uint32_t id) {
        std::erase_if(now, [id](const auto& item) { return item.first.first == id; });
    }
    void Note(const ExeArchive& archive) {
        commits.try_emplace(Generation(archive), now);
        if (archive.commit == ArchiveCommit::kIdle) safe = Generation(archive);
        safeAfter.resize(disk.journal.size() + 1, safe);
    }

    RandomPm random;
    MemoryDisk disk;
    Stored now;
    std::map<uint32_t, Stored> commits;  // by generation
    uint32_t safe = 0;                   // the generation of the last finished commit
    std::vector<uint32_t> safeAfter;     // the value of `safe` for each length of the journal
};

// Expects the archive to be exactly as after one of the commits, which must not be older than `safe`.
void ExpectCommit(const std::string& contents, const Session& session, uint32_t safe, const std::string& where) {
    MemoryDisk disk(contents);
    std::unique_ptr<ExeArchive> archive = Open(disk, false);
    if (!archive) {
        EXPECT_EQ(safe, 0u) << where;
        return;
    }
    EXPECT_GE(Generation(*archive), safe) << where;
    ASSERT_TRUE(session.commits.contains(Generation(*archive))) << where;
    EXPECT_EQ(ReadAll(*archive, disk), session.commits.at(Generation(*archive))) << where;
}

TEST(Archive, SurvivesAPowerCutAtAnyMoment) {
    Session session(1);
    session.Run(400);
    const std::vector<MemoryDisk::Step>& journal = session.disk.journal;
    ASSERT_GT(session.safe, 20u);

    std::string flushedImage;
    size_t flushed = 0;
    for (size_t cut = 0; cut <= journal.size() && !HasFailure(); ++cut) {
        // Any of the writes since the last flush may be missing, or may have reached the disk only in part.
        for (int variant = 0; variant < 6; ++variant) {
            std::string image = flushedImage;
            for (size_t i = flushed; i < cut; ++i)
                for (uint64_t at = 0; at < journal[i].bytes.size(); at += 512)
                    if (variant == 0 || (variant > 1 && RandomNextRange(session.random, 0, 3)))
                        MemoryDisk::Apply(image, {journal[i].offset + at, journal[i].bytes.substr(at, 512)});
            ExpectCommit(image, session, session.safeAfter[cut], "cut at " + std::to_string(cut));
        }
        if (cut == journal.size() || !journal[cut].bytes.empty()) continue;
        for (; flushed <= cut; ++flushed) MemoryDisk::Apply(flushedImage, journal[flushed]);
    }
}

TEST(Archive, KeepsTheLastGoodCommitWhenTheDiskFails) {
    size_t steps = 1;
    for (size_t failing = 1; failing <= steps && !HasFailure(); ++failing) {
        Session session(2);
        session.disk.failingStep = failing;
        session.Run(120);
        steps = session.disk.journal.size();
        ExpectCommit(session.disk.contents, session, session.safe, "failing step " + std::to_string(failing));
    }
}

// Returns a complete archive. File 1 has two streams and a second name, 101.
std::string MakeArchive(uint32_t generation = 0) {
    MemoryDisk disk;
    std::unique_ptr<ExeArchive> archive = Open(disk);
    auto finish = [&] {
        while (archive->commit != ArchiveCommit::kIdle) disk.Complete(*archive);
    };
    finish();
    uint64_t firstTable = archive->header.tableOffset;
    auto head = std::bit_cast<MftHead>(archive->table.entries[0]);
    head.generation += generation;
    archive->table.entries[0] = std::bit_cast<MftEntry>(head);
    for (uint32_t id = 1; id <= 5; ++id) Store(*archive, id, 0, std::string(700, char('0' + id)));
    Store(*archive, 1, 2, "second stream");
    ExeArchiveAlias(*archive, 101, 1);
    finish();
    // Removes the first table. If the generations have wrapped around since, that table would count as the newest.
    disk.contents.replace(firstTable, sizeof head, sizeof head, 0);
    return disk.contents;
}

void Damage(std::string& contents, const std::string& from, const std::string& to) {
    size_t at = contents.rfind(from);
    ASSERT_NE(at, std::string::npos);
    contents.replace(at, to.size(), to);
}

void AskForRepair(std::string& contents) { contents[offsetof(ArchiveHeader, flags)] |= kArchiveRepair; }

Stored ReadAll(const std::string& contents) {
    MemoryDisk disk(contents);
    return ReadAll(*Open(disk, false), disk);
}

TEST(ArchiveRepair, LosesNothingToAReadThatFailsOnce) {
    std::string sound = MakeArchive();
    std::string doubted = sound;
    AskForRepair(doubted);
    std::string lostTable = sound;
    lostTable[offsetof(ArchiveHeader, tableOffset) + 1] ^= 2;
    for (const std::string& contents : {sound, doubted, lostTable}) {
        for (size_t failing = 1, reads = 1; failing <= reads; ++failing) {
            MemoryDisk disk(contents);
            disk.failingRead = failing;
            std::unique_ptr<ExeArchive> archive = Open(disk);
            reads = disk.reads;
            disk.failingRead = 0;
            ASSERT_TRUE(archive);
            EXPECT_EQ(ReadAll(*archive, disk), ReadAll(sound)) << "failing read " << failing;
        }
    }
}

TEST(ArchiveRepair, LeavesTheFileAloneWhenItCannotBeRead) {
    MemoryDisk disk(MakeArchive());
    disk.badEnd = disk.contents.size();
    EXPECT_FALSE(Open(disk));
    disk.badStart = 512;
    EXPECT_FALSE(Open(disk));
    EXPECT_TRUE(disk.journal.empty());
}

TEST(ArchiveRepair, DropsOnlyTheDamagedFileWithAllItsNames) {
    std::string contents = MakeArchive();
    Stored expected = ReadAll(contents);
    std::erase_if(expected, [](const auto& item) { return item.first.first % 100 == 1; });
    for (bool isUnreadable : {false, true}) {
        MemoryDisk disk(contents);
        AskForRepair(disk.contents);
        if (isUnreadable) {
            disk.badStart = disk.contents.rfind("second stream");
            disk.badEnd = disk.badStart + 1;
        } else {
            Damage(disk.contents, "second stream", "s");
            Damage(disk.contents, "second stream", "S");
        }
        std::unique_ptr<ExeArchive> archive = Open(disk);
        while (archive->commit != ArchiveCommit::kIdle) disk.Complete(*archive);
        EXPECT_EQ(ReadAll(disk.contents), expected);
    }
}

TEST(ArchiveRepair, FindsTheNewestWholeTable) {
    // After the highest generation comes 1, which counts as newer.
    for (uint32_t generation : {0u, 0xFFFFFFFDu}) {
        std::string contents = MakeArchive(generation);
        Stored newest = ReadAll(contents);
        ArchiveHeader header;
        std::memcpy(&header, contents.data(), sizeof header);
        contents[offsetof(ArchiveHeader, tableOffset) + 1] ^= 2;
        EXPECT_EQ(ReadAll(contents), newest);
        contents[header.tableOffset + header.tableSize - 1] ^= 1;
        EXPECT_EQ(ReadAll(contents).size(), 1u);
    }
}

}  // namespace
