// The installation: the record that tells later runs where the game is, and the steps that put it there or take it
// away. It is always the user's own; no other user can change it.
#pragma once

#include <span>
#include <string>

#include "Base/rtl/Types.h"

// Texts of the installation, in the player's language.
enum class InText : uint32_t {
    kProductName,  // also of its folders and of its entry in the desktop's menu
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

// The record. What isn't recorded is empty, or -1.
bool InInstallGetPath(char16_t* out, size_t size);  // of the installed program
void InInstallGetCd(char16_t* out, size_t size);    // the folder of the disc that it came from
int32_t InInstallGetTerritory();
constexpr bool InIsInChina(int32_t territory) { return territory == 5 || territory == 6; }
void InInstallSetTerritory(uint32_t territory);
void InInstallSetChapter(uint32_t chapter);  // it was installed from the disc

// Installs the program, which is signed as this build, under this path and starts it. False: nothing has changed.
bool InInstallExe(std::span<const uint8_t> program, uint32_t build, const char16_t* path);
void InUninstall();

void InGetUserFilesDir(char16_t* out, size_t size);  // for screenshots, chat logs and templates
