// Plays the sequences of a model, with transitions between them.
#include <algorithm>
#include <unordered_map>

#include "Base/rtl/Log.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"

namespace {

constexpr int32_t kTransition = kMdlTicksPerSecond / 5;
// The key of a link point whose models don't restart a sequence that they are already playing.
constexpr uint32_t kNoRestartLinkPoint = 0x8EBF;

std::unordered_map<uint32_t, uint32_t>& Aliases() {
    static auto& s_aliases = *new std::unordered_map<uint32_t, uint32_t>;
    return s_aliases;
}

std::span<const MdlSequence> FindSequences(const CIModel& model, uint32_t id) {
    const std::vector<MdlSequence>& sequences = model.anim->sequences;
    return {std::ranges::lower_bound(sequences, id, {}, &MdlSequence::id),
            std::ranges::upper_bound(sequences, id, {}, &MdlSequence::id)};
}

const MdlSequence* FindSequence(const CIModel& model, uint32_t id) {
    const auto found = FindSequences(model, id);
    return found.empty() ? nullptr : &found[0];
}

ModelBonePlayer* FindBonePlayer(CIModel& model, uint32_t id) {
    for (ModelBonePlayer& player : model.bonePlayers)
        if (player.sequence->id == id) return &player;
    return nullptr;
}

// Falls back to the alias of the id, and then to the first sequence.
const MdlSequence* FindOrFallBack(const CIModel& model, uint32_t id) {
    if (model.anim->sequences.empty()) return nullptr;
    const MdlSequence* found = FindSequence(model, id);
    if (!found)
        if (auto alias = Aliases().find(id); alias != Aliases().end()) found = FindSequence(model, alias->second);
    return found ? found : &model.anim->sequences[0];
}

// Plays the same sequence on attached models, if they follow their parent.
void Propagate(CIModel& model, uint32_t id) {
    for (size_t i = 0; i < model.links.size(); ++i)
        for (HModel handle : model.links[i].children) {
            CIModel& child = ModelGet(handle);
            if (child.linkFlags & kModelLinkOwnSequence) continue;
            // A model with kModelLinkUntilDone is detached when its sequence ends, so the sequence mustn't begin again.
            const bool goesOn =
                model.anim->linkPoints[i].key == kNoRestartLinkPoint || child.linkFlags & kModelLinkUntilDone;
            MdlPlay(child, id, child.player.flags | (goesOn ? uint32_t(kModelPlayGoOn) : 0));
        }
}

void Play(CIModel& model, const MdlSequence& sequence, uint32_t flags) {
    model.isDirty = true;
    if (flags & kModelPlayGoOn && model.player.sequence == &sequence) {
        model.player.flags = flags;
        return;
    }
    const float secondSequenceWeight = model.fade.duration ? model.fade.Weight() : 0;
    if (flags & kModelPlayAtOnce) {
        model.fade = {};
    } else if (secondSequenceWeight < 0.5f) {
        // The old sequence fades out, unless another one is blended in and covers most of it anyway. It begins with the
        // weight that a requested blend has left it.
        const float strength = model.fade.isRequested ? 1 - secondSequenceWeight : 1;
        const auto duration = int32_t(strength * float(kTransition));
        model.blended = model.player;
        model.fade = {.duration = duration, .out = duration, .strength = strength};
    }
    const int32_t time = flags & kModelPlayFromEnd ? sequence.end : sequence.start;
    model.player = {flags, time, &sequence};
    Propagate(model, sequence.id);
}

// Advancing.

bool HasAttachedModel(const CIModel& model, const std::u16string& fileName) {
    for (const ModelLinkState& link : model.links)
        for (HModel child : link.children)
            if (ModelGet(child).anim->name == fileName) return true;
    return false;
}

// Triggers the sounds and events between two times of a sequence.
void Fire(CIModel& model, const MdlSequence& sequence, int32_t from, int32_t to) {
    MdlPlaySoundKeys(model, sequence, from - sequence.start, to - sequence.start);
    const ModelFileAnim& file = MdlFileOf(*model.anim, sequence);
    for (auto event = std::ranges::lower_bound(file.events, from, {}, &MdlEvent::time);
         event != file.events.end() && event->time < to; ++event)
        MdlAttachEventModel(model, file, *event);
}

// Returns false if the sequence has ended or has no length.
bool Advance(CIModel& model, ModelPlayer& player, int32_t ticks) {
    const MdlSequence& sequence = *player.sequence;
    const int32_t start = sequence.start, end = sequence.end;
    if (start == end) return false;
    if (player.flags & kModelPlayFrozen) return true;
    const int32_t before = player.time, now = before + ticks;
    player.time = now;
    if (now >= start && now < end) {
        Fire(model, sequence, before, now);
        return true;
    }
    if (player.flags & kModelPlayOnce) {  // a step back before the start leads to the end, too
        player.time = end;
        if (before >= end) return false;
        Fire(model, sequence, before, end);
        return true;
    }
    const int32_t loop = start + sequence.loopOffset, length = end - loop;
    if (now < start) {  // `ticks` is negative
        player.time = end - (end - now) % length;
        return true;
    }
    player.time = loop + (now - loop) % length;
    Fire(model, sequence, before, end);
    Fire(model, sequence, loop, player.time);
    return true;
}

// Near the start and the end of a loop, the other end is blended in, so that the model doesn't jump.
float BlendLoopEnds(CIModel& model) {
    constexpr int32_t kBlendTicks = kMdlTicksPerSecond / 10;
    const ModelPlayer& player = model.player;
    const MdlSequence& sequence = *player.sequence;
    if (player.flags & (kModelPlayAtOnce | kModelPlayOnce | kModelPlayFrozen) || sequence.loopOffset ||
        sequence.end - sequence.start <= 2 * kBlendTicks)
        return 0;
    const int32_t sinceStart = player.time - sequence.start, untilEnd = sequence.end - player.time;
    const int32_t distance = std::min(sinceStart, untilEnd);
    if (distance >= kBlendTicks) return 0;
    const int32_t otherEnd = sinceStart < untilEnd ? sequence.end : sequence.start;
    model.blended = {player.flags, otherEnd, &sequence};
    return 0.5f - 0.5f * float(distance) / float(kBlendTicks);
}

}  // namespace

const ModelFileAnim& MdlFileOf(const ModelFileAnim& anim, const MdlSequence& sequence) {
    return sequence.file ? *anim.mergedFiles[sequence.file - 1] : anim;
}

MdlAdvanceResult MdlAdvanceSequences(CIModel& model, int32_t ticks) {
    bool isPlaying = Advance(model, model.player, ticks);
    std::erase_if(model.bonePlayers, [&](ModelBonePlayer& player) {
        const bool goesOn = Advance(model, player, ticks);
        isPlaying |= goesOn;
        return !goesOn;
    });
    if (model.fade.duration) model.fade.elapsed += ticks;
    if (model.fade.elapsed >= model.fade.duration) {  // the fade has ended, or there is none
        model.fade = {};
        return {BlendLoopEnds(model), isPlaying};
    }
    isPlaying |= Advance(model, model.blended, ticks);
    return {model.fade.Weight(), isPlaying};
}

void MdlPlay(CIModel& model, uint32_t id, uint32_t flags) {
    if (const MdlSequence* sequence = FindOrFallBack(model, id)) Play(model, *sequence, flags);
}

void MdlAttachEventModel(CIModel& model, const ModelFileAnim& file, const MdlEvent& event) {
    constexpr uint32_t kAttachesModel = 0, kDeepest = 8;
    constexpr long kLargestFamily = 256;
    if (event.kind != kAttachesModel) return;
    const std::u16string name = MdlPathFrom(file.name, file.modelNames[event.value]);
    const bool isForGood = event.time == kMdlAlways;
    if (isForGood && HasAttachedModel(model, name)) return;  // already attached before the model was rebuilt
    ModelDescent& descent = model.descent;
    if (!descent.family) descent.family = std::make_shared<char>();
    if (descent.depth == kDeepest || descent.family.use_count() > kLargestFamily)
        return LogPrintf(kLogProblem, "Model: '%s' attaches too many models to one another",
                         FileNameForLog(file.name.c_str()).c_str());

    const Owned child(MdlCreate(ModelFileLoad(name.c_str()), {}, model.createFlags & kModelIsSilent, {},
                                {descent.depth + 1, descent.family}));
    if (const uint32_t key = ModelGetAttachKey(child); key && ModelIsBuilt(child))
        MdlLink(model, key, child, isForGood ? 0u : kModelLinkUntilDone);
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
        LogPrintf(kLogProblem, "Attempt to query invalid sequence %d on model %s", index,
                  FileNameForLog(model.anim->name.c_str()).c_str());
        if (sequences.empty()) return {};
        index = 0;
    }
    const MdlSequence& sequence = sequences[index];
    return {sequence.id, MdlToSeconds(sequence.end - sequence.start), sequence.tag};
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
    if (model.anim->sequences.empty() || model.fade.isRequested) return;  // only one at a time
    EdCheck(blend.strength > 0 && blend.strength <= 1 && index < model.anim->sequences.size());
    const MdlSequence& sequence = model.anim->sequences[index];
    model.fade = {.duration = MdlToTicks(blend.duration),
                  .in = MdlToTicks(blend.fadeIn),
                  .out = MdlToTicks(blend.fadeOut),
                  .strength = blend.strength,
                  .isRequested = true};
    EdCheck(model.fade.duration >= model.fade.in + model.fade.out);
    model.blended = {0, std::min(sequence.start + MdlToTicks(blend.start), sequence.end), &sequence};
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

void ModelPlayBoneSequence(HModel model, uint32_t id, float weight, uint32_t flags) {
    MdlPlayOnSomeBones(ModelGet(model), id, weight, flags);
}

void MdlPlayOnSomeBones(CIModel& model, uint32_t id, float weight, uint32_t flags) {
    const std::u16string& name = model.anim->name;
    const MdlSequence* sequence = FindSequence(model, id);
    if (!sequence)
        return LogPrintf(kLogTrace, "model %s has no deformers for sequence 0x%x", FileNameForLog(name.c_str()).c_str(),
                         id);
    if (ModelBonePlayer* player = FindBonePlayer(model, id)) {
        player->flags = flags;  // a running sequence keeps its weight
        if (!(flags & kModelPlayGoOn)) player->time = sequence->start;
    } else {
        const std::vector<MdlBoneSet>& sets = MdlFileOf(*model.anim, *sequence).boneSets;
        const auto set = std::ranges::find(sets, id, &MdlBoneSet::sequence);
        if (set == sets.end())
            return LogPrintf(kLogTrace, "model %s has no deformers for sequence 0x%x:0",
                             FileNameForLog(name.c_str()).c_str(), id);
        model.bonePlayers.push_back({{flags, sequence->start, sequence}, std::clamp(weight, 0.0f, 1.0f), set->bones});
    }
    model.isDirty = true;
}

void ModelStopBoneSequence(HModel handle, uint32_t id) {
    CIModel& model = ModelGet(handle);
    const size_t stopped =
        std::erase_if(model.bonePlayers, [=](const auto& player) { return player.sequence->id == id; });
    if (stopped > 0) model.isDirty = true;
}

void ModelSetBoneSequenceTime(HModel handle, uint32_t id, float fraction) {
    CIModel& model = ModelGet(handle);
    ModelBonePlayer* player = FindBonePlayer(model, id);
    if (!player) return;
    const int32_t start = player->sequence->start, end = player->sequence->end;
    player->time = start + int32_t(std::clamp(fraction, 0.0f, 1.0f) * float(end - start));
    model.isDirty = true;
}
