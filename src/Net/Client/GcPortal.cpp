#include "Net/Client/GcPortal.h"

// Nobody logs in through the portal yet.
void GcPortalStart(const GcOptions&) {}
void GcPortalStartCleanup() {}
void GcPortalUnload() {}
void GcPortalOnHello(bool) {}
bool GcUsesPortal() { return false; }
void GcPortalStartLogin(const GcLoginInput&) {}
void GcPortalCancelLogin() {}
