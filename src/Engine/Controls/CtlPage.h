// Pages with tabs. One page is shown at a time, and players choose it by its tab.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

FrameProcedure CtlPageProc;

enum CtlPageStyle : uint32_t {
    kCtlPageHidesSingleTab = 0x800,
    kCtlPageFitsHeight = 0x2000,  // as high as the current page, instead of the highest one
    kCtlPageFitsWidth = 0x4000,   // as wide as the current page, instead of the widest one
    kCtlPageWrapsTabs = 0x8000,   // uses another row for tabs that don't fit, instead of shrinking them
};
struct CtlPageNotice {
    int32_t page;
    uint32_t code;
    void* data;
};
enum CtlPageNotify : uint32_t {
    kCtlPagePicked = 6,    // data: the page's id
    kCtlPageNotified = 7,  // data: CtlPageNotice, passed on from a page
};

// The ids of pages begin at 0. The tab of page `id` has the id ~id.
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

// A skin can answer CtlPageGetMetrics with its procedures for pages and tabs, and with the sizes that go with them.
struct CtlPageMetrics {
    FrameProc pageSkin = nullptr;
    FrameProc tabSkin = nullptr;
    float left = 0;     // to the left of the first tab
    float spacing = 1;  // between two tabs
    float gap = 0;      // between the tabs and the page
    float tabHeight = 20;
    float minTabWidth = 0;
};
constexpr CtlMessage<CtlPageMetrics(bool)> CtlPageGetMetrics{72};  // data: whether the tabs are hidden
