// Places the children of windows by forms (FrLayout.h).
#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "Base/rtl/CharClass.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Engine/Archive/File.h"
#include "Engine/Archive/Profile.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrLayout.h"
#include "Engine/Frame/FrPart.h"

namespace {

struct Entry {
    uint32_t child;  // the child's id, or the hash of its name
    uint32_t edges;
    FrPoint place, size, minSize;
};
struct Form {
    FrPoint designSize;  // the whole window's size in the design
    bool hasIds;
    std::vector<Entry> entries;
};
std::map<uint32_t, Form> s_forms;  // by the hash of their names; never removed

struct FormsOfFrame {
    const Form* ofChildren = nullptr;  // places the frame's children
    const Form* ofParent = nullptr;    // places the frame itself
    const Entry* entry = nullptr;      // the frame's entry in `ofParent`
};
std::vector<FormsOfFrame> s_formsOfFrames;  // by frame

FormsOfFrame& FormsOf(HFrame frame) {
    if (frame >= s_formsOfFrames.size()) s_formsOfFrames.resize(frame + 1);
    return s_formsOfFrames[frame];
}

// A child's place in one direction. Either the distance to an edge of the parent stays the same, or the distance
// between the middles of parent and child.
struct Axis {
    bool keepsStart, keepsEnd;
    int32_t place, size;
    int32_t design;  // the parent's size in the form's design
    int32_t parent;  // the parent's current size

    int32_t Place(int32_t ownSize) const {
        if (keepsStart) return place;
        const int32_t end = place + size, middle = place + size / 2;  // in the design
        if (keepsEnd) return end + (parent - design) - ownSize;
        return middle + (parent / 2 - design / 2) - ownSize / 2;
    }
    // At least 1, because 0 leaves the size to the frame.
    int32_t Size() const { return size && keepsStart && keepsEnd ? std::max(size + parent - design, 1) : size; }
};
struct Axes {
    Axis x, y;
};
Axes GetAxes(const FormsOfFrame& forms, FrPoint parent) {
    const Entry& entry = *forms.entry;
    auto keeps = [&](FrFormEdge edge) { return (entry.edges & edge) != 0; };
    if (keeps(kFrFormScreen)) {
        const Vec2 screen = FrameGetPlacement(kFrRoot).parentSize;  // the root's "parent" is the screen
        parent = {int32_t(std::lrint(screen.x)), int32_t(std::lrint(screen.y))};
    }
    const FrPoint design = forms.ofParent->designSize;
    return {{keeps(kFrFormLeft), keeps(kFrFormRight), entry.place.x, entry.size.x, design.x, parent.x},
            {keeps(kFrFormTop), keeps(kFrFormBottom), entry.place.y, entry.size.y, design.y, parent.y}};
}

uint32_t ParseEdges(const char16_t* letters) {
    constexpr std::u16string_view kLetters = u"BLRTS";  // in the order of FrFormEdge
    uint32_t edges = 0;
    for (; *letters; ++letters) {
        const size_t index = kLetters.find(CharToUpper(*letters));
        if (index != kLetters.npos) edges |= 1u << index;
    }
    return edges;
}

// Reports a child that can't be placed because the form lacks a DefSize. Children that keep only to the left and top
// edges don't need a DefSize.
void CheckDesignSize(const Form& form, const Entry& entry, const char16_t* control, const char16_t* name) {
    if (entry.edges & kFrFormScreen) return;
    constexpr uint32_t kAcross = kFrFormLeft | kFrFormRight, kUpright = kFrFormTop | kFrFormBottom;
    if ((entry.edges & kAcross) != kFrFormLeft && !form.designSize.x)
        LogPrintf(kLogProblem, "Control '%s' in form '%s' requires a non-zero 'DefSize' width value", control, name);
    if ((entry.edges & kUpright) != kFrFormTop && !form.designSize.y)
        LogPrintf(kLogProblem, "Control '%s' in form '%s' requires a non-zero 'DefSize' height value", control, name);
}

Form ReadForm(HProfile profile, const char16_t* name) {
    constexpr const char16_t* kDesignSize = u"DefSize";
    auto number = [&](const char16_t* key, uint32_t index) {
        return int32_t(ProfileGetUInt(profile, name, key, 0, index));
    };
    Form form = {.designSize = {number(kDesignSize, 0), number(kDesignSize, 1)}, .hasIds = false, .entries = {}};
    HProfKeyEnum keys = ProfileKeyEnumCreate(profile, name);
    while (const char16_t* key = ProfileKeyEnumNext(keys)) {
        if (StrCmpIW(key, kDesignSize) == 0) continue;
        // The values are left, top, width, height, edges, minimum width and minimum height.
        const Entry entry = {
            StrHashIW(key),
            ParseEdges(ProfileGetString(profile, name, key, u"", 4)),
            {ProfileGetInt(profile, name, key, 0, 0), ProfileGetInt(profile, name, key, 0, 1)},
            {number(key, 2), number(key, 3)},
            {number(key, 5), number(key, 6)},
        };
        if (std::ranges::find(form.entries, entry.child, &Entry::child) != form.entries.end()) {
            LogPrintf(
                kLogProblem,
                "Frame: Control key '%s' in form '%s' hashes to the same value as another key in the same section.",
                key, name);
            continue;
        }
        CheckDesignSize(form, entry, key, name);
        form.entries.push_back(entry);
    }
    HandleClose(keys);
    return form;
}

}  // namespace

void FrameFormLoad(const char16_t* fileName) {
    HProfile profile = ProfileCreate();
    if (ProfileAddFile(profile, fileName)) {
        HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
        while (const char16_t* name = ProfileSectionEnumNext(sections)) {
            if (s_forms.contains(StrHashIW(name)))
                LogPrintf(kLogProblem, "Frame: Form '%s' hashes to same value as an existing form.", name);
            else
                s_forms.emplace(StrHashIW(name), ReadForm(profile, name));
        }
        HandleClose(sections);
    } else if (uint32_t id = FileNameGetId(fileName)) {  // the name is no path, but encodes an id
        LogPrintf(kLogProblem, "Frame: Failed to load form file %#08x", id);
    } else {
        LogPrintf(kLogProblem, "Frame: Failed to load form file %s", fileName);
    }
    HandleClose(profile);
}

void FrameSetForm(HFrame frame, const char16_t* name) {
    auto found = s_forms.find(StrHashIW(name));
    if (found == s_forms.end()) return LogPrintf(kLogProblem, "Frame: There is no form '%s'", name);
    const Form& form = found->second;
    FormsOf(frame).ofChildren = &form;
    for (const Entry& entry : form.entries) {
        HFrame child = form.hasIds ? FrameGetChild(frame, int32_t(entry.child)) : FrFindChildByName(frame, entry.child);
        if (!child) continue;
        FormsOfFrame& forms = FormsOf(child);
        forms.ofParent = &form;
        forms.entry = &entry;
        FrQueueToBePlaced(child);
    }
}

void FrameFormDefine(HFrame frame, const char16_t* name, uint32_t width, uint32_t height,
                     std::span<const FrFormControl> controls) {
    EdCheck(!controls.empty());
    auto [found, isNew] = s_forms.try_emplace(StrHashIW(name));
    if (isNew) {
        Form& form = found->second;
        form = {.designSize = {int32_t(width), int32_t(height)}, .hasIds = true, .entries = {}};
        for (const FrFormControl& c : controls)
            form.entries.push_back({uint32_t(c.childId),
                                    c.edges,
                                    {c.x, c.y},
                                    {int32_t(c.width), int32_t(c.height)},
                                    {int32_t(c.minWidth), int32_t(c.minHeight)}});
    }
    FrameSetForm(frame, name);
}

void FrFormRelease(HFrame frame) { FormsOf(frame) = {}; }

bool FrFormPlacesFrame(HFrame frame) { return FormsOf(frame).entry; }
bool FrFormPlacesChildrenOf(HFrame frame) { return FormsOf(frame).ofChildren; }

FrPoint FrFormGetDesignSize(HFrame frame) {
    const Form* form = FormsOf(frame).ofChildren;
    return form ? form->designSize : FrPoint{};
}

FrPoint FrParentFormGetMinSize(HFrame frame) {
    const Entry* entry = FormsOf(frame).entry;
    return entry ? entry->minSize : FrPoint{};
}

FrPoint FrParentFormGetSize(HFrame frame, FrPoint parentSize) {
    const FormsOfFrame& forms = FormsOf(frame);
    if (!forms.entry) return {};
    const Axes axes = GetAxes(forms, parentSize);
    return {axes.x.Size(), axes.y.Size()};
}

FrPoint FrParentFormGetPlace(HFrame frame, FrPoint parentPlace, FrPoint parentSize, FrPoint size) {
    const FormsOfFrame& forms = FormsOf(frame);
    EdCheck(forms.entry);
    const Axes axes = GetAxes(forms, parentSize);
    const FrPoint place = {axes.x.Place(size.x), axes.y.Place(size.y)};
    if (!(forms.entry->edges & kFrFormScreen)) return place;
    return {place.x - parentPlace.x, place.y - parentPlace.y};
}
