// A disk in memory, for tests of the archive. It remembers every write, so that a test can cut the power at any moment,
// and it fails on demand.
#pragma once

#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include "Engine/Archive/ExeArchive.h"

class MemoryDisk final : public ArchiveIo {
public:
    struct Step {  // a write; without bytes, a flush
        uint64_t offset;
        std::string bytes;
    };

    explicit MemoryDisk(std::string contents = {}) : contents(std::move(contents)) {}

    bool ReadNow(void* to, uint64_t offset, uint32_t size) override {
        ++reads;
        if (reads == failingRead || (offset < badEnd && offset + size > badStart)) return false;
        std::memset(to, 0, size);
        if (offset < contents.size()) contents.copy(static_cast<char*>(to), size, offset);
        return true;
    }
    void StartWrite(ExeFileRef<ExeFileBuffer> data, uint64_t offset) override {
        journal.push_back({offset, std::string(reinterpret_cast<char*>(data->Data()), data->length)});
        if (journal.size() == failingStep)
            m_isWriteLost = true;
        else
            Apply(contents, journal.back());
    }
    uint32_t StartFlush() override {
        journal.push_back({});
        m_waiting = {++m_lastKey, !std::exchange(m_isWriteLost, false) && journal.size() != failingStep};
        return m_lastKey;
    }

    // Reports the pending flush to the archive.
    void Complete(ExeArchive& archive) {
        auto [key, success] = std::exchange(m_waiting, {});
        if (key) ExeArchiveOnFlushed(archive, key, success);
    }

    static void Apply(std::string& image, const Step& step) {
        if (image.size() < step.offset + step.bytes.size()) image.resize(step.offset + step.bytes.size());
        image.replace(step.offset, step.bytes.size(), step.bytes);
    }

    std::string contents;
    std::vector<Step> journal;
    size_t failingStep = 0;  // the write or flush that fails, counted from 1; 0: none
    size_t failingRead = 0;  // the read that fails, counted from 1; 0: none
    size_t reads = 0;
    uint64_t badStart = 0;  // reading any of the bytes from here to badEnd fails
    uint64_t badEnd = 0;

private:
    std::pair<uint32_t, bool> m_waiting;
    uint32_t m_lastKey = 0;
    bool m_isWriteLost = false;
};
