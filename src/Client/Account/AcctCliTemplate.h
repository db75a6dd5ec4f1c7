// The player's saved templates. Each is a text file in "Templates/Skills" or "Templates/Equipment" among the user's
// files, or in a subfolder. The functions identify templates and folders by number. A number that doesn't exist, or
// that belongs to the other kind of template, is fatal.
//     AcctCliTemplateLoadKind(TemplateKind::kSkills);
//     for (uint32_t id = 0; AcctCliTemplateFindNext(TemplateKind::kSkills, u"Arena\\", id);) ...
//
// In names, backslashes separate folders. Names may come from other players, so everything that could lead to other
// folders is removed: "..\My:Build?" is saved as "MyBuild".
#pragma once

#include "Client/Account/AcctTemplate.h"
#include "Engine/Frame/FrNotice.h"

enum class TemplateError : uint32_t { kInvalidCode, kBadName, kFileFailed, kNone };

constexpr UiEventCode<uint32_t> kTemplateAdded{0x10000002}, kTemplateRemoved{0x10000003}, kTemplateReplaced{0x10000005};
constexpr UiEventCode<TemplateKind> kTemplatesLoaded{0x10000004};

// Loading only lists the files. A file is read when its template is first needed.
void AcctCliTemplateLoadKind(TemplateKind kind);
bool AcctCliTemplateIsLoaded(TemplateKind kind);
void AcctCliTemplateUnloadKind(TemplateKind kind);
std::u16string AcctCliTemplateGetKindPath(TemplateKind kind);

// Finds the next template or folder after `id`. An empty `text` finds only what is directly in the folder for `kind`,
// and "Arena\" only what is directly in its subfolder "Arena". A text without a backslash is searched for in the names.
// `id` begins at 0, and is 0 again at the end.
bool AcctCliTemplateFindNext(TemplateKind kind, std::u16string_view text, uint32_t& id);
bool AcctCliTemplateFolderFindNext(TemplateKind kind, std::u16string_view text, uint32_t& id);
std::u16string_view AcctCliTemplateFolderGetPath(uint32_t folder);
std::u16string_view AcctCliTemplateGetName(uint32_t id);  // without its folders
TemplateKind AcctCliTemplateGetKind(uint32_t id);

TemplateError AcctCliTemplateGetSkills(uint32_t id, SkillTemplate& build);
TemplateError AcctCliTemplateGetEquipment(uint32_t id, EquipmentTemplate& build);

// Saving replaces a template of the same name; renaming never does. If either fails, the old file stays.
TemplateError AcctCliTemplateSaveSkills(std::u16string_view name, const SkillTemplate& build);
TemplateError AcctCliTemplateSaveEquipment(std::u16string_view name, const EquipmentTemplate& build);
TemplateError AcctCliTemplateRename(uint32_t id, std::u16string_view name);  // the template gets a new number
TemplateError AcctCliTemplateDelete(uint32_t id);
