#include "tavolin/document/shape.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/image_maps.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/document/document_fixture.h"

TEST_F(DocumentTest, BecomesPagesWithPlacesToClick)
{
    const ScratchFolder folder;
    document->SetFilePath((folder.path / "map.jpg").wstring());
    const auto link = [this](const Rect& area, uint32_t form, const wchar_t* url) {
        layer* made = add_layer(area);
        made->name = L"Two\nlines";
        made->link_url = url;
        made->flags |= cruiser_flag::has_link | form;
    };
    link({10, 20, 70, 120}, cruiser_flag::link_circle, L"http://a/\"<b>");
    link({10, 20, 100, 120}, cruiser_flag::link_circle, L"round");
    link({1, 2, 3, 4}, cruiser_flag::link_rectangle, L"rect");
    link(document->Whole(), cruiser_flag::link_rectangle, L"button");
    auto& painted = static_cast<layer&>(*document->members.prev); // strokes leave layers as large as the picture
    fill(painted, document->Whole(), clear);
    fill(painted, {300, 400, 340, 480}, 0);
    add_layer({0, 0, 9, 9})->link_url = L"without a place";
    document->link_url = L"elsewhere";
    document->flags |= cruiser_flag::link_rectangle;
    set_current_document(nullptr); // another one may be in front

    ASSERT_EQ(write_image_maps(*document, L"map.jpg", {.ncsa = true, .cern = true, .client_side = true}),
              SaveResult::Saved);
    const auto holds = [&](const char* file, const char* line) {
        return folder.Read(file).find(std::string(line) + "\r\n") != std::string::npos;
    };
    EXPECT_TRUE(holds("map.jpgNCSA.map", "# Two lines"));
    EXPECT_TRUE(holds("map.jpgNCSA.map", "circle http://a/\"<b> 70,40 100,40"));
    EXPECT_TRUE(holds("map.jpgNCSA.map", "rect rect 2,1 4,3"));
    EXPECT_TRUE(holds("map.jpgNCSA.map", "rect button 400,300 480,340"));
    EXPECT_TRUE(holds("map.jpgNCSA.map", "# 5 total floaters, 4 have URLs"));
    EXPECT_TRUE(holds("map.jpgNCSA.map", "default elsewhere"));
    EXPECT_TRUE(holds("map.jpgCERN.map", "circle (70,55) 45 round"));
    EXPECT_TRUE(
        holds("map.jpgCS.htm", "<area shape=\"rect\" href=\"http://a/&quot;&lt;b&gt;\" coords=\"20,10,120,70\">"));
    EXPECT_TRUE(holds("map.jpgCS.htm", "<area shape=\"circle\" href=\"round\" coords=\"70,55,45\">"));
}

TEST_F(DocumentTest, BecomesPagesWhoseLinksFollowCurves)
{
    const ScratchFolder folder;
    document->SetFilePath((folder.path / "map.jpg").wstring());
    const auto add = [this](std::vector<ShapePoint> points, const wchar_t* url) {
        auto* const made = new shape;
        made->points = std::move(points);
        made->link_url = url;
        made->flags |= cruiser_flag::has_link | cruiser_flag::link_polygon;
        put_layer(*made, top_of(*document));
    };
    const auto at = [](int h, int v) { return TNxPoint{h << 16, v << 16}; };
    add({{0, at(50, 100), at(100, 20), at(200, 20)}, {0, at(250, 100), at(200, 180), at(100, 180)}}, L"leaf");
    add({{0, at(1, 2), at(1, 2), at(30, 2)}, {0, at(30, 2), at(30, 2), at(1, 40)}, {0, at(1, 40), at(1, 40), at(1, 2)}},
        L"corner");

    ASSERT_EQ(write_image_maps(*document, L"map.jpg", {.ncsa = true}), SaveResult::Saved);
    const std::string map = folder.Read("map.jpgNCSA.map");
    EXPECT_NE(map.find("poly corner 1,2 30,2 1,40 \r\n"), std::string::npos) << map;
    for (const char* const place : {"poly leaf 50,100 ", " 150,40 ", " 250,100 ", " 150,160 "})
        EXPECT_NE(map.find(place), std::string::npos) << map;
}
