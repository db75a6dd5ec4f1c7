// String files for the text store of the current context, in an archive in a temporary folder.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <string>

#include "Base/rtl/Prop.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Text/Text.h"

class TextFiles {
public:
    TextFiles() {
        std::filesystem::create_directories(m_folder);
        m_archive = FileArchiveOpen((m_folder / "Qm.dat").u16string().c_str(), kFileRead | kFileWrite);
        SetDefault(m_archive);
        TextCacheSetFiles(0, kFirstFile, 99);
    }
    ~TextFiles() {
        SetDefault(nullptr);
        HandleClose(m_archive);
        std::filesystem::remove_all(m_folder);
    }

    // Writes a file with these texts. All its other texts are empty.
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

    // Lets files arrive until `condition` holds, or until it is time to give up.
    template <class Condition>
    static void Wait(Condition condition) {
        for (int i = 0; i < 20 && !condition(); ++i) {
            ExeFileWaitIo(1);
            TextCacheUpdate(200);
        }
    }

    static constexpr uint32_t kFirstFile = 5000;

private:
    // Leaves the context for a moment, because only a thread without one may set the default archive.
    static void SetDefault(HArchive archive) {
        PropContext* context = PropContextCurrent();
        PropContextSetCurrent(nullptr);
        FileArchiveSetDefault(archive);
        PropContextSetCurrent(context);
    }

    std::filesystem::path m_folder = std::filesystem::temp_directory_path() / ("text-test-" + std::to_string(getpid()));
    HArchive m_archive;
};
