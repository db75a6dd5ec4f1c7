#include "View/Char/CharLook.h"

#include "Base/rtl/Assign.h"
#include "Base/rtl/NameKey.h"
#include "Const/ConstColor.h"
#include "Const/ConstEffect.h"
#include "Const/ConstMission.h"
#include "Settings/Pref.h"
#include "View/Char/AvChar.h"

namespace {

constexpr uint32_t kArenaSignFile = 14930, kStatusSignFile = 195371;

CpsCreated<HComposite> AsAny(CpsCreated<HCompositePlayer> player) {
    return {Owned<HComposite>(player.composite.Release()), std::move(player.model), player.scale};
}

// Puts the item on, unless the server has taken it away meanwhile.
void Wear(HComposite composite, uint32_t slot, uint32_t item) {
    CpsSetEquipment(composite, slot, CharItemIfKnown(item));
}

void CopyEquipment(HComposite from, HComposite to) {
    for (uint32_t slot = 0; slot < kEquipSlots; ++slot)
        if (const uint32_t item = CpsGetEquipment(from, slot)) Wear(to, slot, item);
}

Vec4 ToVector(GrArgb color) {
    auto channel = [=](int shift) { return float(color >> shift & 0xFF) / 255; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

}  // namespace

CharLook::Body CharLook::MakeBody(CpsCreated<HComposite> made, OwnerCode owner) const {
    auto animSet = CharAnimSetAcquire(made.model, ChCliAgentGetOwnerRecord(owner).flags & kCharBystander);
    return {std::move(made), std::move(animSet), owner};
}

CpsCreated<HComposite> CharLook::MakePlayer(AppearanceWord appearance) {
    // In towns, other players get textures at half size, because there are so many of them.
    const bool isFine = m_view.IsOwn() || AvMapGetInstanceType() == kAvInField || PrefGetFlag(kPrefPlayerResolution);
    // Only newcomers appear gradually. Bodies are complete at once if they replace another one, or if the whole map has
    // just appeared.
    const bool isNewcomer = !m_body.made.composite && !AvMapHasJustAppeared();
    uint32_t flags = kCpsFullDetail | kCpsShowsAtOnce;
    if (!m_view.IsOwn()) {
        flags = kCpsChangesGradually;
        if (isNewcomer) flags |= kCpsComesGradually;
    }
    CpsCreated<HCompositePlayer> made =
        CpsPlayerCreate(flags, isFine ? kCpsFullSize : kCpsHalfSize, appearance, m_view.Position());
    m_player = made.composite;
    if (m_view.IsOwn()) CpsSetDefault(m_player);
    return AsAny(std::move(made));
}

void CharLook::PutOnPieces(HModel body) {
    constexpr uint32_t kHat = 2;  // the only piece that may be a separate model: then the word is the model's file
    constexpr uint32_t kFileLimit = 0x80000000;  // the numbers of files are smaller
    for (uint32_t piece = 0; piece < kChCliPieces; ++piece) {
        const uint32_t word = ChCliAgentGetItemWord(m_view.Id(), piece), id = word & 0xFFFF, tint = word >> 16;
        Owned<HModel> hat;
        if (piece == kHat && word < kFileLimit) hat.Reset(AvCreateEffectModel(word, {}));
        if (hat)
            ModelAttach(body, ModelGetAttachKey(hat), hat);
        else if (id)
            CpsSetItem(m_player, id, ChCliAgentGetColourWord(m_view.Id(), piece), tint ? tint : kCpsDefaultTint);
    }
}

void CharLook::Build() {
    if (!m_transformedBody) m_view.attachments.Clear();  // a transformed body stays, with what is attached to it
    BuildBody();
}

void CharLook::RebuildKeepingAttachments() {
    m_view.attachments.DetachFromBody();
    if (m_transformedBody)
        BuildTransformedBody(m_transformedBody->owner);
    else
        BuildBody();
}

void CharLook::BuildBody() {
    m_player = nullptr;
    const AppearanceWord given = ChCliAgentGetAppearanceOverride(m_view.Id());
    const bool hasPlayerBody = given || m_view.IsPlayer();
    CpsCreated<HComposite> made = hasPlayerBody
                                      ? MakePlayer(given ? given : m_view.Record().appearance)
                                      : CpsMonsterCreate(m_view.Id(), m_view.WhichPlayerOrNpc(), m_view.Position());
    if (given) PutOnPieces(made.model);
    if (m_body.made.composite) CopyEquipment(m_body.made.composite, made.composite);
    m_body = MakeBody(std::move(made), m_view.WhichPlayerOrNpc());
    if (m_transformedBody)
        ApplyColors();  // gives the new body its cape, although it isn't shown yet
    else
        ReplaceViewModel();
}

void CharLook::BeginTransformation(OwnerCode into) {
    m_view.attachments.Clear();
    BuildTransformedBody(into);
}

void CharLook::BuildTransformedBody(OwnerCode into) {
    m_transformedBody = MakeBody(CpsMonsterCreate(m_view.Id(), into, m_view.Position()), into);
    ReplaceViewModel();
}

void CharLook::EndTransformation() {
    m_view.attachments.Clear();
    m_transformedBody.reset();
    ReplaceViewModel();
}

void CharLook::ReplaceViewModel() {
    ++m_generation;
    m_view.motion.ForgetModel();
    m_view.SetBoundsScale(ShownBody().made.scale);
    m_view.SetModel(ShownBody().made.model);
    RefreshSigns();
    ApplyColors();
}

void CharLook::RefreshSigns() {
    const bool bearsSign = AvMapGetMapType() == kMapTypeArena || AvMapGetMapType() == kMapTypeInternational;
    if (m_view.IsPlayer() && bearsSign && !m_transformedBody)
        m_view.attachments.AttachIfMissing(CharAttachment::kArenaSign, kArenaSignFile);
    if (m_view.HasStatus(kStatusHasSign))
        m_view.attachments.AttachIfMissing(CharAttachment::kStatusSign, kStatusSignFile);
    else
        m_view.attachments.Remove(CharAttachment::kStatusSign);
    if (m_view.HasStatus(kStatusCorpseUsed))
        ModelAddEffect(m_view.Model(), kAvUsedCorpseLook);
    else
        ModelRemoveEffect(m_view.Model(), kAvUsedCorpseLook);
}

void CharLook::RecombineNpcBody() { CpsLinkAgentGeometry(m_body.made.composite, m_view.Id()); }

CpsCreated<HComposite> CharLook::MakeCopy() const {
    constexpr uint32_t kStanding = NameKey("ustdidl");
    const bool isPlayer = m_view.IsPlayer() && !m_transformedBody;
    CpsCreated<HComposite> copy = isPlayer ? AsAny(CpsPlayerCreate(0, kCpsFullSize, m_view.Record().appearance))
                                           : CpsMonsterCreate(m_view.Id(), ShownBody().owner);
    if (isPlayer) CopyEquipment(m_body.made.composite, copy.composite);
    ModelPlaySequence(copy.model, kStanding);
    return copy;
}

// Equipment.

void CharLook::SetItem(uint32_t slot, uint32_t item) {
    Wear(m_body.made.composite, slot, item);
    if (m_transformedBody && slot <= kEquipOffHand) Wear(m_transformedBody->made.composite, slot, item);
}

Owned<HModel> CharLook::MainHandModel() const {
    return Owned(CpsGetSlotModel(ShownBody().made.composite, kEquipMainHand));
}

uint32_t CharLook::HitMaterial(uint32_t slot) const {
    constexpr uint32_t kFlesh = 0x8;
    constexpr struct {
        uint32_t fileFlag, material;  // bits of ModelGetFileFlags, and of AvHit::materials
    } kMaterials[] = {{0x1, 0x1},  {0x800, 0x2}, {0x400, 0x4},   {0x2000, 0x10}, {0x10, 0x20},
                      {0x8, 0x40}, {0x80, 0x80}, {0x100, 0x100}, {0x4000, 0x200}};
    const uint32_t flags =
        m_view.IsPlayer() ? CpsGetItemClassFlags(m_body.made.composite, slot) : ModelGetFileFlags(m_view.Model());
    uint32_t materials = 0;
    for (const auto& [fileFlag, material] : kMaterials)
        if (flags & fileFlag) materials |= material;
    return materials ? materials : kFlesh;
}

// Colours and capes. They are first applied when the character comes into sight, just before it is drawn.

void CharLook::ApplyColorsOnFirstSight() {
    if (!std::exchange(m_hasBeenInSight, true)) ApplyColors();
}

void CharLook::ApplyColors() {
    constexpr uint32_t kTeams = 7;
    if (!m_hasBeenInSight) return;
    const CharData& data = m_view.vitals.Reported();
    const uint32_t team = AvMapShowsTeamColors() ? std::min<uint32_t>(data.teamColor, kTeams) : 0;

    std::optional<Vec4> tint = m_glow;
    if (m_view.IsPlayer()) {
        CpsClearEmblem(m_player);
        const bool showsCape = m_showsCape || team;  // members of a team can't hide theirs
        const GuildCape* cape = data.guild && showsCape ? GuCliGuildGetCape(data.guild) : nullptr;
        if (cape)
            CpsSetEmblem(m_player, *cape, team);
        else if (team)
            CpsSetTeamEmblem(m_player, team);
    } else if (team) {
        tint = ToVector(ConstColorGetTeamColor(team));
    }
    if (!tint) return ModelRemoveEffect(m_view.Model(), kAvTintLook);
    ModelAddEffect(m_view.Model(), kAvTintLook);
    ModelSetEffectParam(m_view.Model(), ModelParam::kEffectColor, *tint);
}

void CharLook::SetGlow(uint32_t row) {
    const ConstGlow glow = ConstGlowGet(row);
    m_glow = Vec4{glow.red / 255.f, glow.green / 255.f, glow.blue / 255.f, 1};
    ApplyColors();
}

void CharLook::SetCapeShown(bool isShown) {
    if (Assign(m_showsCape, isShown)) ApplyColors();
}
