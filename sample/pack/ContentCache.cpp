#include "sample/pack/ContentCache.h"

#include <fstream>
#include <iomanip>
#include <map>
#include <random>
#include <sstream>

namespace {

namespace fs = std::filesystem;

using Sources = std::map<std::string, size_t>;  // each source's path and fingerprint
thread_local Sources* t_sources;  // the sources that the current compilation has read; null: nothing is being compiled

size_t Fingerprint(const std::string& bytes) { return std::hash<std::string>()(bytes); }

std::string ReadRest(std::istream&& in) {
    std::ostringstream rest;
    rest << in.rdbuf();
    return rest.str();
}

constexpr const char* kContentFolder = "sample/content";
constexpr const char* kCompilersFolder = "sample/pack";

// Finds the project's folder. Returns nothing if the file isn't part of the sample world.
fs::path FindProject(const fs::path& file) {
    for (fs::path folder = file; folder.has_relative_path(); folder = folder.parent_path()) {
        const fs::path project = folder.parent_path().parent_path();
        if (folder == project / kContentFolder && fs::exists(project / kCompilersFolder)) return project;
    }
    return {};
}

size_t FingerprintCompilers(const fs::path& project) {
    size_t sum = 0;  // a sum, because the order of the files isn't always the same
    for (const fs::directory_entry& source : fs::recursive_directory_iterator(project / kCompilersFolder))
        if (source.is_regular_file()) sum += Fingerprint(ReadRest(std::ifstream(source.path())));
    return sum;
}

// Loads a cached result. Its file contains the compilers' fingerprint, the number of sources, their paths and
// fingerprints, a line break, and the result.
std::optional<std::string> Load(const fs::path& entry, size_t compilerFingerprint) {
    std::ifstream in(entry, std::ios::binary);
    size_t storedFingerprint, sourceCount;
    if (!(in >> storedFingerprint >> sourceCount) || storedFingerprint != compilerFingerprint) return {};
    for (; sourceCount > 0; --sourceCount) {
        std::string path;
        size_t fingerprint;
        if (!(in >> std::quoted(path) >> fingerprint)) return {};
        if (fingerprint != Fingerprint(ReadRest(std::ifstream(path, std::ios::binary)))) return {};
    }
    in.ignore();  // the line break before the result
    return ReadRest(std::move(in));
}

// Stores an entry. Other processes may store the same one, so it is written under another name first. Without write
// access, or if the disk is full, nothing is kept.
void Store(const fs::path& entry, size_t compilerFingerprint, const Sources& sources, const std::string& result) {
    std::error_code ignored;
    fs::create_directories(entry.parent_path(), ignored);
    const fs::path unfinished = entry.string() + '.' + std::to_string(std::random_device()());
    std::ofstream out(unfinished, std::ios::binary);
    out << compilerFingerprint << ' ' << sources.size();
    for (const auto& [path, fingerprint] : sources) out << ' ' << std::quoted(path) << ' ' << fingerprint;
    if (out << '\n' << result << std::flush) fs::rename(unfinished, entry, ignored);
    fs::remove(unfinished, ignored);  // still there if the disk is full
}

}  // namespace

std::string ContentCacheGet(const ContentFile& file, const std::function<std::string()>& compile) {
    const fs::path path = fs::weakly_canonical(file.path), project = FindProject(path);
    // While a map is being compiled, its models are compiled as well. Their results aren't cached separately: their
    // sources count as sources of the map.
    if (project.empty() || t_sources) return compile();
    static const size_t s_compilerFingerprint = FingerprintCompilers(project);
    const fs::path entry =
        project / "build/content" / (path.filename().string() + '-' + std::to_string(file.fileIndex));
    if (auto kept = Load(entry, s_compilerFingerprint)) return *kept;

    struct Noting {
        Noting() { t_sources = &sources; }
        ~Noting() { t_sources = nullptr; }  // also if `compile` throws
        Sources sources;
    } noting;
    const std::string result = compile();
    Store(entry, s_compilerFingerprint, noting.sources, result);
    return result;
}

void ContentCacheNoteRead(const fs::path& path, const std::string& bytes) {
    if (t_sources) (*t_sources)[fs::weakly_canonical(path).string()] = Fingerprint(bytes);
}
