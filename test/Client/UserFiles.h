// Replaces the user's files by an empty folder while this object exists.
#pragma once

#include <unistd.h>

#include <array>
#include <filesystem>
#include <fstream>

#include "Platform/Install/InInstall.h"

class UserFiles {
public:
    UserFiles() {
        setenv("XDG_DOCUMENTS_DIR", m_documents.c_str(), 1);
        std::array<const char*, size_t(InText::kCount)> texts;
        texts.fill("Quellmark");
        [[maybe_unused]] static const bool s_isNamed = (InInstallInit(texts), true);
    }
    ~UserFiles() { std::filesystem::remove_all(m_documents); }

    std::filesystem::path Path(const std::string& name) const { return m_documents / "Quellmark" / name; }
    bool Has(const std::string& name) const { return std::filesystem::exists(Path(name)); }
    void Write(const std::string& name, const std::string& contents) const {
        std::filesystem::create_directories(Path(name).parent_path());
        std::ofstream(Path(name), std::ios::binary) << contents;
    }
    std::string Read(const std::string& name) const {
        std::ifstream file(Path(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

private:
    std::filesystem::path m_documents =
        std::filesystem::temp_directory_path() / ("documents." + std::to_string(getpid()));
};
