#include "Engine/Frame/FrText.h"

#include <vector>

#include "Base/rtl/Hash.h"
#include "Engine/Frame/FrFont.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrLines.h"

namespace {

std::vector<uint32_t> s_styles;  // by frame

// A coded string that is being decoded for a frame.
struct Request {
    struct Key {
        HFrame frame;
        uint32_t item;
        bool operator==(const Key&) const = default;
    };
    Key key;
    HashNode<Request> node;
};
Hash<Request, &Request::node, &Request::key> s_requests;

void OnText(UserWord user, const char16_t* text) {
    auto* request = reinterpret_cast<Request*>(user);
    const auto [frame, item] = request->key;
    delete request;
    const FrTextReady ready = {item, text};
    IFrameMsgSend(IFrameGetRecord(frame), kFrTextReady, &ready);
}

void Cancel(Request* request) {
    TextDecodeCancel(OnText, reinterpret_cast<UserWord>(request));
    delete request;
}

// A text can have only one of these effects. If several are set, the first in this list wins.
uint32_t ChooseEffect(uint32_t flags) {
    constexpr uint32_t kEffects[] = {kGrTextBold, kGrTextOutline, kGrTextGlow, kGrTextShadow};
    uint32_t chosen = 0;
    for (uint32_t effect : kEffects) {
        if (!chosen) chosen = flags & effect;
        flags &= ~effect;
    }
    return flags | chosen;
}

float LineHeight(uint32_t style) { return float(FrFontGet(FrTextStyleGet(style).fontId).height) * FrameGetPixelSize(); }

}  // namespace

void FrTextInheritStyle(HFrame frame, HFrame parent) {
    if (frame >= s_styles.size()) s_styles.resize(frame + 1);
    s_styles[frame] = parent ? s_styles[parent] : 0;
}

void FrTextCancelRequests(HFrame frame) {
    for (Request* request : s_requests)
        if (request->key.frame == frame) Cancel(request);
}

void FrameRequestText(HFrame frame, CodedString text, uint32_t item) {
    EdCheck(FrameIsValid(frame));
    const Request::Key key = {frame, item};
    if (Request* earlier = s_requests.Find(key)) Cancel(earlier);
    auto* request = new Request{key};
    s_requests.Insert(request);
    TextDecode(text, OnText, reinterpret_cast<UserWord>(request));
}

void FrameSetFont(HFrame frame, uint32_t style) {
    FrameRecord& record = IFrameGetRecord(frame);
    s_styles[frame] = style;
    IFrameMsgSend(record, kFrFontChanged);
}

float FrameGetFontHeight(HFrame frame) {
    EdCheck(FrameIsValid(frame));
    return LineHeight(s_styles[frame]);
}
float FrameFontGetHeight(uint32_t style) { return LineHeight(style); }

void FrameLayoutText(HFrame frame, const FrText& text, const FrTextOutput& output, Array<HGrModel>* models) {
    EdCheck(FrameIsValid(frame));
    const FrTextStyle& style = FrTextStyleGet(text.style == -1 ? s_styles[frame] : uint32_t(text.style));
    const FrOpenFont font = FrFontGet(style.fontId);
    const uint32_t glyphFlags = ChooseEffect(text.glyphFlags | style.glyphFlags | font.glyphFlags);
    const float pixel = FrameGetPixelSize(), height = float(font.height) * pixel;

    Array<FrTextLine> ownLines;
    Array<FrTextLine>& lines = output.lines ? *output.lines : ownLines;
    const uint32_t first = lines.Count();  // the caller's array may already hold other lines
    auto measure = [&](std::u16string_view t, float width) {
        return GrFontMeasureText(font.font, t, width, height, glyphFlags);
    };
    FrBreakAndPlaceLines(text, {height, pixel, measure}, output, lines);
    if (!models) return;
    const GrArgb color = text.color >> 24 ? text.color : style.color;
    for (const FrTextLine& line : std::span(lines.begin(), lines.end()).subspan(first)) {
        const FrRect& r = line.rect;
        if (r.Width() <= 0) continue;
        const GrRect clip = {.left = r.x0, .top = r.y1, .right = r.x1, .bottom = r.y0};
        models->Add(
            GrFontBuildModel(font.font, {line.text, line.count}, height, {r.x0, r.y0, 0}, clip, color, glyphFlags));
    }
}

Vec2 FrameMeasureText(HFrame frame, const FrText& text, const FrTextOutput& output) {
    FrRect bounds;
    FrTextOutput measured = output;
    if (!measured.bounds) measured.bounds = &bounds;
    FrameLayoutText(frame, text, measured);
    const FrRect& r = *measured.bounds;
    return r.Width() > 0 && r.Height() > 0 ? Vec2{r.Width(), r.Height()} : Vec2{};
}

void FrameContentAddText(HFrame frame, const FrText& text, const FrTextOutput& output, Array<HGrModel>* models,
                         uint32_t layer) {
    Array<HGrModel> made;
    FrameLayoutText(frame, text, output, &made);
    if (made.IsEmpty()) return;
    if (models) models->Append(made);
    IFrameContentAddAndOwn(IFrameGetRecord(frame), made, layer);
}
