// Records the data of each notice that arrives.
#pragma once

#include <vector>

#include "Engine/Frame/FrNotice.h"

template <class Record>
struct Heard {
    explicit Heard(UiEventCode<Record> notice) {
        listener.Listen(notice, [this](const Record& record) { records.push_back(record); });
    }
    std::vector<Record> records;
    NoticeListener listener;
};
template <>
struct Heard<void> {
    explicit Heard(UiEventCode<> notice) {
        listener.Listen(notice, [this] { ++count; });
    }
    uint32_t count = 0;
    NoticeListener listener;
};
