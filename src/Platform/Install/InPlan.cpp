#include "Platform/Install/InPlan.h"

#include <filesystem>

#include "Host/HostText.h"
#include "Platform/Path.h"

namespace {

class FolderStep : public InStep {
public:
    explicit FolderStep(const std::string& path) : m_path(TextFromHost(path)) {}
    bool Do() override { return PathCreateDirectory(m_path.c_str(), kPathParents) == kPathCreated; }
    void Undo() override { OsPathRemoveDirectory(m_path.c_str(), kPathParents); }

private:
    std::u16string m_path;
};

class FileStep : public InStep {
public:
    FileStep(const std::string& path, std::span<const uint8_t> data, HostFileUse use)
        : m_path(path), m_data(data), m_use(use) {}

    bool Do() override {
        std::error_code error;
        if (HostFileGetInfo(m_path).kind == HostFileKind::kFile) {
            m_old = m_path + ".old";
            constexpr auto kOverwrite = std::filesystem::copy_options::overwrite_existing;
            // Unlike the functions of HostFile.h, copy_file needs the path exactly as it is on the disk.
            std::filesystem::copy_file(HostPathCorrectCase(m_path), m_old, kOverwrite, error);
        }
        if (!error && HostFileReplace(m_path, m_data, m_use) == kHostOk) return true;
        DeleteBackup();  // a step that fails isn't undone, so the copy is of no use
        return false;
    }
    void Undo() override {
        if (m_old.empty())
            HostFileDelete(m_path);
        else
            HostFileMove(m_old, m_path);
    }
    void DeleteBackup() override {
        if (!m_old.empty()) HostFileDelete(m_old);
    }

private:
    std::string m_path;
    std::span<const uint8_t> m_data;
    HostFileUse m_use;
    std::string m_old;  // the path of a copy of the replaced file; empty: there was none
};

class KeyStep : public InStep {
public:
    explicit KeyStep(const char16_t* key) : m_key{HostHive::kUser, key} {}
    bool Do() override {
        m_hadKey = OsRegHasKey(m_key);
        return m_hadKey || OsRegCreateKey(m_key);
    }
    void Undo() override {
        if (!m_hadKey) OsRegDeleteKey(m_key);
    }

private:
    OsRegKey m_key;
    bool m_hadKey = false;
};

class TextStep : public InStep {
public:
    TextStep(const char16_t* key, const char16_t* name, const std::u16string& text)
        : m_key{HostHive::kUser, key}, m_name(name), m_text(text) {}
    bool Do() override {
        char16_t old[kPathSize];
        OsRegGetString(m_key, m_name, kPathSize, old);
        m_old = old;
        return OsRegSetString(m_key, m_name, m_text.c_str());
    }
    void Undo() override {
        if (m_old.empty())
            OsRegDeleteValue(m_key, m_name);
        else
            OsRegSetString(m_key, m_name, m_old.c_str());
    }

private:
    OsRegKey m_key;
    const char16_t* m_name;
    std::u16string m_text, m_old;
};

}  // namespace

bool InPlanDo(InPlan& plan) {
    std::vector<InStep*> done;
    for (const std::unique_ptr<InStep>& step : plan) {
        if (step->Do()) {
            done.push_back(step.get());
        } else if (!step->isOptional) {
            for (size_t i = done.size(); i-- > 0;) done[i]->Undo();
            return false;
        }
    }
    for (InStep* step : done) step->DeleteBackup();
    return true;
}

void InPlanUndoAll(InPlan& plan) {
    for (size_t i = plan.size(); i-- > 0;) plan[i]->Undo();
}

std::unique_ptr<InStep> InMakeFolder(const std::string& path) { return std::make_unique<FolderStep>(path); }
std::unique_ptr<InStep> InWriteFile(const std::string& path, std::span<const uint8_t> data, HostFileUse use) {
    return std::make_unique<FileStep>(path, data, use);
}
std::unique_ptr<InStep> InMakeKey(const char16_t* key) { return std::make_unique<KeyStep>(key); }
std::unique_ptr<InStep> InSetText(const char16_t* key, const char16_t* name, const std::u16string& text) {
    return std::make_unique<TextStep>(key, name, text);
}
