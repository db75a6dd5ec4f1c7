// Packs content into an archive, which is the default one while this object exists.
#pragma once

#include <unistd.h>

#include <optional>
#include <string>
#include <vector>

#include "Engine/Archive/File.h"
#include "sample/pack/Pack.h"
#include "test/SampleFolder.h"

class PackedContent {
public:
    explicit PackedContent(const std::filesystem::path& folder) {
        PackFolder(folder, m_path);
        // The archive is writable, because models are expanded in it.
        m_archive = FileArchiveOpen(m_path.u16string().c_str(), kFileRead | kFileWrite);
        FileArchiveSetDefault(m_archive);
    }
    ~PackedContent() {
        FileArchiveSetDefault(nullptr);
        HandleClose(m_archive);
        std::filesystem::remove(m_path);
    }

private:
    const std::filesystem::path m_path =
        std::filesystem::temp_directory_path() / ("content-" + std::to_string(getpid()) + ".dat");
    HArchive m_archive;
};

// Packs only some of the sample's folders and files.
class PackedParts {
public:
    explicit PackedParts(const std::vector<std::string>& parts) {
        using std::filesystem::copy_options;
        const std::filesystem::path folder =
            std::filesystem::temp_directory_path() / ("parts-" + std::to_string(getpid()));
        for (const std::string& part : parts) {
            create_directories((folder / part).parent_path());
            copy(SampleFolder() / "content" / part, folder / part, copy_options::recursive);
        }
        m_packed.emplace(folder);
        remove_all(folder);
    }

private:
    std::optional<PackedContent> m_packed;
};
