// The current page of a screen, and the pages to which its next and back buttons lead.
#pragma once

#include <algorithm>
#include <vector>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Types.h"

class UiInterfaceState {
public:
    static constexpr int32_t kNone = -1;

    explicit UiInterfaceState(uint32_t pageCount) : m_links(pageCount) {}
    UiInterfaceState(uint32_t pageCount, int32_t start) : m_links(pageCount) { SetCurrent(start); }

    void ResetLinks() { std::ranges::fill(m_links, PageLink{}); }
    bool IsValid(int32_t page) const { return page >= 0 && size_t(page) < m_links.size(); }
    int32_t GetCurrent() const { return m_current; }
    void SetCurrent(int32_t page) { m_current = RequireValid(page); }

    int32_t GetNextOf(int32_t page) const { return m_links[RequireValid(page)].next; }
    int32_t GetBackOf(int32_t page) const { return m_links[RequireValid(page)].back; }
    int32_t GetNext() const { return GetNextOf(m_current); }
    int32_t GetBack() const { return GetBackOf(m_current); }
    void SetNextOf(int32_t page, int32_t next) {
        EdCheck(next != page);
        m_links[RequireValid(page)].next = next;
    }
    void SetBackOf(int32_t page, int32_t back) {
        EdCheck(back != page);
        m_links[RequireValid(page)].back = back;
    }
    void SetNext(int32_t next) { SetNextOf(m_current, next); }

    // Goes to the next page, which must exist. From there, the way back leads to the page that was left.
    int32_t GoNext() {
        const int32_t next = GetNext();
        SetBackOf(next, m_current);
        return m_current = next;
    }
    int32_t GoBack() { return m_current = RequireValid(GetBack()); }
    // Puts another page in the place of the current one. Returns false if `page` is the current one already.
    bool Replace(int32_t page) {
        if (page == m_current) return false;
        const int32_t back = GetBack();
        if (IsValid(back)) SetNextOf(back, page);
        SetBackOf(page, back);
        m_current = page;
        return true;
    }

private:
    struct PageLink {
        int32_t next = kNone, back = kNone;
    };
    int32_t RequireValid(int32_t page) const {
        EdCheck(IsValid(page));
        return page;
    }

    std::vector<PageLink> m_links;
    int32_t m_current = kNone;
};
