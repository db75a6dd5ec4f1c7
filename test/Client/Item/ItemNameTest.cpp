#include <gtest/gtest.h>

#include <random>

#include "Engine/Text/TextScan.h"
#include "test/Client/GameWorld.h"
#include "test/Client/Item/ItemMessages.h"
#include "test/Const/SampleTables.h"

namespace {

std::string Words(CodedString text) {
    std::string words;
    for (char word[8]; *text; words += word) StrPrintfA(word, sizeof word, "%04X ", uint32_t(*text++));
    return words + "0000";
}

// Makes a coded text readable: text ids with their parameters in braces, numbers as #n, and "|" for a line break.
std::string Readable(const std::u16string& text) {
    std::string out;
    std::vector<bool> hasParams = {false};
    auto close = [&] { out += hasParams.back() ? "}" : ""; };
    for (CodedStringScanner scanner(text.c_str()); scanner.piece > CodedStringScanner::kEnd; scanner.Next()) {
        if (scanner.IsParam()) out += hasParams.back() ? " " : "{", hasParams.back() = true;
        if (scanner.piece == CodedStringScanner::kNumber) out += "#" + std::to_string(scanner.number);
        if (scanner.piece == CodedStringScanner::kCoded) hasParams.push_back(false);
        if (scanner.piece == CodedStringScanner::kClose) {
            close();
            hasParams.pop_back();
        }
        if (scanner.piece != CodedStringScanner::kReference) continue;
        close();
        hasParams.back() = false;
        if (!out.empty() && out.back() != '{' && out.back() != ' ') out += " ";
        out += scanner.number == 2 ? "|" : std::to_string(scanner.number);
    }
    close();
    return out;
}

class ItemName : public ::testing::Test {
protected:
    ItemName() {
        ConstLoadTable(ConstFile::kNameParts, "part\ttext\n1\t901\n2\t902");
        ConstLoadTable(ConstFile::kSkills, "id\tflags\tscaleA\tname\tdescription\n7\t0x20000\t10 40\t700\t701");
    }
    static ItemWording Compose(const std::vector<uint32_t>& modifiers, uint32_t type = kSword, uint32_t itemFlags = 0,
                               uint32_t flags = 0) {
        return ItemWordingCompose(
            {.baseName = TextEncodeId(40), .type = type, .itemFlags = itemFlags, .modifiers = modifiers}, flags);
    }

    GameWorld m_world;
    SampleTables m_tables;
};

TEST_F(ItemName, TextsAreEncodedLikeThoseOfOtherClients) {
    m_world.Tell(ItemSpec{.id = 1, .flags = 1, .modifiers = {0x23D8160B}, .value = 100}.Whole());
    const ItTexts texts = ItCliItemGetTextsDefault(1, 255);
    EXPECT_EQ(Words(texts.name), "0A3D 010A 8101 1E40 0001 0000");
    EXPECT_EQ(
        Words(texts.description),
        "0A3B 010A 0A88 010A 0A44 0001 0101 010B 0102 0116 0001 0002 0A3E 010A 0AA8 010A 8101 49DB 0001 0001 0002 "
        "0102 0002 0A3E 010A 0A8A 010A 0A59 0001 010B 0AC2 0101 0164 0001 0001 0000");
    m_world.Tell(Message(GameMessages::kItemQuantity).U32(1).U32(3));
    EXPECT_EQ(Words(ItCliItemComposeText(1, 255)), "0A3D 010A 0A35 0101 0103 010A 8101 1E40 0001 0001 0000");
    EXPECT_EQ(Words(ItCliFormatGold(1500, true)), "0AC4 0101 0101 0102 02F4 0000");
    EXPECT_EQ(Readable(ItCliFormatGold(1000, true)), "2499{#1}");
}

TEST_F(ItemName, TooltipsKnowTheOwnersLevelAndWhomItWasMadeFor) {
    m_world.Tell(ItemSpec{.id = 1, .flags = kItemHasRemark, .modifiers = {Line(573, 22, 11)}}.Whole());
    EXPECT_EQ(Readable(ItCliItemGetTexts(1, 255, 0, 10).description), "2363{2438{2372 #16}} 2366{2472{51163}} | 77462");
    m_world.Tell(Message(GameMessages::kItemCustomText).U32(1).CountedText(u"Ada"));
    EXPECT_TRUE(std::u16string(ItCliItemGetDescription(1, kItTextsCustom, 0))
                    .ends_with(TextEncodeFormat(2503, {{kStr1, u"Ada"}})));
}

TEST_F(ItemName, ModifiersBecomeLines) {
    struct Case {
        std::vector<uint32_t> modifiers;
        const char* description;
        uint32_t type = kSword;
    };
    const Case kCases[] = {
        {{Line(528, 0, 5) | 1 << 18, Line(576, 1)}, ""},
        {{Word(9, 0), Word(1, 3, 9), Line(528, 0, 5)}, "2436{2372 #5} 2472{2484 2475 2473{2084 #9}}"},
        {{Line(527, 1024 - 3), Line(649, 1023, 255)}, "2430{2372 #3} | 2430{2069 #1}"},
        {{Line(556, 5), Line(556, 6)}, "2436{2071 #6}"},
        {{Line(585, 100), Line(585, 101)}, "2437{2380 #1}"},
        {{Line(610, 0), Line(615, 30), Line(580, 20)}, "2464{#20} | 2505 | 2445{#30}"},
        {{Line(6, 12), Word(6, 13) | 2u << 30, Line(607, 0)}, "2470 2472{2473{2390 #13}} | 2474{2389 #12}"},
        {{Line(587, 2), Line(634, 22, 15), Line(633, 20, 9)}, "2441{2382 2016 #15 #22} 2472{2473{2118 #9}}"},
        {{Line(633, 49, 2), Line(634, 8, 4)},
         "2440{2382 #4 #8} 2472{2473{2104 #2}} | 2440{2382 #4 #8} 2472{2473{2106 #2}} | "
         "2440{2382 #4 #8} 2472{2473{2110 #2}} | 2440{2382 #4 #8} 2472{2473{2108 #2}}"},
        {{Line(620, 0, 2)}, "2436{2383 #4}", kItemTypeLegs},
        {{Line(629, 1, 3)}, "53729{2017 #3} 2472{51815} | 53729{2017 #2} 2472{51816} | 53729{2017 #1} 2472{51817}"},
        {{Line(622, 5)},
         "2436{2372 #5} 2472{27726{#1}} | 2436{2372 #5} 2472{27726{#3}} | 2436{2372 #5} 2472{27726{#5}}"},
        {{Word(600, 0, 7), Line(601, 0, 1)}, "8{701{#26}} 2472{8{2482}}"},
        {{Line(638, 0x200, 7)}, "8{701{#40}} 2472{8{2482}}"},
        {{Word(579, 3, 2), Line(578, 0, 7)}, "2436{2084 #2} 2472{2494{700}}"},
        {{Line(640, 20), Line(644, 0, 1), Line(542, 1, 2) | 1 << 18},
         "56260{2375} 2472{2439{2376 #20}} | 2436{2080 #1} 2472{2481}"},
        {{Line(631, 1, 0)}, "2471{24968} 2472{2482} | 2471{24970} 2472{2482}"},
        {{Line(528, 0, 5)}, "", kItemTypeSalvageItem},
    };
    for (const Case& c : kCases) {
        const ItemWording wording = Compose(c.modifiers, c.type);
        EXPECT_TRUE(wording.isValid) << c.description;
        EXPECT_EQ(Readable(wording.description), c.description);
    }
}

TEST_F(ItemName, ModifiersAddToTheName) {
    constexpr uint32_t kPrefix = Word(7, 0, 2), kSuffix = Word(7, 0, 5), kOwnPrefix = Word(7, 0, 0),
                       kOwnSuffix = Word(595, 0, 1);
    struct Case {
        std::vector<uint32_t> modifiers;
        const char* name;
        uint32_t itemFlags = 0, flags = 0, type = kSword;
    };
    const Case kCases[] = {
        {{}, "40"},
        {{}, "2357{#1 40}", 0, kItTextsAlwaysCounted},
        {{kPrefix, kSuffix, Word(7, 0, 3)}, "2353{40 901 902}"},
        {{kPrefix, kSuffix}, "40", kItemUnique},
        {{kPrefix, Line(589, 2)}, "2354{40 901 8{2158}}"},
        {{kPrefix, Line(589, 2)}, "40", 0, kItTextsNoNameParts},
        {{kOwnPrefix, Line(587, 4)}, "2352{40 2006}"},
        {{kOwnPrefix | 1 << 19, Line(587, 4)}, "40"},
        {{Word(8, 1), kOwnSuffix, Line(548, 20)}, "2355{40 2397}"},
        {{Line(8, 1), kOwnSuffix, Line(548, 20)}, "40"},
        {{kOwnSuffix, Line(542, 0, 2)}, "2355{40 8{2443{2078 2395}}}"},
        {{Word(7, 0x200, 2)}, "56261{901}", 0, kItTextsColored, kItemTypeUpgrade},
        {{Line(528, 0, 5)}, "2367{40}", 0, kItTextsColored},
        {{}, "2368{40}", kItemRare | kItemUncommon, kItTextsColored},
    };
    for (const Case& c : kCases)
        EXPECT_EQ(Readable(Compose(c.modifiers, c.type, c.itemFlags, c.flags).fullName), c.name);
    EXPECT_EQ(
        Readable(ItemWordingCompose({.baseName = TextEncodeId(40), .type = kItemTypeGold, .value = 70}, 0).fullName),
        "2357{#70 40}");
}

TEST_F(ItemName, OnlyRequirementsShowAsUnmet) {
    const ItemWording wording =
        Compose({Word(1, 3, 9), Line(607, 0), Line(530, 0, 1)}, kSword, kItemUncommon, kItTextsColored | kItTextsUnmet);
    EXPECT_EQ(Readable(wording.description),
              "2370{2470} 2369{2472{2473{2084 #9}}} | 2370{2436{2372 #1}} 2366{2472{2477}}");
}

// Composes texts for all kinds of modifiers. Reading past the end of a table would abort the test.
TEST_F(ItemName, NoModifierReadsPastATable) {
    std::mt19937 random(1);
    const uint32_t kContext[] = {Word(7, 0, 1), Word(7, 0, 0), Word(8, 1) | 1 << 18, Word(579, 60, 200),
                                 Word(633, 45), Word(542, 99), Word(601, 0),         Word(600, 0, 7)};
    auto some = [&] { return kContext[random() % std::size(kContext)]; };
    for (uint32_t id = 0; id < 660; id += id == 21 ? 490 : 1)
        for (uint32_t number : {0, 1, 2, 5, 8, 9, 10, 12, 14, 15, 46, 51, 52, 255, 1023})
            for (uint32_t word : {Word(id, number), Word(id, 0, number & 255)})
                for (uint32_t type : {kItemTypeBow, kItemTypeUpgrade}) {
                    const ItemWording alone = Compose({word}, type, 0, kItTextsUse);
                    EXPECT_TRUE(alone.isValid || alone.description == Compose({}, type, 0, kItTextsUse).description)
                        << id;
                    EXPECT_TRUE(TextIsCodedString(
                        Compose({some(), some(), some(), word, some()}, type, 0, 255).fullName.c_str()));
                    TextBufferRelease();
                }
}

}  // namespace
