// A player's computer as the file-server client sees it: a data archive in a temporary folder, a game thread, which is
// the test's own, and a network on which the first three file servers are this computer.
#pragma once

#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "Base/rtl/Product.h"
#include "Base/rtl/Time.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Archive/Profile.h"
#include "Engine/Event/EvtContext.h"
#include "Net/File/FcApi.h"
#include "Platform/ExeIo.h"

class Player {
public:
    Player() {
        std::filesystem::create_directories(folder);
        archive = FileArchiveOpen((folder / "Qm.dat").u16string().c_str(), kFileRead | kFileWrite);
        FileArchiveSetDefault(archive);
        std::ofstream hosts(folder / "hosts");
        for (int i = 1; i <= 3; ++i) hosts << "127.0.0." << i << " File" << i << '.' << kServerDomain << std::endl;
        setenv("QM_HOSTS", (folder / "hosts").c_str(), 1);
        EvtRegister();
        context = EvtContextCreate([](const EvtInfo&, const void*) {}, {});
    }
    ~Player() {
        EvtContextEnd(*context);
        HandleClose(archive);
        ExeFileWaitIo(1);
        std::filesystem::remove_all(folder);
    }

    void Write(uint32_t id, const std::string& text, uint8_t stream = 0) {
        HFile file = FileArchiveOpenFile(archive, id, stream, kFileWrite);
        FileSetData(file, text.data(), uint32_t(text.size()));
        HandleClose(file);
    }
    std::string Read(uint32_t id, uint8_t stream = 0) const {
        HFile file = FileArchiveOpenFile(archive, id, stream, kFileRead);
        if (!file) return "none";
        uint32_t size;
        const void* data = FileGetData(file, size);
        std::string text(static_cast<const char*>(data), size);
        FileReleaseData(file, data);
        HandleClose(file);
        return text;
    }

    const std::filesystem::path folder = std::filesystem::temp_directory_path() / ("fetch." + std::to_string(getpid()));
    HArchive archive;
    EvtContext* context;
};

// The client, from the game's start to its end.
class Game {
public:
    // `port` is where the client last found the file servers.
    Game(Player& player, uint16_t port) : m_player(player) {
        HProfile settings = ProfileCreate();
        ProfileSetUInt(settings, u"File", u"ClientPort", port);
        ProfileSaveFile(settings, FileIdToName(1));
        HandleClose(settings);
        PropContextSetCurrent(player.context->prop);
        FcStart(player.archive, 0);
    }
    ~Game() {
        EvtDispatchEvent(*m_player.context, {.type = EvtType::kQuit});
        PropContextSetCurrent(nullptr);
        FcStop();
    }

    // Runs frames until `condition` holds, or until much more time has passed than a busy machine needs.
    template <class Condition>
    bool WaitUntil(Condition condition) {
        constexpr uint32_t kLongestMs = 300'000;
        for (const uint32_t start = ExeTimeMs(); !condition(); ExeSleep(5)) {
            if (ExeTimeMs() - start > kLongestMs) return false;
            FcPumpMainThread();
        }
        return true;
    }
    bool Fetch(const std::vector<uint32_t>& baseIds, uint32_t flags = kFcNormal) {
        uint32_t request = FcRequestFiles(baseIds, flags);
        return WaitUntil([&] { return FcGetRequestStatus(request) == FcStatus::kDone; });
    }

private:
    Player& m_player;
};
