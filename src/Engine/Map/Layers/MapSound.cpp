#include "Engine/Map/Layers/MapSound.h"

#include "Engine/Services/MsChunk.h"

namespace {

constexpr size_t kMostSounds = 4;
constexpr int32_t kDefault = MapSoundMixer::kDefaultKey;

// Returns 1 for distances up to `nearSq`. Beyond that, the result falls to 0 at `farSq`.
float Falloff(float distanceSq, float nearSq, float farSq) {
    return distanceSq <= nearSq ? 1 : (farSq - distanceSq) / (farSq - nearSq);
}

struct Heard {
    // The zone with the lowest value plays its exclusive sound. What counts first is in which of the zone's rings the
    // listener is, and then the distance from its centre.
    std::pair<int, float> Remoteness() const {
        const int ring = distanceSq > zone->exclusiveSq ? 2 : distanceSq > zone->innerSq ? 1 : 0;
        return {ring, distanceSq};
    }

    const MapSoundZone* zone = nullptr;
    int32_t number = 0;
    float distanceSq = 0;  // from the zone's centre
};

void WeighExclusive(SoundLayer& layer, const Heard& chosen) {
    const MapSoundZone* zone = chosen.zone;
    if (zone && chosen.distanceSq <= zone->exclusiveSq)
        layer.exclusive.AddWeight(chosen.number, zone->exclusive,
                                  Falloff(chosen.distanceSq, zone->innerSq, zone->exclusiveSq));
    else
        layer.exclusive.AddWeight(kDefault, layer.defaults.exclusive,
                                  zone ? 1 - Falloff(chosen.distanceSq, zone->exclusiveSq, zone->outerSq) : 1);
}

}  // namespace

void MapSoundMixer::AddWeight(int32_t key, const std::u16string& file, float weight) {
    if (!m_isOn || file.empty()) return;
    auto entry = std::ranges::find(m_entries, key, &Entry::key);
    if (entry == m_entries.end())
        m_entries.push_back({key, file, weight});
    else {
        entry->weight = entry->isWanted ? entry->weight + weight : weight;
        entry->isWanted = true;
    }
}

void MapSoundMixer::KeepFirst(size_t count, uint32_t fadeMs) {
    for (; m_entries.size() > count; m_entries.pop_back())
        if (HSound sound = m_entries.back().sound) SndStop(sound, fadeMs);
}

void MapSoundMixer::Mix(uint32_t playFlags) {
    // A stable sort: of two sounds with the same weight, the one that is playing continues.
    std::ranges::stable_sort(m_entries, std::greater(),
                             [](const Entry& entry) { return std::pair(entry.isWanted, entry.weight); });
    KeepFirst(std::min<size_t>(std::ranges::count(m_entries, true, &Entry::isWanted), kMostSounds), 1000);

    float total = 0;
    for (const Entry& entry : m_entries) total += entry.weight;
    for (Entry& entry : m_entries) {
        if (!std::exchange(entry.wasStarted, true)) entry.sound.Reset(SndPlay(entry.file.c_str(), playFlags));
        if (entry.sound) SndSetSoundVolume(entry.sound, entry.weight / std::max(total, 1.0f));
        entry.isWanted = false;
    }
}

void MapSoundMixer::Enable(bool isOn) {
    m_isOn = isOn;
    if (!isOn) KeepFirst(0, 500);
}

bool MapSoundImport(SoundLayer& layer, ByteCursor data, MapFileList files) {
    MsReader in(data);
    auto name = [&](uint16_t index) {
        constexpr uint16_t kNone = 0xFFFF;
        return index != kNone && in.Require(index < files.size()) ? files[index] : std::u16string();
    };
    auto square = [](uint32_t radius) { return float(radius) * float(radius); };

    in.Require(in.U32() == kMapSoundMagic && in.U32() == kMapSoundVersion);
    in.ExpectTag(kMapSoundTagDefaults);
    layer.defaults = {name(in.U16()), name(in.U16())};
    in.ExpectTag(kMapSoundTagZones);
    for (uint32_t count = in.U16(); count-- && in.Ok();) {
        uint16_t background = in.U16(), exclusive = in.U16();
        Vec2 center = {float(in.I32()), float(in.I32())};
        uint32_t inner = in.U32(), outer = in.U32(), exclusiveRadius = in.U32();
        if (inner && inner <= exclusiveRadius && exclusiveRadius <= outer)
            layer.zones.push_back(
                {name(background), name(exclusive), center, square(inner), square(outer), square(exclusiveRadius)});
    }
    return in.ExpectTag(kMsTagEnd);
}

void MapSoundUpdate(SoundLayer& layer, Vec2 listener) {
    float sum = 0;
    Heard chosen;
    for (int32_t number = 0; const MapSoundZone& zone : layer.zones) {
        Vec2 way = listener - zone.center;
        const Heard heard = {&zone, number++, Vec2Dot(way, way)};
        if (!(heard.distanceSq <= zone.outerSq)) continue;  // also for a NaN
        if (!zone.background.empty()) {
            float weight = Falloff(heard.distanceSq, zone.innerSq, zone.outerSq);
            layer.background.AddWeight(heard.number, zone.background, weight);
            sum += weight;
        }
        if (!zone.exclusive.empty() && (!chosen.zone || heard.Remoteness() <= chosen.Remoteness())) chosen = heard;
    }
    if (sum < 1) layer.background.AddWeight(kDefault, layer.defaults.background, 1 - sum);
    WeighExclusive(layer, chosen);

    layer.background.Mix(kSndChannelBackground);
    layer.exclusive.Mix(kSndChannelMusic);
}

void MapSoundEnable(SoundLayer& layer, bool hasExclusive, bool hasBackground) {
    layer.exclusive.Enable(hasExclusive);
    layer.background.Enable(hasBackground);
}
