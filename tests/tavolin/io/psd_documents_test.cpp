#include "tavolin/base/content/features.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/save_format.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/psd/contents.h"
#include "tavolin/io/psd/paths.h"
#include "tavolin/io/psd/stacking.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/selection/path_conversion.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/shape_hits.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/failing_memory.h"

#include <random>
#include <sstream>

namespace
{

struct PsdDocuments : DocumentTest {
    PsdDocuments()
    {
        for (const char* feature : {"ft_PhotoShop_CMYK", "ft_PhotoShop_Group", "LayerGroups"})
            Feature::Instance().Add(feature);
        document->resolution = 300;
        for (int row = 0; row < document->height; row++)
            document->pixels->pb_put(row, 0, document->width, Noise(document->width).data());
    }

    // Half of it is even, so that rows are packed and stored in turn.
    std::vector<uint32_t> Noise(int count)
    {
        std::vector<uint32_t> pixels;
        for (int i = 0; i < count; i++)
            pixels.push_back(i < count / 2 ? 0x00804020 : random() & 0x00FFFFFF);
        return pixels;
    }

    cruiser_group* AddGroup(cruiser_group& parent, const wchar_t* name)
    {
        cruiser_group* const group = new_cruiser_group();
        group->name = name;
        put_layer(*group, top_of(parent));
        return group;
    }

    layer* AddLayerTo(cruiser_group& parent, const Rect& area, const wchar_t* name)
    {
        layer* const made = add_layer(area);
        put_layer(*made, top_of(parent));
        made->name = name;
        return made;
    }

    std::string Save(DocumentWriteOptions options = {})
    {
        std::stringstream stream;
        EXPECT_EQ(write_psd_document(stream, *document, options), SaveResult::Saved);
        return stream.str();
    }

    static Owned<canvas> Open(const std::string& file, const DocumentReadOptions& options = {})
    {
        std::istringstream stream(file);
        return Owned<canvas>(read_psd_document(stream, L"/pictures/picture.psd", options));
    }

    static std::vector<cruiser*> Members(cruiser_group& group)
    {
        std::vector<cruiser*> members;
        for (cruiser& object : list_members<cruiser>(group.members))
            members.push_back(&object);
        return members;
    }

    static std::vector<uint32_t> Look(canvas& source)
    {
        std::vector<uint32_t> pixels(size_t(source.width) * size_t(source.height));
        reset_impasto_row_cache();
        for (int v = 0; v < source.height; v++)
            composite_row(&source, v, 0, source.width, &pixels[size_t(v) * size_t(source.width)]);
        for (uint32_t& pixel : pixels)
            pixel &= 0xFFFFFF;
        return pixels;
    }

    std::mt19937 random{7};
};

PsdContents contents_of(const std::string& file)
{
    std::istringstream stream(file);
    PsdInput input(stream);
    return read_psd_contents(input);
}

// A file as others write it.
class ForeignFile
{
public:
    ForeignFile(int channels, int colours, int depth = 8)
    {
        Text("8BPS").Short(1).Long(0).Short(0).Short(channels).Long(2).Long(3).Short(depth).Short(colours).Long(0);
    }

    ForeignFile& Short(int value)
    {
        m_bytes += char(value >> 8);
        m_bytes += char(value);
        return *this;
    }
    ForeignFile& Long(int value) { return Short(value >> 16).Short(value); }
    ForeignFile& Text(const std::string& text)
    {
        m_bytes += text;
        return *this;
    }
    ForeignFile& Resource(int id, const std::string& data)
    {
        m_resources += "8BIM" + std::string{char(id >> 8), char(id), 0, 0, 0, 0, 0, char(data.size())} + data;
        m_resources.resize(m_resources.size() + data.size() % 2);
        return *this;
    }

    // Without layers, all values of a plane being the same.
    std::string WithPlanes(const std::string& values, int compression = 0)
    {
        Long(int(m_resources.size())).Text(m_resources).Long(0).Short(compression);
        for (const char value : values)
            Text(std::string(6, value));
        return m_bytes;
    }

    // Whose layer does not cover the paper. `layers` is below 0 where the first extra channel tells where.
    std::string WithLayer(int layers, int channels)
    {
        constexpr int record = 72, pixels = 4 * 8;
        Long(0).Long(record + pixels + 8).Long(record + pixels).Short(layers).Long(0).Long(0).Long(2).Long(3).Short(4);
        for (const int id : {-1, 0, 1, 2})
            Short(id).Long(8);
        Text("8BIMnorm").Short(0xFF00).Short(0x0800).Long(12).Long(0).Long(0).Long(0);
        for (int plane = 0; plane < 4; plane++)
            Short(0).Text(std::string(6, '\x40'));
        Long(0).Short(0).Text(std::string(size_t(6 * channels), '\x40'));
        return m_bytes;
    }

    // Layers of one colour over the whole picture, from the bottom up.
    struct Layer {
        std::string alphas = std::string(6, '\xFF');
        std::string mask = {}; // empty: none
        std::string method = "norm";
        int opacity = 255;
        bool clipped = false;
        std::string blocks = {}; // behind the name
        bool is_group = false;
        uint8_t colour = 0;
        bool has_mask_off = false;
    };
    std::string WithLayers(const std::vector<Layer>& layers)
    {
        ForeignFile records(0, 0), pixels(0, 0);
        records.m_bytes.clear();
        pixels.m_bytes.clear();
        for (const Layer& layer : layers) {
            const bool has_mask = !layer.mask.empty();
            records.Long(0).Long(0).Long(2).Long(3).Short(has_mask ? 5 : 4);
            for (int id = has_mask ? -2 : -1; id < 3; id++) {
                records.Short(id).Long(8);
                pixels.Short(0).Text(id == -2 ? layer.mask : id == -1 ? layer.alphas : std::string(6, layer.colour));
            }
            records.Text("8BIM" + layer.method).Short(layer.opacity << 8 | layer.clipped);
            records.Short(layer.is_group ? 0x1800 : 0x0800);
            const std::string name = Block("luni", std::string(4, '\0'));
            records.Long(int((has_mask ? 24 : 4) + 4 + 4 + name.size() + layer.blocks.size()));
            records.Long(has_mask ? 20 : 0);
            if (has_mask)
                records.Long(0).Long(0).Long(2).Long(3).Long(layer.has_mask_off ? 0x0002'0000 : 0);
            records.Long(0).Long(0).Text(name + layer.blocks);
        }
        const int size = int(2 + records.m_bytes.size() + pixels.m_bytes.size());
        Long(0).Long(size + 8).Long(size).Short(-int(layers.size())).Text(records.m_bytes + pixels.m_bytes).Long(0);
        return Short(0).Text(std::string(size_t(6 * 4), '\x40')).m_bytes;
    }
    static std::string Block(const std::string& key, const std::string& data)
    {
        return "8BIM" + key + std::string{0, 0, 0, char(data.size())} + data;
    }
    static std::string Section(char type, const std::string& method = {})
    {
        return Block("lsct", std::string{0, 0, 0, type} + (method.empty() ? "" : "8BIM" + method));
    }

private:
    std::string m_bytes, m_resources;
};

using ForeignLayer = ForeignFile::Layer;

} // namespace

TEST_F(PsdDocuments, ComeBackWithLayersGroupsAndMasks)
{
    add_layer({-20, 30, 100, 200})->name = L"Bottom \x65E5";
    cruiser_group* const group = AddGroup(*document, L"Gr\x00F6uped");
    group->open = true;
    AddLayerTo(*group, {50, 60, 250, 480}, L"Inner")->composite_method = 12;
    layer* const masked = AddLayerTo(*group, {100, 100, 300, 300}, L"Masked");
    masked->opacity = 128 * 257;
    ASSERT_TRUE(create_layer_mask_channel(masked, masked->bounds, document->bounds, 255));
    const std::vector<uint8_t> hidden(150, 0);
    for (int row = 120; row < 200; row++)
        masked->layer_mask->database->pb_put_mask_packed(row, 110, 150, hidden.data());
    add_layer({0, 0, 10, 10})->flags |= cruiser_flag::hidden;

    for (const bool uncompressed : {false, true}) {
        document->uncompressed = uncompressed;
        const Owned<canvas> read = Open(Save());
        ASSERT_TRUE(read);
        EXPECT_EQ(read->resolution, 300);
        EXPECT_EQ(Look(*read), Look(*document));

        const auto members = Members(*read);
        ASSERT_EQ(members.size(), 3u);
        EXPECT_EQ(members[0]->name, L"Bottom \x65E5");
        EXPECT_EQ(members[0]->bounds, (Rect{-20, 30, 100, 200}));
        EXPECT_EQ(members[1]->name, L"Gr\x00F6uped");
        EXPECT_TRUE(members[1]->open);
        EXPECT_TRUE(members[2]->IsHidden());
        const auto inside = Members(dynamic_cast<cruiser_group&>(*members[1]));
        ASSERT_EQ(inside.size(), 2u);
        EXPECT_EQ(dynamic_cast<layer&>(*inside[0]).composite_method, 12);
        EXPECT_EQ(dynamic_cast<layer&>(*inside[1]).opacity, 128 * 257);
        EXPECT_TRUE(inside[1]->layer_mask);
    }
}

// On white both do the same; on a colour as dark as the dye, paint that darkens would vanish.
TEST_F(PsdDocuments, DarkenWithDyeOnWhiteAndMultiplyItOnColours)
{
    fill(*document, document->Whole(), 0x00FFFFFF);
    for (const Rect& area : {Rect{10, 10, 60, 60}, Rect{50, 50, 90, 90}, Rect{100, 10, 150, 60}}) {
        layer* const made = add_layer(area, 0x00808080);
        made->composite_method = 1;
    }
    std::vector<uint32_t> methods;
    for (const PsdLayer& layer : contents_of(Save()).layers)
        methods.push_back(layer.method);
    EXPECT_EQ(methods, (std::vector<uint32_t>{'norm', 'dark', 'mul ', 'dark'}));
}

// Here, what other programs lack is kept beside what they see.
TEST_F(PsdDocuments, KeepMethodsAndOpacitiesThatFilesLack)
{
    constexpr struct {
        int16_t method;
        uint16_t opacity;
        bool is_masked;
    } cases[] = {{0, 0x8000, false}, {1, 0x9234, true}, {9, 0x7001, false}, {11, 0x8000, true}, {25, 0xC000, true}};
    for (const auto& [method, opacity, is_masked] : cases) {
        layer* const made = add_layer({int16_t(20 + 3 * method), 30, 250, int16_t(400 - method)}, 0x40A07030);
        made->composite_method = method;
        made->opacity = opacity;
        ASSERT_TRUE(!is_masked || create_layer_mask_channel(made, {60, 0, 200, 300}, document->bounds, 77));
    }
    layer* const blank = add_layer({0, 0, 100, 100}, 0xFF000000);
    blank->composite_method = 1;

    const Owned<canvas> read = Open(Save());
    ASSERT_TRUE(read);
    EXPECT_TRUE(Look(*read) == Look(*document));
    const std::vector<cruiser*> members = Members(*read);
    for (size_t i = 0; i < std::size(cases); i++) {
        const auto& same = dynamic_cast<const layer&>(*members.at(i));
        EXPECT_EQ(same.composite_method, cases[i].method);
        EXPECT_EQ(same.opacity, cases[i].opacity);
        EXPECT_EQ(bool(same.layer_mask), cases[i].is_masked);
    }
    EXPECT_EQ(dynamic_cast<const layer&>(*members.back()).composite_method, 1);
}

TEST_F(PsdDocuments, KeepHowFarLayersReach)
{
    layer* const painted = add_layer(document->Whole(), 0xFF000000);
    fill(*painted, {40, 50, 60, 90}, 0x000000FF);
    layer* const empty = add_layer(document->Whole(), 0xFF000000);
    const Owned<canvas> read = Open(Save());
    const std::vector<cruiser*> members = Members(*read);
    EXPECT_EQ(members.at(0)->bounds, painted->bounds);
    EXPECT_FALSE(dynamic_cast<const layer&>(*members.at(0)).auto_method);
    EXPECT_EQ(members.at(1)->bounds, empty->bounds);
    EXPECT_TRUE(dynamic_cast<const layer&>(*members.at(1)).auto_method) << "it is as good as new";
}

TEST_F(PsdDocuments, StaySeeThrough)
{
    document->flags |= cruiser_flag::hidden;
    add_layer({50, 60, 150, 160}, 0x80336699);
    const Owned<canvas> read = Open(Save());
    ASSERT_TRUE(read);
    EXPECT_TRUE(read->IsHidden());
    std::vector<uint32_t> row(600);
    composite_row(read.get(), 100, 0, 600, row.data(), {.keep_transparency = true});
    EXPECT_EQ(row[10] >> 24, 0xFFu);
    EXPECT_EQ(row[100] >> 24, 0x80u);
}

TEST_F(PsdDocuments, KeepChannelsAndGuides)
{
    mask_channel* const channel = new_mask_channel(document.get(), document.get(), L"Sky");
    channel->color = 0xFF336699;
    channel->view_masked = true;
    new_mask_channel(document.get(), document.get(), L"\x65E5");
    const std::vector<uint8_t> values(500, 77);
    channel->database->pb_put_mask_packed(30, 0, 500, values.data());
    document->resolution_display_unit = 2;
    add_guide(document.get(), 0xA8000, true);
    add_guide(document.get(), 20 << 16, false);

    const std::string file = Save({.keep_alpha = true});
    EXPECT_EQ(contents_of(file).channels, 5);
    const Owned<canvas> read = Open(file);
    ASSERT_TRUE(read);
    EXPECT_NEAR(read->resolution, 300, 0.01);
    EXPECT_EQ(read->resolution_display_unit, 2);
    EXPECT_EQ(read->guides.vertical, document->guides.vertical);
    EXPECT_EQ(read->guides.horizontal, document->guides.horizontal);
    ASSERT_EQ(list_count(&read->mask_channels), 2);
    const auto& same = static_cast<const mask_channel&>(*read->mask_channels.next);
    EXPECT_EQ(same.name, L"Sky");
    EXPECT_EQ(same.color, 0xFF336699);
    EXPECT_EQ(same.opacity, 0x8000);
    EXPECT_TRUE(same.view_masked);
    std::vector<uint8_t> same_values(500);
    same.database->pb_get_mask_packed(30, 0, 500, same_values.data(), false);
    EXPECT_EQ(same_values, values);
    EXPECT_EQ(static_cast<const mask_channel&>(*same.next).name, L"\x65E5");
}

// As other programs find them.
TEST_F(PsdDocuments, WriteGroupsAsOthersDo)
{
    cruiser_group* const group = AddGroup(*document, L"Outer");
    AddLayerTo(*group, {0, 0, 10, 10}, L"First");
    cruiser_group* const inner = AddGroup(*group, L"Inner");
    AddLayerTo(*inner, {0, 0, 10, 10}, std::wstring(40, L'n').c_str());
    show_layer(*document, *inner, false);

    const std::vector<PsdLayer> layers = contents_of(Save()).layers;
    ASSERT_EQ(layers.size(), 7u);
    EXPECT_EQ(layers[0].channels.size(), 3u);
    EXPECT_EQ(layers[1].section, PsdSection::group_start);
    EXPECT_FALSE(layers[2].hidden);
    EXPECT_EQ(layers[3].section, PsdSection::group_start);
    EXPECT_EQ(layers[4].name.size(), 32u);
    EXPECT_EQ(layers[5].section, PsdSection::closed_group);
    EXPECT_TRUE(layers[5].hidden);
    EXPECT_EQ(layers[5].name, L"Inner");
    EXPECT_EQ(layers[6].section, PsdSection::closed_group);
    EXPECT_EQ(layers[6].name, L"Outer");
}

TEST_F(PsdDocuments, ComeBackWithGroupsInsideOthers)
{
    cruiser_group* const outer = AddGroup(*document, L"Outer");
    for (const wchar_t* const name : {L"Shown", L"Hidden"})
        AddLayerTo(*AddGroup(*AddGroup(*outer, name), L"Innermost"), {0, 0, 10, 10}, L"Layer");
    show_layer(*document, *Members(*outer)[1], false);
    const Owned<canvas> read = Open(Save());
    ASSERT_TRUE(read);
    EXPECT_EQ(Look(*read), Look(*document));
    const auto inside = Members(dynamic_cast<cruiser_group&>(*Members(*read)[0]));
    ASSERT_EQ(inside.size(), 2u);
    EXPECT_FALSE(inside[0]->IsHidden());
    EXPECT_TRUE(inside[1]->IsHidden());
    auto& innermost = dynamic_cast<cruiser_group&>(*Members(dynamic_cast<cruiser_group&>(*inside[1]))[0]);
    EXPECT_EQ(innermost.name, L"Innermost");
    EXPECT_EQ(Members(innermost).size(), 1u);
}

// Elsewhere a hidden group hides layers that are shown themselves; here it may hold some that are seen.
TEST_F(PsdDocuments, HideTheSameLayersOfGroupsAsOthersDo)
{
    cruiser_group* const group = AddGroup(*document, L"Group");
    layer* const inner = AddLayerTo(*group, {0, 0, 10, 10}, L"Inner");
    group->flags |= cruiser_flag::hidden;
    EXPECT_EQ(Look(*Open(Save())), Look(*document));

    inner->flags |= cruiser_flag::hidden;
    const std::string file = Save();
    const std::vector<PsdLayer> layers = contents_of(file).layers;
    EXPECT_FALSE(layers[2].hidden) << "it is seen as soon as the group is";
    EXPECT_TRUE(layers[3].hidden);
    const Owned<canvas> read = Open(file);
    EXPECT_EQ(Look(*read), Look(*document));
    EXPECT_TRUE(Members(static_cast<cruiser_group&>(*Members(*read)[0]))[0]->IsHidden());
}

TEST_F(PsdDocuments, LayOutPathsInPartsOfThePicture)
{
    frisket* const path = new frisket;
    path->name = L"Curve";
    path->flags = frisket_flag::bezier_closed;
    for (const TNxPoint corner : {TNxPoint{100 << 16, 50 << 16}, {300 << 16, 50 << 16}, {300 << 16, 150 << 16}})
        path->control_points.push_back({0x10000, corner, corner, corner});
    frisket_list paths;
    list_append(&paths, path);
    const std::vector<PsdPath> stored = make_psd_paths(paths, 200, 400);
    ASSERT_EQ(stored.size(), 1u);
    ASSERT_EQ(stored[0].records.size(), 4 * 26u);
    const auto anchor = stored[0].records.begin() + 26 + 10;
    EXPECT_EQ(std::vector<uint8_t>(anchor, anchor + 8), (std::vector<uint8_t>{0, 0x40, 0, 0, 0, 0x40, 0, 0}));

    frisket_list same;
    read_psd_path(stored[0], 200, 400, same);
    ASSERT_EQ(list_count(&same), 1);
    const auto& read = static_cast<const frisket&>(*same.next);
    EXPECT_EQ(read.name, L"Curve");
    ASSERT_EQ(read.control_points.size(), 3u);
    for (size_t i = 0; i < 3; i++)
        EXPECT_EQ(read.control_points[i].anchor, path->control_points[i].anchor);
}

TEST_F(PsdDocuments, GivePathsAsShapes)
{
    frisket* const path = new frisket;
    path->name = L"Curve";
    path->points = {{0, 0}, {0x640000, 0}, {0x640000, 0x320000}, {0, 0}};
    list_append(&document->friskets, path);
    const auto saved = [this, path](bool is_selected) {
        path->flags = is_selected ? frisket_flag::active : 0;
        document->selection_active = is_selected;
        return Save();
    };
    const auto read_again = [](const std::string& file, PathsAnswer answer = PathsAnswer::Convert) {
        std::istringstream stream(file);
        const PathsAnswer before = std::exchange(stored_paths_answer(), answer);
        Owned<canvas> read(read_psd_document(stream, L"picture.psd", {.use_stored_paths_answer = true}));
        stored_paths_answer() = before;
        return read;
    };
    EXPECT_TRUE(Members(*read_again(saved(false))).empty()) << "what an ended selection left behind";
    std::string file = saved(true);
    const Owned<canvas> read = read_again(file);
    const auto members = Members(*read);
    ASSERT_EQ(members.size(), 1u);
    EXPECT_EQ(members[0]->type, CruiserType::Shape);
    EXPECT_EQ(members[0]->name, L"Curve");
    EXPECT_EQ(members[0]->bounds.right, 100);
    EXPECT_FALSE(save_format_of(*read).file_holds_more);
    EXPECT_FALSE(save_format_of(*read_again(file, PathsAnswer::Drop)).file_holds_more) << "only what was selected";
    file[file.find("Curve") + 5 + 4 + 26 + 9] ^= 1; // another program moves a point
    EXPECT_TRUE(save_format_of(*read_again(file, PathsAnswer::Drop)).file_holds_more);
}

TEST_F(PsdDocuments, MarkPathsInsideOthersAsHoles)
{
    frisket_list paths;
    for (const int inset : {0, 20}) {
        frisket* const square = new frisket;
        const Fixed near = (50 + inset) << 16, far = (150 - inset) << 16;
        square->points = {{near, near}, {far, near}, {far, far}, {near, far}, {near, near}};
        list_append(&paths, square);
    }
    frisket_list read;
    for (const PsdPath& path : make_psd_paths(paths, 200, 200))
        read_psd_path(path, 200, 200, read);
    ASSERT_EQ(list_count(&read), 2);
    EXPECT_FALSE(static_cast<frisket&>(*read.next).flags & frisket_flag::inverted);
    EXPECT_TRUE(static_cast<frisket&>(*read.prev).flags & frisket_flag::inverted);
}

TEST_F(PsdDocuments, GivePathsTheirHolesAndOpenOnesTheirEnds)
{
    const auto square = [](int inset, bool is_closed = true) {
        auto* const path = new frisket;
        path->name = L"Logo";
        path->flags = is_closed ? frisket_flag::bezier_closed : 0;
        const Fixed near = inset << 16, far = (200 - inset) << 16;
        for (const TNxPoint corner : {TNxPoint{near, near}, {far, near}, {far, far}, {near, far}})
            path->control_points.push_back({0x10000, corner, corner, corner});
        return path;
    };
    frisket_list paths;
    frisket* const ring = square(10);
    for (const int inset : {60, 30, 80}) // an island with a hole of its own, in another hole
        list_append(&ring->children, square(inset));
    list_append(&paths, ring);
    list_append(&paths, square(90, false));
    frisket_list read;
    for (const PsdPath& path : make_psd_paths(paths, 200, 200))
        read_psd_path(path, 200, 200, read);
    convert_friskets_for_saving(read, *document);
    const auto members = Members(*document);
    const std::pair<bool, int> expected[] = {{true, 0}, {false, 1}, {false, 1}}; // the island is a shape of its own
    ASSERT_EQ(members.size(), std::size(expected));
    for (size_t i = 0; i < members.size(); ++i) {
        const auto& made = static_cast<const shape&>(*members[i]);
        EXPECT_EQ(std::pair(made.IsOpen(), list_count(&made.children)), expected[i]) << i;
    }
}

TEST_F(PsdDocuments, GivePathsHolesThatBeginAtTheirEdge)
{
    const auto corner = [](int h, int v) { return TNxPoint{h << 16, v << 16}; };
    size_t made = 0;
    for (const TNxPoint tip : {corner(50, 100), corner(100, 50), corner(150, 100), corner(100, 150)}) {
        frisket_list paths;
        frisket *const square = new frisket, *const triangle = new frisket;
        square->points = {corner(50, 50), corner(150, 50), corner(150, 150), corner(50, 150), corner(50, 50)};
        triangle->points = {tip, corner(90, 90), corner(110, 110), tip};
        list_append(&paths, square);
        list_append(&square->children, triangle);
        frisket_list read;
        for (const PsdPath& path : make_psd_paths(paths, 200, 200))
            read_psd_path(path, 200, 200, read);
        convert_friskets_for_saving(read, *document);
        const auto members = Members(*document);
        ASSERT_EQ(members.size(), ++made);
        EXPECT_EQ(list_count(&static_cast<const shape&>(*members.back()).children), 1);
    }
}

TEST_F(PsdDocuments, GiveShapesThatCoverWhatWasSelected)
{
    using enum SelectionMode;
    const std::vector<std::pair<Rect, SelectionMode>> selections[] = {
        {{{20, 20, 120, 120}, Replace},
         {{100, 40, 160, 80}, Subtract},
         {{40, 40, 80, 80}, Subtract}}, // edge and inside
        {{{20, 20, 120, 120}, Replace}, {{70, 70, 170, 170}, Add}},
        {{{20, 20, 170, 170}, Replace}, {{40, 40, 90, 90}, Subtract}, {{70, 70, 130, 130}, Subtract}}, // which overlap
        {{{10, 10, 190, 190}, Replace},
         {{30, 30, 170, 170}, Subtract},
         {{50, 50, 150, 150}, Add},
         {{80, 80, 120, 120}, Subtract}},
    };
    for (const auto& steps : selections) {
        for (const auto& [area, mode] : steps)
            make_rectangle_selection(document.get(), area, mode);
        const PathsAnswer before = std::exchange(stored_paths_answer(), PathsAnswer::Convert);
        const Owned<canvas> read = Open(Save(), {.use_stored_paths_answer = true});
        stored_paths_answer() = before;
        ASSERT_TRUE(read);
        for (int16_t v = 5; v < 200; v += 10)
            for (int16_t h = 5; h < 200; h += 10) {
                const bool covered = std::ranges::any_of(Members(*read), [&](const cruiser* made) {
                    return point_in_shape_fill({h << 16, v << 16}, static_cast<const shape&>(*made));
                });
                EXPECT_EQ(covered, point_in_selection(document.get(), {v, h})) << h << "," << v;
            }
    }
}

TEST_F(PsdDocuments, ReadOtherColours)
{
    const struct {
        int channels, colours;
        std::string planes;
        uint32_t expected;
    } files[] = {
        {3, 3, "\x11\x22\x33", 0x112233}, {1, 1, "\x44", 0x444444}, {4, 4, "\xFF\xFF\xFF\xFF", 0xFFFFFF}, // no ink
    };
    for (const auto& file : files) {
        const Owned<canvas> read =
            Open(ForeignFile(file.channels, file.colours).WithPlanes(file.planes), {.report = false});
        ASSERT_TRUE(read);
        EXPECT_EQ(read->width, 3);
        EXPECT_EQ(read->resolution, 72);
        EXPECT_EQ(read->pixels->GetPixel(1, 2) & 0xFFFFFF, file.expected);
    }
    EXPECT_FALSE(Open(ForeignFile(1, 2).WithPlanes("\x11")));             // with a palette
    EXPECT_FALSE(Open(ForeignFile(3, 3, 16).WithPlanes("\1\1\2\2\3\3"))); // 16 bits
    EXPECT_FALSE(Open(ForeignFile(3, 3).WithPlanes("\x11\x22\x33", 2)));  // compressed otherwise
}

TEST_F(PsdDocuments, ShowLayersThatOthersCutToFit)
{
    const std::string half("\xFF\xFF\x80\x80\0\0", 6), left("\xFF\0\0\xFF\0\0", 6);
    const ForeignLayer start = {.blocks = ForeignFile::Section(3), .is_group = true};
    const ForeignLayer end = {.mask = left, .blocks = ForeignFile::Section(1, "pass"), .is_group = true};
    const std::vector<ForeignLayer> clipped = {{.alphas = half, .colour = 255}, {.clipped = true}},
                                    grouped = {start, {}, end},
                                    filled = {{.blocks = ForeignFile::Block("iOpa", "\x80")}};
    const std::pair<std::vector<ForeignLayer>, std::array<int, 3>> files[] = {
        {clipped, {0, 0, 127}}, {grouped, {0, 255, 255}}, {filled, {127, 127, 127}}};
    for (const auto& [layers, expected] : files) {
        const std::string file = ForeignFile(4, 3).WithLayers(layers);
        const PsdContents contents = contents_of(file);
        EXPECT_FALSE(contents.has_unknown_layers || stacking_of(contents.layers).looks_different);
        const Owned<canvas> read = Open(file, {.report = false});
        ASSERT_TRUE(read);
        const std::vector<uint32_t> look = Look(*read);
        for (size_t h = 0; h < expected.size(); h++)
            EXPECT_NEAR(int(look[h] & 0xFF), expected[h], 1) << h;
    }
}

TEST_F(PsdDocuments, AskWhereLayersLookOtherwise)
{
    const auto end = [](const std::string& method, int opacity = 255) {
        return ForeignLayer{.opacity = opacity, .blocks = ForeignFile::Section(1, method), .is_group = true};
    };
    const ForeignLayer start = {.blocks = ForeignFile::Section(3), .is_group = true}, multiplied = {.method = "mul "};
    const std::pair<std::vector<ForeignLayer>, bool> files[] = {
        {{{}, multiplied, {.method = "lgCl"}}, false},
        {{{.method = "idiv"}}, true},
        {{{.blocks = ForeignFile::Block("lfx2", "")}}, true},
        {{start, multiplied, end("pass")}, false},
        {{start, multiplied, end("norm")}, true},
        {{start, {}, end("norm")}, false},
        {{start, {}, end("pass", 128)}, true},
        {{start, {}, end("pass"), {.clipped = true}}, true},
        {{{.opacity = 128}, {.clipped = true}}, true},
    };
    for (size_t i = 0; i < std::size(files); i++) {
        const PsdContents contents = contents_of(ForeignFile(4, 3).WithLayers(files[i].first));
        EXPECT_EQ(contents.has_unknown_layers || stacking_of(contents.layers).looks_different, files[i].second) << i;
    }
    AddLayerTo(*AddGroup(*document, L"group"), {0, 0, 10, 10}, L"layer")->composite_method = 11;
    EXPECT_FALSE(stacking_of(contents_of(Save()).layers).looks_different) << "its own files";
}

TEST_F(PsdDocuments, AreNotReplacedWithoutAQuestionWhereTheyHoldMoreThanPixels)
{
    const auto holds_more = [](const std::vector<ForeignLayer>& layers) {
        const Owned<canvas> read = Open(ForeignFile(4, 3).WithLayers(layers), {.report = false});
        return read && save_format_of(*read).file_holds_more;
    };
    EXPECT_FALSE(holds_more({{}, {}}));
    EXPECT_TRUE(holds_more({{.blocks = ForeignFile::Block("TySh", "")}}));
    EXPECT_TRUE(holds_more({{}, {.clipped = true}}));

    const ForeignLayer start = {.blocks = ForeignFile::Section(3), .is_group = true};
    ForeignLayer end = {.blocks = ForeignFile::Section(1, "pass"), .is_group = true};
    EXPECT_FALSE(holds_more({start, {}, end}));
    end.mask = std::string(6, '\0');
    end.has_mask_off = true;
    EXPECT_TRUE(holds_more({start, {}, end}));
}

TEST_F(PsdDocuments, StoreTheirResolutionPerInchHoweverItIsShown)
{
    document->resolution_display_unit = 2;
    const Owned<canvas> read = Open(Save());
    EXPECT_EQ(contents_of(Save()).resolution, 300);
    EXPECT_EQ(read->resolution, 300);
    EXPECT_EQ(read->resolution_display_unit, 2);
}

TEST_F(PsdDocuments, KeepAllChannelsAboveClearPaper)
{
    for (const int layers : {1, -1}) {
        const Owned<canvas> read = Open(ForeignFile(5, 3).WithLayer(layers, 5));
        ASSERT_TRUE(read);
        EXPECT_EQ(list_count(&read->members), 1);
        EXPECT_EQ(list_count(&read->mask_channels), layers > 0 ? 2 : 1);
    }
}

TEST_F(PsdDocuments, NameChannelsByTheirOldNames)
{
    const Owned<canvas> read = Open(ForeignFile(3, 1)
                                        .Resource(1006, std::string("\3One\3Two", 8))
                                        .Resource(1045, std::string("\0\0\0\0\0\0\0\2\0A\0\0", 12))
                                        .WithPlanes("\1\2\3"));
    ASSERT_TRUE(read);
    ASSERT_EQ(list_count(&read->mask_channels), 2);
    EXPECT_EQ(static_cast<mask_channel&>(*read->mask_channels.next).name, L"One");
    EXPECT_EQ(static_cast<mask_channel&>(*read->mask_channels.prev).name, L"A");
}

namespace
{

// Thick paint below colours that leave its light to be seen, dye among them, and some under a soft mask.
struct PsdRelief : PsdDocuments {
    PsdRelief()
    {
        EXPECT_TRUE(ensure_impasto_map(document.get()));
        document->impasto_display = true;
        Raise(*document, {20, 20, 100, 300});
        layer* const thick = AddLayerTo(*AddGroup(*document, L"group"), {40, -30, 200, 400}, L"thick");
        Raise(*thick, {60, 10, 180, 380});
        for (const int16_t method : {int16_t(11), int16_t(1), int16_t(8)}) {
            layer* const made = add_layer({int16_t(50 + method), 60, 260, 500}, 0x40B06020);
            made->composite_method = method;
            made->opacity = 144 * 257; // as files can hold it
            if (method == 1)
                Raise(*made, {100, 100, 220, 450});
            EXPECT_TRUE(create_layer_mask_channel(made, {0, 0, 400, 600}, document->bounds, 128));
        }
    }

    void Raise(picture& target, const Rect& area)
    {
        EXPECT_TRUE(ensure_impasto_depth_database(&target));
        if (!target.is_canvas)
            static_cast<layer&>(target).depth_method = 1;
        std::vector<uint32_t> heights(size_t(area.right - area.left));
        for (int v = area.top; v < area.bottom; v++) {
            for (uint32_t& height : heights)
                height = 0x8000 + random() % 0x1000;
            target.depth_plane->pb_put(v - target.origin_v, area.left - target.origin_h, int(heights.size()),
                                       heights.data());
        }
    }

    static size_t CountDifferences(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b, int tolerance)
    {
        size_t count = 0;
        for (size_t i = 0; i < a.size(); i++)
            for (const int shift : {0, 8, 16})
                count += std::abs(int(a[i] >> shift & 0xFF) - int(b[i] >> shift & 0xFF)) > tolerance;
        return count;
    }
};

} // namespace

TEST_F(PsdRelief, ComesBackWithItsPaint)
{
    const std::string file = Save();
    const Owned<canvas> read = Open(file);
    ASSERT_TRUE(read);
    EXPECT_EQ(CountDifferences(Look(*read), Look(*document), 1), 0u);
    read->impasto_display = document->impasto_display = false;
    EXPECT_EQ(CountDifferences(Look(*read), Look(*document), 1), 0u);
}

TEST_F(PsdRelief, ComesBackTurnedOff)
{
    layer* const made = add_layer({40, 40, 200, 300});
    Raise(*made, {60, 60, 100, 200});
    made->depth_method = 0;
    const Owned<canvas> read = Open(Save());
    ASSERT_TRUE(read);
    auto& same = dynamic_cast<layer&>(*Members(*read).back());
    EXPECT_EQ(same.depth_method, 0);
    same.depth_method = made->depth_method = 1;
    EXPECT_EQ(CountDifferences(Look(*read), Look(*document), 1), 0u);
}

TEST_F(PsdRelief, ComesBackWithoutLayers)
{
    for (cruiser* const item : Members(*document)) {
        take_layer_out(*item);
        release_cruiser(item);
    }
    const Owned<canvas> read = Open(Save());
    ASSERT_TRUE(read);
    EXPECT_TRUE(Look(*read) == Look(*document));
    EXPECT_TRUE(database_ref_is_valid(read->depth_plane));
    EXPECT_TRUE(list_is_empty(&read->members));
}

TEST_F(PsdRelief, IsLeftOutWhereMemoryIsShortForItAlone)
{
    document.reset(new_document(12, 40, "", white, false));
    set_current_document(document.get());
    Raise(*document, {2, 2, 10, 30});
    add_layer({1, 1, 8, 35})->composite_method = 1;
    std::string file = Save(); // which also finds the profiles for it
    int count = 0;
    const auto save = [&] {
        file.clear();
        std::ostringstream stream;
        try {
            if (write_psd_document(stream, *document, {}) == SaveResult::Saved)
                file = stream.str();
        } catch (const std::bad_alloc&) { // which the command tells
        }
    };
    try_without_memory(save, [&] {
        if (file.empty())
            return;
        const Owned<canvas> read = Open(file);
        ASSERT_TRUE(read);
        const bool is_left_out = save_format_of(*document).lacks_paint;
        EXPECT_EQ(database_ref_is_valid(read->depth_plane), !is_left_out);
        count += is_left_out;
    });
    EXPECT_GT(count, 0);
}

// Other programs get the look of such a layer as normal paint, which would cover more of the relief below it.
TEST_F(PsdRelief, ComesBackWhereItReplacesOthersUnderAMethodThatFilesLack)
{
    constexpr int16_t lacking = 25, replaces = 3;
    const Rect area = {30, 40, 190, 350};
    for (const bool masked : {false, true}) {
        layer* const made = add_layer(area, 0x90B06020);
        Raise(*made, {50, 60, 170, 330});
        made->composite_method = lacking;
        made->depth_method = replaces;
        ASSERT_TRUE(!masked || create_layer_mask_channel(made, area, document->bounds, 100));
        const Owned<canvas> read = Open(Save());
        ASSERT_TRUE(read);
        EXPECT_EQ(CountDifferences(Look(*read), Look(*document), 1), 0u) << masked;
        const auto& same = dynamic_cast<const layer&>(*Members(*read).back());
        EXPECT_EQ(same.composite_method, lacking);
        EXPECT_EQ(bool(same.layer_mask), masked);
    }
}

// Other programs see paint with its light, and what they leave behind is what counts.
TEST_F(PsdRelief, StaysInThePaintWhereOthersChangedALayer)
{
    std::string file = Save();
    const PsdChannel red = contents_of(file).layers[2].channels[0];
    file[size_t(red.position + red.size) - 1] ^= 1;
    const Owned<canvas> read = Open(file);
    ASSERT_TRUE(read);
    EXPECT_FALSE(database_ref_is_valid(read->depth_plane));
}

TEST_F(PsdRelief, CostsNoLayersWhenItsBlockIsDamaged)
{
    add_layer({10, 10, 60, 80}, 0x60B06020)->composite_method = 1;
    const std::string file = Save();
    const PsdContents contents = contents_of(file);
    for (int round = 0; round < 60; round++) {
        const PsdBlock& block = round % 4 < 2 ? contents.relief : contents.own_layers;
        ASSERT_GT(block.size, 100);
        std::string damaged = file;
        for (int i = 0; i < 1 + round % 3; i++)
            damaged[size_t(block.position) + random() % (round % 2 ? 80 : size_t(block.size))] = char(random());
        const Owned<canvas> read = Open(damaged);
        ASSERT_TRUE(read);
        EXPECT_EQ(Members(*read).size(), 5u);
    }
}
