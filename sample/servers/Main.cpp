// QmServers stands in for everything that the game connects to. Its arguments are files with settings, and single
// settings. Later ones override earlier ones:
//
//     QmServers sample/servers.ini Listen.port=0 Files.fault=checksum
//
// FileServer.h, LoginServer.h and GameServer.h explain the settings of each server. Friends.h, Scenes.h and Fight.h add
// more. The setting Accounts.file names the file with the accounts, which Accounts.h explains. Key.file names a secret
// key that QmSign has made, so that publishers can try their game. By default, the servers use the sample's key.

#include <cstdio>
#include <filesystem>
#include <stdexcept>

#include "Base/rtl/Product.h"
#include "Const/Const.h"
#include "sample/pack/Content.h"
#include "sample/servers/Common/Quotes.h"
#include "sample/servers/FileServer.h"
#include "sample/servers/Game/GameServer.h"
#include "sample/servers/LoginServer.h"
#include "sample/servers/MailServer.h"

namespace {

void Print(int, const char16_t* text) {
    char narrow[2048];
    StrToAnsi(narrow, text, sizeof narrow);
    std::puts(narrow);
    std::fflush(stdout);
}

// Keeps the log quiet: the map would complain about the textures that it doesn't get.
ContentMapGround ExpandMap(const FileServer& files, uint32_t map) {
    struct Silence {
        Silence() { LogRemoveCallback(Print); }
        ~Silence() { LogAddCallback(Print); }
    } silence;
    return ContentComputeMapGround(map, [&](uint32_t id) { return files.content.Read(id); });
}

// Reads a setting: SECTION.KEY=VALUE. The value can be a list with commas.
void SetValue(HProfile settings, const std::u16string& text, size_t equals) {
    size_t dot = text.find(u'.');
    if (dot > equals) throw std::runtime_error("a value is given as SECTION.KEY=VALUE");
    std::u16string section = text.substr(0, dot), key = text.substr(dot + 1, equals - dot - 1);
    uint32_t index = 0;
    for (size_t at = equals + 1, end; at <= text.size(); at = end + 1) {
        end = std::min(text.find(u',', at), text.size());
        ProfileSetString(settings, section.c_str(), key.c_str(), text.substr(at, end - at).c_str(), index++);
    }
}

HProfile ReadSettings(std::span<char*> words) {
    HProfile settings = ProfileCreate();
    for (const std::filesystem::path word : words) {  // also settings, because paths convert to UTF-16
        std::u16string text = word.u16string();
        size_t equals = text.find(u'=');
        if (equals != text.npos)
            SetValue(settings, text, equals);
        else if (!ProfileAddFile(settings, text.c_str()))
            throw std::runtime_error(word.string() + ": can't be read");
        else
            CheckQuotes(text);
    }
    return settings;
}

// Reads the section "Listen": the port (by default, the game's own), the addresses (several look like different servers
// to clients), and for tests "piece", the most bytes that are sent at once.
void Listen(HProfile settings, const std::vector<Server>& servers) {
    std::vector<std::string> addresses;
    for (uint32_t i = 0;; ++i) {
        std::filesystem::path address = ProfileGetString(settings, u"Listen", u"address", u"", i);
        if (address.empty()) break;
        addresses.push_back(address.string());
    }
    if (addresses.empty()) addresses = {"127.0.0.1"};
    Serve(addresses, uint16_t(ProfileGetUInt(settings, u"Listen", u"port", ProductPort())), servers,
          ProfileGetUInt(settings, u"Listen", u"piece", UINT32_MAX));
}

}  // namespace

int main(int count, char** words) {
    LogAddCallback(Print);
    try {
        HProfile settings = ReadSettings({words + 1, words + count});
        FileServer files(settings);
        if (!ConstLoadTable(ConstFile::kSkills, files.content.Read(uint32_t(ConstFile::kSkills))))
            throw std::runtime_error("the content has no usable table of skills");
        World world(settings);
        world.expandMap = [&](uint32_t map) -> MapGround {
            const ContentMapGround expanded = ExpandMap(files, map);
            if (expanded.paths.empty())
                LogPrintf(kLogNotice, "no paths in file %u: all walk in straight lines there", map);
            return {.paths = expanded.paths, .depthAt = expanded.depthAt, .navMesh = expanded.navMesh};
        };
        // For each server: its name, the first bytes that its clients send, and what to do for them.
        Listen(settings, {
                             {"login", {0, 4}, [&](Connection& connection) { return OpenLogin(world, connection); }},
                             {"game", {0, 5}, [&](Connection& connection) { return OpenGame(world, connection); }},
                             {"mail", {8}, OpenMail},
                             {"file", {1}, [&](Connection& connection) { return files.Open(connection); }},
                         });
    } catch (const std::exception& error) {
        std::fprintf(stderr, "QmServers: %s\n", error.what());
        return 1;
    }
}
