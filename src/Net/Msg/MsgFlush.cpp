// Flush lists (Msg.h), and the limit on how often a connection is flushed.
#include <limits>

#include "Base/rtl/Time.h"
#include "Net/Msg/MsgConn.h"

struct MsgFlushList {
    List<MsgConn, &MsgConn::flushLink> conns;  // in the order of their latest message
    uint32_t lastRun;                          // in ms, from TimeGetMs
    uint32_t delay;                            // in ms
};

void MsgFlushLimit::Set(uint32_t windowMs, uint32_t mostFlushes) {
    EdCheck(windowMs != 0);
    m_window = windowMs;
    m_mostFlushes = mostFlushes;
}

void MsgFlushLimit::Record(uint32_t now) {
    if (!m_window) return;
    Prune(now);
    m_times.push_back(now);
}

bool MsgFlushLimit::IsReached(uint32_t now) {
    if (!m_window) return false;
    Prune(now);
    return m_times.size() >= m_mostFlushes;
}

void MsgFlushLimit::Prune(uint32_t now) {
    while (!m_times.empty() && now - m_times.front() >= m_window) m_times.pop_front();
}

MsgFlushList* MsgFlushListCreate(uint32_t delayMs) {
    const uint32_t lastRun = TimeGetMs() - delayMs - 1;  // long enough ago that the first message doesn't wait
    return new MsgFlushList{.conns = {}, .lastRun = lastRun, .delay = delayMs};
}

void MsgFlushListDestroy(MsgFlushList* list) { delete list; }

float MsgFlushListTimeLeft(const MsgFlushList* list) {
    if (list->conns.IsEmpty()) return std::numeric_limits<float>::infinity();
    return float(int32_t(list->lastRun + list->delay - TimeGetMs())) * 0.001f;
}

void MsgFlushListRun(MsgFlushList* list, bool all) {
    if (list->conns.IsEmpty()) return;
    uint32_t now = list->lastRun = TimeGetMs();
    for (MsgConn* conn : list->conns) {
        if (conn->unsentSize && !all && conn->flushLimit.IsReached(now)) continue;
        MsgConnFlushPending(conn);
        conn->flushLink.Unlink();
    }
}

void MsgConnSetFlushList(MsgConn* conn, MsgFlushList* list) { conn->flushList = list; }
void MsgConnSetFlushLimit(MsgConn* conn, uint32_t windowMs, uint32_t mostFlushes) {
    conn->flushLimit.Set(windowMs, mostFlushes);
}

void MsgFlushListAdd(MsgConn& conn) {
    if (conn.flushList) conn.flushList->conns.InsertLast(&conn);
}
