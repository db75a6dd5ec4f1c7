// An edit box for a new name, above a checklist of the rules that the name has to keep.
#pragma once

#include <string>

#include "Client/Chat/GmName.h"
#include "Engine/Controls/CtlApi.h"

FrameProcedure UiNameCreatorProc;       // creation parameter: a GmNameKind
constexpr uint32_t kUiNameChanged = 6;  // a notification
constexpr CtlMessage<std::u16string()> UiNameCreatorGetName{64};
constexpr CtlMessage<uint32_t()> UiNameCreatorGetLength{65};
constexpr CtlMessage<bool()> UiNameCreatorIsAcceptable{66};
