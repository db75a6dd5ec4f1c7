#include "sample/servers/Game/Travel.h"

void Travel::OnConnect() {
    if (m_player.map) Send(Bytes().U16(408).U32(m_player.number).U16(m_player.map).U8(0).U32(1).U8(0).U8(0));
}

void Travel::OnMessage(const ClientMessage& message) {
    if (message.id != 149) return;
    const std::u16string section = MapSection(m_player.map);
    auto start = [&](uint32_t index) { return ProfileGetFloat(m_world.settings, section.c_str(), u"start", 0, index); };
    const Place& place = m_player.place = {start(0), start(1), uint32_t(start(2))};
    const uint32_t file = ProfileGetUInt(m_world.settings, section.c_str(), u"file", 0);
    Send(Bytes().U16(404).U32(file).Float(place.x).Float(place.y).U16(place.plane).U8(0).U8(0));
}
