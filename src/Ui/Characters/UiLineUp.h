// The account's characters as they stand in the scene, one at a time. Each wears what it wore last, as soon as the
// files for that are here.
#pragma once

#include <string>

#include "Ui/Characters/UiChModel.h"

class UiLineUp {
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
        std::optional<UiChSummary> waiting;  // for its files
    };
    std::vector<Entry> m_entries;
    ModelLinkPoint m_stage = {{}, kModelForward};
    float m_waitedSeconds = 0;
};

// False: they have been asked for, if `requests`.
bool UiFilesAreHere(std::span<const uint32_t> files, bool requests);
