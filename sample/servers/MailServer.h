// Takes the crash reports that players send, and writes their subjects into the log.
#pragma once

#include "sample/servers/Common/Frame.h"

std::unique_ptr<Session> OpenMail(Connection& connection);
