// Steps that can be undone. An installation runs its steps in order. If a step fails, the steps before it are undone.
// To remove the game, the steps of an earlier run are undone.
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
    // Restores what Do has replaced. If Do wasn't called, because an earlier run has made the step, removes what the
    // step makes.
    virtual void Undo() = 0;
    virtual void Settle() {}  // called when the step can no longer be undone

    bool isOptional = false;  // the plan goes on if this step fails
};
using InPlan = std::vector<std::unique_ptr<InStep>>;

bool InPlanDo(InPlan& plan);
void InPlanUndo(InPlan& plan);

// Makes the folder, and any missing parents. Undo only removes folders that are empty.
std::unique_ptr<InStep> InMakeFolder(const std::string& path);
std::unique_ptr<InStep> InWriteFile(const std::string& path, std::span<const uint8_t> data, HostFileUse use);
std::unique_ptr<InStep> InMakeKey(const char16_t* key);
std::unique_ptr<InStep> InSetText(const char16_t* key, const char16_t* name, const std::u16string& text);
