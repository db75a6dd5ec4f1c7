// The pending work of a terrain, which is spread over many frames. Tasks that became due together share a generation.
// The oldest generation is done first, and within it one kind of task after the other, because each kind uses the
// results of those before it.
#pragma once

#include <deque>

#include "Engine/Terrain/TrnMap.h"

// The budget that a frame has left. The unit only serves to compare the steps with each other.
struct TrnAllowance {
    // With this much left, a frame can do any step, even one that costs more.
    static constexpr int64_t kEnoughForAnyStep = 1000;

    bool Pay(int64_t cost) {
        if (left < std::min(cost, kEnoughForAnyStep)) return false;
        left -= cost;
        return true;
    }

    int64_t left;
};

enum class TrnTaskKind : uint8_t { kBuild, kPredecimate, kDecimate, kLight, kTexture, kNone };

struct TrnTask {
    uint32_t generation;
    TrnChunkPlace place{};  // unused for kDecimate, which concerns all chunks
    uint32_t stage = 0;     // above 0: begun; the stages of a texture are in TrnTexWork
};

class TrnTaskLists {
public:
    void Queue(TrnTaskKind kind, const TrnTask& task) {
        List& list = m_lists[size_t(kind)];
        list.insert(std::ranges::upper_bound(list, task.generation, {}, &TrnTask::generation), task);
    }

    TrnTaskKind Current() const {
        const List* oldest = nullptr;
        for (const List& list : m_lists)
            if (!list.empty() && (!oldest || list.front().generation < oldest->front().generation)) oldest = &list;
        return oldest ? TrnTaskKind(oldest - m_lists.data()) : TrnTaskKind::kNone;
    }
    bool IsEmpty() const { return Current() == TrnTaskKind::kNone; }
    TrnTask& Head(TrnTaskKind kind) { return m_lists[size_t(kind)].front(); }
    void RetireHead(TrnTaskKind kind) { m_lists[size_t(kind)].pop_front(); }

    void KeepChunks(const GridRect& chunks) {
        for (List& list : m_lists)
            if (&list != &m_lists[size_t(TrnTaskKind::kDecimate)])
                std::erase_if(list,
                              [&](const TrnTask& task) { return !chunks.Contains(task.place.column, task.place.row); });
    }

private:
    using List = std::deque<TrnTask>;
    std::array<List, size_t(TrnTaskKind::kNone)> m_lists;
};
