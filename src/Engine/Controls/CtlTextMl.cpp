#include "Engine/Controls/CtlTextMl.h"

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrFont.h"

namespace {

// All children of a kind have the same id. The user data of those in a link is the link's number.
enum ChildId : int32_t { kImage = 0, kLinkImage = 1, kLinkText = 2 };

// Walks through the text with CtlTextMlLayOut to draw it, to create frames for links and pictures, to measure it, and
// to list its links.
class MarkedText {
public:
    MarkedText(HFrame frame, uint32_t style) : m_frame(frame), m_style(style) {}
    ~MarkedText() { DropImages(); }

    void SetText(const CtlTextMlPictured& text);
    void OnText(const FrTextReady& ready);
    void OnLanguage(uint32_t item) { m_text.DecodeAgain(m_frame, item); }  // kCtlTextMlArrived passes `item` on
    void ArriveAgain();
    const CtlTextStore& GetText() const { return m_text; }
    std::u16string GetLinkText(uint32_t link) const;

    template <class T>
    void SetLook(T CtlTextMlStyle::*member, const T& value) {
        if (Assign(look.*member, value)) Refresh();
    }
    void Refresh() const;

    void Draw(const FrPaint& paint) const;
    void MakeChildren(Vec2 size) const;
    Vec2 Measure(Vec2 available) const;

    CtlTextMlStyle look = {
        .linkColor = kCtlLinkColor, .linkGlyphFlags = kGrTextUnderline, .linkHoverColor = kCtlLinkHoverColor};
    bool asksParent = false;

private:
    bool IsTakenOut(const CtlTextMlStyle& style) const { return style.isInLink && m_style & kCtlTextMlTakesOutLinks; }
    FrRect Walk(Vec2 size, CtlTextMlRunFn onRun, CtlTextMlImageFn onImage) const;
    uint32_t PlaceRun(const CtlTextMlRun& run, bool isDrawn, Array<FrTextLine>* lines = nullptr) const;
    void AddLink(const CtlTextMlStyle& style, const FrTextLine& line) const;
    void AddImage(const CtlTextMlImage& image) const;
    std::vector<CtlTextMlLink> ListLinks() const;
    void DropImages();

    HFrame m_frame;
    uint32_t m_style;
    CtlTextStore m_text;
    std::vector<HGrMaterial> m_images;
};

void LeaveRoom(const CtlTextMlImage&) {}  // images take up space only if there is a callback

void MarkedText::DropImages() {
    for (HGrMaterial image : m_images) HandleClose(image);
    m_images.clear();
}

void MarkedText::SetText(const CtlTextMlPictured& text) {
    EdCheck(text.text);
    DropImages();
    for (const char16_t* name : text.images) m_images.push_back(CtlTextMlLoadImage(name));
    m_text.Set(m_frame, text.text);
}

void MarkedText::Refresh() const {
    FrameInvalidateLayout(m_frame);
    CtlRefresh(m_frame);
}

void MarkedText::ArriveAgain() {
    if (asksParent && m_text.IsReady()) m_text.DecodeAgain(m_frame);  // decodes the text again, in the same language
}

void MarkedText::OnText(const FrTextReady& ready) {
    if (!m_text.OnReady(ready)) return;
    const HFrame frame = m_frame;
    if (asksParent) {
        const std::u16string before = m_text.Shown();
        std::u16string text = before;
        FrameNotifyParent(frame, kCtlTextMlArriving, nullptr, &text);
        // Stop if the parent has destroyed this frame or set another text.
        if (!FrameIsValid(frame) || !m_text.IsReady() || m_text.Shown() != before) return;
        m_text.ReplaceShown(std::move(text));
    }
    Refresh();
    CtlNotify(frame, kCtlTextMlArrived, ready.item);
    if (!FrameIsValid(frame) || !(m_style & kCtlTextMlTakesOutLinks)) return;
    std::vector<CtlTextMlLink> links = ListLinks();
    FrameNotifyParent(frame, kCtlTextMlLinks, &links);
}

FrRect MarkedText::Walk(Vec2 size, CtlTextMlRunFn onRun, CtlTextMlImageFn onImage) const {
    return CtlTextMlLayOut(m_text.Shown().c_str(), {.style = look,
                                                    .rect = {0, 0, size.x, size.y},
                                                    .frameFontHeight = FrameGetFontHeight(m_frame),
                                                    .images = m_images,
                                                    .onRun = std::move(onRun),
                                                    .onImage = std::move(onImage)});
}

uint32_t MarkedText::PlaceRun(const CtlTextMlRun& run, bool isDrawn, Array<FrTextLine>* lines) const {
    if (IsTakenOut(run.style)) return uint32_t(run.text.size());
    uint32_t count = 0;
    const FrText text = {.text = run.text,
                         .rect = run.rect,
                         .flags = m_style & kCtlTextMlIsOneLine ? uint32_t(kFrTextOneLine) : 0,
                         .style = run.style.font,
                         .glyphFlags = run.style.glyphFlags,
                         .color = run.style.color};
    const FrTextOutput output = {&run.bounds, &count, lines, &run.pen};
    if (isDrawn)
        FrameContentAddText(m_frame, text, output);
    else
        FrameMeasureText(m_frame, text, output);
    return count;
}

void MarkedText::Draw(const FrPaint& paint) const {
    if (!paint.Wants(kFrLayerText)) return;
    // Links are left out, because their buttons draw them.
    Walk(
        {paint.width, paint.height}, [&](const CtlTextMlRun& run) { return PlaceRun(run, !run.style.isInLink); },
        LeaveRoom);
}

Vec2 MarkedText::Measure(Vec2 available) const {
    const FrRect bounds = Walk(
        available, [&](const CtlTextMlRun& run) { return PlaceRun(run, false); }, LeaveRoom);
    return {bounds.Width(), bounds.Height()};
}

void MarkedText::MakeChildren(Vec2 size) const {
    FrameDestroyChildren(m_frame);
    auto onRun = [&](const CtlTextMlRun& run) {
        Array<FrTextLine> lines;
        const uint32_t count = PlaceRun(run, false, run.style.isInLink ? &lines : nullptr);
        for (const FrTextLine& line : lines)
            if (line.count) AddLink(run.style, line);
        return count;
    };
    Walk(size, onRun, [&](const CtlTextMlImage& image) { AddImage(image); });
}

void MarkedText::AddLink(const CtlTextMlStyle& style, const FrTextLine& line) const {
    const HFrame button = FrameCreate(m_frame, 0, kLinkText, CtlTextBtnProc);
    FrameSetUserData(button, style.link);
    if (style.font != -1) FrameSetFont(button, uint32_t(style.font));
    CtlTextBtnSetBaseText(button, {line.text, line.count});
    CtlTextBtnSetColor(button, style.linkColor);
    CtlTextBtnSetHoverColor(button, style.linkHoverColor);
    CtlTextBtnSetGlyphFlags(button, style.linkGlyphFlags);
    FrameMove(button, {line.rect.x0, line.rect.y0});
}

void MarkedText::AddImage(const CtlTextMlImage& image) const {
    const bool isLink = image.style.isInLink;
    const HFrame child = FrameCreate(m_frame, 0, isLink ? kLinkImage : kImage, CtlImgProc);
    if (isLink) {
        FrameSetMouseFlags(child, kFrTakesLeft | kFrTakesHover, 0);
        FrameSetUserData(child, image.style.link);
    }
    const Vec2 art = image.artSize;
    CtlImgSetImage(child, {image.material,
                           image.size,
                           {image.partSize.x / art.x, image.partSize.y / art.y},
                           {image.partPlace.x / art.x, image.partPlace.y / art.y}});
    FrameSetRect(child, image.place, image.size);
}

std::vector<CtlTextMlLink> MarkedText::ListLinks() const {
    std::vector<CtlTextMlLink> links;
    auto onRun = [&](const CtlTextMlRun& run) {
        if (run.style.isInLink) links.push_back({run.style.link, std::u16string(run.text)});
        return uint32_t(run.text.size());
    };
    Walk({}, onRun, nullptr);
    return links;
}

// Takes the text from the markup and not from the link's buttons, because these lack the blanks at the ends of lines.
std::u16string MarkedText::GetLinkText(uint32_t link) const {
    std::u16string text;
    for (const CtlTextMlLink& run : ListLinks())
        if (run.link == link) text += run.text;
    return text;
}

void OnNotify(HFrame frame, const FrNotify& notify) {
    if ((notify.childId == kLinkImage && notify.code == kCtlImgPressed) ||
        (notify.childId == kLinkText && notify.code == kCtlTextBtnActivated))
        FrameNotifyParent(frame, kCtlTextMlLinkActivated, FrameDataFromValue(FrameGetUserData(notify.child)));
}

}  // namespace

UserWord CtlTextMlProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> MarkedText& { return CtlInstance<MarkedText>(msg); };
    using Look = CtlTextMlStyle;
    switch (msg.code) {
        case kFrCreate: {
            auto& text = CtlInstanceCreate<MarkedText>(msg, msg.frame, msg.style);
            FrameSubscribe(msg.frame, kFrLanguageChanged);
            if (auto coded = CtlCreateParam<CodedString>(data)) text.SetText({coded, {}});
            break;
        }
        case kFrDetached: CtlInstanceDelete<MarkedText>(msg); break;
        case kFrPaint: self().Draw(FrameData<FrPaint>(data)); break;
        case kFrChildNotify: OnNotify(msg.frame, FrameData<FrNotify>(data)); break;
        case kFrArrange: self().MakeChildren(FrameData<FrArrange>(data).ClientSize()); break;
        case kFrMeasure: CtlMeasure(data, self()); break;
        case kFrFontChanged: self().Refresh(); break;
        case kFrTextReady: self().OnText(FrameData<FrTextReady>(data)); break;
        case kFrLanguageChanged: self().OnLanguage(FrameData<FrLanguage>(data).isPreview); break;

        case CtlTextMlArriveAgain: self().ArriveAgain(); break;
        case CtlTextMlGetLinkText:
            CtlTextMlGetLinkText.Answer(result) = self().GetLinkText(CtlTextMlGetLinkText.Read(data));
            break;
        case CtlTextMlGetTextAfterMark: CtlTextMlGetTextAfterMark.Answer(result) = self().GetText().Shown(); break;
        case CtlTextMlGetTextBeforeMark: CtlTextMlGetTextBeforeMark.Answer(result) = self().GetText().Source(); break;
        case CtlTextMlSetLinkColor: self().SetLook(&Look::linkColor, CtlTextMlSetLinkColor.Read(data)); break;
        case CtlTextMlSetLinkGlyphFlags:
            self().SetLook(&Look::linkGlyphFlags, CtlTextMlSetLinkGlyphFlags.Read(data));
            break;
        case CtlTextMlSetLinkHoverColor:
            self().SetLook(&Look::linkHoverColor, CtlTextMlSetLinkHoverColor.Read(data));
            break;
        case CtlTextMlSetColor: self().SetLook(&Look::color, CtlTextMlSetColor.Read(data)); break;
        case CtlTextMlSetAsksParent: self().asksParent = CtlTextMlSetAsksParent.Read(data); break;
        case CtlTextMlSetGlyphFlags: self().SetLook(&Look::glyphFlags, CtlTextMlSetGlyphFlags.Read(data)); break;
        case CtlTextMlSetText: self().SetText({CtlTextMlSetText.Read(data), {}}); break;
        case CtlTextMlSetPicturedText: self().SetText(CtlTextMlSetPicturedText.Read(data)); break;
    }
    return 0;
}
