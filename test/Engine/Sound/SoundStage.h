// The whole sound system, on an archive of its own. Its clock and its mixer go on only when the test says so.
#pragma once

#include <unistd.h>

#include <cmath>
#include <filesystem>

#include "Base/rtl/Log.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Sound/SndCache.h"
#include "sample/pack/Sound.h"
#include "sample/pack/SoundScript.h"

// What came out of the loudspeakers.
struct Heard {
    // Returns the channel's highest value. 1 is full scale.
    float Peak(size_t channel) const {
        int peak = 0;
        for (size_t i = channel; i < samples.size(); i += 2) peak = std::max(peak, std::abs(samples[i]));
        return float(peak) / 32768;
    }
    float Left() const { return Peak(0); }
    float Right() const { return Peak(1); }
    bool IsSilent() const { return Left() + Right() == 0; }

    std::vector<int16_t> samples;
};

class SoundStage {
public:
    SoundStage() {
        std::filesystem::create_directories(folder / "quellmark");
        setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
        m_archive = FileArchiveOpen((folder / "Qm.dat").u16string().c_str(), kFileRead | kFileWrite);
        FileArchiveSetDefault(m_archive);
        log.clear();
        LogAddCallback(Note);
        HostAudioSetManual(true);
        s_now = 0xFFFFFF00;
        SndSetClock([] { return s_now.load(); });
        SndSetWindow(this);
        SndSetFocus(true);
        SndResetOptions();
        for (uint32_t channel = 0; channel < kSndChannels; ++channel) SndSetVolume(channel, 1);
    }
    ~SoundStage() {
        SndShutdown();
        SndSetSightQuery(nullptr);
        LogRemoveCallback(Note);
        FileArchiveSetDefault(nullptr);
        HandleClose(m_archive);
        std::filesystem::remove_all(folder);
    }

    void Start(SndDeviceType type = SndDeviceType::kChoose, const std::string& categories = "") {
        if (!categories.empty()) SndLoadCategories(Put(2, categories));
        SndSetDeviceType(type);
        SndStartup(1);
        SndUpdate();
    }

    FileName Put(uint32_t id, const std::string& bytes) {
        FileSave(FileIdToName(id), bytes.data(), uint32_t(bytes.size()));
        ExeFileWaitIo(1);
        return FileIdToName(id);
    }
    FileName PutScript(uint32_t id, std::string source) {
        std::ranges::replace(source, ';', '\n');
        return Put(id, SoundScriptCompile(source));
    }
    // Makes a tone of 441 Hz, at half of full scale.
    FileName PutTone(uint32_t id, float seconds, const SoundEncoding& encoding = {.kilobits = 320}) {
        std::vector<float> tone(size_t(seconds * float(encoding.rate)) * encoding.channels);
        for (size_t i = 0; i < tone.size(); ++i)
            tone[i] = float(0.5 * std::sin(double(i / encoding.channels) * 441 * 2 * M_PI / encoding.rate));
        return Put(id, SoundEncode(tone, encoding).bytes);
    }

    // Loads and decodes all files, without advancing the clock.
    void Settle() {
        for (int round = 0; round < 5; ++round) {
            ExeFileWaitIo(1);
            while (SndThreadStepTasks() == 1) continue;
            SndUpdate();
        }
    }
    Heard Pass(uint32_t ms, uint32_t step = 50) {
        Heard heard;
        Settle();
        for (uint32_t done = 0; done < ms; done += step) {
            const std::vector<int16_t> block = HostAudioRender(step * kHostAudioRate / 1000);
            heard.samples.insert(heard.samples.end(), block.begin(), block.end());
            s_now += step;
            SndUpdate();
            Settle();
        }
        return heard;
    }
    // Returns what is heard after a change has taken effect.
    Heard Listen() {
        Pass(100);
        return Pass(50);
    }

    const std::filesystem::path folder = std::filesystem::temp_directory_path() / ("sound-" + std::to_string(getpid()));
    static inline std::vector<std::string> log;

private:
    static void Note(int level, const char16_t* text) {
        if (level >= kLogProblem) log.push_back(std::filesystem::path(text).string());
    }
    static inline std::atomic<uint32_t> s_now;
    HArchive m_archive;
};
