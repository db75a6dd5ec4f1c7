#include "Client/AgentViews.h"

namespace {

AgentViews s_none;
AgentViews* s_views = &s_none;

}  // namespace

AgentViews& Views() { return *s_views; }
void SetViews(AgentViews* views) { s_views = views ? views : &s_none; }
