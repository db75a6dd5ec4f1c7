// Steps that can be taken back. An installation takes them in order, and all or none: a failure undoes what was done.
// An uninstallation undoes the same steps of an earlier run.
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
    virtual void Undo() = 0;  // puts back what this Do has replaced; without one it removes the step's outcome
    virtual void Settle() {}  // there is no way back any more

    bool isOptional = false;  // its failure doesn't matter
};
using InPlan = std::vector<std::unique_ptr<InStep>>;

bool InPlanDo(InPlan& plan);
void InPlanUndo(InPlan& plan);

std::unique_ptr<InStep> InMakeFolder(const std::string& path);  // with its parents; those in use are never removed
std::unique_ptr<InStep> InWriteFile(const std::string& path, std::span<const uint8_t> data, HostFileUse use);
std::unique_ptr<InStep> InMakeKey(const char16_t* key);
std::unique_ptr<InStep> InSetText(const char16_t* key, const char16_t* name, const std::u16string& text);
