// A data archive with the test's files. It also collects what is logged while it exists.
#pragma once

#include <unistd.h>

#include <string>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Log.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Archive/File.h"
#include "Engine/Model/Model.h"
#include "test/SampleFolder.h"

class ModelArchive {
public:
    ModelArchive() {
        std::filesystem::create_directories(m_folder);
        m_archive = FileArchiveOpen((m_folder / "Qm.dat").u16string().c_str(), kFileRead | kFileWrite);
        FileArchiveSetDefault(m_archive);
        s_log = &log;
        LogAddCallback(Note);
    }
    ~ModelArchive() {
        LogRemoveCallback(Note);
        ModelShutdown();
        FileArchiveSetDefault(nullptr);
        HandleClose(m_archive);
        ExeFileWaitIo(1);  // otherwise, the next test would find the archive still open
        std::filesystem::remove_all(m_folder);
    }

    FileName Put(uint32_t id, ByteCursor bytes, uint8_t stream = 0) {
        HFile file = FileArchiveOpenFile(m_archive, id, stream, kFileWrite);
        FileSetData(file, bytes.data(), uint32_t(bytes.size()));
        HandleClose(file);
        return FileIdToName(id);
    }

    FileName Put(uint32_t id, const std::string& bytes, uint8_t stream = 0) {
        return Put(id, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, stream);
    }

    std::vector<std::string> log;  // all lines except the least important ones

private:
    static void Note(int level, const char16_t* text) {
        if (level > 0) s_log->push_back(std::filesystem::path(text).string());
    }
    static inline std::vector<std::string>* s_log;

    std::filesystem::path m_folder =
        std::filesystem::temp_directory_path() / ("model-test-" + std::to_string(getpid()));
    HArchive m_archive;
};
