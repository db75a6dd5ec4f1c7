#include "sample/pack/Sound.h"

#include <lame/lame.h>

#include <cmath>
#include <memory>
#include <numbers>
#include <vector>

#include "Base/rtl/Random.h"
#include "sample/pack/Blob.h"
#include "sample/pack/Lines.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kSixtyDecibels = 0.001;  // how much is left after a fall by 60 dB

double PitchOf(const std::string& name) {
    constexpr std::string_view kSteps = "C.D.EF.G.A.B";
    if (std::isdigit(uint8_t(name[0]))) return std::stod(name);
    const size_t step = kSteps.find(name[0]);
    if (step == kSteps.npos || name.size() < 2 || !std::isdigit(uint8_t(name.back()))) Refuse("no such note: " + name);
    int semitone = int(step) + 12 * (name.back() - '0');
    if (name[1] == 's') ++semitone;
    if (name[1] == 'b') --semitone;
    constexpr int kA4 = 57;
    return 440 * std::exp2((semitone - kA4) / 12.0);
}

double Ease(double share) { return share >= 1 ? 1 : share * share * (3 - 2 * share); }

// The loops over samples use plain pointers: vectors are slow in builds without optimisation, such as those of the
// tests.
class SoundMaker : LineReader {
public:
    explicit SoundMaker(const std::string& source) {
        RandomSeed(m_random, uint32_t(source.size()));  // the same in every run, but not for every sound
        ParseLines(source);
        if (m_mix.empty()) Refuse("it has no length");
    }

    std::string Finish() {
        constexpr double kFadeOutSeconds = 0.02;
        constexpr float kLoudest = 0.95f;  // below 1, because encoding can make peaks a little higher
        const size_t channels = m_encoding.channels;
        if (!m_isLoop) {
            const size_t fadeOut = FramesOf(kFadeOutSeconds);
            for (size_t fromEnd = 0; fromEnd < std::min(Frames(), fadeOut); ++fromEnd)
                for (size_t channel = 0; channel < channels; ++channel)
                    m_mix[(Frames() - 1 - fromEnd) * channels + channel] *= float(Ease(double(fromEnd) / fadeOut));
        }
        // Unlike any_of with ">", this also refuses samples that are NaN.
        if (!std::ranges::all_of(m_mix, [](float sample) { return std::abs(sample) <= kLoudest; }))
            Refuse("it is too loud");

        if (m_isStream) return SoundEncodeLoop(m_mix, m_encoding);

        // The encoder gets the loop's end before its beginning, and its beginning again after its end. That avoids a
        // click.
        constexpr size_t kMarginFrames = 2304;  // two MP3 frames, or four below 32 kHz
        const size_t margin = m_isLoop ? std::min<size_t>(kMarginFrames * channels, m_mix.size()) : 0;
        std::vector<float> samples(m_mix.end() - ptrdiff_t(margin), m_mix.end());
        samples.insert(samples.end(), m_mix.begin(), m_mix.end());
        samples.insert(samples.end(), m_mix.begin(), m_mix.begin() + ptrdiff_t(margin));
        const SoundEncoded encoded = SoundEncode(samples, m_encoding);
        const size_t before = kSoundEncoderDelay * channels + margin;
        const size_t after = encoded.frames * channels - before - m_mix.size();
        Blob skipped;  // a part of the game's header: how many samples aren't played at the start and at the end
        skipped.Add({uint32_t(before), uint32_t(after)});
        return "AMP" + skipped.bytes + encoded.bytes;
    }

private:
    struct Partial {
        double multiple, level;
    };
    // When, how loudly, how far to the right and how high a sound is played.
    struct Stroke {
        double time, level, pan, pitch = 1;
    };

    void ParseLine(const std::string& word, const std::string&) override {
        if (!ReadSetting(word)) ReadSound(word);
    }

    bool ReadSetting(const std::string& word) {
        auto read = [&](auto& value) { value = Read<std::remove_reference_t<decltype(value)>>(); };
        if (word == "format" && m_mix.empty()) {  // refused after "length", whose samples depend on it
            read(m_encoding.rate);
            read(m_encoding.channels);
            read(m_encoding.kilobits);
            if (m_encoding.rate < 8000 || m_encoding.rate > 48000 || m_encoding.channels < 1 || m_encoding.channels > 2)
                Refuse("MP3 has no such format");
        } else if (word == "length")
            m_mix.resize(FramesOf(Read()) * m_encoding.channels);
        else if (word == "loop")
            m_isLoop = true;
        else if (word == "stream")
            m_isLoop = m_isStream = true;
        else if (word == "shape") {
            read(m_attack);
            read(m_decay);
        } else if (word == "level")
            read(m_next.level);
        else if (word == "pan")
            read(m_next.pan);
        else if (word == "at")
            read(m_next.time);
        else if (word == "beat")
            read(m_beat);
        else if (word == "scatter") {
            constexpr uint32_t kMostStrokes = 10000;
            read(m_scatter);
            if (m_scatter > kMostStrokes) Refuse("a sound can't be repeated that often");
        } else if (word == "tone") {
            m_partials.clear();
            while (HasMoreWords()) m_partials.push_back({Read(), Read()});
        } else
            return false;
        return true;
    }

    void ReadSound(const std::string& word) {
        if (m_mix.empty()) Refuse("\"" + word + "\" needs a length first");
        if (word == "notes") return ReadNotes();
        if (word == "echo") {
            const size_t delay = FramesOf(Read());
            return AddEcho(delay, Read());
        }
        if (word != "glide" && word != "noise" && word != "bed") Refuse("no such word here: " + word);
        const double from = PitchOf(Read<std::string>()), to = PitchOf(Read<std::string>());
        if (word == "bed") {
            const double swells = Read();
            return AddBed(from, to, swells, Read());
        }
        for (const Stroke& stroke : TakeStrokes()) {
            const double first = from * stroke.pitch, last = to * stroke.pitch;
            if (word == "glide")
                AddTone(stroke, first, last);
            else
                AddShaped(stroke, m_decay, Noise(FramesOf(m_attack + m_decay), first, last));
        }
    }

    void ReadNotes() {
        for (; HasMoreWords(); m_next.time += m_beat) {
            std::istringstream chord(Read<std::string>());
            for (std::string name; std::getline(chord, name, '+') && name != "-";)
                AddTone(m_next, PitchOf(name), PitchOf(name));
        }
    }

    std::vector<Stroke> TakeStrokes() {
        if (!m_scatter) return {m_next};
        const double latest = double(Frames()) / m_encoding.rate - (m_isLoop ? 0 : m_attack + m_decay);
        std::vector<Stroke> strokes;
        for (; m_scatter; --m_scatter)
            strokes.push_back(
                {Between(0, latest), m_next.level * Between(0.3, 1), Between(-0.8, 0.8), Between(0.7, 1.4)});
        return strokes;
    }

    // Adds a tone with its partials. Each partial is a sine wave: the height of a point that turns around a circle in
    // equal steps. Only during a glide does the size of the steps change.
    void AddTone(const Stroke& stroke, double from, double to) {
        for (const auto& [multiple, level] : m_partials) {
            if (2 * multiple * std::max(from, to) >= m_encoding.rate) continue;  // too high for this sample rate
            const double decay = m_decay / std::sqrt(multiple), perHz = kTurn * multiple / m_encoding.rate;
            std::vector<float> wave(FramesOf(m_attack + decay));
            double x = level, y = 0, stepX = std::cos(from * perHz), stepY = std::sin(from * perHz);
            float* samples = wave.data();
            for (size_t i = 0, count = wave.size(); i < count; ++i) {
                samples[i] = float(y);
                if (from != to) {  // the pitch changes fast at first, and gets within 2 percent of its end
                    const double angle = perHz * (to + (from - to) * std::exp(-4.0 * double(i) / double(count)));
                    stepX = std::cos(angle);
                    stepY = std::sin(angle);
                }
                const double turned = x * stepX - y * stepY;
                y = x * stepY + y * stepX;
                x = turned;
            }
            AddShaped(stroke, decay, std::move(wave));
        }
    }

    // Returns noise between two pitches. The noise is about as loud as a tone, whatever the pitches are.
    std::vector<float> Noise(size_t frames, double low, double high) {
        auto shareOf = [&](double hz) { return 1 - std::exp(-kTurn * hz / m_encoding.rate); };
        const double highShare = shareOf(high), lowShare = shareOf(low);
        std::vector<float> wave(frames);
        // Two low-pass filters in a row take away what is too high. Then what a third one lets through, which is too
        // low, is subtracted.
        double first = 0, second = 0, below = 0, energy = 1e-9;
        for (float& sample : wave) {
            first += highShare * (Between(-1, 1) - first);
            second += highShare * (first - second);
            below += lowShare * (second - below);
            sample = float(second - below);
            energy += sample * sample;
        }
        constexpr double kLoudness = 0.4;  // the root mean square of the samples
        const auto gain = float(kLoudness * std::sqrt(double(frames) / energy));
        for (float& sample : wave) sample *= gain;
        return wave;
    }

    void AddShaped(const Stroke& stroke, double decay, std::vector<float> wave) {
        const size_t rise = FramesOf(m_attack);
        const double kept = std::pow(kSixtyDecibels, 1.0 / double(FramesOf(decay) + 1));  // + 1: never divides by 0
        double level = 1;
        float* samples = wave.data();
        for (size_t i = 0, count = wave.size(); i < count; ++i) {
            if (i >= rise) level *= kept;
            samples[i] *= float(i < rise ? Ease(double(i) / double(rise)) : level);
        }
        Add(stroke, wave);
    }

    // Each channel gets its own noise, which makes the sound wide. In a loop, the ends are cross-faded with constant
    // power.
    void AddBed(double low, double high, double swells, double depth) {
        const size_t overlap = m_isLoop ? Frames() / 8 : 0;
        const auto pans = m_encoding.channels == 1 ? std::vector{0.0} : std::vector{-1.0, 1.0};
        for (double pan : pans) {
            std::vector<float> wave = Noise(Frames() + overlap, low, high);
            for (size_t i = 0; i < wave.size(); ++i)
                wave[i] *= float(1 - depth * (1 + std::cos(kTurn * swells * double(i) / double(Frames()))) / 2);
            // Add puts what is too long for the loop at its beginning, over the part that fades in.
            for (size_t i = 0; i < overlap; ++i) {
                wave[i] *= float(std::sqrt(double(i) / double(overlap)));
                wave[Frames() + i] *= float(std::sqrt(1 - double(i) / double(overlap)));
            }
            Add({.time = 0, .level = m_next.level, .pan = pan}, wave);
        }
    }

    void AddEcho(size_t delay, float level) {
        if (m_isLoop) Refuse("a loop can't have an echo");
        const size_t channels = m_encoding.channels;
        // In stereo, samples with even indices are on the left, and the others on the right.
        const size_t changeSide = channels == 2 ? 1 : 0;
        float* mix = m_mix.data();
        for (size_t i = delay * channels, count = m_mix.size(); i < count; ++i) {
            const size_t earlier = i - delay * channels;
            mix[i] += level * mix[earlier ^ changeSide];
        }
    }

    void Add(const Stroke& stroke, const std::vector<float>& wave) {
        const size_t channels = m_encoding.channels, frames = Frames(), start = FramesOf(stroke.time);
        // In a loop, what doesn't fit before the end goes on at the beginning.
        const size_t room = frames - std::min(start, frames);
        const size_t count = m_isLoop ? wave.size() : std::min(wave.size(), room);
        const float* from = wave.data();
        for (size_t channel = 0; channel < channels; ++channel) {
            double share = 1;
            if (channels == 2) share = std::min(1.0, channel == 0 ? 1 - stroke.pan : 1 + stroke.pan);
            const auto gain = float(stroke.level * share);
            float* to = m_mix.data() + channel;
            size_t at = start % frames;
            for (size_t i = 0; i < count; ++i) {
                to[at * channels] += gain * from[i];
                ++at;
                if (at == frames) at = 0;
            }
        }
    }

    double Between(double low, double high) { return low + (high - low) * RandomNextFloat(m_random); }
    size_t FramesOf(double seconds) const {
        constexpr double kLongestSeconds = 600;
        if (!(seconds <= kLongestSeconds))  // or NaN
            Refuse("no time may be longer than ten minutes");
        return size_t(std::lround(std::max(seconds, 0.0) * m_encoding.rate));
    }
    size_t Frames() const { return m_mix.size() / m_encoding.channels; }

    SoundEncoding m_encoding = {.rate = 22050, .channels = 1, .kilobits = 48};
    bool m_isLoop = false, m_isStream = false;
    std::vector<float> m_mix;
    std::vector<Partial> m_partials = {{1, 1}};
    double m_attack = 0.005, m_decay = 0.5, m_beat = 0.5;
    Stroke m_next = {.time = 0, .level = 0.2, .pan = 0};
    uint32_t m_scatter = 0;
    RandomPm m_random;
};

}  // namespace

std::string SoundSynthesize(const std::string& source) { return SoundMaker(source).Finish(); }

SoundEncoded SoundEncode(std::span<const float> interleaved, const SoundEncoding& encoding) {
    const std::unique_ptr<lame_global_flags, decltype(&lame_close)> owner(lame_init(), lame_close);
    lame_t lame = owner.get();
    lame_set_in_samplerate(lame, int(encoding.rate));
    lame_set_out_samplerate(lame, int(encoding.rate));
    lame_set_num_channels(lame, int(encoding.channels));
    lame_set_mode(lame, encoding.channels == 1 ? MONO : encoding.isJoint ? JOINT_STEREO : STEREO);
    lame_set_VBR(lame, encoding.rateMode == SoundEncoding::kConstant  ? vbr_off
                       : encoding.rateMode == SoundEncoding::kAverage ? vbr_abr
                                                                      : vbr_default);
    lame_set_brate(lame, int(encoding.kilobits));
    lame_set_VBR_mean_bitrate_kbps(lame, int(encoding.kilobits));
    lame_set_error_protection(lame, encoding.hasCrc);
    lame_set_disable_reservoir(lame, !encoding.hasReservoir);
    lame_set_bWriteVbrTag(lame, 0);
    lame_set_quality(lame, 6);  // 0 is the best, and 9 the fastest
    if (encoding.channels > 2 || lame_init_params(lame) < 0) Refuse("MP3 has no such format");

    const int frames = int(interleaved.size() / encoding.channels);
    std::vector<uint8_t> bytes(size_t(frames) * 3 + 32768);  // more than the highest bit rate needs
    const int room = int(bytes.size());
    int size =
        encoding.channels == 1
            ? lame_encode_buffer_ieee_float(lame, interleaved.data(), interleaved.data(), frames, bytes.data(), room)
            : lame_encode_buffer_interleaved_ieee_float(lame, interleaved.data(), frames, bytes.data(), room);
    if (size < 0) Refuse("it can't be encoded");
    size += lame_encode_flush(lame, &bytes[size_t(size)], room - size);
    return {{bytes.begin(), bytes.begin() + size}, uint32_t(lame_get_frameNum(lame) * lame_get_framesize(lame))};
}

// Encodes the loop three times in a row, and keeps the middle one. There, the encoder knows what comes before and
// after.
std::string SoundEncodeLoop(std::span<const float> interleaved, SoundEncoding encoding) {
    std::vector<float> passes;
    for (int pass = 0; pass < 3; ++pass) passes.insert(passes.end(), interleaved.begin(), interleaved.end());
    encoding.hasReservoir = false;
    const SoundEncoded encoded = SoundEncode(passes, encoding);

    const size_t mp3FrameLength = encoding.rate < 32000 ? 576 : 1152, mp3Frames = encoded.frames / mp3FrameLength;
    const size_t length = interleaved.size() / encoding.channels;
    if (length % mp3FrameLength || encoded.bytes.size() % mp3Frames) Refuse("its frames don't make a loop");
    const size_t mp3FrameBytes = encoded.bytes.size() / mp3Frames;
    const size_t passBytes = length / mp3FrameLength * mp3FrameBytes;
    return encoded.bytes.substr(passBytes, passBytes);
}
