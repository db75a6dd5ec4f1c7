// Content comes in many small files. Reading them from the archive may take at most twice as long as reading the same
// bytes from one ordinary file.

#include <benchmark/benchmark.h>

#include <filesystem>
#include <string>

#include "Base/rtl/Random.h"
#include "Engine/Archive/ExeFile.h"

namespace {

constexpr uint32_t kFiles = 10000;
constexpr uint32_t kSize = 4000;

// The archive and the ordinary file, made for this run.
struct Disk {
    Disk() {
        std::filesystem::create_directories(folder);
        archive = FileArchiveOpen((folder / "a.dat").u16string().c_str(), kFileRead | kFileWrite);
        FileArchiveSetAutoCommit(archive, false);
        RandomPm random;
        RandomSeed(random, 1);
        std::string all;
        for (uint32_t id = 1; id <= kFiles; ++id) {
            std::string bytes(kSize, 0);
            for (char& c : bytes) c = char(RandomNext(random));
            HFile file = FileArchiveOpenFile(archive, id, 0, kFileWrite);
            FileSetData(file, bytes.data(), kSize);
            HandleClose(file);
            all += bytes;
        }
        FileArchiveFlush(archive);
        HFile file = FileOpen(Plain().c_str(), kFileWrite);
        FileSetData(file, all.data(), uint32_t(all.size()));
        HandleClose(file);
        ExeFileWaitIo(1);
    }
    ~Disk() {
        HandleClose(archive);
        ExeFileWaitIo(1);
        std::filesystem::remove_all(folder);
    }
    std::u16string Plain() const { return (folder / "plain").u16string(); }

    std::filesystem::path folder = std::filesystem::temp_directory_path() / "file-bench";
    HArchive archive;
};
Disk& GetDisk() {
    static Disk s_disk;
    return s_disk;
}

void Use(HFile file) {
    uint32_t size;
    const void* data = FileGetData(file, size);
    benchmark::DoNotOptimize(data);
    FileReleaseData(file, data);
    HandleClose(file);
}

void ReadPlainFile(benchmark::State& state) {
    std::u16string path = GetDisk().Plain();
    for (auto _ : state) Use(FileOpen(path.c_str(), kFileRead));
    state.SetBytesProcessed(state.iterations() * kFiles * kSize);
}
BENCHMARK(ReadPlainFile)->UseRealTime()->Unit(benchmark::kMillisecond);

void ReadFilesOfArchive(benchmark::State& state) {
    HArchive archive = GetDisk().archive;
    for (auto _ : state)
        for (uint32_t id = 1; id <= kFiles; ++id) Use(FileArchiveOpenFile(archive, id, 0, kFileRead));
    state.SetBytesProcessed(state.iterations() * kFiles * kSize);
}
BENCHMARK(ReadFilesOfArchive)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
