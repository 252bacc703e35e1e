#pragma once

#include <cstddef>
#include <iterator>

// Intrusive circular lists: a member derives from ListLink, a list is a ListHead that closes the ring.
//
// A list owns nothing by itself; its owner says how members end.
struct ListLink {
    ListLink* next = nullptr;
    ListLink* prev = nullptr;
};

// Makes the link a ring of its own: an empty list, or a member of none.
inline ListLink* list_init(ListLink* link)
{
    link->next = link;
    link->prev = link;
    return link;
}

// After the head: at the front. After `head.prev`: at the back.
inline void list_insert_after(ListLink* where, ListLink* node)
{
    node->next = where->next;
    node->prev = where;
    where->next->prev = node;
    where->next = node;
}

inline void list_append(ListLink* head, ListLink* node)
{
    list_insert_after(head->prev, node);
}

// The node's own links keep their old values.
inline void list_remove(ListLink* node)
{
    if (node->prev)
        node->prev->next = node->next;
    if (node->next)
        node->next->prev = node->prev;
}

// A missing head and one that was never made count as empty.
inline bool list_is_empty(const ListLink* head)
{
    return !head || head->next == head || (!head->next && !head->prev);
}

inline int list_count(const ListLink* head)
{
    int count = 0;
    if (!list_is_empty(head))
        for (const ListLink* link = head->next; link != head; link = link->next)
            ++count;
    return count;
}

// Exchanges the links of the head and every member.
inline void list_reverse(ListLink* head)
{
    ListLink* link = head;
    do {
        ListLink* following = link->next;
        link->next = link->prev;
        link->prev = following;
        link = following;
    } while (link != head);
}

// An empty list from the start. Its members point back to it, so it stays where it is.
struct ListHead : ListLink {
    ListHead() { list_init(this); }
    ListHead(const ListHead&) = delete;
    ListHead& operator=(const ListHead&) = delete;
};

// The members of a list, front to back: `for (frisket& path : list_members<frisket>(friskets))`.
// The body may remove the member that it is given.
template <class Member>
class list_members
{
public:
    explicit list_members(const ListLink& head) : m_head(const_cast<ListLink*>(&head)) {}

    class iterator
    {
    public:
        using iterator_category = std::input_iterator_tag;
        using value_type = Member;
        using difference_type = std::ptrdiff_t;
        using pointer = Member*;
        using reference = Member&;

        iterator() = default;
        explicit iterator(ListLink* link) : m_link(link), m_following(link->next) {}
        Member& operator*() const { return static_cast<Member&>(*m_link); }
        iterator& operator++()
        {
            m_link = m_following;
            m_following = m_link->next;
            return *this;
        }
        void operator++(int) { ++*this; }
        bool operator==(const iterator& other) const { return m_link == other.m_link; }

    private:
        ListLink* m_link = nullptr;
        ListLink* m_following = nullptr; // fetched before the body runs
    };

    iterator begin() const { return iterator(list_is_empty(m_head) ? m_head : m_head->next); }
    iterator end() const { return iterator(m_head); }

private:
    ListLink* m_head;
};
