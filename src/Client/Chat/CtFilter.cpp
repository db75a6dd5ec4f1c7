#include "Client/Chat/CtFilter.h"

#include <algorithm>
#include <optional>

#include "Base/rtl/Log.h"
#include "Const/ConstFilterChat.h"
#include "Engine/Archive/File.h"
#include "Engine/Archive/Profile.h"
#include "Net/Client/GcLogin.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Path.h"

namespace {

CtFilterLists LoadAllLists() {
    constexpr uint32_t kMotdFile = 10;
    CtFilterLists lists;
    if (!CtFilterLoadLists(lists, FileIdToName(kMotdFile)))
        LogPrintf(kLogNotice, "Failed to load message of the day file.");
    char16_t path[kPathSize];
    InGetUserFilesDir(path, kPathSize);
    PathJoin(path, path, u"ChatFilter.ini", kPathSize);
    CtFilterLoadLists(lists, path);
    return lists;
}

}  // namespace

void CtFilterText(std::u16string& text, uint32_t level) {
    static std::optional<CtFilterLists> s_lists;
    ConstFilterChatApply(text, level);
    if (level == 0) return;
    if (!s_lists && GcGetMotdState() == 0) s_lists = LoadAllLists();  // 0: the message of the day has arrived
    if (s_lists) CtFilterCensorOrSuppress(*s_lists, text);
}

bool CtFilterLoadLists(CtFilterLists& lists, const char16_t* fileName) {
    constexpr char16_t kSection[] = u"ChatFilter";
    HProfile profile = ProfileCreate();
    const bool isRead = ProfileAddFile(profile, fileName);
    HProfKeyEnum keys = ProfileKeyEnumCreate(profile, kSection);
    while (const char16_t* word = ProfileKeyEnumNext(keys)) {
        if (!*word) continue;  // an empty word would be found in every text
        const char16_t* action = ProfileGetString(profile, kSection, word, u"Censor");
        if (StrCmpIW(action, u"Censor") == 0) lists.censored.emplace_back(word);
        if (StrCmpIW(action, u"Suppress") == 0) lists.suppressed.emplace_back(word);
    }
    HandleClose(keys);
    HandleClose(profile);
    return isRead;
}

void CtFilterCensorOrSuppress(const CtFilterLists& lists, std::u16string& text) {
    for (const std::u16string& word : lists.suppressed)
        if (StrFindIW(text.c_str(), word.c_str())) return text.clear();
    for (const std::u16string& word : lists.censored) {
        const char16_t* found = text.c_str();
        while ((found = StrFindIW(found, word.c_str()))) {
            std::fill_n(text.begin() + (found - text.c_str()), word.size(), u'-');
            found += word.size();
        }
    }
}
