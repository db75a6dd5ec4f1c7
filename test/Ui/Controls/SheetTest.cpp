// The gallery's second sheet: the controls for skills and items in all their states.
#include "Engine/Controls/CtlView.h"
#include "Ui/Controls/GmCtlColorPick.h"
#include "Ui/Controls/GmCtlItemImage.h"
#include "Ui/Controls/Skill/GmCtlSkImageEffect.h"
#include "Ui/Controls/Skill/GmCtlSkListParts.h"
#include "Ui/Controls/Skill/GmTipSkill.h"
#include "Ui/Controls/UiTabard.h"
#include "test/Ui/Controls/Sheet.h"

namespace {

class SkillSheet : public Sheet {
protected:
    // Returns the content folders to pack. Only a sheet that is saved needs all letters and items.
    static std::vector<std::string> GetFolders() {
        if (!s_path) return {"forms", "interface", "skills"};
        return {"forms", "interface", "skills", "fonts", "texts", "items", "figures", "materials", "capes"};
    }
    SkillSheet() : Sheet(GetFolders()) {
        if (s_path) CpsStartup();
    }

    HFrame Skill(uint32_t column, uint32_t row, uint32_t skill, uint32_t style = 0) {
        const HFrame image = Put(GmCtlSkImageProc, {10 + 56 * float(column), 10 + 56 * float(row)}, {52, 52}, style);
        SkImageMsgSetSkill(image, skill);
        return image;
    }
    void PutItems() {
        std::vector<uint32_t> files;
        for (const auto& [first, count] : {std::pair{1062001u, 10u}, {1062020u, 10u}, {1063001u, 12u}})
            for (uint32_t i = 0; i < count; ++i) files.push_back(first + i);
        const uint32_t kFlags[] = {kItemImageIsHovered, kItemImageIsDropTarget, kItemImageIsDragged,
                                   kItemImageIsRefused, kItemImageHasMark,      kItemImageHasLargeMark,
                                   kItemImageIsUnknown, kItemImageFloats};
        for (uint32_t i = 0; i < files.size(); ++i) {
            world.Tell(
                ItemSpec{.id = 100 + i, .flags = kItemDyed, .quantity = i < 24 ? 1 : (i - 22) * 27, .file = files[i]}
                    .Whole());
            const ItemImageCreate plain = {kItemImageShowsQuantity, {100 + i}};
            Put(GmCtlItemImageProc, {10 + 41 * float(i % 16), 240 + 52 * float(i / 16)}, {39, 48}, 0, UserWord(&plain));
            if (i >= std::size(kFlags)) continue;
            const ItemImageCreate marked = {kFlags[i], {100 + i}};
            const HFrame image = Put(GmCtlItemImageProc, {10 + 41 * float(i), 344}, {39, 48}, 0, UserWord(&marked));
            if (i < 2) ItemImageMsgSetKey(image, i ? kKeyF1 + 11 : '7');
        }
        const GuildCape cape = {0x98, 0x2C, 0x0F, 0, 1, 1, 0};
        const UiTabard guild = {0, &cape}, team = {2};
        Put(UiTabardProc, {520, 350}, {50, 100}, kUiTabardIsFine, UserWord(&guild));
        Put(UiTabardProc, {575, 350}, {50, 100}, kUiTabardHasFolds, UserWord(&guild));
        Put(UiTabardProc, {630, 350}, {50, 100}, 0, UserWord(&team));
    }
};

TEST_F(SkillSheet, ShowsSkillsAndItemsInAllTheirStates) {
    constexpr uint32_t kSkill = 3;
    for (uint32_t skill = 1; skill <= 16; ++skill) {
        Skill((skill - 1) % 12, (skill - 1) / 12, skill);
        SkImageMsgSetSkill(Put(GmCtlSkImageProc, {10 + 34 * float(skill - 1), 182}, {32, 32}), skill);
    }
    Skill(4, 1, 0);
    for (uint32_t column = 5; const uint32_t effect : {5, 6, 10, 13})
        SkImageMsgSetProgress(Skill(column++, 1, effect, kSkImageShowsType), {600, 1000});
    SkImageMsgSetOwner(Skill(9, 1, 7, kSkImageMarksUnmet), kOwn);
    SkNeedsSet(SkOverlayCreate(Skill(10, 1, kSkill), kSkOverlayNeeds), {SkNeeds::kOffHand, SkNeeds::kAfterLead});
    SkImageMsgPlayCapture(Skill(11, 1, kSkill));

    uint32_t column = 0;
    const HFrame plain = Skill(column++, 2, kSkill), dimmed = Skill(column++, 2, kSkill);
    const HFrame recharging = Skill(column++, 2, kSkill), charging = Skill(column++, 2, kSkill);
    SkImageMsgSetKeyLabel(plain, '3');
    SkImageMsgSetDimmed(dimmed, true);
    SkImageMsgSetRecharge(recharging, {625, 1000});
    SkImageMsgSetAdrenaline(charging, {50, 100});
    for (const auto show :
         {SkImageMsgSetHighlight, SkImageMsgShowHover, SkImageMsgShowPending, SkImageMsgShowActivating,
          SkImageMsgShowDisabled, SkImageMsgShowUnusable, SkImageMsgShowReplaced, SkImageMsgShowDropTarget})
        show(Skill(column++, 2, kSkill), true);

    for (float y = 470; const auto end : {CtlMessage<void()>{}, SkProgressMsgFinishFull, SkProgressMsgInterrupt}) {
        const HFrame progress = Put(GmCtlSkProgressProc, {10, y}, {300, 48});
        SkProgressMsgSetSkill(progress, 15);
        SkProgressMsgStart(progress, 1);
        if (end.code) end(progress);
        y += 56;
    }
    const GmTipSkill tip = {15, GmTipSkill::kHeroUsesIt};
    const HFrame tooltip = FrameCreate(window, 0, 1000, GmTipSkillProc, UserWord(&tip));
    FrameMove(tooltip, {330, 60});
    const uint32_t dyes[] = {0, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    const ColorPickCreate colors = {{dyes, 3}, 1, false, true};
    const HFrame picker = Put(GmCtlColorPickProc, {10, 410}, {384, 32}, 0, UserWord(&colors));
    Put(UiMissionImageProc, {410, 350}, {100, 100}, 0, 0);
    if (s_path) PutItems();

    const HFrame list = Put(GmCtlSkListProc, {700, 10}, {360, 620}),
                 icons = Put(GmCtlSkListProc, {1070, 10}, {200, 620}, kSkListHasNoCard);
    for (const HFrame each : {list, icons})
        for (uint32_t skill = 16; skill; --skill)
            SkListMsgAddSkill(each, {skill, skill == 9 ? kSkIsDimmed | kSkIsKnown : skill == 8 ? kSkIsLocked : 0u});
    for (const HFrame group : UiGetChildren(CtlViewGetContent(FrameGetChild(icons, 0))))
        SkPartSetEntryKind(group, kSkSmallIcons);
    SkListMsgSetCaption(list, TextEncodeId(78942));
    SkListMsgSelectSkill(list, 15);
    Draw();

    constexpr Vec2 kUpperLeft = {0.15f, 0.75f}, kUpperRight = {0.88f, 0.6f}, kLow = {0.45f, 0.12f};
    EXPECT_GT(Red(plain, kUpperLeft), 100);
    EXPECT_LT(Red(dimmed, kUpperLeft), Red(plain, kUpperLeft) - 30);
    EXPECT_LT(Red(recharging, kUpperLeft), Red(plain, kUpperLeft) / 2);
    EXPECT_NEAR(Red(recharging, kUpperRight), Red(plain, kUpperRight), 8);
    EXPECT_LT(Red(charging, kUpperLeft), Red(plain, kUpperLeft) / 2);
    EXPECT_NEAR(Red(charging, kLow), Red(plain, kLow), 4);
    const GrArgb blue = ColorAt(FrameGetChild(picker, 1), {0.5f, 0.5f});
    EXPECT_GT(blue & 255, blue >> 16 & 255);
}

}  // namespace
