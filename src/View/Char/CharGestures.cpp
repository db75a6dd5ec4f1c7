#include "View/Char/CharGestures.h"

#include "Base/rtl/NameKey.h"
#include "View/Char/AvChar.h"
#include "View/Marks/AvItem.h"

namespace {

enum GestureFlags : uint32_t {
    kWithProp = 0x1,
    kWithPartner = 0x2,
    kWithAura = 0x4,
    kGoesOn = 0x8,  // doesn't restart a loop that is already playing, and keeps the partner
    kLoops = 0x10,
};
constexpr uint32_t kSpecialDance = NameKey("edancec"), kPlainDance = NameKey("edance");

// Each array has one value for each of the two body types.
struct Profession {
    uint32_t emotes[2];
    uint32_t propFile;
    uint32_t dancePartnerFiles[2] = {};
    uint32_t auraFile = 0;
};
// By profession. The first one is for characters without any.
constexpr Profession kProfessions[] = {
    {{NameKey("sspcst"), NameKey("sspcst")}, 144780},
    {{NameKey("sspcst"), NameKey("bspcst")}, 144781},
    {{NameKey("bspcst"), NameKey("bspcst")}, 144782},
    {{NameKey("bspcstd"), NameKey("bspwrmd")}, 144780},
    {{NameKey("bspcst"), NameKey("bspslo")}, 144779},
    {{NameKey("bspslo"), NameKey("bspslod")}, 144776},
    {{NameKey("bspcst"), NameKey("sspcstd")}, 175338},
    {{NameKey("bspslo"), NameKey("dspcst")}, 175337, {193187, 193192}},
    {{NameKey("dspcst"), NameKey("dspcst")}, 175343, {193193, 193194}},
    {{NameKey("cskfcht"), NameKey("bskfcht")}, 275022, {}, 272500},
    {{NameKey("bspfast"), NameKey("bspfast")}, 275021, {}, 272495},
};

const Profession& ProfessionOf(const AvCharView& view) {
    const uint32_t profession = view.Record().primary;
    return kProfessions[profession < std::size(kProfessions) ? profession : 0];
}

size_t BodyOf(const AvCharView& view) { return view.IsFemale() ? 1 : 0; }

constexpr uint32_t kPropKey = ~0u;  // no aura from the server has this key

}  // namespace

void CharGestures::Play(const AvAction::Animate& gesture) {
    CharMotion& motion = m_view.motion;
    const bool loops = gesture.flags & kLoops, goesOn = gesture.flags & kGoesOn;
    if (motion.Outranks(CharState::kGesture) || (loops && goesOn && gesture.sequence == motion.SequenceId())) return;
    if (!goesOn && std::exchange(m_hasDancePartner, false))
        m_view.effectModels.End(CharEffectModel::Role::kDancePartner);

    uint32_t id = gesture.sequence;
    if (id == kSpecialDance) {
        bool isAccompanied = false;
        if (gesture.flags & kWithPartner) isAccompanied = ShowDancePartner();
        if (gesture.flags & kWithAura && !isAccompanied)
            isAccompanied = AttachProp(CharAttachment::kAura, ProfessionOf(m_view).auraFile);
        if (!isAccompanied) id = kPlainDance;
    } else if (gesture.flags & kWithProp) {
        AttachProp(CharAttachment::kProp, ProfessionOf(m_view).propFile);
    }

    if (!motion.PlayById(loops ? CharState::kGestureLoop : CharState::kGesture, id, gesture.variant))
        return motion.PlayMovementOrIdle();
    if (loops && !goesOn) motion.Restart();
}

bool CharGestures::AttachProp(CharAttachment kind, uint32_t file) {
    if (!file || m_view.look.IsTransformed()) return false;
    if (!std::exchange(m_hasProp, true)) m_view.attachments.AttachIfMissing(kind, file, kPropKey);
    return true;
}

bool CharGestures::ShowDancePartner() {
    const uint32_t file = ProfessionOf(m_view).dancePartnerFiles[BodyOf(m_view)];
    if (!file || m_view.look.IsTransformed()) return false;
    if (!std::exchange(m_hasDancePartner, true))
        m_view.effectModels.Show(
            {.file = file, .role = CharEffectModel::Role::kDancePartner, .sequence = kSpecialDance});
    return true;
}

void CharGestures::Update() {
    if (m_view.motion.State() == CharState::kGesture || m_view.motion.State() == CharState::kGestureLoop) return;
    if (std::exchange(m_hasProp, false))
        for (CharAttachment kind : {CharAttachment::kProp, CharAttachment::kAura})
            m_view.attachments.Remove(kind, kPropKey);
    if (std::exchange(m_hasDancePartner, false)) m_view.effectModels.End(CharEffectModel::Role::kDancePartner);
}

void CharGestures::Perform(uint32_t id, uint32_t effectFile) {
    if (m_view.IsDead()) return;
    m_view.motion.PlayById(CharState::kGesture, id);
    m_view.effectModels.Play(effectFile);
}

void CharGestures::Play(const AvAction::Emote& emote) {
    constexpr uint32_t kFiles[] = {0, 352171, 352174};
    Perform(ProfessionOf(m_view).emotes[BodyOf(m_view)], kFiles[std::min(emote.grade, 2u)]);
}

void CharGestures::Play(const AvAction::RankEmote& emote) {
    constexpr uint32_t kFiles[] = {143808, 143811, 151825, 157995, 345363};
    const int32_t step = int32_t(emote.grade - 3) / 3;  // grades up to 5 have the first file, 6 to 8 the next
    Perform(emote.sequence, kFiles[std::clamp(step, 0, 4)]);
}

void CharGestures::Play(const AvAction::TitleEmote& emote) {
    constexpr uint32_t kFiles[] = {0,      344776, 344787, 344798, 344801, 344804, 344807,
                                   344810, 344813, 344816, 344819, 344822, 344825};
    Perform(emote.sequence, kFiles[std::min(emote.grade, 12u)]);
}

void CharGestures::Play(const AvAction::PickUp&) {
    // Unlike with Outranks, a character that is already picking something up doesn't begin again.
    if (m_view.motion.Priority() < CharStateGet(CharState::kPickUp).priority) m_view.motion.Play(CharState::kPickUp);
    m_view.timers.Add(CharMoment::kPickUp, m_view.motion.KeyDelay(kAvKeyBlow),
                      [id = m_view.Id()] { AvItemPickUpDone(id); });
}
