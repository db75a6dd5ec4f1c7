// The account portal: a separate service, through which some players log in. The program reaches it through a library
// that is part of the game's content. The portal issues tokens, which the login server accepts in place of a password.
#pragma once

#include <optional>

#include "Net/Client/GcLogin.h"

void GcPortalLoad(const GcOptions& options);  // loads the library, and decides whether to use the portal
void GcPortalStartCleanup();  // call it a little before GcPortalUnload: the library begins to end its work
void GcPortalUnload();
void GcPortalOnServerWish(bool wantsPortalLogins);

void GcPortalStartLogin(const GcLoginInput& input);
void GcPortalCancelLogin();

struct GcPortalToken {
    GcId user;
    GcId token;
};
// Queues a login. With a token, the portal has already checked the password.
void GcLoginQueueTransaction(const GcLoginInput& input, const std::optional<GcPortalToken>& token = {});
