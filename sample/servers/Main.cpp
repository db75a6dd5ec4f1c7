// QmServers stands in for everything that the game connects to. Its settings are profile files and single values; the
// later ones go over the earlier ones:
//
//     QmServers sample/servers.ini Listen.port=0 Files.fault=checksum
//
// FileServer.h tells what the file server takes.

#include <cstdio>
#include <filesystem>
#include <stdexcept>

#include "sample/servers/FileServer.h"

namespace {

void Print(int, const char16_t* text) {
    char narrow[2048];
    StrToAnsi(narrow, text, sizeof narrow);
    std::puts(narrow);
    std::fflush(stdout);
}

HProfile ReadSettings(std::span<char*> words) {
    HProfile settings = ProfileCreate();
    for (const std::filesystem::path word : words) {
        std::u16string text = word.u16string();
        size_t dot = text.find(u'.'), equals = text.find(u'=');
        if (equals == text.npos) {
            if (!ProfileAddFile(settings, text.c_str())) throw std::runtime_error(word.string() + ": can't be read");
        } else if (dot < equals) {
            ProfileSetString(settings, text.substr(0, dot).c_str(), text.substr(dot + 1, equals - dot - 1).c_str(),
                             text.substr(equals + 1).c_str());
        } else {
            throw std::runtime_error(word.string() + ": a value is given as SECTION.KEY=VALUE");
        }
    }
    return settings;
}

}  // namespace

int main(int count, char** words) {
    LogAddCallback(Print);
    try {
        HProfile settings = ReadSettings({words + 1, words + count});
        FileServer files(settings);
        std::filesystem::path address = ProfileGetString(settings, u"Listen", u"address", u"127.0.0.1");
        uint32_t port = ProfileGetUInt(settings, u"Listen", u"port", 6112);
        Serve(address.string(), uint16_t(port),
              {
                  {"file", {1}, [&](Connection& connection) { return files.Open(connection); }},
              });
    } catch (const std::exception& error) {
        std::fprintf(stderr, "QmServers: %s\n", error.what());
        return 1;
    }
}
