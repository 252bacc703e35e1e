#include "nxcore/lists/list_link.h"

namespace
{

struct Letter : ListLink {
    explicit Letter(char value) : value(value) {}
    char value;
};

std::string text_of(const ListLink& head)
{
    std::string text;
    for (const Letter& letter : list_members<Letter>(head))
        text += letter.value;
    return text;
}

struct ListLinks : testing::Test {
    ListLinks()
    {
        list_append(&head, &b);
        list_append(&head, &c);
        list_insert_after(&head, &a);
    }

    ListHead head;
    Letter a{'a'}, b{'b'}, c{'c'};
};

TEST_F(ListLinks, KeepTheOrderOfInsertion)
{
    EXPECT_EQ(text_of(head), "abc");
    EXPECT_EQ(list_count(&head), 3);
}

TEST_F(ListLinks, ReverseInPlace)
{
    list_reverse(&head);
    EXPECT_EQ(text_of(head), "cba");
    EXPECT_EQ(head.prev, &a);
}

TEST_F(ListLinks, AMemberMayGoWhileItIsVisited)
{
    std::string seen;
    for (Letter& letter : list_members<Letter>(head)) {
        seen += letter.value;
        list_remove(&letter);
        list_init(&letter);
    }
    EXPECT_EQ(seen, "abc");
    EXPECT_TRUE(list_is_empty(&head));
}

TEST(ListLink, AHeadThatWasNeverMadeCountsAsEmpty)
{
    const ListLink unmade;
    EXPECT_TRUE(list_is_empty(&unmade));
    EXPECT_TRUE(list_is_empty(nullptr));
    EXPECT_EQ(list_count(&unmade), 0);
}

} // namespace
