// The tasks of the decode thread: decoding, streaming and fading.

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Engine/Sound/Mp3/Mp3Api.h"
#include "Engine/Sound/SndPlugin.h"
#include "Engine/Sound/SndThread.h"

namespace {

uint32_t s_decodeTasks;

class SndFadeTask final : public SndTask {
public:
    SndFadeTask(SndVoiceRef voice, uint32_t ms, int32_t fromMb)
        : m_voice(std::move(voice)), m_duration(ms), m_fromMb(fromMb) {}
    uint32_t NextDelay() const override { return 50; }
    bool Step() override {
        const uint32_t elapsed = SndClock() - m_start;
        const float level = elapsed < m_duration ? 1 - float(elapsed) / float(m_duration) : 0;
        SndDevice().SetVolume(m_voice.get(), SndVolumeToMb(level) + m_fromMb);
        return level > 0;
    }

private:
    const SndVoiceRef m_voice;
    const uint32_t m_start = SndClock(), m_duration;
    const int32_t m_fromMb;
};

// A file and its decoder.
class Mp3Source {
public:
    explicit Mp3Source(SndFileRef file) : m_file(std::move(file)) { ++s_decodeTasks; }
    ~Mp3Source() { --s_decodeTasks; }

    std::optional<SndFormat> Open() {
        ByteCursor bytes = m_file->Bytes();
        trim = SndTakeTrimHeader(bytes);
        const std::optional<Mp3Format> format = Mp3Open(m_state, bytes);
        if (!format) return {};
        return SndFormat::Pcm16(format->channels, format->rate);
    }
    void Rewind() { Mp3Rewind(m_state); }
    bool Decode(std::span<uint8_t>& room) { return Mp3Decode(m_state, room) == Mp3Result::kDecoded; }
    uint32_t FileBytes() const { return uint32_t(m_file->Bytes().size()); }

    SndTrim trim;

private:
    const SndFileRef m_file;
    Mp3State m_state;
};

SndVoiceRef CreateVoice(uint32_t flags, const SndFormat& format, uint32_t bytes, const void* data) {
    if (format.channels > 1) flags &= ~kSnd3d;  // stereo sounds keep their own left and right, wherever they are
    return SndVoiceRef(SndDevice().CreateSound(flags, format, bytes, data));
}

class SndMp3DecodeTask final : public SndTask {
public:
    SndMp3DecodeTask(SndFileRef file, uint32_t flags, std::shared_ptr<SndLevelFilter> meter)
        : m_source(std::move(file)), m_flags(flags), m_meter(std::move(meter)), m_format(m_source.Open()) {}
    uint32_t NextDelay() const override { return 1; }
    bool Step() override {
        if (m_format && DecodeSome()) return true;
        if (ByteCursor samples = Trimmed(); !samples.empty()) Deliver(samples);
        m_samples = std::vector<uint8_t>();
        hasResult = true;
        return false;
    }

private:
    // Returns false at the end of the file.
    bool DecodeSome() {
        const size_t before = m_samples.size();
        m_samples.resize(before + SndGetPreset().framesPerStep * kMp3LargestDecodedBytes);
        std::span room = std::span(m_samples).subspan(before);
        bool hasMore = true;
        while (hasMore && room.size() >= kMp3LargestDecodedBytes) hasMore = m_source.Decode(room);
        m_samples.resize(m_samples.size() - room.size());
        return hasMore;
    }
    ByteCursor Trimmed() const {
        if (m_samples.empty()) return {};
        // Cuts off equally many values of each channel. Otherwise left and right could be swapped.
        auto bytesOf = [&](uint32_t values) { return size_t(values / m_format->channels) * m_format->blockAlign; };
        const size_t start = bytesOf(m_source.trim.start), both = start + bytesOf(m_source.trim.end);
        if (both <= m_samples.size()) return ByteCursor(m_samples).subspan(start, m_samples.size() - both);
        LogPrintf(kLogProblem, "Sound: Trim counts %u and %u exceed the sound", m_source.trim.start, m_source.trim.end);
        return {};
    }
    void Deliver(ByteCursor samples) {
        const auto bytes = uint32_t(samples.size());
        result = {CreateVoice(m_flags, *m_format, bytes, samples.data()), bytes, *m_format};
        if (!m_meter) return;
        m_meter->Init(*m_format, m_source.FileBytes());
        m_meter->Process(samples);
    }

    Mp3Source m_source;
    const uint32_t m_flags;
    const std::shared_ptr<SndLevelFilter> m_meter;
    const std::optional<SndFormat> m_format;
    std::vector<uint8_t> m_samples;
};

// Streams into a voice that loops over a ring buffer: the part that has been played is filled again. Once the source
// has ended, the buffer is filled with silence, and the voice stops after the round that holds the end of the sound.
class SndStreamTask : public SndTask {
public:
    SndStreamTask(uint32_t flags, std::shared_ptr<SndLevelFilter> meter) : m_flags(flags), m_meter(std::move(meter)) {
        isStream = true;
    }
    uint32_t NextDelay() const override { return 166; }  // six times a second
    bool Step() override {
        if (hasResult) return Refill();
        const bool isStarted = Start();
        if (!isStarted) result.voice.reset();
        hasResult = true;
        return isStarted;
    }

protected:
    struct Ring {
        SndFormat format;
        uint32_t bytes, chunk;
    };
    virtual std::optional<Ring> Open() = 0;
    // Writes whole chunks to `room`, and returns the number of bytes. If `room` isn't filled, the source has ended.
    virtual size_t Fill(std::span<uint8_t> room) = 0;

    const uint32_t m_flags;

private:
    static constexpr uint32_t kGap = 32;  // bytes before the play position that aren't overwritten

    bool Start() {
        const std::optional<Ring> ring = Open();
        if (!ring) return false;
        m_chunk = ring->chunk;
        result = {CreateVoice(m_flags, ring->format, ring->bytes, nullptr), ring->bytes, ring->format};
        if (m_meter) m_meter->Init(ring->format, ring->bytes);
        return result.voice && Write(ring->bytes) && m_soundBytes > 0;
    }
    bool Refill() {
        uint32_t playPosition;
        if (!SndDevice().GetPlayPosition(result.voice.get(), playPosition)) return true;
        if (!playPosition && m_written == result.bytes) return true;  // the voice hasn't begun to play
        const auto writePosition = uint32_t(m_written % result.bytes);
        const uint32_t free = (playPosition + result.bytes - writePosition) % result.bytes;
        if (free > m_chunk + kGap) {
            const uint32_t wholeChunks = (free - kGap) / m_chunk * m_chunk;
            if (!Write(wholeChunks)) return false;
        }

        // Writing is at most one round ahead of playing. So once the last round is written, the voice is already
        // playing it, and can stop at its end.
        const uint64_t rounds = (m_soundBytes + result.bytes - 1) / result.bytes;
        if (!m_hasEnded || m_written < rounds * result.bytes) return true;
        SndDevice().StopLooping(result.voice.get());
        return false;
    }
    bool Write(uint32_t bytes) {
        SndLockedRange range;
        if (!SndDevice().LockVoice(result.voice.get(), uint32_t(m_written % result.bytes), bytes, range)) return false;
        for (std::span<uint8_t> piece : {range.first, range.second}) {
            const size_t filled = m_hasEnded || piece.empty() ? 0 : Fill(piece);
            std::ranges::fill(piece.subspan(filled), 0);
            m_hasEnded |= filled < piece.size();
            m_soundBytes += filled;
            if (m_meter) m_meter->Process(piece);
        }
        SndDevice().UnlockVoice(result.voice.get(), range);
        m_written += bytes;
        return true;
    }

    const std::shared_ptr<SndLevelFilter> m_meter;
    uint32_t m_chunk = 0;
    uint64_t m_written = 0, m_soundBytes = 0;  // bytes since the start, with and without the silence after the sound
    bool m_hasEnded = false;
};

class SndMp3StreamTask final : public SndStreamTask {
public:
    SndMp3StreamTask(SndFileRef file, uint32_t flags, std::shared_ptr<SndLevelFilter> meter)
        : SndStreamTask(flags, std::move(meter)), m_source(std::move(file)) {}

private:
    std::optional<Ring> Open() override {
        constexpr uint32_t kFrames = 152;  // about 4 seconds: enough for the longest fade after the task is cancelled
        const std::optional<SndFormat> format = m_source.Open();
        if (!format) return {};
        const uint32_t chunk = Mp3FrameBytes(format->rate, format->channels);
        return Ring{*format, kFrames * chunk, chunk};
    }
    size_t Fill(std::span<uint8_t> all) override {
        std::span room = all;
        while (!room.empty()) {
            if (m_source.Decode(room)) continue;
            if (!(m_flags & kSndAnyLoop)) break;
            m_source.Rewind();
            if (!m_source.Decode(room)) break;
        }
        return all.size() - room.size();
    }

    Mp3Source m_source;
};

class SndPluginStreamTask final : public SndStreamTask {
public:
    explicit SndPluginStreamTask(uint32_t play) : SndStreamTask(kSndStreamed, nullptr), m_play(play) {}
    ~SndPluginStreamTask() override { SndPluginStop(m_play); }

private:
    std::optional<Ring> Open() override {
        SndFormat format = {};
        if (!SndPluginGetFormat(m_play, format) || !format.IsPlayable()) return {};
        // The ring holds one second of 16-bit stereo. A chunk is a hundredth of that, rounded down to whole samples.
        const uint32_t bytes = format.rate * 4;
        const uint32_t chunk = bytes / 100 / format.blockAlign * format.blockAlign;
        return Ring{format, bytes, chunk};
    }
    // The plug-in may be late: as long as it returns any data, the music hasn't ended.
    size_t Fill(std::span<uint8_t> room) override {
        const size_t filled = SndPluginGetData(m_play, room);
        std::ranges::fill(room.subspan(filled), 0);
        return filled ? room.size() : 0;
    }

    const uint32_t m_play;
};

}  // namespace

SndTrim SndTakeTrimHeader(ByteCursor& file) {
    ByteCursor rest = file, mark;
    SndTrim trim;
    if (!ByteCursorTakeBytes(rest, 3, mark) || std::memcmp(mark.data(), "AMP", 3) || !ByteCursorTake(rest, trim))
        return {};
    file = rest;
    return trim;
}

HDecodeTask SndDecodeTaskCreate(SndFileRef file, uint32_t flags, std::shared_ptr<SndLevelFilter> meter) {
    if (flags & kSndStreamed) return SndThreadAddTaskWithHandle(std::make_unique<SndMp3StreamTask>(file, flags, meter));
    return SndThreadAddTaskWithHandle(std::make_unique<SndMp3DecodeTask>(file, flags, meter));
}

HDecodeTask SndPluginTaskCreate(uint32_t play) {
    return SndThreadAddTaskWithHandle(std::make_unique<SndPluginStreamTask>(play));
}

void SndFadeTaskCreate(SndVoiceRef voice, uint32_t ms, int32_t fromMb) {
    SndThreadAddTask(std::make_unique<SndFadeTask>(std::move(voice), ms, fromMb));
}

uint32_t SndCountDecodeTasks() { return s_decodeTasks; }
