// Models of the account's characters. The scene behind the character selection shows one of them at a time. Each
// character wears the clothes that it last wore in the game, as soon as their files have been downloaded.
#pragma once

#include <string>

#include "Ui/Characters/UiChModel.h"

class UiChModelList {
public:
    void Add(const GcCharacterInfo& character, UiChModelRef model);
    void Remove(std::u16string_view name);
    void Rename(std::u16string_view name, std::u16string_view newName);
    void Clear() { m_entries.clear(); }
    UiChModelRef Find(std::u16string_view name) const;  // may be null

    void Place(const ModelLinkPoint& stage);
    void Update(float seconds, HGrLightZone lights);

private:
    struct Entry {
        std::u16string name;
        UiChModelRef model;
        std::optional<UiChSummary> waiting;  // the character's summary, while files for its clothes are missing
    };
    std::vector<Entry> m_entries;
    ModelLinkPoint m_stage = {{}, kModelForward};
    float m_waitedSeconds = 0;  // since Update last looked for missing files
};

// Returns whether all files have been downloaded. If `requests` is true, requests the missing ones.
bool UiFilesAreHere(std::span<const uint32_t> files, bool requests);
