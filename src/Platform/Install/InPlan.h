// Steps that can be undone. An installation runs them in order; if one fails, those before it are undone. To uninstall
// the game, the steps of an earlier run are undone.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "Host/HostFile.h"
#include "Platform/OsReg.h"

class InStep {
public:
    virtual ~InStep() = default;
    virtual bool Do() = 0;
    // Restores what Do has replaced. If Do ran in an earlier process, removes what the step makes.
    virtual void Undo() = 0;
    virtual void DeleteBackup() {}  // called when the step can no longer be undone

    bool isOptional = false;  // the plan goes on if this step fails
};
using InPlan = std::vector<std::unique_ptr<InStep>>;

bool InPlanDo(InPlan& plan);
void InPlanUndoAll(InPlan& plan);

std::unique_ptr<InStep> InMakeFolder(const std::string& path);  // with its parents; only empty folders are ever removed
std::unique_ptr<InStep> InWriteFile(const std::string& path, std::span<const uint8_t> data, HostFileUse use);
std::unique_ptr<InStep> InMakeKey(const char16_t* key);
std::unique_ptr<InStep> InSetText(const char16_t* key, const char16_t* name, const std::u16string& text);
