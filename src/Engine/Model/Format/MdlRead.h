// Reads the two sides of a model file, each from its chunk. Reading stops at the first error: a record is either
// complete or not used.
#pragma once

#include <array>
#include <cmath>
#include <limits>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Model/Format/MdlFileGeometry.h"

// Why one side of a model file can't be used. Support knows these numbers from logs.
enum class MdlFailure : uint32_t {
    kNone = 0,
    kNoSequences = 2,  // a file from which it takes sequences doesn't fit
    kHeader = 3,
    kTrailingBytes = 4,
    kVersion = 6,
    kSequences = 8,
    kLinkPoints = 9,
    kMaterials = 11,
    kBones = 12,
    kTextureAnims = 13,
    kMeshes = 14,
    kParticles = 15,
    kCloth = 16,
    kVisibility = 17,
    kColorTracks = 18,
    kBounds = 19,
    kLights = 20,
    kCues = 23,
    kSounds = 25,
    kLightning = 27,
    kVisibilityLists = 28,
    kStreaks = 29,
    kFloatTracks = 30,
    kByteTracks = 31,
    kVectorTracks = 32,
    kBoneSets = 33,
    kEvents = 34,
};

// `anim` and `geometry` must already have the lists of names from the file (MdlReadNames). `mergedFiles` is the number
// of files from which this file takes sequences.
MdlFailure MdlReadAnim(ByteCursor chunk, uint32_t mergedFiles, ModelFileAnim& anim);
MdlFailure MdlReadGeometry(ByteCursor chunk, ModelFileGeometry& geometry);
std::vector<std::u16string> MdlReadNames(ByteCursor chunk);  // empty if the list is cut short

class MdlReader {
public:
    MdlReader(ByteCursor rest, MdlMemory& memory) : m_rest(rest), m_memory(memory) {}

    bool IsAtEnd() const { return m_rest.empty(); }
    ByteCursor& Rest() { return m_rest; }

    template <class T>
    bool Take(T& record) {
        return ByteCursorTake(m_rest, record);
    }
    // These two read a list: the first into the record's memory, the second into a vector, for lists that are converted
    // afterwards.
    template <class T>
    bool Take(uint64_t count, std::span<const T>& list) {
        if (count > m_rest.size() / sizeof(T)) return false;
        std::span<T> kept = m_memory.Make<T>(size_t(count));
        Fill(kept);
        list = kept;
        return true;
    }
    template <class T>
    bool Take(uint64_t count, std::vector<T>& list) {
        if (count > m_rest.size() / sizeof(T)) return false;
        list.resize(size_t(count));
        Fill(std::span(list));
        return true;
    }
    bool Skip(uint64_t bytes) {
        if (bytes > m_rest.size()) return false;
        m_rest = m_rest.subspan(size_t(bytes));
        return true;
    }

    template <class T>
    bool TakeTrack(uint32_t keys, MdlTrack<T>& track) {
        return Take(keys, track.times) && Take(keys, track.values) && Finish(track);
    }
    template <class T>
    bool TakeTrackStoredInSeconds(uint32_t keys, MdlTrack<T>& track) {
        std::vector<float> seconds;
        if (!Take(keys, seconds) || !Take(keys, track.values)) return false;
        std::vector<int32_t> times;
        for (float time : seconds) {
            const double ticks = double(time) * kMdlTicksPerSecond;
            if (!(std::abs(ticks) < std::numeric_limits<int32_t>::max())) return false;
            times.push_back(int32_t(ticks));
        }
        track.times = m_memory.Copy(times);
        return Finish(track);
    }

private:
    // The caller has checked that there is enough data.
    template <class T>
    void Fill(std::span<T> to) {
        if (to.empty()) return;
        std::memcpy(to.data(), m_rest.data(), to.size_bytes());
        m_rest = m_rest.subspan(to.size_bytes());
    }
    // Evaluating a track needs a key on either side of the time, so a single key is stored twice.
    template <class T>
    bool Finish(MdlTrack<T>& track) {
        constexpr int32_t kLast = std::numeric_limits<int32_t>::max();
        if (track.IsEmpty()) return true;
        if (!std::ranges::is_sorted(track.times)) return false;
        if (int64_t(track.times.back()) - track.times.front() > kLast)
            return false;  // times that far apart would overflow
        if (track.times.size() > 1) return true;
        const int32_t time = std::min(track.times[0], kLast - 1);
        track.times = m_memory.Copy(std::array{time, time + 1});
        track.values = m_memory.Copy(std::array{track.values[0], track.values[0]});
        return true;
    }

    ByteCursor m_rest;
    MdlMemory& m_memory;
};
