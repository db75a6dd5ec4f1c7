// Messages, and the procedures that handle them (FrApi.h).
#include <algorithm>
#include <functional>

#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrMessageScope.h"

namespace {

std::vector<FrameProc> s_procs;  // sorted; the procedures that got kFrClassFirst, and not yet kFrClassLast
std::vector<std::unique_ptr<FrHandler>> s_oldHandlers;

void SendToProc(FrameProc proc, uint32_t code, void* data = nullptr) { proc({.code = code}, data, nullptr); }

void RegisterProc(FrameProc proc) {
    auto at = std::lower_bound(s_procs.begin(), s_procs.end(), proc, std::less<>());
    if (at != s_procs.end() && *at == proc) return;
    s_procs.insert(at, proc);
    SendToProc(proc, kFrClassFirst);
}

UserWord Call(FrameRecord& frame, uint32_t index, uint32_t code, void* data, void* result) {
    const FrMessageScope scope;
    FrHandler& handler = *frame.handlers[index];
    return handler.proc({frame.handle, code, &handler.user, frame.style, handler.flags, index}, data, result);
}

void Attach(FrameRecord& frame, uint32_t index, UserWord createParam) {
    frame.handlers[index]->flags |= FrHandler::kActive;
    Call(frame, index, kFrCreate, &createParam, nullptr);
}

}  // namespace

void IFrameMsgInit(FrameRecord& frame, FrameProc proc, UserWord createParam) {
    // Each procedure names the one below it. So the list begins with the top one, and is reversed at the end.
    std::vector<UserWord> params;
    uint32_t flags = 0;
    while (proc) {
        RegisterProc(proc);
        frame.handlers.push_back(std::make_unique<FrHandler>(FrHandler{proc, 0, flags}));
        params.push_back(createParam);
        FrameProc base = nullptr;
        uint32_t baseFlags = 0;
        UserWord baseParam = createParam;
        FrBaseQuery query = {frame.idKey.parent, &frame.style, createParam, &base, &baseFlags, &baseParam};
        SendToProc(proc, kFrQueryBase, &query);
        EdCheck(base != proc && !(baseFlags & FrHandler::kActive));
        proc = base;
        createParam = baseParam;
        flags = baseFlags;
    }
    std::reverse(frame.handlers.begin(), frame.handlers.end());
    std::reverse(params.begin(), params.end());
    IFrameInitFromStyle(frame);
    for (uint32_t i = 0; i < params.size(); ++i) Attach(frame, i, params[i]);
}

void IFrameMsgDetachHandlers(FrameRecord& frame) {
    const HFrame handle = frame.handle;
    for (uint32_t i = uint32_t(frame.handlers.size()); i--;) {
        if (i >= frame.handlers.size()) continue;  // the last message has removed procedures
        if (frame.handlers[i]->proc) Call(frame, i, kFrDetached, nullptr, nullptr);
        if (!FrameIsValid(handle)) return;
        frame.handlers[i]->flags &= ~FrHandler::kActive;
    }
    std::move(frame.handlers.begin(), frame.handlers.end(), std::back_inserter(s_oldHandlers));
    frame.handlers.clear();
}

void IFrameMsgFreeOldHandlers() { s_oldHandlers.clear(); }

void IFrameMsgOnNoFramesLeft() {
    for (std::vector<FrameProc> procs = std::exchange(s_procs, {}); !procs.empty(); procs.pop_back())
        SendToProc(procs.back(), kFrClassLast);
}

UserWord IFrameMsgSend(FrameRecord& frame, uint32_t code, const void* data, void* result) {
    EdCheck(code != kFrCreate && code != kFrDetached);
    for (uint32_t i = uint32_t(frame.handlers.size()); i--;) {
        const FrHandler& handler = *frame.handlers[i];
        if (handler.proc && handler.flags & FrHandler::kActive)
            return Call(frame, i, code, const_cast<void*>(data), result);
    }
    return 0;
}

void IFrameNotify(FrameRecord& frame, uint32_t code, void* data, void* answer) {
    if (!frame.parent) return;
    const HFrame handle = frame.handle;
    FrNotify notify = {handle, frame.childId, code, data, answer};
    uint32_t isHandled = 0;
    IFrameMsgSend(frame, kFrNotify, &notify, &isHandled);
    if (FrameIsValid(handle) && !isHandled) IFrameMsgSend(*frame.parent, kFrChildNotify, &notify);
}

UserWord FrameSend(HFrame frame, uint32_t code, void* data, void* result) {
    EdCheck(code >= kFrFirstOwnCode);
    return IFrameMsgSend(IFrameGetRecord(frame), code, data, result);
}

UserWord FrameDefaultProc(const FrameMsg& msg, void* data, void* result) {
    FrameRecord* frame = IFrameFind(msg.frame);
    if (!frame) return 0;
    if (msg.code == kFrCreate || msg.code == kFrDetached) return 0;  // each procedure gets its own
    EdCheck(msg.index < frame->handlers.size());
    for (uint32_t i = msg.index; i--;) {
        FrHandler& handler = *frame->handlers[i];
        if (!handler.proc) continue;
        return handler.proc({msg.frame, msg.code, &handler.user, msg.style, handler.flags, i}, data, result);
    }
    return 0;
}

UserWord FrameForward(const FrameMsg& msg, void* data, void* result, HFrame to) {
    return IFrameMsgSend(IFrameGetRecord(to), msg.code, data, result);
}

void FrameNotifyParent(HFrame frame, uint32_t code, void* data, void* answer) {
    EdCheck(code >= kFrFirstOwnNotify);
    IFrameNotify(IFrameGetRecord(frame), code, data, answer);
}

void FrameSendPaint(HFrame frame, uint32_t kind, UserWord value, const FrRect& rect, uint32_t layer, HGrModel* model) {
    const FrDrawElement part = {kind, value, rect, layer, model};
    IFrameMsgSend(IFrameGetRecord(frame), kFrDrawElement, &part);
}

void FrameSubscribe(HFrame frame, uint32_t code) {
    FrameRecord& record = IFrameGetRecord(frame);
    record.subscriptions.ListenToCode(
        code, [&record, code](const void* data, void* result) { IFrameMsgSend(record, code, data, result); });
}

void FrameUnsubscribe(HFrame frame, uint32_t code) { IFrameGetRecord(frame).subscriptions.ForgetCode(code); }

NoticeListener& FrameGetListener(HFrame frame) { return IFrameGetRecord(frame).subscriptions; }

uint32_t FrameHandlerPush(HFrame frame, FrameProc proc, uint32_t flags) {
    FrameRecord& record = IFrameGetRecord(frame);
    record.handlers.push_back(std::make_unique<FrHandler>());
    const uint32_t index = uint32_t(record.handlers.size() - 1);
    FrameHandlerSet(frame, index, proc, flags);
    return index;
}

void FrameHandlerSet(HFrame frame, uint32_t index, FrameProc proc, uint32_t flags) {
    FrameRecord& record = IFrameGetRecord(frame);
    EdCheck(index < record.handlers.size());
    EdCheck(record.handlers[index]->user == 0);  // a procedure that keeps a value here can't be replaced
    if (record.handlers[index]->proc) {
        Call(record, index, kFrDetached, nullptr, nullptr);
        if (!FrameIsValid(frame)) return;
    }
    *record.handlers[index] = {proc, 0, flags};
    if (!proc) return;
    RegisterProc(proc);
    Attach(record, index, 0);
}

void FrameHandlerPop(HFrame frame, uint32_t index) {
    FrameRecord& record = IFrameGetRecord(frame);
    EdCheck(!record.handlers.empty() && index == record.handlers.size() - 1);
    s_oldHandlers.push_back(std::move(record.handlers.back()));
    record.handlers.pop_back();
}

bool FrameHasHandler(HFrame frame, FrameProc proc) {
    return std::ranges::any_of(IFrameGetRecord(frame).handlers, [&](auto& handler) { return handler->proc == proc; });
}

void FrameHandlerSetFlags(HFrame frame, FrameProc proc, uint32_t set, uint32_t clear) {
    EdCheck(proc && !((set | clear) & FrHandler::kActive));
    for (auto& handler : IFrameGetRecord(frame).handlers)
        if (handler->proc == proc) handler->flags = set | (handler->flags & ~clear);
}
