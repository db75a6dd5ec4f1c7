// The installation. Its record tells later runs where the game is, and its steps install or remove the game. The record
// belongs to the user; no other user can change it.
#pragma once

#include <span>
#include <string>

#include "Base/rtl/Types.h"

// Texts of the installation, in the player's language.
enum class InText : uint32_t {
    kProductName,  // the game's name, also for its folders and for its entry in the desktop's menu
    kLocation,
    kFolders,
    kSelectFolder,
    kInvalidFolder,
    kCannotCreateFolder,
    kOk,
    kCancel,
    kProgramFolder,
    kWebSite,
    kSupportSite,
    kWebSiteAddress,
    kSupportSiteAddress,
    kNotEnoughSpace,
    kUninstalled,
    kCount,
};
void InInstallInit(std::span<const char* const, size_t(InText::kCount)> texts);  // once, at the start
const std::string& InString(InText text);

// The record of the installation. Missing values are empty, or -1.
bool InInstallGetPath(char16_t* out, size_t size);  // the path of the installed program
void InInstallGetCd(char16_t* out, size_t size);    // the folder of the disc from which the game was installed
int32_t InInstallGetTerritory();
constexpr bool InIsInChina(int32_t territory) { return territory == 5 || territory == 6; }  // China has two territories
void InInstallSetTerritory(uint32_t territory);
void InInstallSetChapter(uint32_t chapter);  // records that a chapter was installed from the disc

// Installs the program at `path` and starts it. Returns false if the program isn't signed with this build number, or if
// a step fails; nothing has changed then.
bool InInstallExe(std::span<const uint8_t> program, uint32_t build, const char16_t* path);
void InUninstall();

void InGetUserFilesDir(char16_t* out, size_t size);  // the folder for screenshots, chat logs and templates
