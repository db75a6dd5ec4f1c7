// Controls: the frames that players read, press and type into. Each is a frame procedure, with a header that lists its
// styles, its messages and its notifications to the parent:
//
//     HFrame box = FrameCreate(parent, kCtlBtnIsCheckBox, 7, CtlBtnProc, UserWord(TextEncodeId(23)));
//     CtlBtnSetChecked(box, true);
//     ...
//     case kFrChildNotify:  // in the parent's procedure: child 7 and kCtlBtnActivated
//
// A skin is a procedure on top of the control's own. It answers kFrDrawElement for the parts that it draws, and the
// messages that a control sends to itself. CtlInstance.h has helpers for writing controls.
#pragma once

#include <tuple>
#include <type_traits>

#include "Engine/Frame/FrApi.h"

// A message to a control. Callers use it like a function, whose first argument is the control. In a procedure's switch
// it is a case label. There, Read returns the message's data, and Answer a reference through which the result is set.
template <class Signature>
struct CtlMessage;
template <class Result, class... Data>
struct CtlMessage<Result(Data...)> {
    static_assert(sizeof...(Data) <= 1, "make it a record");
    // Whether the value itself is sent in the data pointer, instead of a pointer to it.
    template <class T>
    static constexpr bool kIsWord = std::is_scalar_v<T> && !std::is_floating_point_v<T>;

    constexpr operator uint32_t() const { return code; }

    Result operator()(HFrame control, const Data&... data) const {
        void* sent = nullptr;
        ((sent = Pack(data)), ...);
        if constexpr (std::is_void_v<Result>) {
            FrameSend(control, code, sent);
        } else {
            Result answer{};
            FrameSend(control, code, sent, &answer);
            return answer;
        }
    }

    static auto Read(void* data) {
        using T = std::remove_cvref_t<std::tuple_element_t<0, std::tuple<Data...>>>;
        if constexpr (!kIsWord<T>)
            return FrameData<T>(data);
        else if constexpr (std::is_pointer_v<T>)
            return reinterpret_cast<T>(data);
        else
            return T(FrameValue(data));
    }
    static auto& Answer(void* result) {
        EdCheck(result);
        return FrameData<Result>(result);
    }

    uint32_t code;

private:
    template <class T>
    static void* Pack(const T& data) {
        if constexpr (kIsWord<T>)
            return FrameDataFromValue(UserWord(data));
        else
            return const_cast<T*>(&data);
    }
};

// The base of nearly all controls: a click gives a control with kCtlTakesFocus the focus, and Tab moves the focus to
// the next control.
constexpr uint32_t kCtlTakesFocus = 0x400;
FrameProcedure CtlDefProc;

// The base of frames that contain controls, such as dialogs: Tab stays inside, and the first control gets the focus
// when the frame is activated.
FrameProcedure CtlDefGroupProc;

// Calls `callback` for one control after another, in the order of the Tab key, until it returns true.
enum CtlWalkFlags : uint32_t { kCtlWalkBackward = 1, kCtlWalkSkipsStart = 2 };
using CtlWalkFn = bool (*)(HFrame control, UserWord user);
void CtlDefFocusWalk(HFrame start, uint32_t flags, CtlWalkFn callback, UserWord user = 0);
// Gives the control the focus if it has kCtlTakesFocus. Can be the callback of CtlDefFocusWalk.
bool CtlDefTakeFocus(HFrame control, UserWord = 0);
