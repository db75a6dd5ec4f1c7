// Array, List, Hash and PriQ.
#include <gtest/gtest.h>

#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "Base/rtl/Hash.h"
#include "Base/rtl/PriQ.h"

namespace {

using ::testing::ExitedWithCode;

TEST(Array, GrowsInTheKnownSteps) {
    Array<int> array;
    std::vector<uint32_t> capacities;
    for (int i = 0; i < 257; ++i) {
        array.Add(i);
        if (capacities.empty() || capacities.back() != array.Capacity()) capacities.push_back(array.Capacity());
    }
    EXPECT_EQ(capacities, (std::vector<uint32_t>{1,   2,   4,   8,   16,  32,  48,  64,  80,  96, 112,
                                                 128, 144, 160, 176, 192, 208, 224, 240, 256, 288}));
    struct {
        uint32_t needed, capacity, step, expected, stepAfter;
    } cases[] = {
        {11, 10, 16, 20, 16},        {41, 40, 16, 56, 16}, {300, 100, 16, 300, 16},
        {2001, 2000, 64, 2128, 128}, {70, 40, 16, 80, 16}, {5, 0, 16, 5, 16},
    };
    for (auto [needed, capacity, step, expected, stepAfter] : cases) {
        EXPECT_EQ(ArrayGrowCapacity(needed, capacity, step), expected) << needed;
        EXPECT_EQ(step, stepAfter) << needed;
    }
}

TEST(Array, KeepsElementsIntactThroughEveryChange) {
    Array<std::string> array = {"a", "b", "c"};
    for (int i = 0; i < 20; ++i) array.Add(array[1]);  // the argument lies in the array, which Add may reallocate
    array.Insert(1, "long enough to live on the heap");
    array.RemoveAt(2, 2);
    array.SetCount(4);
    Array<std::string> copy = array;
    array.SetCount(2);
    array.SetCount(3);
    EXPECT_EQ(std::vector(copy.begin(), copy.end()),
              (std::vector<std::string>{"a", "long enough to live on the heap", "b", "b"}));
    EXPECT_EQ(array.Last(), "");
    EXPECT_EXIT(array[3], ExitedWithCode(1), "");
    array.Clear();
    EXPECT_EXIT(array.Last(), ExitedWithCode(1), "");
}

struct Element {
    int id = 0;
    Link<Element> link;
    HashNode<Element> node;
    PriQNode<Element, uint32_t> queued;
};
using Elements = List<Element, &Element::link>;

std::vector<int> Ids(const auto& elements) {
    std::vector<int> ids;
    for (Element* element : elements) ids.push_back(element->id);
    return ids;
}

TEST(List, ElementIsInOneListAtATime) {
    Element a{1}, b{2}, c{3};
    Elements list, other;
    list.InsertLast(&a);
    list.InsertFirst(&b);
    list.InsertAfter(&c, &b);
    EXPECT_EQ(Ids(list), (std::vector<int>{2, 3, 1}));
    list.InsertBefore(&a, &b);  // moves within the same list
    EXPECT_EQ(Ids(list), (std::vector<int>{1, 2, 3}));
    other.InsertLast(&b);
    EXPECT_EQ(Ids(list), (std::vector<int>{1, 3}));
    {
        Element gone{4};
        list.InsertLast(&gone);
    }
    EXPECT_EQ(list.Next(&c), nullptr);
    other.Splice(&a, &c);
    EXPECT_TRUE(list.IsEmpty());
    for (Element* element : other)
        if (element != &a) element->link.Unlink();
    EXPECT_EQ(Ids(other), (std::vector<int>{1}));
    EXPECT_EXIT(other.InsertAfter(&a, &a), ExitedWithCode(1), "");
}

TEST(Hash, HashesBytesAsFilesAndPeersExpect) {
    uint32_t one = 1, word = 0x12345678;
    EXPECT_EQ(HashComputeBytes(&one, 4), 0xFB94C1E0u);
    EXPECT_EQ(HashComputeBytes(&word, 4), 0x5418DDFAu);
    EXPECT_EQ(HashComputeBytes("\1\2\3\4\5\6\7\10", 8), 0x6C5DFB89u);
    EXPECT_EQ(HashComputeBytes("\4\5\6\7\10", 5, HashComputeBytes("\1\2\3", 3)), 0x6C5DFB89u);
}

TEST(Hash, FindsElementsWhileItGrows) {
    std::deque<Element> elements(3000);
    Hash<Element, &Element::node, &Element::id> hash(5);
    EXPECT_EQ(hash.BucketCount(), 8u);
    EXPECT_EQ(hash.Find(0), nullptr);
    for (int i = 0; i < 3000; ++i) {
        elements[i].id = i;
        hash.Insert(&elements[i]);
    }
    EXPECT_EQ(hash.BucketCount(), 1024u);  // the limit
    for (int i = 0; i < 3000; ++i) EXPECT_EQ(hash.Find(i), &elements[i]);
    hash.Remove(&elements[7]);
    EXPECT_EQ(hash.Find(7), nullptr);
    elements.resize(9);  // destroyed elements leave the hash by themselves
    EXPECT_EQ(Ids(hash), (std::vector<int>{0, 1, 2, 3, 4, 5, 6, 8}));
}

TEST(Hash, FindsTextsWhateverTheirCase) {
    struct Entry {
        const char16_t* name;
        HashNode<Entry> node;
    } entry{u"\u00C9t\u00C9", {}};
    Hash<Entry, &Entry::node, &Entry::name> hash;
    hash.Insert(&entry);
    EXPECT_EQ(hash.Find(u"\u00C9T\u00C9"), &entry);
    EXPECT_EQ(hash.Find(u"\u00E9t\u00E9"), nullptr);
}

TEST(PriQ, OrderAmongEqualsFollowsTheSiftRules) {
    PriQ<Element, &Element::queued, std::less<>> queue;
    std::deque<Element> elements(8);
    const uint32_t priorities[] = {3, 1, 2, 1, 3, 1, 2, 1};
    for (int i = 0; i < 8; ++i) {
        elements[i].id = i;
        queue.Insert(&elements[i], priorities[i]);
    }
    std::vector<int> order;
    while (!queue.IsEmpty()) order.push_back(queue.RemoveFirst()->id);
    EXPECT_EQ(order, (std::vector<int>{1, 3, 7, 5, 6, 2, 0, 4}));
}

TEST(PriQ, AnyElementCanBeRemovedEarly) {
    PriQ<Element, &Element::queued, TimeBefore> queue;
    std::deque<Element> elements(100);
    for (uint32_t i = 0; i < 100; ++i) {
        elements[i].id = int(i);
        queue.Insert(&elements[i], 0xFFFFFFE0 + i * 37 % 100);  // times before and after the clock wraps around
    }
    EXPECT_EXIT(queue.Insert(&elements[0], 0), ExitedWithCode(1), "");
    for (uint32_t i = 0; i < 100; i += 3) queue.Remove(&elements[i]);
    queue.SetPriority(&elements[1], 0xFFFFFFDF);
    EXPECT_EQ(queue.First(), &elements[1]);
    for (uint32_t previous = 0xFFFFFF00; !queue.IsEmpty();) {
        uint32_t time = queue.RemoveFirst()->queued.priority;
        EXPECT_TRUE(TimeBefore()(previous, time));
        previous = time;
    }
    EXPECT_FALSE(elements[1].queued.IsQueued());
}

}  // namespace
