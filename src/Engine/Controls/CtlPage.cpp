#include "Engine/Controls/CtlPage.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlInstance.h"

namespace {

constexpr int32_t kNone = -1;
constexpr int32_t kTabBehind = -1, kTabInFront = 1;  // sort keys: the current tab overlaps its neighbours

class Pages {
public:
    Pages(HFrame frame, uint32_t style) : m_frame(frame), m_style(style) {}

    HFrame Add(const CtlNewPage& page);
    bool Show(int32_t id);  // false: the page was shown already, or the frame is gone
    int32_t GetCurrent() const { return m_current; }
    HFrame GetPage(int32_t id) const;
    HFrame GetTab(int32_t id) const;

    void Arrange(Vec2 size);
    Vec2 Measure(Vec2 available) const;

private:
    std::vector<HFrame> ListPages() const { return List(false); }
    std::vector<HFrame> ListTabs() const { return List(true); }
    std::vector<HFrame> List(bool areTabs) const;
    std::vector<HFrame> ListShownTabs() const;
    bool HidesTabs() const { return m_style & kCtlPageHidesSingleTab && ListTabs().size() < 2; }
    CtlPageMetrics GetMetrics() const { return CtlPageGetMetrics(m_frame, HidesTabs()); }
    void ShowAllTabs(const CtlPageMetrics& metrics) const;
    float GetMaxTabWidth(const CtlPageMetrics& metrics, float width) const;
    template <class Place>
    float StackTabs(const CtlPageMetrics& metrics, float width, Place place) const;

    HFrame m_frame;
    uint32_t m_style;
    int32_t m_current = kNone;
    float m_width = 0;  // the width for which the tabs were last placed
};

HFrame Pages::GetPage(int32_t id) const {
    EdCheck(id >= 0);
    return FrameGetChild(m_frame, id);
}
HFrame Pages::GetTab(int32_t id) const {
    EdCheck(id >= 0);
    return FrameGetChild(m_frame, ~id);
}

std::vector<HFrame> Pages::List(bool areTabs) const {
    std::vector<HFrame> found;
    for (HFrame child = FrameEnumChild(m_frame, FrEnum::kFirst); child;
         child = FrameEnumChild(m_frame, FrEnum::kNext, child))
        if (const bool isTab = FrameGetId(child) < 0; isTab == areTabs) found.push_back(child);
    return found;
}

std::vector<HFrame> Pages::ListShownTabs() const {
    std::vector<HFrame> tabs = ListTabs();
    std::erase_if(tabs, [](HFrame tab) { return !FrameIsVisible(tab); });
    return tabs;
}

HFrame Pages::Add(const CtlNewPage& page) {
    EdCheck(page.id >= 0);
    const HFrame frame = FrameCreate(m_frame, page.style | kFrSizesParent, page.id, page.proc, page.createParam);
    FrameShow(frame, false);
    const HFrame tab = FrameCreate(m_frame, kFrArrangedByParent | uint32_t(kCtlBtnActsOnPress), ~page.id, CtlBtnProc,
                                   UserWord(page.caption));
    FrameSetSortKey(tab, kTabBehind);
    const CtlPageMetrics metrics = GetMetrics();
    // Remember the skins' handlers, because ShowAllTabs replaces them.
    FrameSetUserData(tab, FrameHandlerPush(tab, metrics.tabSkin, 0));
    FrameSetUserData(frame, FrameHandlerPush(frame, metrics.pageSkin, 0));
    const bool isFirstPage = FrameEnumChild(m_frame, FrEnum::kFirst) == frame;
    if (isFirstPage) {
        Show(page.id);
        if (m_style & kCtlPageHidesSingleTab) FrameShow(tab, false);
    } else if (m_style & kCtlPageHidesSingleTab) {
        ShowAllTabs(metrics);
    }
    FrameContentClear(m_frame);
    FrameInvalidateLayout(m_frame);
    return frame;
}

// Shows the tabs as soon as there is more than one page. The skins are set again, because they may differ from those
// for a page without a tab.
void Pages::ShowAllTabs(const CtlPageMetrics& metrics) const {
    for (bool isTab : {false, true})
        for (HFrame child : List(isTab)) {
            const FrameProc skin = isTab ? metrics.tabSkin : metrics.pageSkin;
            if (!skin || !FrameHasHandler(child, skin))  // null: takes away the old skin
                FrameHandlerSet(child, uint32_t(FrameGetUserData(child)), skin, 0);
            if (isTab) FrameShow(child, true);
        }
}

bool Pages::Show(int32_t id) {
    const HFrame frame = m_frame, page = GetPage(id);
    EdCheck(page);
    if (id == m_current) return false;
    // Returns false if this frame is gone: a control that gets or loses the focus notifies its parent, which may
    // destroy the frame.
    auto turn = [&](int32_t which, bool isShown) {
        if (HFrame turned = GetPage(which)) FrameShow(turned, isShown);
        if (!FrameIsValid(frame)) return false;
        if (HFrame tab = GetTab(which)) {
            CtlBtnSetChecked(tab, isShown);
            FrameSetSortKey(tab, isShown ? kTabInFront : kTabBehind);
        }
        return true;
    };
    if (m_current != kNone && !turn(m_current, false)) return false;
    if (!turn(id, true)) return false;
    m_current = id;
    FrameContentClear(frame);
    FrameInvalidateLayout(frame);
    if (m_style & (kCtlPageFitsHeight | kCtlPageFitsWidth)) FrameInvalidate(frame);
    if (FrameIsValid(page)) FrameActivate(page);
    return FrameIsValid(frame);
}

// Returns the greatest width that a tab may have, so that all tabs fit. Only the widest tabs have to shrink.
float Pages::GetMaxTabWidth(const CtlPageMetrics& metrics, float width) const {
    std::vector<float> widths;
    for (HFrame tab : ListShownTabs()) widths.push_back(FrameMeasure(tab, {0, 0}).x);
    float most = std::numeric_limits<float>::infinity();
    if (widths.empty()) return most;
    const float room = std::max(0.0f, width - metrics.left), share = room / float(widths.size());
    while (true) {  // lowers the limit to the width of the next tab, until all tabs fit
        float total = 0, nextWidest = 0;
        for (float wanted : widths) {
            const float shown = std::min(wanted, most);
            total += shown + metrics.spacing;
            if (shown < most) nextWidest = std::max(nextWidest, shown);
        }
        if (total <= room) return most;
        if (nextWidest <= share) return share;  // no tab has to be narrower than an equal share
        most = nextWidest;
    }
}

// Calls `place` with each tab, its left edge, its width, and the distance from the top to the tab's lower edge. Returns
// the greatest of these distances.
template <class Place>
float Pages::StackTabs(const CtlPageMetrics& metrics, float width, Place place) const {
    const bool wraps = m_style & kCtlPageWrapsTabs;
    const float most = wraps ? std::numeric_limits<float>::infinity() : GetMaxTabWidth(metrics, width);
    float left = metrics.left, depth = metrics.tabHeight;
    for (HFrame tab : ListShownTabs()) {
        const float tabWidth = std::max(std::min(FrameMeasure(tab, {0, 0}).x, most), metrics.minTabWidth);
        // This leaves the first row empty if even the first tab is too wide.
        if (wraps && left + tabWidth + metrics.spacing > width) {
            left = metrics.left;
            depth += metrics.tabHeight;
        }
        place(tab, left, tabWidth, depth);
        left += tabWidth + metrics.spacing;
    }
    return depth;
}

void Pages::Arrange(Vec2 size) {
    m_width = size.x;
    const CtlPageMetrics metrics = GetMetrics();
    const auto place = [&](HFrame tab, float left, float width, float depth) {
        FrameSetRect(tab, {left, size.y - depth}, {width, metrics.tabHeight});
    };
    const float tabs = HidesTabs() ? 0 : StackTabs(metrics, size.x, place) + metrics.gap;
    const float height = std::max(0.0f, size.y - tabs);
    for (HFrame page : ListPages()) FrameSetRect(page, {0, 0}, {size.x, height});
    if (m_style & kCtlPageWrapsTabs) FrameInvalidate(m_frame);  // Measure depends on m_width
}

Vec2 Pages::Measure(Vec2 available) const {
    Vec2 wanted{}, current{};
    for (HFrame page : ListPages()) {
        const Vec2 size = FrameMeasure(page, available);
        if (FrameGetId(page) == m_current) current = size;
        wanted = {std::max(wanted.x, size.x), std::max(wanted.y, size.y)};
    }
    if (m_style & kCtlPageFitsHeight) wanted.y = current.y;
    if (m_style & kCtlPageFitsWidth) wanted.x = current.x;
    if (HidesTabs()) return wanted;

    // Add the tabs' height at the control's own width, if it is known: a narrow control may need more rows of tabs.
    // metrics.gap isn't added, though Arrange takes it from the page.
    const float width = m_width > 0 ? m_width : available.x > 0 ? available.x : wanted.x;
    wanted.y += StackTabs(GetMetrics(), width, [](HFrame, float, float, float) {});
    return wanted;
}

}  // namespace

UserWord CtlPageProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> Pages& { return CtlInstance<Pages>(msg); };
    auto enableTab = [&](int32_t id, bool isEnabled) {
        if (HFrame tab = self().GetTab(id)) FrameEnable(tab, isEnabled);
    };
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlDefProc); break;
        case kFrCreate: CtlInstanceCreate<Pages>(msg, msg.frame, msg.style); break;
        case kFrDetached: CtlInstanceDelete<Pages>(msg); break;
        case kFrChildNotify: {
            const auto& notify = FrameData<FrNotify>(data);
            if (notify.code < kFrFirstOwnNotify) break;
            if (notify.childId >= 0) {
                CtlPageNotice notice = {notify.childId, notify.code, notify.data};
                FrameNotifyParent(msg.frame, kCtlPageNotified, &notice);
            } else if (notify.code == kCtlBtnActivated) {
                const int32_t page = ~notify.childId;
                if (self().Show(page)) CtlNotify(msg.frame, kCtlPagePicked, UserWord(page));
            }
            break;
        }
        case kFrArrange: self().Arrange(FrameData<FrArrange>(data).ClientSize()); break;
        case kFrMeasure: CtlMeasure(data, self()); break;

        case CtlPageAddPage: {
            const HFrame page = self().Add(CtlPageAddPage.Read(data));
            if (result) CtlPageAddPage.Answer(result) = page;
            break;
        }
        case CtlPageDisable: enableTab(CtlPageDisable.Read(data), false); break;
        case CtlPageEnable: enableTab(CtlPageEnable.Read(data), true); break;
        case CtlPageGetCurrent: CtlPageGetCurrent.Answer(result) = self().GetCurrent(); break;
        case CtlPageGetPage: CtlPageGetPage.Answer(result) = self().GetPage(CtlPageGetPage.Read(data)); break;
        case CtlPageGetPageOfTab: {
            const int32_t tab = CtlPageGetPageOfTab.Read(data);
            EdCheck(tab < 0);
            CtlPageGetPageOfTab.Answer(result) = ~tab;
            break;
        }
        case CtlPageIsPageEnabled:
            CtlPageIsPageEnabled.Answer(result) = FrameIsEnabled(self().GetTab(CtlPageIsPageEnabled.Read(data)));
            break;
        case CtlPageShow: self().Show(CtlPageShow.Read(data)); break;
        case CtlPageGetMetrics: CtlPageGetMetrics.Answer(result) = {}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}
