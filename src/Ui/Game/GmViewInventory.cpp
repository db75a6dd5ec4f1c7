// What the player carries and stores.
#include "Client/Char/ChCliDialog.h"
#include "Client/Item/ItCli.h"
#include "Ui/Game/GmTopic.h"

extern const GmTopic kGmInventoryTopic = {
    .windows =
        {
            {kGmInventory, nullptr, u"Inventory", kGmFixed, kGmRemembered, kTextNone, kGmCmdInventory,
             kGmEntryInventory, 61},
            {kGmAccountStorage, nullptr, u"InvAccount", kGmFixed, kGmPassing, 795, kGmCmdNone, kGmEntryNone, 62},
            {kGmAllBags, nullptr, u"InvAggregate", kGmFixed, kGmRemembered, 843, kGmCmdAllBags, kGmEntryAllBags, 63},
            {kGmAuxiliaryBag, nullptr, u"InvAuxiliary", kGmFixed, kGmDocked, 802, kGmCmdNone, kGmEntryNone, 64},
            {kGmEquipSets, nullptr, u"InvEquipSet", kGmFixed, kGmPassing, 1161},
            {kGmUpgrade, nullptr, u"InvUpgrade", kGmFixed, kGmModal, 39909, kGmCmdNone, kGmEntryNone, 90},
            {kGmSalvage, nullptr, u"Salvage", kGmFixed, kGmModal, 38526, kGmCmdNone, kGmEntryNone, 79},
        },
    .notices =
        {
            GmOpensOn(kChCliOpenStorage, kGmAccountStorage),
            GmClosesOn(kSalvageClosed, kGmSalvage),
            GmClosesOn(kUpgradeClosed, kGmUpgrade),
        },
};
