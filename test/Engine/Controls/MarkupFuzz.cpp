// Lays out arbitrary text as markup. This has to come to an end, and mustn't place more characters than there are.
#include <algorithm>
#include <filesystem>

#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Engine/Frame/FrLines.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const HGrMaterial s_image = [] {
        const auto path = std::filesystem::temp_directory_path() / "markup-fuzz.dat";  // an archive without images
        FileArchiveSetDefault(FileArchiveOpen(path.u16string().c_str(), kFileRead | kFileWrite));
        return HandleCreate<HGrMaterial>(new HandleObject, "HGrMaterial", 0);
    }();
    // Bytes from 0x80 on stand for tags, which random letters would hardly ever form.
    static constexpr std::u16string_view kPieces[] = {
        u"<img=0 size=(30,40)",
        u"<img fileId=5 size=(",
        u" halign=right",
        u" halign=center",
        u" consumeV=1",
        u" artSize=(",
        u"</b>",
        u"<b>",
        u"<a=1 color=#",
        u"</a>",
        u"<font=$",
        u"<c=@Label>",
        u"<quote=",
        u"<indent>",
        u"</indent>",
        u"<li>",
        u"</li>",
        u"<br>",
        u"<brx>",
        u"<p>",
        u"textFlow=0",
        u"ordinary words ",
    };
    std::u16string text;
    for (uint8_t byte : std::span(data, size)) {
        if (byte < 0x80)
            text += char16_t(byte);
        else
            text += kPieces[byte % std::size(kPieces)];
    }
    size_t left = text.size();
    const FrLineFont font = {16, 1, [](std::u16string_view t, float width) {
                                 const auto count = uint32_t(std::clamp(width / 10, 0.0f, float(t.size())));
                                 return GrTextExtent{count, float(count) * 10};
                             }};
    auto place = [&](const CtlTextMlRun& run) {
        Array<FrTextLine> lines;
        uint32_t count;
        FrBreakAndPlaceLines({run.text, run.rect}, font, {.bounds = &run.bounds, .count = &count, .flow = &run.pen},
                             lines);
        EdCheck(count <= left);
        left -= count;
        return count;
    };
    CtlTextMlLayOut(text.c_str(), {.style = {},
                                   .rect = {0, 0, 200, 300},
                                   .frameFontHeight = 16,
                                   .images = {&s_image, 1},
                                   .onRun = place,
                                   .onImage = [](const CtlTextMlImage&) {}});
    return 0;
}
