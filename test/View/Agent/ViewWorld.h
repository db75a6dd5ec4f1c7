// The game state on a plain, with the real views and a device that draws nothing. Players are pillars here; all others
// are fighters with just the sequences that a character needs.
#pragma once

#include "View/Char/AvChar.h"
#include "test/Engine/Map/TestMaps.h"
#include "test/View/Agent/ViewMap.h"

struct ViewFiles {
    ModelArchive files;
    Owned<HGrDevice> device = CreateIdleDevice();
};

class ViewWorld : public ViewFiles, public ViewMap {
public:
    enum File : uint32_t { kFighter = 1, kSlowFighter, kSpark, kArrow, kTrap };
    static constexpr const char* kFigure = "material skin 31 unlit\nuse skin\nbox 0 0 0 20 20 72\nbounds 14 72 0\n";
    enum Effect : uint32_t { kSparkEffect = 1, kArrowEffect, kMissingEffect };

    explicit ViewWorld(uint32_t instanceType = kField) {
        const std::string shape = kFigure;
        const std::string fighter = shape +
                                    "link 0x8EBF root 0 0 44\nsequence 1 2\nsequence ustand 1\nsequence udeath 1\n"
                                    "sequence uspcst 1\ncue 0.5 1\nsequence ustruck 0.5\nsequence ustdidl 2\n"
                                    "sequence uwlkfor 1\nsequence urunfor 1\nsequence ustdalt 1\n"
                                    "sequence uattack 1.2\n";
        Put(kFighter, fighter + "cue 0.5 1");
        Put(kSlowFighter, fighter + "cue 1 1");
        Put(kSpark, shape + "sequence 0 1");
        Put(kArrow,
            "material wood 31 unlit\nuse wood\nbox 0 50 0 2 30 2\nlink 0x5D820664 root 0 0 0\n"
            "link 0x5D820664 root 0 0 1\nsequence 0 1");
        Put(kTrap, shape + "sequence iactiv 1\ncue 0.5 1\nsequence ideact 1\nsequence ilaunch 1\ncue 0.3 1");
        files.Put(13290, std::string(1, 0));
        ConstLoadTable(ConstFile::kEffects, "row\tfile\n1\t3\n2\t4\n3\t999\n");
        ConstLoadTable(ConstFile::kNpcMarkers, "row\tfiles\n0\t999 999 999\n1\t3 3 3\n");
        ConstLoadTable(ConstFile::kStreaks, "row\tsegments\tfade\talpha\n2\t64\t0.3\t120\n");
        Begin(u"(null)", instanceType);
    }
    AvCharView& AddFighter(AgentId agent, Vec2 at, uint32_t side = kFoes, File file = kFighter) {
        Say(kNpcDescribed, {agent, uint32_t(file), 0, 0x64000000, 0, uint32_t(kCharLeavesCorpse), 1, 5, u"\x0200"});
        Tell(Spawn{agent, at, kOwnerNpc + agent, AgKind::kCharacter, side, 0x5}.ToMessage());
        Say(kEvent, {42, agent, 480});
        Say(kAttackTiming, {agent, 1.75f, 1.f});
        Frame();
        return *AvCharLookup(agent);
    }

    bool HasLogged(std::string_view words) const {
        return std::ranges::any_of(files.log, [&](const std::string& line) { return line.find(words) != line.npos; });
    }

private:
    void Put(File file, const std::string& text) { files.Put(file, ModelCompile(text)); }
};
