// The player's saved templates: a text file each, in "Templates/Skills" or "Templates/Equipment" among the user's
// files, or in any folder below. Templates and folders go by numbers; one that is gone, or of another kind, is fatal.
//
//     AcctCliTemplateLoadKind(TemplateKind::kSkills);
//     for (uint32_t id = 0; AcctCliTemplateFindNext(TemplateKind::kSkills, u"Arena\\", id);) ...
//
// Names part their folders with backslashes. They may come from other players, so they are cleaned of all that could
// lead elsewhere: "..\My:Build?" is saved as "MyBuild".
#pragma once

#include "Client/Account/AcctTemplate.h"
#include "Engine/Frame/FrNotice.h"

enum class TemplateError : uint32_t { kInvalidCode, kBadName, kFileFailed, kNone };

constexpr UiEventCode<uint32_t> kTemplateAdded{0x10000002}, kTemplateRemoved{0x10000003}, kTemplateReplaced{0x10000005};
constexpr UiEventCode<TemplateKind> kTemplatesLoaded{0x10000004};

// Loading looks which files there are, once; they are read when they are asked for.
void AcctCliTemplateLoadKind(TemplateKind kind);
bool AcctCliTemplateIsLoaded(TemplateKind kind);
void AcctCliTemplateUnloadKind(TemplateKind kind);
std::u16string AcctCliTemplateGetKindPath(TemplateKind kind);

// The next after `id` that lies right in a folder: "" is the kind's own, "Arena\" one below it. A text without a
// backslash is looked for in the names. 0 is the start, and the end.
bool AcctCliTemplateFindNext(TemplateKind kind, std::u16string_view text, uint32_t& id);
bool AcctCliTemplateFolderFindNext(TemplateKind kind, std::u16string_view text, uint32_t& id);
std::u16string_view AcctCliTemplateFolderGetPath(uint32_t folder);
std::u16string_view AcctCliTemplateGetName(uint32_t id);  // without its folders
TemplateKind AcctCliTemplateGetKind(uint32_t id);

TemplateError AcctCliTemplateGetSkills(uint32_t id, SkillTemplate& build);
TemplateError AcctCliTemplateGetEquipment(uint32_t id, EquipmentTemplate& build);

// Saving replaces a template of the same name, renaming never does. What fails leaves the old file.
TemplateError AcctCliTemplateSaveSkills(std::u16string_view name, const SkillTemplate& build);
TemplateError AcctCliTemplateSaveEquipment(std::u16string_view name, const EquipmentTemplate& build);
TemplateError AcctCliTemplateRename(uint32_t id, std::u16string_view name);  // it gets another number
TemplateError AcctCliTemplateDelete(uint32_t id);
