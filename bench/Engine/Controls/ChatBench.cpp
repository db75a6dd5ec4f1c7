// What it costs to redraw a chat log that scrolls. "longer" says how many times as long it takes with 10,000 lines as
// with 100. It should stay below 2.

#include <benchmark/benchmark.h>

#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlView.h"
#include "bench/Engine/Frame/Interface.h"
#include "test/Engine/Frame/Fonts.h"

namespace {

class ChatLog {
public:
    explicit ChatLog(int32_t lines) {
        DefineFonts();
        const CtlViewChild list = {0, CtlFrameListProc};
        m_view = FrameCreate(kFrRoot, kCtlViewHasBarRight, 0, CtlViewProc, UserWord(&list));
        FrameSetRect(m_view, {100, 100}, {400, 200});
        for (int32_t line = 0; line < lines; ++line)
            CtlTextSetBaseText(CtlFrameListAddItem(m_view, {0, line, CtlTextProc}), u"Who comes along to the mill?");
        Scroll(100);
    }

    // Returns the microseconds per picture.
    double Scroll(int pictures) {
        constexpr int32_t kStep = 7, kLength = 1000;
        double time = 0;
        for (int i = 0; i < pictures; ++i)
            time += m_interface.Show([&] { CtlViewSetVertPos(m_view, i * kStep % kLength); });
        return time / pictures;
    }

private:
    Interface m_interface;
    HFrame m_view;
};

void ScrollChatLog(benchmark::State& state) {
    constexpr int kPictures = 1000;
    const double ofShort = ChatLog(100).Scroll(kPictures);
    ChatLog log(10000);
    double ofLong = 0;
    for (auto _ : state) ofLong = log.Scroll(kPictures);
    state.counters["100 lines"] = ofShort;
    state.counters["10,000 lines"] = ofLong;
    state.counters["longer"] = ofLong / ofShort;
}
BENCHMARK(ScrollChatLog)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
