// A large download may take no longer than the disk needs to write it, and no more than 64 MB of memory. The server
// runs in a process of its own.

#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <sys/resource.h>

#include "Base/rtl/Random.h"
#include "test/Net/File/Player.h"
#include "test/QmServers.h"

namespace {

constexpr uint32_t kFirstId = 10000;
constexpr uint32_t kFiles = 1024;
constexpr uint32_t kSize = 1 << 20;

std::string MakeFile(RandomPm& random) {
    std::string bytes(kSize, 0);
    for (char& c : bytes) c = char(RandomNext(random));
    return bytes;
}

void WriteOneFile(benchmark::State& state) {
    RandomPm random;
    RandomSeed(random, 1);
    std::string bytes = MakeFile(random);
    std::filesystem::path path = std::filesystem::temp_directory_path() / "fetch-bench";
    for (auto _ : state) {
        int file = open(path.c_str(), O_CREAT | O_TRUNC | O_WRONLY, 0600);
        for (uint32_t i = 0; i < kFiles; ++i)
            if (write(file, bytes.data(), kSize) != kSize) state.SkipWithError("the disk is full");
        fdatasync(file);
        close(file);
    }
    std::filesystem::remove(path);
    state.SetBytesProcessed(state.iterations() * kFiles * kSize);
}
BENCHMARK(WriteOneFile)->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(2);

void FetchAndStore(benchmark::State& state) {
    Player player;
    std::filesystem::path content = player.folder / "content";
    std::filesystem::create_directory(content);
    RandomPm random;
    RandomSeed(random, 1);
    std::vector<uint32_t> ids;
    for (uint32_t id = kFirstId; id < kFirstId + kFiles; ++id) {
        std::ofstream(content / std::to_string(id)) << MakeFile(random);
        ids.push_back(id);
    }
    QmServers servers({"Files.content=" + content.string()});
    Game game(player, servers.port);
    game.Fetch({kFirstId});
    FileArchiveSetAutoCommit(player.archive, false);  // as the game does while it waits for files
    for (auto _ : state) {
        game.Fetch(ids);
        FileArchiveFlush(player.archive);
    }
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    state.counters["peakMB"] = double(usage.ru_maxrss) / 1024;
    state.SetBytesProcessed(state.iterations() * kFiles * kSize);
}
BENCHMARK(FetchAndStore)->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
