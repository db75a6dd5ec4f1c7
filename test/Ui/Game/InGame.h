// The game view on a plain, without a window: the player's keys and mouse at one end, the server at the other.
//
//     TEST_F(InGame, Walks) {
//         Enter(kTown);
//         Press('W');
//         EXPECT_EQ(SentIds(), (Numbers{kMoveByKeys, kStopHere}));
//     }
//
// Only one of these tests can run in a process. ctest starts one for each; a debugger needs --gtest_filter.
#pragma once

#include <fstream>

#include "Client/Agent/AgGround.h"
#include "Engine/Event/EvtOs.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Map/Map.h"
#include "Platform/OsUrl.h"
#include "Settings/PrefData.h"
#include "Ui/Game/Camera/GmCam.h"
#include "Ui/Game/Common/GmContext.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Game/GmView.h"
#include "View/Agent/AvApi.h"
#include "View/Cinematic/CiCli.h"
#include "View/Composite/Cps.h"
#include "sample/pack/Texts.h"
#include "sample/servers/Common/ClientMessage.h"
#include "test/Const/SampleTables.h"
#include "test/Engine/Frame/Fonts.h"
#include "test/Engine/Graphics/Recorder.h"
#include "test/PackedContent.h"
#include "test/View/Agent/DressedMap.h"

class FormsArchive {
public:
    static constexpr uint32_t kFirstTexts = 5000;  // the id of the file with the texts below 1024
    static const char16_t* GetMap() { return u"(null)"; }

    FormsArchive() {
        const std::filesystem::path content =
            std::filesystem::temp_directory_path() / ("forms-" + std::to_string(getpid()));
        copy(SampleFolder() / "content/forms", content);
        std::ofstream(content / (std::to_string(kFirstTexts) + "-texts.bin"), std::ios::binary)
            << TextsCompile(SampleFolder() / "content/texts/1000000-english.texts", 0);
        m_packed.emplace(content);
        remove_all(content);
    }

private:
    std::optional<PackedContent> m_packed;
};

template <class Device, class Content = FormsArchive>
class InGameOn : Content, public Device {
protected:
    using enum GameMessages::News;  // where a notice has the same name, write ::kGuildLeft
    using enum GameMessages::Request;

    static constexpr AgentId kOwn = InMap::kOwn;
    static constexpr uint32_t kTown = 0, kField = 1, kFrameMs = 20;
    enum Button : int32_t { kLeft, kMiddle, kRight };

    InGameOn() {
        world.Leave();
        AgSetGround(&m_openPlane);  // the plain has no paths
        Event(EvtType::kWindowSize, EvtWindowSize{1024, 768});
        FrameInitialize(Device::device);
        DefineFonts();
        FrameFormLoad(FileIdToName(96337));
        FrameKeySetBindings(ConstKeyGetTable());
        OsUrlSetLanguage(0);
        GmContextCreate();
    }
    ~InGameOn() override {
        Leave();
        AgSetGround(nullptr);
        GmContextDestroy();
        FrameShutdown();
        CpsShutdown();
        ModelShutdown();
    }

    // The player's character stands at `offset` from the map's middle, and looks along the x axis.
    void Arrive(uint32_t instanceType, bool isObserving = false, Vec2 offset = {}) {
        Leave();
        Say(kNextMap, {InMap::kOwnPlayer, instanceType == kTown ? 55 : 2, instanceType, 0, 0, int(isObserving)});
        MapLoadByName(Content::GetMap());
        AvStartup();
        const Vec4 map = MapGetRect();
        home = {(map.x + map.z) / 2 + offset.x, (map.y + map.w) / 2 + offset.y};
        Say(kServerTime, {100'000});
        Say(kOwnAllegiance, {InMap::kOwnSide});
        if (isObserving) return;
        world.AddPlayer(InMap::kOwnPlayer, kOwn, home, InMap::kOwnSide, u"Ada");
        Say(kAttributeSheet, {kOwn, 10, 30});
        Say(kProfessionChange, {kOwn, 1, 0, 0});
        Say(kInventoryCreated, {1, 0});
        Say(kPartyBegins, {1});
        Say(kPartyPlayer, {1, InMap::kOwnPlayer, 1});
        Say(kPartyComplete, {1});
        Say(kOwnParty, {1, 1});
        Say(kAgentAnnounced, {kOwn, 3});
    }
    void ShowView() {
        view = FrameCreate(kFrRoot, kFrFillsParent, 6, GmViewProc);
        Live(100);
        world.Sent();
    }
    void Enter(uint32_t instanceType) {
        Arrive(instanceType);
        ShowView();
    }
    void Leave() {
        if (view) FrameDestroy(std::exchange(view, 0));
        ServiceResetMapState();
        AvShutdown();
        MapUnload();
    }

    void Say(uint32_t id, const std::vector<MessageValue>& values = {}) { world.Say(id, values); }
    void Live(uint32_t ms) {
        for (uint32_t lived = 0; lived < ms; lived += kFrameMs) {
            if (MapIsLoaded()) Say(kTick, {kFrameMs});
            world.Pass(kFrameMs);
            Device::Forget();
        }
    }
    std::vector<ClientMessage> Sent() {
        const std::vector<uint8_t> bytes = world.server->Read();
        std::vector<ClientMessage> messages;
        for (ByteCursor rest = bytes; auto message = TakeMessage(rest, GameLayouts());) messages.push_back(*message);
        return messages;
    }
    Numbers SentIds() {
        Numbers ids;
        for (const ClientMessage& message : Sent()) ids.push_back(message.id);
        return ids;
    }

    template <class T>
    void Event(EvtType type, const T& data) {
        const EvtRecord event = {type, true, sizeof data, &data};
        EvtOsTrack(event);
        EvtDispatchEvent(ServiceState<EvtContext, kPropEvents>::Get(), event);
    }
    void KeyDown(uint32_t key, uint32_t modifiers = 0) {
        Event(EvtType::kKeyDown, EvtKey{OsKeyCode(key), 0, modifiers});
    }
    void KeyUp(uint32_t key) { Event(EvtType::kKeyUp, EvtKey{OsKeyCode(key), 0, 0}); }
    void Press(uint32_t key, uint32_t ms = 40, uint32_t modifiers = 0) {
        KeyDown(key, modifiers);
        Live(ms);
        KeyUp(key);
        Live(40);
    }

    // Positions on the screen are 0 to 1, from the lower left corner.
    void PointAt(Vec2 place) {
        m_pointer = place;
        Mouse(EvtType::kMouseMove, kEvtNoButton, place);
    }
    void Hold(Button button, uint32_t flags = 0) {
        m_held |= 1 << button;
        Mouse(EvtType::kMouseDown, button, m_pointer, flags);
    }
    void Release(Button button, uint32_t modifiers = 0) {
        m_held &= ~(1 << button);
        Mouse(EvtType::kMouseUp, button, m_pointer, 0, modifiers);
    }
    void Click(Vec2 place) {
        PointAt(place);
        Hold(kLeft);
        Release(kLeft);
        Live(40);
    }
    // Clicks on the frame itself, wherever the pointer is.
    static void Tap(HFrame frame, bool isDouble = false) {
        FrameMouseMsg mouse = {0, isDouble, 1, 1, true, 1, 0};
        if (!FrameIsEnabledInTree(frame)) return;
        IFrameMsgSend(IFrameGetRecord(frame), kFrMouseDown, &mouse);
        if (FrameIsValid(frame)) IFrameMsgSend(IFrameGetRecord(frame), kFrMouseUp, &mouse);
    }
    void Drag(Button button, Vec2 motion) {
        PointAt({0.5f, 0.6f});
        Hold(button);
        Mouse(EvtType::kMouseLook, kEvtNoButton, motion);
        Release(button);
    }
    void Wheel(int32_t notches) {
        PointAt({0.5f, 0.6f});
        for (int32_t i = 0; i < std::abs(notches); ++i)
            Mouse(EvtType::kMouseWheel, notches > 0 ? 120 : -120, m_pointer);
    }

    const bool hasCinematics = (CiCliRegister(), true);  // registered before `world` makes its context
    DressedMap world;
    HFrame view = 0;
    Vec2 home = {};

private:
    void Mouse(EvtType type, int32_t button, Vec2 place, uint32_t flags = 0, uint32_t modifiers = 0) {
        Event(type, EvtMouse{button, flags, place.x, place.y, m_held, modifiers});
    }

    SampleTables m_tables;
    AgGround m_openPlane;
    Vec2 m_pointer = {};
    uint32_t m_held = 0;
};
using InGame = InGameOn<RecorderTest>;
