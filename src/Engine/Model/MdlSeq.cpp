#include <algorithm>
#include <unordered_map>

#include "Base/rtl/Log.h"
#include "Engine/Model/MdlAnim.h"

namespace {

constexpr int32_t kTransition = kMdlTicksPerSecond / 5;
constexpr uint32_t kFollowsFreely = 0x8EBF;  // a link point whose models go on with what they do

std::unordered_map<uint32_t, uint32_t>& Aliases() {
    static auto& s_aliases = *new std::unordered_map<uint32_t, uint32_t>;
    return s_aliases;
}

int32_t ToTicks(float seconds) { return int32_t(seconds * float(kMdlTicksPerSecond)); }

std::span<const MdlSequence> FindSequences(const CIModel& model, uint32_t id) {
    return std::ranges::equal_range(model.anim->sequences, id, {}, &MdlSequence::id);
}

const MdlSequence* FindSequence(const CIModel& model, uint32_t id) {
    const auto found = FindSequences(model, id);
    return found.empty() ? nullptr : &found[0];
}

const MdlSequence* Resolve(const CIModel& model, uint32_t id) {
    if (model.anim->sequences.empty()) return nullptr;
    const MdlSequence* found = FindSequence(model, id);
    if (!found)
        if (auto alias = Aliases().find(id); alias != Aliases().end()) found = FindSequence(model, alias->second);
    return found ? found : &model.anim->sequences[0];
}

// What follows its parent does the same, if it can.
void Propagate(CIModel& model, uint32_t id) {
    for (size_t i = 0; i < model.links.size(); ++i)
        for (HModel handle : model.links[i].children) {
            CIModel& child = ModelGet(handle);
            if (child.linkFlags & kModelLinkOwnSequence) continue;
            const bool goesOn =
                model.anim->linkPoints[i].key == kFollowsFreely || child.linkFlags & kModelLinkUntilDone;
            MdlPlay(child, id, child.player.flags | (goesOn ? uint32_t(kModelPlayGoOn) : 0));
        }
}

void Play(CIModel& model, const MdlSequence& sequence, uint32_t flags) {
    model.isDirty = true;
    if (flags & kModelPlayGoOn && model.player.sequence == &sequence) {
        model.player.flags = flags;
        return;
    }
    const float weight = model.fade.duration ? model.fade.Weight() : 0;
    if (flags & kModelPlayAtOnce) {
        model.fade = {};
    } else if (weight < 0.5f) {  // a transition that has hardly begun goes on from where it came
        const int32_t duration = model.fade.isRequested ? ToTicks(weight * 0.2f) : kTransition;
        const float strength = model.fade.isRequested ? 1 - weight : 1;
        model.blended = model.player;
        model.fade = {.duration = duration, .out = duration, .strength = strength};
    }
    model.player = {flags, flags & kModelPlayFromEnd ? sequence.end : sequence.start, &sequence};
    Propagate(model, sequence.id);
}

}  // namespace

void MdlPlay(CIModel& model, uint32_t id, uint32_t flags) {
    if (const MdlSequence* sequence = Resolve(model, id)) Play(model, *sequence, flags);
}

ModelSequenceRange ModelFindSequences(HModel handle, uint32_t id) {
    const CIModel& model = ModelGet(handle);
    const auto found = FindSequences(model, id);
    return {uint32_t(found.data() - model.anim->sequences.data()), uint32_t(found.size())};
}

ModelSequenceInfo ModelGetSequenceInfo(HModel handle, uint32_t index) {
    const CIModel& model = ModelGet(handle);
    const std::vector<MdlSequence>& sequences = model.anim->sequences;
    if (index >= sequences.size()) {
        LogPrintf(2, "Attempt to query invalid sequence %d on model %s", index,
                  FileNameForLog(model.anim->name.c_str()).c_str());
        if (sequences.empty()) return {};
        index = 0;
    }
    const MdlSequence& sequence = sequences[index];
    return {sequence.id, float(sequence.end - sequence.start) / float(kMdlTicksPerSecond), sequence.tag};
}

void ModelPlaySequence(HModel model, uint32_t id, uint32_t flags) { MdlPlay(ModelGet(model), id, flags); }

void ModelPlaySequenceIndex(HModel handle, uint32_t index, uint32_t flags) {
    CIModel& model = ModelGet(handle);
    if (model.anim->sequences.empty()) return;
    EdCheck(index < model.anim->sequences.size());
    Play(model, model.anim->sequences[index], flags);
}

void ModelBlendSequence(HModel handle, uint32_t index, const ModelBlend& blend) {
    CIModel& model = ModelGet(handle);
    if (model.anim->sequences.empty() || model.fade.isRequested) return;
    EdCheck(blend.strength > 0 && blend.strength <= 1 && index < model.anim->sequences.size());
    const MdlSequence& sequence = model.anim->sequences[index];
    model.fade = {.duration = ToTicks(blend.duration),
                  .in = ToTicks(blend.fadeIn),
                  .out = ToTicks(blend.fadeOut),
                  .strength = blend.strength,
                  .isRequested = true};
    EdCheck(model.fade.duration >= model.fade.in + model.fade.out);
    model.blended = {0, std::min(sequence.start + ToTicks(blend.start), sequence.end), &sequence};
    model.isDirty = true;
    Propagate(model, sequence.id);
}

std::vector<uint32_t> ModelGetSequenceIds(HModel model) {
    std::vector<uint32_t> ids;
    for (const MdlSequence& sequence : ModelGet(model).anim->sequences) ids.push_back(sequence.id);
    return ids;
}

std::span<const ModelCue> ModelGetSequenceCues(HModel handle, uint32_t index) {
    const std::vector<MdlSequence>& sequences = ModelGet(handle).anim->sequences;
    return index < sequences.size() ? sequences[index].cues : std::span<const ModelCue>();
}

void ModelSetSequenceAliases(std::span<const ModelSequenceAlias> aliases) {
    EdCheck(Aliases().empty());
    for (const ModelSequenceAlias& alias : aliases) Aliases().emplace(alias.id, alias.fallback);
}

void ModelPlayBoneSequence(HModel handle, uint32_t id, float weight, uint32_t flags) {
    CIModel& model = ModelGet(handle);
    const MdlSequence* sequence = FindSequence(model, id);
    const std::string name = FileNameForLog(model.anim->name.c_str());
    if (!sequence) return LogPrintf(0, "model %s has no deformers for sequence 0x%x", name.c_str(), id);
    weight = std::clamp(weight, 0.0f, 1.0f);

    bool isRunning = false;
    for (ModelBoneOverride& bone : model.overrides) {
        if (bone.sequence != sequence) continue;
        isRunning = true;
        bone.flags = flags;
        if (!(flags & kModelPlayGoOn)) bone.time = sequence->start;
    }
    model.isDirty = true;
    if (isRunning) return;
    const ModelFileAnim& file = MdlFileOf(*model.anim, *sequence);
    const auto set = std::ranges::find(file.boneSets, id, &MdlBoneSet::sequence);
    if (set == file.boneSets.end())
        return LogPrintf(0, "model %s has no deformers for sequence 0x%x:%d", name.c_str(), id, 0);
    for (uint32_t bone : set->bones) model.overrides.push_back({{flags, sequence->start, sequence}, bone, weight});
    std::ranges::stable_sort(model.overrides, {}, &ModelBoneOverride::bone);
}

void ModelStopBoneSequence(HModel handle, uint32_t id) {
    CIModel& model = ModelGet(handle);
    if (const MdlSequence* sequence = FindSequence(model, id))
        model.isDirty |=
            std::erase_if(model.overrides, [=](const auto& bone) { return bone.sequence == sequence; }) > 0;
}

void ModelSetBoneSequenceTime(HModel handle, uint32_t id, float fraction) {
    CIModel& model = ModelGet(handle);
    const MdlSequence* sequence = FindSequence(model, id);
    if (!sequence) return;
    const auto length = float(sequence->end - sequence->start);
    for (ModelBoneOverride& bone : model.overrides)
        if (bone.sequence == sequence) bone.time = sequence->start + int32_t(std::clamp(fraction, 0.0f, 1.0f) * length);
    model.isDirty = true;
}
