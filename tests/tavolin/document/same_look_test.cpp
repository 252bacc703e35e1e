#include "tests/tavolin/document/every_layer.h"

#include "platform/renderer/density_tables.h"
#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/psd/methods.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/text/text_conversion.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/transforms/resize_image.h"
#include "tavolin/undo/undo_commands.h"

#include "riplib/rip.h"

#include <cmath>
#include <sstream>

namespace
{

using Look = std::vector<uint32_t>;

// All kinds of layers over each other, with relief, dye, shadows and soft opacities.
class SameLook : public EveryLayer
{
protected:
    SameLook()
    {
        RIP_instance().SetAbsorbtionDensityTables(getAbsorptionTable(), getDensityTable());
        set_current_layer(document, nullptr);
        EXPECT_TRUE(ensure_impasto_map(document));
        document->impasto_display = true;
        Raise(*document, {20, 30, 150, 500});
        for (const int16_t method : {0, 1, 9, 11, 13, 19}) {
            layer* const made = AddLayer();
            Stroke({At(40 + 20 * method, 30, 0.6), At(500 - 15 * method, 250)});
            made->masking_on = true;
            made->composite_method = method;
            made->opacity = uint16_t(0xFFFF - 0x600 * method);
            made->depth_method = int16_t(method % 3 + 1);
            EXPECT_TRUE(ensure_impasto_depth_database(made));
            Raise(*made, {int16_t(60 + method), 50, 200, 400});
        }
        AddText();
        auto& text = static_cast<text_cruiser&>(*document->members.prev);
        text.text->style.shadow_method = TextShadow::Below;
        text.text->style.shadow.opacity = 0.6f;
        relayout_text_layers(*document);
        set_current_layer(document, nullptr);
    }
    ~SameLook() override { RIP_instance().SetAbsorbtionDensityTables(nullptr, nullptr); }

    static void Raise(picture& target, const Rect& area)
    {
        const std::vector<uint32_t> row(size_t(area.right - area.left), 0x8400);
        for (int v = area.top; v < area.bottom; v += 3)
            target.depth_plane->pb_put(v - target.origin_v, area.left - target.origin_h, int(row.size()), row.data());
    }

    void FillWithColours() const
    {
        std::vector<uint32_t> row(size_t(document->width));
        for (int v = 0; v < document->height; ++v) {
            for (size_t h = 0; h < row.size(); ++h)
                row[h] =
                    uint32_t(h * 255 / row.size()) << 16 | uint32_t(v * 255 / document->height) << 8 | (v ^ h) % 256;
            document->pixels->pb_put(v, 0, document->width, row.data());
        }
    }

    Look Window(Point layers_dragged = {}) const
    {
        ShownPixels view(*document);
        view.layer_drag_offset = layers_dragged;
        view.Show(0x10000);
        Look shown;
        for (int v = 0; v < document->height; ++v)
            for (int h = 0; h < document->width; ++h)
                shown.push_back(view.At(h, v) & 0xFFFFFF);
        return shown;
    }

    static Look Rows(canvas& from)
    {
        Look look(size_t(from.width) * size_t(from.height));
        reset_impasto_row_cache();
        for (int v = 0; v < from.height; ++v)
            composite_row(&from, v, 0, from.width, &look[size_t(v) * size_t(from.width)]);
        for (uint32_t& pixel : look)
            pixel &= 0xFFFFFF;
        return look;
    }

    static void ExpectClose(const Look& a, const Look& b, int most)
    {
        ASSERT_EQ(a.size(), b.size());
        size_t different = 0;
        int largest = 0;
        size_t where = 0;
        for (size_t i = 0; i < a.size(); ++i) {
            int here = 0;
            for (const int shift : {0, 8, 16})
                here = std::max(here, std::abs(int(a[i] >> shift & 0xFF) - int(b[i] >> shift & 0xFF)));
            different += here > most;
            if (here > largest) {
                largest = here;
                where = i;
            }
        }
        EXPECT_EQ(different, 0u) << "by up to " << largest << " at " << where % 600 << ", " << where / 600 << std::hex
                                 << ": " << a[where] << ", " << b[where];
    }
};

} // namespace

TEST_F(SameLook, InTheWindowAndInFiles)
{
    const Look window = Window();
    ExpectClose(Rows(*document), window, 0);
    std::stringstream file;
    ASSERT_EQ(write_png_document(file, *document, {}), SaveResult::Saved);
    const Owned<canvas> read(read_png_document(file, L"picture.png", {}));
    ASSERT_TRUE(read);
    ExpectClose(Rows(*read), window, 0);
}

TEST_F(SameLook, InAViewThatIsTurnedToItsSide)
{
    ShownPixels view(*document);
    DocumentViewState& state = document->view_state;
    state.content_rect = {0, 0, ShownPixels::height, ShownPixels::width};
    state.zoom = 0x10000;
    set_view_mapping(state.mapping, {0, 0}, {300 << 16, 0}, state.zoom, {0, -0x10000, 0x10000, 0});
    canvas_render_rect(document, nullptr);
    const Look rows = Rows(*document);
    Look turned, expected;
    for (int v = 0; v < 300; ++v)
        for (int h = 0; h < ShownPixels::height; ++h) {
            turned.push_back(view.At(299 - v, h) & 0xFFFFFF);
            expected.push_back(rows[size_t(v * 600 + h)]);
        }
    ExpectClose(turned, expected, 3);
}

TEST_F(SameLook, OnceAllIsDropped)
{
    const Look before = Window();
    drop_all_layers(document, true);
    EXPECT_TRUE(list_is_empty(&document->members));
    ExpectClose(Window(), before, 0);
    undo_last(false);
    ExpectClose(Window(), before, 0);
}

TEST_F(SameLook, AtAnyScaleAndTurn)
{
    FillWithColours();
    const auto views = [](canvas& of) {
        std::vector<Look> looks;
        ShownPixels view(of);
        for (const double scale : {7.0, 2.5, 1.1, 1.0, 0.97, 0.75, 0.67, 0.5, 0.33, 0.25, 0.12, 0.05})
            for (const double angle : {0.0, 0.3}) {
                const auto turn = [angle](double (*part)(double)) { return Fixed(part(angle) * 0x10000); };
                view.Show(Fixed(scale * 0x10000), {turn(std::cos), turn(std::sin), -turn(std::sin), turn(std::cos)});
                looks.push_back(view.pixels);
            }
        return looks;
    };
    const std::vector<Look> painted = views(*document);
    std::stringstream file;
    ASSERT_EQ(write_png_document(file, *document, {}), SaveResult::Saved);
    const Owned<canvas> read(read_png_document(file, L"picture.png", {}));
    ASSERT_TRUE(read);
    const std::vector<Look> saved = views(*read);
    drop_all_layers(document, true);
    const std::vector<Look> dropped = views(*document);
    for (size_t i = 0; i < painted.size(); ++i) {
        ExpectClose(saved[i], painted[i], 0);
        ExpectClose(dropped[i], painted[i], 0);
    }
}

TEST_F(SameLook, OfDrawingsEndsWithThePicture)
{
    shape* const drawn = new_shape_layer(*document);
    make_oval_outline(*drawn, {-100, 400, 500, 900});
    drawn->fill_color = 0;
    drawn->flags |= shape_flag::filled;
    put_layer(*drawn, top_of(*document));
    ShownPixels view(*document);
    for (const Fixed zoom : {0x8000, 0x10000})
        for (const ViewMatrix& turned : {ViewMatrix{}, ViewMatrix{0xF490, 0x4BA7, -0x4BA7, 0xF490}}) {
            view.Show(zoom, turned);
            for (int16_t v = 0; v < ShownPixels::height; ++v)
                for (int16_t h = 0; h < ShownPixels::width; ++h) {
                    const bool is_outside = document->WindowToPictureFixed({v, h}).x > document->width << 16;
                    ASSERT_TRUE(!is_outside || view.At(h, v) == view_background_color())
                        << zoom << ' ' << h << ' ' << v;
                }
        }
}

TEST_F(SameLook, InTheClipboard)
{
    const Look before = Window();
    select_covered(
        document, document->Whole(), [](int, int, int count, uint8_t* to) { std::fill_n(to, count, 255); },
        SelectionMode::Replace);
    ASSERT_TRUE(copy_merged());
    auto& copied = static_cast<layer&>(*get_clipboard_contents().item);
    Look look;
    std::vector<uint32_t> row(600);
    for (int v = 0; v < 300; ++v) {
        read_on_paper(copied, v, 0xFFFFFF, row);
        for (const uint32_t pixel : row)
            look.push_back(pixel & 0xFFFFFF);
    }
    ExpectClose(look, before, 0);
}

// Dissolve has its pattern in the document, whatever draws it.
TEST_F(SameLook, OfDissolvedLetters)
{
    auto& text = static_cast<text_cruiser&>(*document->members.prev);
    text.text->style.fill.composite_method = 9;
    text.text->style.fill.opacity = 0.7f;
    text.text->style.shadow_method = TextShadow::None;
    relayout_text_layers(*document);
    const Look before = Window();
    ExpectClose(Rows(*document), before, 0);
    select_layer(document, &text);
    convert_text_to_layers();
    ExpectClose(Window(), before, 0);
}

TEST_F(SameLook, OfDissolvedLettersWhileTheyAreDragged)
{
    cruiser& text = *static_cast<cruiser*>(document->members.prev);
    static_cast<text_cruiser&>(text).text->style.fill.composite_method = dissolve_method;
    static_cast<text_cruiser&>(text).text->style.fill.opacity = 0.5f;
    select_layer(document, &text);
    const Look dragged = Window({7, 13});
    move_selected_layers(*document, 13, 7);
    ExpectClose(Window(), dragged, 0);
}

// What lies in the letters changes their colours, which then are laid over the rest by the letters' own method.
TEST_F(SameLook, OfAShadowInsideWithAnyMethod)
{
    auto& text = static_cast<text_cruiser&>(*document->members.prev);
    LetterStyle& style = text.text->style;
    style.fill.colour = 0x40A0E0;
    style.shadow.colour = 0xA03020;
    style.shadow_method = TextShadow::Inside;
    style.shadow_x = style.shadow_y = 2;
    select_layer(document, &text);
    const auto to_one_layer = [] { EXPECT_TRUE(commit_dynamic_layer(current_document()->current_layer)); };
    for (const auto& [letters, shadow] : std::vector<std::array<int16_t, 2>>{{11, 0}, {0, 11}, {1, 12}})
        for (const auto& become :
             std::vector<void (*)()>{convert_text_to_layers, convert_text_to_shapes, to_one_layer}) {
            SCOPED_TRACE(testing::Message() << letters << ' ' << shadow << (become == convert_text_to_shapes));
            style.fill.composite_method = letters;
            style.shadow.composite_method = shadow;
            style.fill.opacity = 0.7f;
            relayout_text_layers(*document);
            const Look before = Window();
            become();
            ASSERT_NE(document->current_layer, &text);
            ExpectClose(Window(), before, become == convert_text_to_shapes ? 4 : 1);
            undo_last(false);
        }
}

// A mask that hides nothing changes nothing, and a soft one goes along into the layers that a drawing becomes.
TEST_F(SameLook, OfMaskedDrawingsWithAnyMethod)
{
    auto& text = static_cast<text_cruiser&>(*document->members.prev);
    AddShape();
    auto& drawn = static_cast<shape&>(*document->members.prev);
    drawn.flags |= shape_flag::filled | shape_flag::stroked | 11 << shape_flag::fill_method_shift |
                   12 << shape_flag::stroke_method_shift;
    text.text->style.fill.composite_method = 11;
    for (cruiser* const item : {static_cast<cruiser*>(&text), static_cast<cruiser*>(&drawn)}) {
        const Look plain = Window();
        ASSERT_TRUE(create_layer_mask_covering(item, document->bounds, 255));
        ExpectClose(Window(), plain, 3);
        free_layer_mask(item);
        ASSERT_TRUE(create_layer_mask_covering(item, document->bounds, 130));
        const Look masked = Window();
        select_layer(document, item);
        convert_selected_layers();
        ASSERT_NE(document->current_layer, item);
        ExpectClose(Window(), masked, 3);
    }
}

TEST_F(SameLook, OfHiddenDrawingsThatBecomeGroups)
{
    auto& text = static_cast<text_cruiser&>(*document->members.prev);
    AddShape();
    auto& drawn = static_cast<shape&>(*document->members.prev);
    drawn.flags |= shape_flag::filled | shape_flag::stroked;
    text.flags |= cruiser_flag::hidden;
    drawn.flags |= cruiser_flag::hidden;
    const Look before = Window();
    const struct {
        cruiser& item;
        void (*become)();
    } cases[] = {{text, convert_selected_layers},
                 {text, convert_text_to_layers},
                 {text, convert_text_to_shapes},
                 {drawn, convert_selected_layers}};
    for (const auto& [item, become] : cases) {
        SCOPED_TRACE(&become - &cases[0].become);
        select_layer(document, &item);
        become();
        ASSERT_EQ(document->current_layer->type, CruiserType::Group);
        ExpectClose(Window(), before, 0);
        undo_last(false);
    }
}

// Commands that need one layer of pixels get it, also where letters and shadow, or fill and stroke, have two methods.
TEST_F(SameLook, OfDrawingsThatBecomeOneLayer)
{
    auto& text = static_cast<text_cruiser&>(*document->members.prev);
    AddShape();
    auto& drawn = static_cast<shape&>(*document->members.prev);
    LetterStyle& style = text.text->style;
    style.fill.colour = 0x40A0E0;
    style.shadow.colour = 0xA03020;
    style.shadow_x = style.shadow_y = 3;
    drawn.stroke_width = 12 << 16;
    drawn.stroke_color = 0xA03020;
    drawn.fill_color = 0x40A0E0;
    drawn.fill_opacity = drawn.stroke_opacity = 0xB000;
    drawn.flags |= shape_flag::stroked;
    shape_compute_bounds(drawn);
    for (const auto& [below, above] : std::vector<std::array<int16_t, 2>>{
             {0, 0}, {11, 0}, {0, 11}, {11, 11}, {12, 13}, {1, 0}, {19, 9}, {1, 1}, {9, 9}}) {
        SCOPED_TRACE(testing::Message() << below << ' ' << above);
        style.fill.composite_method = above;
        style.shadow.composite_method = below;
        drawn.flags = shape_flag::filled | shape_flag::stroked | uint32_t(below) << shape_flag::fill_method_shift |
                      uint32_t(above) << shape_flag::stroke_method_shift;
        relayout_text_layers(*document);
        for (cruiser* const item : {static_cast<cruiser*>(&text), static_cast<cruiser*>(&drawn)}) {
            SCOPED_TRACE(int(item->type));
            const Look before = Window();
            select_layer(document, item);
            ASSERT_TRUE(commit_dynamic_layer(item));
            ASSERT_EQ(document->current_layer->type, CruiserType::Image);
            EXPECT_EQ(static_cast<layer*>(document->current_layer)->composite_method, below == above ? above : 0);
            ExpectClose(Window(), before, 3);
            undo_last(false);
        }
    }
}

// A soft mask weakens each of the two parts, and one layer has to look the same behind it.
TEST_F(SameLook, OfMaskedDrawingsThatBecomeOneLayer)
{
    auto& text = static_cast<text_cruiser&>(*document->members.prev);
    AddShape();
    auto& drawn = static_cast<shape&>(*document->members.prev);
    LetterStyle& style = text.text->style;
    style.fill.colour = drawn.fill_color = 0x40A0E0;
    style.shadow.colour = drawn.stroke_color = 0xA03020;
    style.shadow_x = style.shadow_y = 3;
    drawn.stroke_width = 12 << 16;
    drawn.fill_opacity = drawn.stroke_opacity = 0xFFFF;
    for (cruiser* const item : {static_cast<cruiser*>(&text), static_cast<cruiser*>(&drawn)})
        ASSERT_TRUE(create_layer_mask_covering(item, document->bounds, 130));
    const auto parts = shape_flag::filled | shape_flag::stroked;
    for (const auto& [below, above, shown] : std::vector<std::array<uint32_t, 3>>{{0, 0, parts},
                                                                                  {0, 11, parts},
                                                                                  {11, 0, parts},
                                                                                  {11, 11, parts},
                                                                                  {12, 13, parts},
                                                                                  {1, 1, parts},
                                                                                  {9, 9, parts},
                                                                                  {19, 19, parts},
                                                                                  {9, 0, shape_flag::filled}}) {
        SCOPED_TRACE(testing::Message() << below << ' ' << above);
        style.fill.composite_method = int16_t(above);
        style.shadow.composite_method = int16_t(shown == parts ? below : 0);
        drawn.flags = shown | below << shape_flag::fill_method_shift | above << shape_flag::stroke_method_shift;
        relayout_text_layers(*document);
        refresh_shape(drawn);
        for (cruiser* const item : {static_cast<cruiser*>(&text), static_cast<cruiser*>(&drawn)}) {
            SCOPED_TRACE(int(item->type));
            drop_masked_copy(*item);
            const Look before = Window();
            select_layer(document, item);
            ASSERT_TRUE(commit_dynamic_layer(item));
            EXPECT_TRUE(document->current_layer->layer_mask);
            ExpectClose(Window(), before, 4);
            undo_last(false);
        }
    }
}

TEST_F(SameLook, OfAShapeWithAMethodThatBecomesOneLayer)
{
    AddShape();
    auto& drawn = static_cast<shape&>(*document->members.prev);
    drawn.flags = shape_flag::filled | 11 << shape_flag::fill_method_shift;
    const Look before = Window();
    select_layer(document, &drawn);
    ASSERT_TRUE(commit_dynamic_layer(&drawn));
    EXPECT_EQ(static_cast<layer*>(document->current_layer)->composite_method, 11);
    ExpectClose(Window(), before, 3);
}

// One level of a near grey is another hue there.
TEST_F(SameLook, OfAShapeBelowALayerThatChangesSaturation)
{
    for_each_layer_in(*document, [](cruiser& item) { item.flags |= cruiser_flag::hidden; });
    AddShape();
    auto& drawn = static_cast<shape&>(*document->members.prev);
    drawn.flags = shape_flag::filled;
    drawn.fill_color = 0xF0E8F4;
    layer* const above = new_layer_for_rect(document, document->bounds, 0x0020C0E0);
    above->masking_on = true;
    above->opacity = 0xFFFF;
    above->composite_method = 22;
    put_layer(*above, top_of(*document));
    const Look before = Window();
    select_layer(document, &drawn);
    ASSERT_TRUE(commit_dynamic_layer(&drawn));
    ExpectClose(Window(), before, 0);
}

// Other programs show what was one drawing as two layers, each with its mask.
TEST_F(SameLook, OfMaskedDrawingsInLayeredFiles)
{
    document->impasto_display = false;
    while (document->members.prev != &document->members) {
        auto* const item = static_cast<cruiser*>(document->members.prev);
        take_layer_out(*item);
        release_cruiser(item);
    }
    AddText();
    AddShape();
    auto& text = static_cast<text_cruiser&>(*document->members.next);
    auto& drawn = static_cast<shape&>(*document->members.prev);
    drawn.flags |= shape_flag::filled | shape_flag::stroked;
    drawn.stroke_width = 12 << 16;
    drawn.fill_opacity = drawn.stroke_opacity = 0xFFFF;
    refresh_shape(drawn);
    for (cruiser* const item : {static_cast<cruiser*>(&text), static_cast<cruiser*>(&drawn)})
        ASSERT_TRUE(create_layer_mask_covering(item, document->bounds, 130));
    for (const TextShadow shadow : {TextShadow::Below, TextShadow::Inside}) {
        LetterStyle& style = text.text->style;
        style.shadow_method = shadow;
        style.shadow.colour = 0xA03020;
        style.shadow_x = style.shadow_y = 2;
        relayout_text_layers(*document);
        drop_masked_copy(text);
        std::stringstream file;
        ASSERT_EQ(write_psd_document(file, *document, {}), SaveResult::Saved);
        const Owned<canvas> read(read_psd_document(file, L"picture.psd", {}));
        ASSERT_TRUE(read);
        ExpectClose(Rows(*read), Window(), 0);
        std::string bytes = file.str();
        const size_t own_layers = bytes.rfind("8BIMTvLr");
        ASSERT_NE(own_layers, std::string::npos);
        bytes.replace(own_layers, 8, "8BIMXxxx");
        std::istringstream elsewhere(bytes);
        const Owned<canvas> seen(read_psd_document(elsewhere, L"picture.psd", {}));
        ASSERT_TRUE(seen);
        EXPECT_EQ(list_count(&seen->members), 4);
        ExpectClose(Rows(*seen), Window(), 3);
    }
}

// Letters without opacity take their shadow along, also as layers and shapes.
TEST_F(SameLook, OfATextThatCannotBeSeen)
{
    auto& text = static_cast<text_cruiser&>(*document->members.prev);
    text.text->style.fill.opacity = 0;
    const Look before = Window();
    select_layer(document, &text);
    for (const auto become : {convert_text_to_layers, convert_text_to_shapes}) {
        become();
        EXPECT_NE(document->current_layer, &text);
        ExpectClose(Window(), before, 0);
        undo_last(false);
    }
}

TEST_F(SameLook, OfATextWithAShadowWhateverItBecomes)
{
    auto& text = static_cast<text_cruiser&>(*document->members.prev);
    LetterStyle& style = text.text->style;
    style.fill.colour = 0xC04010;
    style.fill.opacity = 0.8f;
    select_layer(document, &text);
    for (const bool masked : {false, true}) {
        ASSERT_TRUE(!masked || create_layer_mask_covering(&text, document->bounds, 130));
        for (const TextShadow shadow : {TextShadow::Below, TextShadow::Inside})
            for (const auto become : {convert_text_to_layers, convert_text_to_shapes}) {
                SCOPED_TRACE(testing::Message() << masked << int(shadow) << (become == convert_text_to_shapes));
                style.shadow_method = shadow;
                style.shadow_x = style.shadow_y = 2;
                relayout_text_layers(*document);
                drop_masked_copy(text);
                const Look before = Window();
                become();
                ASSERT_EQ(document->current_layer->type, CruiserType::Group);
                ExpectClose(Window(), before, 3);
                undo_last(false);
                ExpectClose(Window(), before, 0);
            }
    }
}

// In the text they are one; shapes are laid over each other, which shows unless they are opaque.
TEST_F(SameLook, OfLettersThatOverlapAsShapes)
{
    auto& text = static_cast<text_cruiser&>(*document->members.prev);
    LetterStyle style = text.text->style;
    style.point_size = 60;
    style.tracking = -0.2f;
    text_set_string(*text.text, L"AVATAR");
    select_layer(document, &text);
    const struct {
        int16_t method;
        float opacity;
        uint8_t mask;
    } cases[] = {{0, 0.6f, 255}, {0, 1, 130}, {11, 1, 255}, {1, 0.5f, 130}};
    for (const auto& one : cases) {
        SCOPED_TRACE(&one - cases);
        style.fill.composite_method = one.method;
        style.fill.opacity = one.opacity;
        set_text_style(*text.text, style);
        free_layer_mask(&text);
        ASSERT_TRUE(one.mask == 255 || create_layer_mask_covering(&text, document->bounds, one.mask));
        drop_masked_copy(text);
        const Look before = Window();
        convert_text_to_shapes();
        ExpectClose(Window(), before, 4);
        undo_last(false);
    }
}

// Of a group that is hidden as a whole, all paint stays; what shows within a hidden one goes on showing.
TEST_F(SameLook, OfAHiddenGroupThatBecomesALayer)
{
    const list_members<cruiser> rows(document->members);
    auto& group = static_cast<cruiser_group&>(*std::ranges::find(rows, CruiserType::Group, &cruiser::type));
    const auto hide = [&](bool hidden) {
        const auto set = [&](cruiser& item) {
            item.flags = hidden ? item.flags | cruiser_flag::hidden : item.flags & ~cruiser_flag::hidden;
        };
        set(group);
        for_each_layer_and_group_in(group, set);
    };
    lock_layer(*document, group, false);
    hide(false);
    const Look shown = Window();
    for (const bool hidden : {true, false}) {
        hide(hidden);
        group.flags |= cruiser_flag::hidden;
        const Look before = Window();
        select_layer(document, &group);
        convert_selected_layers();
        ASSERT_EQ(document->current_layer->type, CruiserType::Image);
        EXPECT_EQ(document->current_layer->IsHidden(), hidden);
        ExpectClose(Window(), before, 3);
        document->current_layer->flags &= ~cruiser_flag::hidden;
        ExpectClose(Window(), shown, 3);
        undo_last(false);
        ExpectClose(Window(), before, 0);
    }
}

TEST_F(SameLook, OfAHiddenLayerThatIsTransformed)
{
    auto& painted = static_cast<cruiser&>(*document->members.prev->prev); // the text lies above
    painted.flags |= cruiser_flag::hidden;
    painted.link_url = L"Link";
    const Look before = Window();
    select_layer(document, &painted);
    free_transform_current_layer();
    ASSERT_TRUE(is_reference_layer(static_cast<const layer&>(*document->current_layer)));
    EXPECT_EQ(document->current_layer->link_url, painted.link_url);
    ExpectClose(Window(), before, 0);
}

TEST_F(SameLook, OfSeveralLayersThatAreFlippedTwice)
{
    auto& text = static_cast<cruiser&>(*document->members.prev);
    auto& painted = static_cast<cruiser&>(*document->members.next);
    const Rect place = text.bounds;
    const Look before = Window();
    auto shown = std::make_unique<ShownPixels>(*document);
    select_layer(document, &text);
    select_layer(document, &painted, true);
    flip_horizontal();
    EXPECT_EQ(static_cast<cruiser*>(document->members.prev)->type, CruiserType::Image) << "letters cannot be mirrored";
    EXPECT_EQ(document->members.prev->next, &document->members);
    flip_horizontal();
    shown.reset();
    ExpectClose(Window(), before, 3);
    EXPECT_NEAR(static_cast<cruiser*>(document->members.prev)->bounds.left, place.left, 1);
}

TEST_F(SameLook, AtAnyResolution)
{
    const Look before = Window();
    const auto& text = static_cast<text_cruiser&>(*document->members.prev);
    const Rect bounds = text.bounds;
    ASSERT_TRUE(set_document_resolution(*document, 300));
    ExpectClose(Window(), before, 1);
    undo_last(false);
    ExpectClose(Window(), before, 0);
    ASSERT_TRUE(resize_document(*document, 2, 200));
    EXPECT_NEAR(rect_width(text.bounds), 2 * rect_width(bounds), 4);
    undo_last(false);
    ExpectClose(Window(), before, 0);
}

// Whatever the methods are, over a picture of many colours. Watercolour has to be converted first.
TEST_F(SameLook, AsOneLayer)
{
    for_each_layer_in(*document, [](cruiser& item) {
        if (as_water_color(&item))
            item.flags |= cruiser_flag::hidden;
    });
    FillWithColours();
    const Look before = Window();
    for (cruiser& item : list_members<cruiser>(document->members))
        item.selected = true;
    document->current_layer = static_cast<cruiser*>(document->members.prev);
    ASSERT_TRUE(collapse_layers());
    ExpectClose(Window(), before, 0);
}

// Several layers that multiply go on multiplying, wherever they are moved.
TEST_F(SameLook, AsOneLayerWithTheirMethod)
{
    for (const int16_t method : {1, 11, 12, 13, 17, 18}) {
        SCOPED_TRACE(method);
        set_current_layer(document, nullptr);
        std::vector<layer*> painted;
        for (int i = 0; i < 2; ++i) {
            painted.push_back(AddLayer());
            Stroke({At(100, method == 13 ? 50 + 150 * i : 60, 0.5f), At(400, method == 13 ? 50 + 150 * i : 200)});
            painted.back()->masking_on = true;
            painted.back()->composite_method = method;
            painted.back()->opacity = uint16_t(0xFFFF - 0x5000 * i);
        }
        unselect_all_layers(document);
        select_layer(document, painted[0]);
        select_layer(document, painted[1], true);
        EXPECT_EQ(count_selected_layers(*document), 2);
        const Look before = Window();
        ASSERT_TRUE(collapse_layers());
        auto* const made = dynamic_cast<layer*>(document->current_layer);
        ASSERT_TRUE(made);
        EXPECT_EQ(made->composite_method, method);
        ExpectClose(Window(), before, 2);
        undo_last(false);
        for (cruiser* const item : painted)
            item->flags |= cruiser_flag::hidden;
    }
}

// Methods that the files don't have become paint with the same look, and what covers thick paint shows its light.
TEST_F(SameLook, OfLayersInPsdFiles)
{
    for_each_layer_in(*document, [](cruiser& item) { item.flags |= cruiser_flag::hidden; });
    FillWithColours();
    const auto expect_same = [&](int most) {
        std::stringstream file;
        ASSERT_EQ(write_psd_document(file, *document, {}), SaveResult::Saved);
        const Look window = Window();
        const Owned<canvas> read(read_psd_document(file, L"picture.psd", {}));
        ASSERT_TRUE(read);
        ExpectClose(Rows(*read), window, most);
    };
    layer* const cover = new_layer_for_rect(document, {50, 60, 200, 400}, 0x0040A0C0);
    cover->masking_on = true;
    cover->opacity = 0xFFFF;
    put_layer(*cover, top_of(*document));
    expect_same(1);
    document->impasto_display = false;
    for (const int16_t method : {1, 2, 3, 5, 6, 25}) {
        SCOPED_TRACE(method);
        layer* const made = AddLayer();
        Stroke({At(100, 60, 0.5f), At(400, 200)});
        made->masking_on = true;
        made->composite_method = method;
        made->opacity = 0xA000;
        expect_same(3);
        ASSERT_TRUE(create_layer_mask_covering(made, document->bounds, 130));
        expect_same(4);
        if (made->masking_on = false; psd_keeps_method(method))
            expect_same(3);
        made->flags |= cruiser_flag::hidden;
    }
}

// Also below a layer to which one level of a near grey is another hue, and with a method that the files don't have.
TEST_F(SameLook, OfDrawingsInPsdFiles)
{
    constexpr uint32_t saturation = 22, hue_of_lightness = 6;
    for_each_layer_in(*document, [](cruiser& item) { item.flags |= cruiser_flag::hidden; });
    AddShape();
    auto& drawn = static_cast<shape&>(*document->members.prev);
    drawn.flags = shape_flag::filled | shape_flag::stroked | hue_of_lightness << shape_flag::stroke_method_shift;
    drawn.fill_color = 0xF0E8F4;
    drawn.stroke_color = 0x4080C0;
    drawn.stroke_width = 9 << 16;
    refresh_shape(drawn);
    AddText();
    auto& text = static_cast<text_cruiser&>(*document->members.prev);
    text.text->style.fill.colour = 0xF4F0E8;
    text.text->style.shadow_method = TextShadow::Inside;
    text.text->style.shadow.opacity = 0.1f;
    relayout_text_layers(*document);
    layer* const above = new_layer_for_rect(document, document->bounds, 0x0020C0E0);
    above->masking_on = true;
    above->opacity = 0xFFFF;
    above->composite_method = saturation;
    put_layer(*above, top_of(*document));
    for (const bool masked : {false, true}) {
        SCOPED_TRACE(masked);
        if (masked) {
            ASSERT_TRUE(create_layer_mask_covering(&drawn, document->bounds, 130));
            ASSERT_TRUE(create_layer_mask_covering(&text, document->bounds, 130));
        }
        const Look window = Window();
        std::stringstream file;
        ASSERT_EQ(write_psd_document(file, *document, {}), SaveResult::Saved);
        const Owned<canvas> read(read_psd_document(file, L"picture.psd", {}));
        ASSERT_TRUE(read);
        ExpectClose(Rows(*read), window, 0);
    }
}

// The layer below them is thin and masked, or hidden; they are not.
TEST_F(SameLook, OfFloatersInPsdFiles)
{
    for_each_layer_in(*document, [](cruiser& item) { item.flags |= cruiser_flag::hidden; });
    AddPaintedLayer();
    AddFloater();
    layer& holder = *static_cast<layer*>(document->members.prev);
    holder.opacity = 0x6000;
    holder.composite_method = static_cast<layer*>(holder.members.prev)->composite_method = 0;
    ASSERT_TRUE(create_layer_mask_covering(&holder, document->bounds, 90));
    for (const bool hidden : {false, true}) {
        SCOPED_TRACE(hidden);
        if (hidden)
            holder.flags |= cruiser_flag::hidden;
        std::stringstream file;
        ASSERT_EQ(write_psd_document(file, *document, {}), SaveResult::Saved);
        const Owned<canvas> read(read_psd_document(file, L"picture.psd", {}));
        ASSERT_TRUE(read);
        ExpectClose(Rows(*read), Window(), 0);
    }
}

// Between the grains there is no paint that could replace what is below.
TEST_F(SameLook, AsOneLayerWithReliefBetweenGrains)
{
    constexpr int16_t dissolve = 9, replacing = 3;
    for_each_layer_in(*document, [](cruiser& item) { item.flags |= cruiser_flag::hidden; });
    std::vector<layer*> painted;
    for (const int16_t right : {400, 90}) {
        layer* const made = new_layer_for_rect(document, {50, 60, 200, right}, 0x8040A0C0);
        made->masking_on = true;
        made->opacity = 0xA000;
        put_layer(*made, top_of(*document));
        painted.push_back(made);
    }
    painted[0]->composite_method = dissolve;
    painted[0]->depth_method = replacing;
    ASSERT_TRUE(ensure_impasto_depth_database(painted[0]));
    Raise(*painted[0], {60, 70, 190, 390});
    select_layer(document, painted[0]);
    select_layer(document, painted[1], true);
    const Look before = Window();
    ASSERT_TRUE(collapse_layers());
    ExpectClose(Window(), before, 0);
}

// What lay outside the picture, too, when it is moved in.
TEST_F(SameLook, OfCollapsedPaintBesideThePicture)
{
    for_each_layer_in(*document, [](cruiser& item) { item.flags |= cruiser_flag::hidden; });
    document->impasto_display = false;
    fill_picture_rect(document, document->Whole(), 0x00FFFFFF, true, false);
    for (const int16_t method : {3, 13, 19}) {
        SCOPED_TRACE(method);
        std::vector<cruiser*> painted;
        for (const int16_t left : {-150, -120}) {
            const Rect area = {int16_t(150 + left), left, int16_t(300 + left), int16_t(left + 300)};
            layer* const made = new_layer_for_rect(document, area, 0x40E08020 + uint32_t(left) * 99);
            made->masking_on = true;
            made->opacity = 0xFFFF;
            made->composite_method = method;
            put_layer(*made, top_of(*document));
            painted.push_back(made);
        }
        const auto move_all = [&](int by) {
            for (cruiser* const item : painted)
                offset_layer(document, item, by, 0);
        };
        move_all(150);
        const Look inside = Window();
        move_all(-150);
        unselect_all_layers(document);
        select_layer(document, painted[0]);
        select_layer(document, painted[1], true);
        ASSERT_TRUE(collapse_layers());
        painted = {document->current_layer};
        move_all(150);
        ExpectClose(Window(), inside, 3);
        document->current_layer->flags |= cruiser_flag::hidden;
    }
}
