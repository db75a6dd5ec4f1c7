// Controls: the frames that players read, press and type into. Each is a frame procedure, with a header that names its
// styles, its messages and what it notifies its parent of:
//
//     HFrame box = FrameCreate(parent, kCtlBtnIsCheckBox, 7, CtlBtnProc, UserWord(TextEncodeId(23)));
//     CtlBtnSetChecked(box, true);
//     ...
//     case kFrNotify:  // in the parent's procedure: child 7 and kCtlBtnActivated
//
// A skin is a procedure on top of the control's own. It answers kFrPaintPart for the parts that it draws, and the
// messages that a control sends to itself. CtlInstance.h has what is needed to write a control.
#pragma once

#include <tuple>
#include <type_traits>

#include "Engine/Frame/FrApi.h"

// A message to a control, to be called like a function: its first argument is the control. In a procedure's switch it
// stands for its code, and there it reads the message's data and gives the answer its place.
template <class Signature>
struct CtlMessage;
template <class Result, class... Data>
struct CtlMessage<Result(Data...)> {
    static_assert(sizeof...(Data) <= 1, "make it a record");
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
            return FrameFromValue(UserWord(data));
        else
            return const_cast<T*>(&data);
    }
};

// What nearly all controls stand on: a click gives them the focus, Tab takes it on to the next one.
constexpr uint32_t kCtlTakesFocus = 0x400;
FrameProcedure CtlDefProc;

// For what contains controls, such as a dialog: Tab stays inside, and the first control gets the focus at the start.
FrameProcedure CtlDefGroupProc;

// From control to control in the order of Tab, until the callback returns true.
enum CtlWalkFlags : uint32_t { kCtlWalkBackward = 1, kCtlWalkSkipsStart = 2 };
using CtlWalkFn = bool (*)(HFrame control, UserWord user);
void CtlDefFocusWalk(HFrame start, uint32_t flags, CtlWalkFn callback, UserWord user = 0);
bool CtlDefTakeFocus(HFrame control, UserWord = 0);
