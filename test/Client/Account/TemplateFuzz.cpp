// Reads arbitrary text as a template code. If the code is valid, its build must survive being written and read again.
#include "Base/rtl/EdAssert.h"
#include "Client/Account/AcctTemplate.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::u16string code(data, data + size);
    const auto skills = AcctCliSkillsFromText(code);
    const auto gear = AcctCliEquipmentFromText(code);
    if (skills) EdCheck(AcctCliSkillsFromText(AcctCliSkillsToText(*skills)) == skills);
    if (gear) EdCheck(AcctCliEquipmentFromText(AcctCliEquipmentToText(*gear)) == gear);
    const TemplateKind kind = AcctCliTemplateCheckCode(code);
    EdCheck(kind == TemplateKind::kNone || (kind == TemplateKind::kSkills ? skills.has_value() : gear.has_value()));
    return 0;
}
