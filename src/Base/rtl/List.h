// A doubly linked list whose links are members of the elements. Linking never allocates, and an element leaves its list
// when it is destroyed.
//
//     struct Timer { Link<Timer> link; };
//     List<Timer, &Timer::link> timers;
#pragma once

#include <functional>

#include "Base/rtl/EdAssert.h"

template <class T>
class Link {
public:
    Link() = default;
    Link(const Link&) = delete;
    Link& operator=(const Link&) = delete;
    ~Link() { Unlink(); }

    bool IsLinked() const { return m_next != this; }
    void Unlink() {
        m_prev->m_next = m_next;
        m_next->m_prev = m_prev;
        m_prev = m_next = this;
    }

private:
    template <class, auto>
    friend class List;

    void LinkBetween(Link* prev, Link* next) {
        m_prev = prev;
        m_next = next;
        prev->m_next = next->m_prev = this;
    }

    Link* m_prev = this;
    Link* m_next = this;
    T* m_element = nullptr;  // null in a list's head
};

// LinkOf is the link's member pointer, or a function from an element to its link.
template <class T, auto LinkOf>
class List {
public:
    ~List() { Clear(); }

    bool IsEmpty() const { return !m_head.IsLinked(); }
    T* First() const { return m_head.m_next->m_element; }
    T* Last() const { return m_head.m_prev->m_element; }
    T* Next(T* element) const { return LinkFor(element).m_next->m_element; }  // null at the end
    T* Prev(T* element) const { return LinkFor(element).m_prev->m_element; }

    // If the element is already in a list, even in this one, it is removed from there first.
    void InsertFirst(T* element) { InsertAfter(element, nullptr); }
    void InsertLast(T* element) { InsertBefore(element, nullptr); }
    void InsertAfter(T* element, T* at) {  // `at` null: puts the element first
        EdCheck(element != at);
        Link<T>& link = Detach(element);
        Link<T>* prev = at ? &LinkFor(at) : &m_head;
        link.LinkBetween(prev, prev->m_next);
    }
    void InsertBefore(T* element, T* at) {  // `at` null: puts the element last
        EdCheck(element != at);
        Link<T>& link = Detach(element);
        Link<T>* next = at ? &LinkFor(at) : &m_head;
        link.LinkBetween(next->m_prev, next);
    }

    // Takes over the elements from `first` to `last` of another list, in their order, and puts them last.
    void Splice(T* first, T* last) {
        while (first) {
            T* next = first == last ? nullptr : Next(first);
            InsertLast(first);
            first = next;
        }
    }

    // Unlinks every element, but frees none of them.
    void Clear() {
        while (T* element = First()) LinkFor(element).Unlink();
    }

    // A range-for allows the current element to be removed from the list.
    class Iterator {
    public:
        explicit Iterator(Link<T>* at) : m_at(at), m_next(at->m_next) {}
        T* operator*() const { return m_at->m_element; }
        Iterator& operator++() {
            *this = Iterator(m_next);
            return *this;
        }
        bool operator!=(const Iterator& other) const { return m_at != other.m_at; }

    private:
        Link<T>* m_at;
        Link<T>* m_next;
    };
    Iterator begin() const { return Iterator(m_head.m_next); }
    Iterator end() const { return Iterator(&m_head); }

private:
    static Link<T>& LinkFor(T* element) { return std::invoke(LinkOf, element); }
    static Link<T>& Detach(T* element) {
        Link<T>& link = LinkFor(element);
        link.Unlink();
        link.m_element = element;
        return link;
    }

    mutable Link<T> m_head;  // mutable, as the iterators of a constant list point to it, too
};
