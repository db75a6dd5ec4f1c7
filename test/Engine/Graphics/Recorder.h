// A back-end that draws nothing and records all commands, so that the graphics layer can be tested without a window.
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "Engine/Graphics/GrBackEnd.h"
#include "test/Engine/Graphics/TestDevice.h"

class RecorderTest : public testing::Test {
protected:
    RecorderTest() {
        GrBackEndRegister(GrBackEndKind::kDx9, [](GrDeviceId, std::span<const uint8_t> bytes) {
            for (size_t at = 0; at < bytes.size();) {
                auto* command = reinterpret_cast<const GrCommand*>(&bytes[at]);
                if (command->op == GrOp::kEnumMode) return GrDdiResult::kBadIndex;  // there is none
                s_commands.emplace_back(&bytes[at], &bytes[at] + command->size);
                at += command->size;
            }
            return GrDdiResult::kOk;
        });
        s_commands.clear();
        device = CreateTestDevice(GrBackEndKind::kDx9, {1024, 768});
    }
    ~RecorderTest() override { HandleClose(device); }

    // The recorded commands of one kind, since the last call of Forget.
    template <class Command>
    std::vector<const Command*> Recorded() const {
        std::vector<const Command*> found;
        for (const auto& bytes : s_commands) {
            auto* command = reinterpret_cast<const GrCommand*>(bytes.data());
            if (command->op == Command::kOp) found.push_back(&GrAs<Command>(*command));
        }
        return found;
    }
    template <class See>
    static void ForEach(See see) {
        for (const auto& bytes : s_commands) see(*reinterpret_cast<const GrCommand*>(bytes.data()));
    }
    static std::vector<GrOp> Ops() {
        std::vector<GrOp> ops;
        ForEach([&](const GrCommand& command) { ops.push_back(command.op); });
        return ops;
    }
    static void Forget() { s_commands.clear(); }

    HGrDevice device;

private:
    static inline std::vector<std::vector<uint8_t>> s_commands;
};
