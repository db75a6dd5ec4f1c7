// A chained hash table whose nodes are members of the elements. Iteration follows the order of insertion. The number of
// buckets doubles when a chain gets long.
//
//     struct Font { uint32_t id; HashNode<Font> node; };
//     Hash<Font, &Font::node, &Font::id> fonts;
//     fonts.Insert(font);
//     Font* seventh = fonts.Find(7);
#pragma once

#include <bit>
#include <memory>
#include <type_traits>

#include "Base/rtl/List.h"
#include "Base/rtl/Types.h"

// The 32-bit hash of any bytes, which all hash tables use. To add more bytes, pass the last result as `start`.
constexpr uint32_t kHashStart = 844963502;
uint32_t HashComputeBytes(const void* data, size_t size, uint32_t start = kHashStart);

// How a kind of key is hashed and compared.
template <class Key>
struct HashTraits {
    static_assert(std::has_unique_object_representations_v<Key>, "its padding would count: specialise HashTraits");
    static uint32_t Compute(const Key& key) { return HashComputeBytes(&key, sizeof key); }
    static bool Equal(const Key& a, const Key& b) { return a == b; }
};

// Texts are compared without regard to the case of ASCII letters.
template <>
struct HashTraits<const char16_t*> {
    static uint32_t Compute(const char16_t* key);
    static bool Equal(const char16_t* a, const char16_t* b);
};
template <>
struct HashTraits<char16_t*> : HashTraits<const char16_t*> {};

template <class T>
struct HashNode {
    bool IsLinked() const { return order.IsLinked(); }
    void Unlink() {
        order.Unlink();
        bucket.Unlink();
    }

    uint32_t hash = 0;
    Link<T> order;
    Link<T> bucket;
};

// Node and Key are pointers to members of the element: to its node, and to the value by which it is found.
template <class T, auto Node, auto Key>
class Hash {
    // Finds the HashTraits for the type of the key. This function is only declared, and never called.
    template <class Member, class Owner>
    static HashTraits<std::decay_t<Member>> TraitsOf(Member Owner::*);
    using Traits = decltype(TraitsOf(Key));

    static Link<T>& Order(T* element) { return (element->*Node).order; }
    static Link<T>& InBucket(T* element) { return (element->*Node).bucket; }
    using Bucket = List<T, InBucket>;

public:
    explicit Hash(uint32_t buckets = 8, uint32_t maxBuckets = 1024)
        : m_bucketCount(std::bit_ceil(buckets < 8 ? 8 : buckets)), m_maxBuckets(maxBuckets) {}

    bool IsEmpty() const { return m_elements.IsEmpty(); }
    uint32_t BucketCount() const { return m_bucketCount; }

    void Insert(T* element) {
        HashNode<T>& node = element->*Node;
        node.hash = Traits::Compute(element->*Key);
        if (!m_buckets)
            Rebuild(m_bucketCount);
        else if (ShouldGrowFor(BucketOf(node.hash)))
            Rebuild(2 * m_bucketCount);
        m_elements.InsertLast(element);
        BucketOf(node.hash).InsertLast(element);
    }
    void Remove(T* element) { (element->*Node).Unlink(); }
    void Clear() {
        while (T* element = m_elements.First()) Remove(element);
    }

    template <class K>
    T* Find(const K& key) const {
        if (!m_buckets) return nullptr;
        uint32_t hash = Traits::Compute(key);
        for (T* element : BucketOf(hash))
            if ((element->*Node).hash == hash && Traits::Equal(element->*Key, key)) return element;
        return nullptr;
    }

    T* First() const { return m_elements.First(); }
    T* Next(T* element) const { return m_elements.Next(element); }
    auto begin() const { return m_elements.begin(); }
    auto end() const { return m_elements.end(); }

private:
    Bucket& BucketOf(uint32_t hash) const { return m_buckets[hash & (m_bucketCount - 1)]; }

    bool ShouldGrowFor(const Bucket& bucket) const {
        if (2 * m_bucketCount > m_maxBuckets) return false;
        uint32_t length = 0;
        for ([[maybe_unused]] T* element : bucket) ++length;
        return length >= 4;
    }
    void Rebuild(uint32_t count) {
        m_buckets = std::make_unique<Bucket[]>(count);  // the old buckets unlink their elements
        m_bucketCount = count;
        for (T* element : m_elements) BucketOf((element->*Node).hash).InsertLast(element);
    }

    List<T, Order> m_elements;
    std::unique_ptr<Bucket[]> m_buckets;
    uint32_t m_bucketCount;
    uint32_t m_maxBuckets;
};
