// The state of the account service. Only the service's own files include this.
#pragma once

#include <map>
#include <variant>

#include "Client/Account/AcctCli.h"
#include "Client/Account/AcctCliTemplate.h"
#include "Client/Service.h"
#include "Client/SlotTable.h"

struct TemplateFolder {
    TemplateKind kind;
    std::u16string path;
    uint32_t id = 0;
};
struct StoredTemplate {
    TemplateKind kind;
    std::u16string path;  // the name with its folders, without forbidden characters
    std::u16string file;  // relative to the folder for `kind`; users may put files there, under any name
    std::variant<std::monostate, SkillTemplate, EquipmentTemplate> cache;
    uint32_t id = 0;
};

struct AcctCliContext {
    struct Upgrades {
        BitArray unlocked;
        // Exactly the unlocked upgrades, each with its modifiers.
        std::map<uint32_t, std::vector<uint32_t>> modifiers;
    };
    struct TemplateStore {
        bool isLoaded[size_t(TemplateKind::kNone)] = {};
        SlotTable<TemplateFolder> folders;
        SlotTable<StoredTemplate> templates;
    };

    std::map<uint32_t, AcctFeature> features;
    BitArray heroes, skills;
    Upgrades upgrades, arrivingUpgrades;
    bool hasUpgrades = false;
    TemplateStore store;
};
using AcctCliState = ServiceState<AcctCliContext, kPropAccount>;
