// Tells the player who has come online or gone offline (GmSocial.h).
#include "Base/rtl/Str.h"
#include "Client/ChatLine.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Ui/Game/Chat/GmSocial.h"
#include "Ui/Game/Common/GmContext.h"

namespace {

enum : TextId {
    kTextAccount = 70167,
    kTextWithCharacter = 70168,
    kTextWithBoth = 70169,
    kTextWithMember = 70170,
    kTextWentOffline = 70171,
    kTextCameOnline = 70172,
};

struct Notice {
    bool isOnline;
    std::u16string account, character = {}, member = {};
    float secondsLeft = 2;
};
struct Notices : std::vector<Notice> {};  // has its own type, because GmContext finds it by that

Notice& FindOrAdd(bool isOnline, const std::u16string& account) {
    Notices& notices = GmContextGet().Get<Notices>();
    for (Notice& notice : notices)
        if (notice.isOnline == isOnline && !StrCmpIW(notice.account.c_str(), account.c_str())) return notice;
    return notices.emplace_back(Notice{isOnline, account});
}

CodedString GetNames(const Notice& notice) {
    auto isOther = [&](const std::u16string& name) { return !name.empty() && name != notice.account; };
    const bool hasCharacter = isOther(notice.character),
               hasMember = isOther(notice.member) && notice.member != notice.character;
    const TextId form = hasCharacter && hasMember ? kTextWithBoth
                        : hasCharacter            ? kTextWithCharacter
                        : hasMember               ? kTextWithMember
                                                  : kTextAccount;
    const std::u16string& secondName = hasCharacter ? notice.character : notice.member;
    return TextEncodeFormat(form, {{kStr1, CtlTextMlQuote(notice.account).c_str()},
                                   {kStr2, CtlTextMlQuote(secondName).c_str()},
                                   {kStr3, CtlTextMlQuote(notice.member).c_str()}});
}

}  // namespace

void GmPersonAnnounceFriendSoon(bool isOnline, std::u16string_view account, std::u16string_view character) {
    FindOrAdd(isOnline, std::u16string(account)).character = character;
}
void GmPersonAnnounceGuildMemberSoon(bool isOnline, std::u16string_view account, std::u16string_view member) {
    FindOrAdd(isOnline, std::u16string(account)).member = member;
}

void GmPersonTick(float seconds) {
    Notices& notices = GmContextGet().Get<Notices>();
    for (Notice& notice : notices) notice.secondsLeft -= seconds;
    while (!notices.empty() && notices.front().secondsLeft <= 0) {
        const Notice due = std::move(notices.front());
        notices.erase(notices.begin());
        CommCliShowCodedText(kChatSystem, TextEncodeFormat(due.isOnline ? kTextCameOnline : kTextWentOffline,
                                                           {{kCoded1, GetNames(due)}}));
    }
}
