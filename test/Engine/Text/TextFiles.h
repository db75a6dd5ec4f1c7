// A text store with string files of its own, in an archive in a temporary folder.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <string>

#include "Base/rtl/Prop.h"
#include "Engine/Archive/File.h"
#include "Engine/Text/Text.h"
#include "Platform/ExeIo.h"

class TextFiles {
public:
    TextFiles() {
        std::filesystem::create_directories(m_folder);
        m_archive = FileArchiveOpen((m_folder / "Qm.dat").u16string().c_str(), kFileRead | kFileWrite);
        FileArchiveSetDefault(m_archive);
        TextRegister();
        PropContextSetCurrent(m_context = PropContextCreate(0));
        TextCacheSetFiles(0, kFirstFile, 99);
    }
    ~TextFiles() {
        PropContextDestroy(m_context);
        FileArchiveSetDefault(nullptr);
        HandleClose(m_archive);
        std::filesystem::remove_all(m_folder);
    }

    // Writes a file with these texts; all others in it are empty.
    static void Put(uint32_t fileIndex, const std::map<TextId, std::u16string>& texts, uint32_t count = kTextsPerFile) {
        std::string bytes;
        for (uint32_t i = 0; i < count; ++i) {
            auto text = texts.find(fileIndex * kTextsPerFile + i);
            std::u16string body = text == texts.end() ? u"" : text->second;
            const uint16_t header[] = {uint16_t(6 + 2 * body.size()), 0, 16};
            bytes.append(reinterpret_cast<const char*>(header), sizeof header);
            bytes.append(reinterpret_cast<const char*>(body.data()), 2 * body.size());
        }
        HFile file = FileOpenId(kFirstFile + fileIndex, kFileWrite);
        FileSetData(file, bytes.data(), uint32_t(bytes.size()));
        HandleClose(file);
    }

    static constexpr uint32_t kFirstFile = 5000;

private:
    std::filesystem::path m_folder = std::filesystem::temp_directory_path() / ("text-test-" + std::to_string(getpid()));
    HArchive m_archive;
    PropContext* m_context;
};
