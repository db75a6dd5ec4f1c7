// Reads the messages that Gc.h posts. Services receive them as events of type kMessage.
#pragma once

#include <algorithm>
#include <cstring>

#include "Engine/Event/Evt.h"
#include "Net/Client/Gc.h"

class Posted {
public:
    explicit Posted(const void* eventData) : m_message(*static_cast<const EvtMessage*>(eventData)) {}

    // Messages with other tags aren't from Gc.h: their ids mean something else.
    GcPosted Kind() const { return m_message.tag == 0 ? GcPosted(m_message.id) : GcPosted{}; }
    // Copies the message into a record. If the record ends with a text, the message ends where that text does, and the
    // rest of the record is 0.
    template <class Record>
    Record As() const {
        Record record = {};
        std::memcpy(static_cast<void*>(&record), m_message.Data(), std::min<size_t>(m_message.size, sizeof record));
        return record;
    }

private:
    const EvtMessage& m_message;
};
