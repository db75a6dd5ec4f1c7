// The account portal: a service of its own, through which some players log in. The program reaches it through a library
// that comes with the content. It hands out tokens, and the login server takes them in place of a password.
#pragma once

#include <optional>

#include "Net/Client/GcLogin.h"

void GcPortalStart(const GcOptions& options);  // decides whether it is used
void GcPortalStartCleanup();
void GcPortalUnload();
void GcPortalOnHello(bool isWanted);  // by the login server

void GcPortalStartLogin(const GcLoginInput& input);
void GcPortalCancelLogin();

struct GcPortalToken {
    GcId user;
    GcId token;
};
// Puts a login into the queue. With a token, the portal has done the rest.
void GcLoginQueue(const GcLoginInput& input, const std::optional<GcPortalToken>& token = {});
