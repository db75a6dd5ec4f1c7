// Pages with tabs: one of them is shown, and the player picks it by its tab.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

FrameProcedure CtlPageProc;

enum CtlPageStyle : uint32_t {
    kCtlPageHidesSingleTab = 0x800,
    kCtlPageFitsHeight = 0x2000,  // it wants the size of the current page; if not, of the largest one
    kCtlPageFitsWidth = 0x4000,
    kCtlPageWrapsTabs = 0x8000,  // into more rows; if not, they shrink
};
struct CtlPageNotice {
    int32_t page;
    uint32_t code;
    void* data;
};
enum CtlPageNotify : uint32_t {
    kCtlPagePicked = 6,    // data: the page's id
    kCtlPageNotified = 7,  // data: CtlPageNotice, what a page notified it of
};

// Pages have ids from 0 on; a page's tab has the id ~page.
struct CtlNewPage {
    CodedString caption;
    uint32_t style;
    int32_t id;
    FrameProc proc;
    UserWord createParam = 0;
};
constexpr CtlMessage<HFrame(CtlNewPage)> CtlPageAddPage{64};
constexpr CtlMessage<void(int32_t)> CtlPageDisable{65};
constexpr CtlMessage<void(int32_t)> CtlPageEnable{66};
constexpr CtlMessage<int32_t()> CtlPageGetCurrent{67};     // -1: there is none
constexpr CtlMessage<HFrame(int32_t)> CtlPageGetPage{68};  // 0: there is none
constexpr CtlMessage<int32_t(int32_t)> CtlPageGetPageOfTab{69};
constexpr CtlMessage<bool(int32_t)> CtlPageIsPageEnabled{70};
constexpr CtlMessage<void(int32_t)> CtlPageShow{71};

// What a skin can answer: its procedures for pages and tabs, and the sizes that go with them.
struct CtlPageMetrics {
    FrameProc pageSkin = nullptr;
    FrameProc tabSkin = nullptr;
    float left = 0;  // before the first tab
    float spacing = 1;
    float gap = 0;  // between tabs and page
    float tabHeight = 20;
    float minTabWidth = 0;
};
constexpr CtlMessage<CtlPageMetrics(bool)> CtlPageGetMetrics{72};  // data: the tabs are hidden
