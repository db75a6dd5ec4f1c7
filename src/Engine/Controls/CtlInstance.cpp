#include "Engine/Controls/CtlInstance.h"

#include "Base/rtl/CharClass.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrModel.h"
#include "Platform/OsInput.h"

void CtlTextStore::OnMessage(const FrameMsg& msg, void* data, uint32_t arrivedNotify) {
    switch (msg.code) {
        case kFrCreate:
            FrameSubscribe(msg.frame, kFrLanguageChanged);
            if (auto text = CtlCreateParam<CodedString>(data)) Set(msg.frame, text);
            break;
        case kFrFontChanged: CtlRefresh(msg.frame); break;
        case kFrTextReady: {
            const auto& ready = FrameData<FrTextReady>(data);
            if (!OnReady(ready)) break;
            CtlRefresh(msg.frame);
            if (arrivedNotify) CtlNotify(msg.frame, arrivedNotify, ready.item);
            break;
        }
        case kFrLanguageChanged: {
            // A single text needs no number, so `item` tells the parent whether the text is a preview.
            const uint32_t item = FrameData<FrLanguage>(data).isPreview;
            DecodeAgain(msg.frame, item);
            break;
        }
    }
}

void CtlTextStore::Set(HFrame frame, CodedString text, uint32_t requestId) {
    m_coded = text;
    Request(frame, requestId);
}

void CtlTextStore::SetPlain(std::u16string_view text) {
    m_coded.clear();
    m_shown = text;
    m_state = kPlain;
}

void CtlTextStore::Clear() {
    SetPlain({});
    m_state = kUnset;
}

bool CtlTextStore::OnReady(const FrTextReady& ready) {
    if (m_state != kRequested || ready.item != m_requestId) return false;
    m_shown = ready.text;
    m_state = kDecoded;
    return true;
}

void CtlTextStore::DecodeAgain(HFrame frame, uint32_t requestId) {
    if (m_state == kRequested || m_state == kDecoded) Request(frame, requestId);
}

void CtlTextStore::Request(HFrame frame, uint32_t requestId) {
    m_shown.clear();
    m_requestId = requestId;
    m_state = kRequested;
    FrameRequestText(frame, m_coded.c_str(), requestId);
}

void CtlTintedText::Draw(HFrame frame, const FrText& text) {
    CloseModels();
    Array<HGrModel> models;
    FrameContentAddText(frame, text, {}, &models);
    for (HGrModel model : models) m_models.push_back(HandleDuplicate(model));
    if (m_tint != kNoTint) SetTint(m_tint);  // white isn't set, because that would undo the frame's transparency
}

void CtlTintedText::SetTint(GrArgb tint) {
    m_tint = tint;
    for (HGrModel model : m_models) GrModelSetColor(model, tint);
}

void CtlTintedText::CloseModels() {
    for (HGrModel model : m_models) HandleClose(model);
    m_models.clear();
}

void CtlRefresh(HFrame frame) {
    FrameContentClear(frame);
    FrameInvalidate(frame);
}

void CtlNotify(HFrame frame, uint32_t code, UserWord data) {
    if (FrameIsValid(frame)) FrameNotifyParent(frame, code, FrameDataFromValue(data));
}

HGrModel CtlAddSolid(HFrame frame, const FrRect& rect, GrArgb color, uint32_t layer) {
    HGrMaterial material = GrMaterialCreateFromColor(color, kFrMaterialFlags);
    HGrModel model = FrameContentAddQuad(frame, rect, material, {1, 1}, {0, 0}, layer);
    HandleClose(material);
    return model;
}

void CtlDrawSolid(HFrame frame, const FrDrawElement& part, GrArgb color) {
    HGrModel model = CtlAddSolid(frame, part.rect, color, part.layer);
    if (part.model) *part.model = model;
}

char16_t CtlShortcutLetter(uint32_t key) {
    const char16_t printed = CharToUpper(OsInputKeyChar(OsKeyCode(key)));
    return printed >= u'A' && printed <= u'Z' ? printed : char16_t(key);
}
