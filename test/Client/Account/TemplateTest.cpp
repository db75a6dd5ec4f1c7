#include <gtest/gtest.h>

#include <random>

#include "Client/Account/AcctCliTemplate.h"
#include "Const/Const.h"
#include "Const/ConstChar.h"
#include "test/Client/GameWorld.h"
#include "test/Client/Notices.h"
#include "test/Client/UserFiles.h"
#include "test/Host/FullDisk.h"

namespace {

using enum TemplateError;
constexpr TemplateKind kSkills = TemplateKind::kSkills, kEquipment = TemplateKind::kEquipment,
                       kNeither = TemplateKind::kNone;

const SkillTemplate kBuild = {1, 2, {{17, 12}, {21, 9}, {22, 8}}, {1, 2, 3, 255, 256, 1000, 3409, 0}};
const EquipmentTemplate kGear = {{{0, 12, 0, {5, 389}}, {3, 339, 13}}};
const std::string kCode = "OQITE5aaRKAQAYA4fAgA9JqGAAA", kEmptyCode = "OQAAAAAAAAAAAAAA";

std::u16string Wide(const std::string& text) { return {text.begin(), text.end()}; }

class TemplateCodes : public testing::Test {
protected:
    TemplateCodes() {
        EXPECT_TRUE(ConstLoadTable(ConstFile::kSkills,
                                   "id\tprofession\tavailability\n1\t1\t1\n2\t1\t1\n3\t0\t1\n4\t1\t0\n7\t2\t1\n"
                                   "9\t3\t1\n255\t0\t1\n256\t0\t1\n1000\t0\t1\n3409\t0\t1\n"));
    }
};

TEST_F(TemplateCodes, MatchKnownExamples) {
    EXPECT_EQ(AcctCliSkillsToText(kBuild), Wide(kCode));
    EXPECT_EQ(AcctCliSkillsToText({1}), Wide(kEmptyCode));
    EXPECT_EQ(AcctCliEquipmentToText(kGear), u"PkpADEKQh3UpBA");
    EXPECT_EQ(AcctCliEquipmentToText({}), u"PkJA");
    EXPECT_EQ(AcctCliSkillsFromText(u"ABAAAAAAAAAAAAAA"), SkillTemplate{1});
    EXPECT_EQ(AcctCliEquipmentFromText(u"RmRHokMA"), (EquipmentTemplate{{{2, 7, 9, {100}}}}));
    EXPECT_FALSE(AcctCliSkillsFromText(u"PkJA"));
    EXPECT_FALSE(AcctCliEquipmentFromText(Wide(kCode)));
}

TEST_F(TemplateCodes, AreRecognisedAmongOtherTexts) {
    auto skills = AcctCliSkillsToText;
    auto gear = [](EquipmentTemplate::Item item) { return AcctCliEquipmentToText({{item}}); };
    const std::pair<std::u16string, TemplateKind> cases[] = {
        {Wide(kCode) + u".\r\n", kSkills},
        {u"OQAAAAAAAAAAAAA", kSkills},
        {u"RmRHokMA", kEquipment},
        {u"PkJA", kEquipment},
        {u"OQAAAAAAAAAAAA", kNeither},
        {u"OQAAAAA AAAAAAAAA", kNeither},
        {u"", kNeither},
        {u"eQAAAAAAAAAAAAAA", kNeither},  // a code of a later version
        {skills({0}), kNeither},
        {skills({2, 1, {{17, 1}}}), kNeither},  // attribute 17 needs profession 1 as the primary one
        {skills({2, 3, {{21, 1}}}), kNeither},
        {skills({1, 2, {}, {9}}), kNeither},
        {skills({1, 2, {}, {4}}), kNeither},  // players can't have this skill
        {gear({0, 340, 0}), kNeither},
        {gear({0, 1, 1}), kNeither},
        {gear({0, 1, 14}), kNeither},
        {gear({0, 1, 0, {390}}), kNeither},
    };
    for (size_t i = 0; i < std::size(cases); ++i)
        EXPECT_EQ(AcctCliTemplateCheckCode(cases[i].first), cases[i].second) << i;
}

TEST_F(TemplateCodes, SurviveARoundTrip) {
    std::mt19937 random(1);
    auto below = [&](uint32_t end) { return uint32_t(random() % end); };
    for (int round = 0; round < 500; ++round) {
        SkillTemplate build = {1 + below(10), below(11)};
        for (uint32_t cursor = 0, id; (id = ConstAttribNextOfProfession(build.primary, cursor)) != kAttributeNone;)
            if (below(2)) build.attributes.push_back({id, below(13)});
        for (uint32_t& skill : build.skills) skill = std::array{0, 3, 255, 256, 1000, 3409}[below(1 + round % 6)];
        EXPECT_EQ(AcctCliSkillsFromText(AcctCliSkillsToText(build)), build);

        EquipmentTemplate gear;
        gear.items.resize(below(8));
        for (auto& item : gear.items) {
            item = {below(8), below(340), 2 + below(12), std::vector<uint32_t>(below(4))};
            for (uint32_t& upgrade : item.upgrades) upgrade = below(390);
        }
        EXPECT_EQ(AcctCliEquipmentFromText(AcctCliEquipmentToText(gear)), gear);
    }
}

TEST_F(TemplateCodes, ASecondProfessionStaysOnlyIfItIsUsed) {
    for (auto [build, secondary] : {std::pair(kBuild, 2u), {{1, 2, {}, {7}}, 2}, {{1, 2, {{17, 1}}, {1, 3}}, 0}}) {
        EXPECT_EQ(AcctCliSkillsClearUnusedSecondary(build), secondary != 0);
        EXPECT_EQ(build.secondary, secondary);
    }
}

class TemplateStore : public TemplateCodes {
protected:
    void Put(const std::string& name, const std::string& code = kCode) {
        files.Write("Templates/Skills/" + name, code);
    }
    std::string Read(const std::string& name) { return files.Read("Templates/Skills/" + name); }
    bool Has(const std::string& name) { return files.Has("Templates/Skills/" + name); }
    static uint32_t First(std::u16string_view text = u"") {
        uint32_t id = 0;
        return AcctCliTemplateFindNext(kSkills, text, id), id;
    }
    static std::u16string Names(std::u16string_view folder) {
        std::u16string names;
        for (uint32_t id = 0; AcctCliTemplateFindNext(kSkills, folder, id);) names += AcctCliTemplateGetName(id);
        return names;
    }

    UserFiles files;
    GameWorld world;
    NoticeTrail trail;
    SkillTemplate build;
};

TEST_F(TemplateStore, AScanFindsEachTemplateInItsFolder) {
    for (const char* name : {"A.TXT", "PvE/b.txt", "OldPvE/c.txt", "X/PvE/d.txt", "e.doc"}) Put(name);
    EXPECT_EQ(AcctCliTemplateSaveSkills(u"a", {1}), kNone);
    EXPECT_EQ(Read("A.TXT"), kEmptyCode);
    for (int twice = 0; twice < 2; ++twice) AcctCliTemplateLoadKind(kSkills);
    EXPECT_EQ(trail.Take(), (Notices{kTemplateAdded, kTemplatesLoaded}));
    EXPECT_EQ(Names(u""), u"a");
    EXPECT_EQ(Names(u"PvE\\"), u"b");
    EXPECT_EQ(Names(u"X\\PvE\\"), u"d");
    uint32_t folder = 0;
    ASSERT_TRUE(AcctCliTemplateFolderFindNext(kSkills, u"X\\", folder));
    EXPECT_EQ(AcctCliTemplateFolderGetPath(folder), u"X\\PvE");

    AcctCliTemplateUnloadKind(kSkills);
    EXPECT_EQ(trail.Take(), Notices(4, kTemplateRemoved));
    EXPECT_FALSE(AcctCliTemplateIsLoaded(kSkills));
}

TEST_F(TemplateStore, AFileWithAnyNameCanBeReadReplacedAndDeleted) {
    Put("My.Build.txt");
    AcctCliTemplateLoadKind(kSkills);
    EXPECT_EQ(AcctCliTemplateGetSkills(First(u"MyBuild"), build), kNone);
    EXPECT_EQ(build, kBuild);
    AcctCliTemplateSaveSkills(u"mybuild", {1});
    EXPECT_EQ(Read("My.Build.txt"), kEmptyCode);
    EXPECT_EQ(AcctCliTemplateDelete(First()), kNone);
    EXPECT_TRUE(std::filesystem::is_empty(files.Path("Templates/Skills")));
    EXPECT_EQ(trail.Take(), (Notices{kTemplatesLoaded, kTemplateReplaced, kTemplateRemoved}));
}

TEST_F(TemplateStore, NoNameLeadsOutOfTheFolder) {
    for (auto [name, file] : {std::pair(u"  ..My:Build?  ", "MyBuild.txt"),
                              {u"..\\..\\x", "x.txt"},
                              {u"/etc/y", "etcy.txt"},
                              {u"a\\..\\..\\z", "a/z.txt"}}) {
        EXPECT_EQ(AcctCliTemplateSaveSkills(name, kBuild), kNone);
        EXPECT_EQ(Read(file), kCode) << file;
    }
    for (auto name : {u"...", u"", u"a\\", u"a\\ ."}) EXPECT_EQ(AcctCliTemplateSaveSkills(name, kBuild), kBadName);
}

TEST_F(TemplateStore, RenamingLosesNothing) {
    Put("a.txt");
    Put("b.txt", "no code");
    AcctCliTemplateLoadKind(kSkills);
    EXPECT_EQ(AcctCliTemplateRename(First(u"a"), u"B"), kFileFailed);
    EXPECT_EQ(AcctCliTemplateRename(First(u"b"), u"c"), kInvalidCode);
    EXPECT_EQ(Read("b.txt"), "no code");

    AcctCliTemplateUnloadKind(kSkills);
    AcctCliTemplateLoadKind(kSkills);
    EXPECT_EQ(AcctCliTemplateRename(First(u"a"), u"Sub\\c"), kNone);
    EXPECT_EQ(Read("Sub/c.txt"), kCode);
    EXPECT_FALSE(Has("a.txt"));
}

TEST_F(TemplateStore, ADiskErrorChangesNothing) {
    AcctCliTemplateSaveSkills(u"a", kBuild);
    {
        FullDisk disk;
        EXPECT_EQ(AcctCliTemplateSaveSkills(u"a", {1}), kFileFailed);
    }
    EXPECT_EQ(Read("a.txt"), kCode);

    std::filesystem::remove(files.Path("Templates/Skills/a.txt"));
    EXPECT_EQ(AcctCliTemplateDelete(First()), kFileFailed);
    EXPECT_EQ(AcctCliTemplateGetSkills(First(), build), kNone);
    EXPECT_EQ(build, kBuild);
}

TEST_F(TemplateStore, EquipmentHasAFolderOfItsOwn) {
    AcctCliTemplateSaveEquipment(u"a", {});
    EXPECT_EQ(files.Read("Templates/Equipment/a.txt"), "PkJA");
    EXPECT_EQ(First(), 0u);
    files.Write("Templates/Equipment/a.txt", "PkpADEKQh3UpBA");
    EquipmentTemplate gear;
    EXPECT_EQ(AcctCliTemplateGetEquipment(1, gear), kNone);
    EXPECT_EQ(gear, kGear);
}

}  // namespace
