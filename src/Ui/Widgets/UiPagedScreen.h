// A screen with several pages. A table lists its children, and the pages on which each of them is shown. A child is
// created when it is first needed. Other pages only hide it, so that the player loses nothing by going back.
#pragma once

#include <span>

#include "Ui/Kit/UiForm.h"

void UiAddBanner(HFrame parent, int32_t id, const char16_t* name, TextId text);  // a screen's title

template <class... Pages>
constexpr uint32_t UiPageBits(Pages... pages) {
    return ((1u << uint32_t(pages)) | ...);
}
// Sets the bits of all pages from `first` to `last`.
constexpr uint32_t UiPageRangeBits(uint32_t first, uint32_t last) { return (2u << last) - (1u << first); }
constexpr uint32_t kUiAllPages = 0xFFFFFFFF;

struct UiPageChild {
    int32_t id;
    const char16_t* name;
    uint32_t pages;           // a bit for each page: UiPageBits, UiPageRangeBits
    FrameProc proc;           // null: a button
    TextId text = kTextNone;  // the creation parameter; kTextNone: the one that ShowPage gets
    uint32_t style = 0;
    int32_t sortKey = 0;
    bool takesFocus = false;
};

class UiPagedScreen : public UiForm {
protected:
    UiPagedScreen(std::span<const UiPageChild> children, const char16_t* titleName)
        : m_children(children), m_titleName(titleName) {}

    static constexpr int32_t kTitle = 100;
    void ShowPage(uint32_t page, const char16_t* form, TextId title, UserWord createParam = 0) const;
    void EnableChildren(bool isEnabled) const;
    void OnPaint(const FrPaint& paint) override;  // draws a bar behind the buttons

private:
    std::span<const UiPageChild> m_children;
    const char16_t* m_titleName;
};
