// The sounds of a model: those of its sequences, and ambient ones, which play as long as the model exists.
#include <algorithm>

#include "Base/rtl/Assign.h"
#include "Engine/Model/MdlAnim.h"

namespace {

void Start(CIModel& model, const MdlSoundKey& key, uint32_t flags, std::vector<ModelSound>& sounds) {
    const std::u16string name = MdlPathFrom(model.anim->name, model.anim->soundNames[key.sound]);
    const Vec3 place = GrTransForwardPoint(MdlPlacementOf(model), key.offset);
    Owned sound(SndPlay3d(name.c_str(), flags | kSndChannelWorld | kSndMoving, place, key.radius));
    if (!sound) return;
    for (const auto& [valueKey, value] : model.soundValues) SndSetScriptValue(sound, valueKey, value);
    sounds.push_back({std::move(sound), key.offset});
}

}  // namespace

void MdlPlaySoundKeys(CIModel& model, const MdlSequence& sequence, int32_t from, int32_t to) {
    if (model.createFlags & kModelIsSilent) return;
    const std::vector<MdlSoundKey>& keys = model.anim->soundKeys;
    const auto index = uint32_t(&sequence - model.anim->sequences.data());
    for (auto key = std::ranges::lower_bound(keys, index, {}, &MdlSoundKey::sequence);
         key != keys.end() && key->sequence == index && key->time < to; ++key)
        if (key->time >= from)
            Start(model, *key, model.createFlags & kModelHasImportantSounds ? kSndImportant : 0, model.sounds);
}

void MdlStartAmbientSounds(CIModel& model) {
    const bool isPlaying = !model.ambientSounds.empty();  // since before the model was rebuilt
    if (model.createFlags & kModelIsSilent || isPlaying) return;
    for (const MdlSoundKey& key : model.anim->soundKeys) {
        const bool isAmbient = key.sequence >= model.anim->sequences.size();
        if (isAmbient) Start(model, key, kSndLoop, model.ambientSounds);
    }
}

void MdlMoveSounds(CIModel& model) {
    if (model.sounds.empty() && model.ambientSounds.empty()) return;
    const GrMatrix placement = MdlPlacementOf(model);
    auto move = [&](const ModelSound& sound) {  // returns false if the sound has ended
        return SndSetSoundPosition(sound.sound, GrTransForwardPoint(placement, sound.offset));
    };
    std::erase_if(model.sounds, [&](const ModelSound& sound) { return !move(sound); });
    std::ranges::for_each(model.ambientSounds, move);
}

void ModelSetSoundValue(HModel handle, uint32_t key, int32_t value) {
    CIModel& model = ModelGet(handle);
    const auto [known, isNew] = model.soundValues.try_emplace(key, value);
    const bool hasChanged = isNew || Assign(known->second, value);
    if (!hasChanged) return;
    for (const std::vector<ModelSound>* sounds : {&model.sounds, &model.ambientSounds})
        for (const ModelSound& sound : *sounds) SndSetScriptValue(sound.sound, key, value);
}
