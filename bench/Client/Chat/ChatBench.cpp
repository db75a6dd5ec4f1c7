// Chat must not get slower in the course of a long evening. "cost" says how many times as long a line takes after
// 100,000 others as after 100.
#include <benchmark/benchmark.h>

#include "Client/Chat/Chat.h"
#include "Client/Service.h"
#include "Const/ConstFilterChat.h"
#include "Engine/Event/EvtContext.h"
#include "bench/Measure.h"

namespace {

// Takes lines of chat from the typed words to the log, as the chat window does.
void Say(int lines) {
    for (; lines > 0; --lines) {
        std::u16string words = u"Is anybody going down to the damn marsh tonight?";
        ConstFilterChatApply(words, 2);
        CtChatEditHistoryAdd(words + char16_t('0' + lines % 10));
        CommCliShowCodedText(kChatNearby, TextEncodeFormat(1643, {{kStr1, u"Ada Lovelock"}, {kStr2, words.c_str()}}));
        TextBufferRelease();
    }
}

double CostOfLine() {
    return MedianCost(51, [] { Say(1); });
}

void ChatLineLateAndEarly(benchmark::State& state) {
    ServiceState<EvtContext,
                 kPropEvents>::RegisterSlot();  // the log needs this; EvtRegister would also run the event pump
    TextRegister();
    EvtContext* context = EvtContextCreate([](const EvtInfo&, const void*) {}, {});
    PropContextSetCurrent(context->prop);
    NoticeListener window;
    window.Listen(kChatLine, [](const ChatLine& line) { CtChatLogAdd(line.text, line.channel); });
    CtChatLogCreate();
    for (auto _ : state) {
        Say(100);
        const double early = CostOfLine();
        Say(100'000);
        state.counters["cost"] = CostOfLine() / early;
        state.counters["us"] = early;
    }
    CtChatLogDestroy();
    EvtContextEnd(*context);
}
BENCHMARK(ChatLineLateAndEarly)->Iterations(1);

}  // namespace
