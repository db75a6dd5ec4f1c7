// A map's background sounds and its music. Zones are circles with up to two sounds. The background sound, such as surf,
// blends with those of all other zones in reach. The exclusive sound, such as music, plays alone. Where the zones are
// faint or silent, the map's two default sounds take over.
#pragma once

#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Owned.h"
#include "Engine/Services/MapParams.h"
#include "Engine/Sound/Sound.h"

struct MapSoundZone {
    std::u16string background, exclusive;  // empty: none
    Vec2 center = {};
    float innerSq = 0, outerSq = 0, exclusiveSq = 0;  // squared radii; the exclusive sound ends at `exclusiveSq`
};

// Each Mix() plays the four sounds that were given the greatest weights since the last one, and stops the others.
class MapSoundMixer {
public:
    static constexpr int32_t kDefaultKey = -1;  // the key of the map's default sounds; a zone's key is its number
    struct Entry {
        int32_t key;
        std::u16string file;
        float weight;
        bool isWanted = true;  // has been given a weight since the last Mix
        bool wasStarted = false;
        Owned<HSound> sound;
    };

    void AddWeight(int32_t key, const std::u16string& file, float weight);  // weights add up until the next Mix
    void Mix(uint32_t playFlags);
    void Enable(bool isOn);
    std::span<const Entry> Entries() const { return m_entries; }

private:
    void KeepFirst(size_t count, uint32_t fadeMs);

    bool m_isOn = true;
    std::vector<Entry> m_entries;
};

struct SoundLayer {
    MapSoundZone defaults;
    std::vector<MapSoundZone> zones;
    MapSoundMixer background, exclusive;
};

constexpr uint32_t kMapSoundMagic = 0x6D736E64, kMapSoundVersion = 2;
enum MapSoundTag : uint8_t { kMapSoundTagDefaults, kMapSoundTagZones };
bool MapSoundImport(SoundLayer& layer, ByteCursor data, MapFileList files);

void MapSoundUpdate(SoundLayer& layer, Vec2 listener);
void MapSoundEnable(SoundLayer& layer, bool hasExclusive, bool hasBackground);
