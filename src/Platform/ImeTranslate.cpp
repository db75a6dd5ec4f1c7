// Input methods: the candidates and the reading, which the program shows next to the composed text (ImeInput.h).
#include <algorithm>
#include <utility>

#include "Host/HostIme.h"
#include "Platform/OsInput.h"

namespace {

constexpr uint32_t kMostRows = 10;
constexpr size_t kLongestCandidate = 255;

ImeCandidates s_candidates;
std::u16string s_reading;
bool s_isListOpen;

std::optional<ImeMethod> ReadMethod(const HostInput& input) {
    constexpr struct {
        std::u16string_view tag;
        ImeLanguage language;
    } kTags[] = {
        {u"ko", ImeLanguage::kKorean},
        {u"ja", ImeLanguage::kJapanese},
        {u"zh_TW", ImeLanguage::kChineseTraditional},
        {u"zh_HK", ImeLanguage::kChineseTraditional},
        {u"zh", ImeLanguage::kChineseSimplified},  // comes last, because the two above also begin like this
    };
    const std::u16string_view language = input.text;
    if (language.empty()) return std::nullopt;
    for (const auto& row : kTags)
        if (language.starts_with(row.tag)) return ImeMethod{.language = row.language, .isOpen = input.value != 0};
    return ImeMethod{.language = ImeLanguage::kNone, .isOpen = false};  // their text arrives as characters
}

bool IsChinese() {
    const ImeLanguage language = ImeGetLanguage();
    return language == ImeLanguage::kChineseTraditional || language == ImeLanguage::kChineseSimplified;
}

// Cuts a candidate at its first space, as only remarks follow there.
std::u16string CutCandidate(const std::u16string& text) {
    const auto end = std::ranges::find_if(text, [](char16_t c) { return c <= u' '; });
    return text.substr(0, std::min(size_t(end - text.begin()), kLongestCandidate));
}

// Keeps to the input method's own pages, because its number keys choose a candidate by its place on the page. If a page
// has more than kMostRows candidates, this reads the part with the selected one. There must be at least one candidate.
void ReadPage(const HostCandidates& all) {
    const auto total = uint32_t(all.texts.size()), selected = std::min(all.selected, total - 1);
    const uint32_t row = selected % all.pageSize, pageStart = selected - row, pageEnd = pageStart + all.pageSize;
    const uint32_t shownStart = pageStart + row - row % kMostRows;
    s_candidates = {.isVertical = IsChinese() || ImeGetLanguage() == ImeLanguage::kJapanese,
                    .total = total,
                    .selected = selected,
                    .pageStart = shownStart,
                    .pageSize = std::min(all.pageSize, kMostRows),
                    .page = {}};
    const uint32_t end = std::min({shownStart + kMostRows, pageEnd, total});
    for (uint32_t i = shownStart; i < end; ++i) s_candidates.page.push_back(CutCandidate(all.texts[i]));
}

bool ShowCandidates(const HostCandidates* all, OsInputRecord& record) {
    const bool isOpen = ImeGetEnabledEditBox() && all && !all->texts.empty();
    const bool wasOpen = std::exchange(s_isListOpen, isOpen);
    if (isOpen) ReadPage(*all);
    record = {.kind = !isOpen   ? OsInputKind::kCandidatesClosed
                      : wasOpen ? OsInputKind::kCandidatesChanged
                                : OsInputKind::kCandidatesOpened};
    return isOpen || wasOpen;
}

// Only Chinese input methods send a reading. Others send the number of their candidates here, which isn't shown.
bool ShowReading(std::u16string_view text, OsInputRecord& record) {
    const bool isShown = ImeGetEnabledEditBox() && IsChinese() && !text.empty();
    const bool wasShown = !s_reading.empty();
    s_reading = isShown ? text : std::u16string_view();
    record = {.kind = isShown ? OsInputKind::kReading : OsInputKind::kReadingClosed};
    return isShown || wasShown;
}

}  // namespace

bool ImeTranslate(const HostInput& input, OsInputRecord& record) {
    record = {.kind = OsInputKind::kComposition};  // for ImeCompose and ImeEraseNearCaret, which can't set it
    switch (input.kind) {
        case HostInputKind::kComposition: return ImeCompose(input.text, input.caret, input.markedLength);
        case HostInputKind::kErase: return ImeEraseNearCaret(input.x, uint32_t(input.value));
        case HostInputKind::kCandidates: return ShowCandidates(input.candidates, record);
        case HostInputKind::kReading: return ShowReading(input.text, record);
        case HostInputKind::kMethod: ImeMethodChanged(ReadMethod(input)); return false;
        default: return false;
    }
}

void ImeCandidateNextPage() { HostImeTurnPage(true); }
void ImeCandidatePrevPage() { HostImeTurnPage(false); }
void ImeSelectCandidatePage(uint32_t candidate) { HostImeShowPageOf(candidate); }
void ImeSelectCandidate(uint32_t candidate) { HostImeChoose(candidate); }
void ImeCloseCandidates() { HostImeCloseUnlessChosen(); }

const ImeCandidates& ImeGetCandidates() { return s_candidates; }
const std::u16string& ImeGetReading() { return s_reading; }
