#include "Ui/Characters/UiChModelList.h"

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Download/DnApi.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrModel.h"

namespace {

constexpr bool kRequestsFiles = true, kOnlyChecks = false;
bool CanDress(const UiChSummary& summary, bool requests) {
    std::vector<CompositeId> worn;
    for (const MsCharacterSummary::Item& item : summary.items) worn.push_back(item.id);
    std::vector<uint32_t> files;
    CpsCollectManifestFiles(worn, files);
    return UiFilesAreHere(files, requests);
}

uint32_t HomeCampaign(const UiChSummary& summary) {
    if (summary.campaign && summary.campaign < kConstChapters) return summary.campaign;
    if (summary.Profession() >= kConstProfessions) return 1;
    const uint32_t chapter = ConstCharGetProfessionChapter(summary.Profession());  // 0: all offer the profession
    return std::max(chapter, 1u);
}

}  // namespace

bool UiFilesAreHere(std::span<const uint32_t> files, bool requests) {
    std::vector<uint32_t> missing;
    for (uint32_t file : files)
        if (file && !FileExists(file)) missing.push_back(file);
    if (requests && !missing.empty()) DnRequestFiles(missing, kDnFetchFirst);
    return missing.empty();
}

void UiChModelList::Add(const GcCharacterInfo& character, UiChModelRef model) {
    const std::optional<UiChSummary> read = UiChSummaryRead(character);
    if (!read)
        LogPrintf(kLogProblem,
                  "Character summary invalid for '%S'.  Please log in with this character to correct the problem.",
                  character.name.text);
    const UiChSummary summary = read.value_or(UiChSummary{});
    Entry& entry = m_entries.emplace_back(Entry{character.name.text, model});
    model->SetPlacement(m_stage.position, m_stage.direction);
    model->SetAppearance(summary.appearance);
    model->Restart();
    if (!CanDress(summary, kRequestsFiles)) entry.waiting = summary;
    constexpr uint32_t kRandomDye = 0;  // not in kUiStartDyes
    if (entry.waiting || summary.items.empty())
        model->DressDefault(HomeCampaign(summary), kRandomDye);
    else
        model->Dress(summary);
}

void UiChModelList::Remove(std::u16string_view name) {
    std::erase_if(m_entries, [&](const Entry& entry) { return entry.name == name; });
}

void UiChModelList::Rename(std::u16string_view name, std::u16string_view newName) {
    for (Entry& entry : m_entries)
        if (entry.name == name) entry.name = newName;
}

UiChModelRef UiChModelList::Find(std::u16string_view name) const {
    const auto found = std::ranges::find(m_entries, name, &Entry::name);
    return found == m_entries.end() ? nullptr : found->model;
}

void UiChModelList::Place(const ModelLinkPoint& stage) {
    m_stage = stage;
    for (const Entry& entry : m_entries) entry.model->SetPlacement(stage.position, stage.direction);
}

void UiChModelList::Update(float seconds, HGrLightZone lights) {
    m_waitedSeconds += seconds;
    const bool looksAgain = m_waitedSeconds >= 1;
    if (looksAgain) m_waitedSeconds = 0;
    for (Entry& entry : m_entries) {
        if (looksAgain && entry.waiting && CanDress(*entry.waiting, kOnlyChecks)) {
            entry.model->Dress(*entry.waiting);
            entry.waiting.reset();
        }
        entry.model->Update(seconds);
        GrModelSetLightZone(entry.model->DrawnModels(), lights);
    }
}
