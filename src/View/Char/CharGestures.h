// What a character does outside of fights, such as dancing, and the props and partners that it needs for that.
#pragma once

#include "Client/AgentViews.h"
#include "View/Char/CharAttachments.h"

class CharGestures {
public:
    explicit CharGestures(AvCharView& view) : m_view(view) {}

    void Play(const AvAction::Animate& gesture);
    void Play(const AvAction::Emote& emote);
    void Play(const AvAction::RankEmote& emote);
    void Play(const AvAction::TitleEmote& emote);
    void Play(const AvAction::PickUp& pickUp);
    void Update();

private:
    void Perform(uint32_t sequence, uint32_t effectFile);
    bool AttachProp(CharAttachment kind, uint32_t file);  // a prop or an aura, but not both
    bool ShowDancePartner();

    AvCharView& m_view;
    bool m_hasProp = false, m_hasDancePartner = false;
};
