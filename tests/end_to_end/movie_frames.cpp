// Works at random on the frames of movies and on the layers over them, and holds every stored frame against a simple
// model of what it must look like. Says after which deeds a frame is wrong.
//
// usage: movie_frames [ROWS [SEED]]     of 60 deeds, in three kinds of frames; a wrong one is made again by "1 SEED"
#include "riplib/rip.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/io/movies/frame_stack.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/movie_commands.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/app/scratch_folder.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <map>
#include <memory>
#include <optional>
#include <random>
#include <string>
#include <utility>
#include <vector>

namespace
{

// Pictures consist of cells in one colour each, which are counted from the left and the top.
constexpr int columns = 30, rows = 15, cells = columns * rows;
constexpr int side = 20; // of a cell, in pixels
constexpr int width = columns * side, height = rows * side;
constexpr int most_frames = 8, most_layers = 4, deeds_in_row = 60;
constexpr uint32_t white = 0xFFFFFF;
constexpr uint32_t unselected = 0xFF000000;

using Colours = std::vector<uint32_t>; // of all cells

// --- What must come out

struct LayerLook {
    std::map<int, uint32_t> colours; // of the painted cells
    int moved = 0;                   // by so many cells
    bool is_visible = true;
};

struct LayerOverFrames {
    layer* item;
    LayerLook now = {};
    LayerLook before = {}; // when the frame came
};

// A frame gets each layer once, when it is first stored with it; later only what was changed while it was shown.
class FrameModel
{
public:
    explicit FrameModel(int count) : m_stored(size_t(count), {Colours(cells, white)}) { Show(0, true); }

    int Count() const { return int(m_stored.size()); }
    int Current() const { return m_current; }
    const Colours& Stored(int frame) const { return m_stored[size_t(frame)].colours; }

    // The one behind the last is new, and starts blank or as the canvas is.
    void Show(int frame, bool blank)
    {
        m_current = frame;
        m_came.reset();
        if (frame < Count())
            m_came = m_stored[size_t(frame)];
        if (m_came)
            canvas_colours = m_came->colours;
        else if (blank)
            canvas_colours.assign(cells, white);
        for (LayerOverFrames& over : layers)
            over.before = over.now;
    }

    void Store(bool is_changed)
    {
        const bool is_new = m_current == Count();
        if (is_new)
            m_stored.emplace_back();
        Frame& stored = m_stored[size_t(m_current)];
        stored.colours = Look();
        const auto is_unknown = [&](const LayerOverFrames& over) {
            return over.now.is_visible && over.item->number > stored.newest;
        };
        if (is_new || is_changed || std::ranges::any_of(layers, is_unknown)) // else the file stays as it is
            for (const LayerOverFrames& over : layers)
                stored.newest = std::max(stored.newest, over.item->number);
    }

    Colours canvas_colours;
    std::vector<LayerOverFrames> layers; // from the bottom to the top

private:
    struct Frame {
        Colours colours;
        uint64_t newest = 0; // layer that there was
    };

    Colours Look() const
    {
        Colours look = canvas_colours;
        for (const LayerOverFrames& over : layers)
            for (const auto& [cell, colour] : over.now.colours)
                if (over.now.is_visible && GetsIn(over, cell, colour))
                    look[size_t(cell)] = colour;
        return look;
    }

    bool GetsIn(const LayerOverFrames& over, int cell, uint32_t colour) const
    {
        if (!m_came || over.item->number > m_came->newest)
            return true;
        const auto before = over.before.colours.find(cell);
        const bool is_changed = !over.before.is_visible || over.now.moved != over.before.moved ||
                                before == over.before.colours.end() || before->second != colour;
        return is_changed || m_came->colours[size_t(cell)] == colour; // it has the layer there
    }

    std::vector<Frame> m_stored;
    int m_current = 0;
    std::optional<Frame> m_came; // none: the current one began as a new one
};

// --- Deeds at random

Rect area_of(int cell)
{
    const int h = cell % columns * side, v = cell / columns * side;
    return {int16_t(v), int16_t(h), int16_t(v + side), int16_t(h + side)};
}

Rect area_in(const picture& target, int cell)
{
    return moved_rect(area_of(cell), -target.origin_h, -target.origin_v);
}

void fill(picture& target, int cell, uint32_t colour)
{
    fill_picture_rect(&target, area_in(target, cell), colour, true, false);
}

std::string text_of(int cell, uint32_t colour)
{
    char text[32];
    std::snprintf(text, sizeof text, "(%d,%d) %06x", cell % columns, cell / columns, colour);
    return text;
}

int difference(uint32_t one, uint32_t other)
{
    int most = 0;
    for (const int shift : {0, 8, 16})
        most = std::max(most, std::abs(int(one >> shift & 255) - int(other >> shift & 255)));
    return most;
}

class Painter
{
public:
    Painter(const std::string& file, FrameKind kind, uint32_t seed)
        : m_random(seed), m_colour(int(seed % 50)), m_starts_blank(seed % 2 == 0), m_model(1 + Below(4))
    {
        set_current_document(&m_document);
        m_document.paper_color = white;
        FrameStack::Create(file, {m_document.height, m_document.width, kind});
        movie_attach(std::make_unique<movie>(FrameStack::Open(file), 2), m_document);
        Movie().clear_new_frames = true;
        for (int frame = 1; frame < m_model.Count(); ++frame)
            movie_go_to_frame(&Movie(), frame, true);
        movie_go_to_frame(&Movie(), 0);
        Movie().clear_new_frames = m_starts_blank;
    }
    ~Painter()
    {
        set_current_document(nullptr);
        release_cruiser(&m_document);
    }
    Painter(const Painter&) = delete;

    const std::string& Deeds() const { return m_deeds; }

    void DoSomething()
    {
        using Deed = void (Painter::*)();
        static constexpr Deed deeds[] = {
            &Painter::GoToFrame, &Painter::GoToFrame, &Painter::GoToFrame, &Painter::GoToFrame,
            &Painter::GoToFrame, &Painter::Paint,     &Painter::Paint,     &Painter::AddLayer,
        };
        static constexpr Deed deeds_on_layers[] = {
            &Painter::MoveLayer, &Painter::MoveLayer, &Painter::ShowOrHideLayer, &Painter::ShowOrHideLayer,
            &Painter::LockLayer, &Painter::Save,      &Painter::PaintOnLayer,    &Painter::PaintInAllFrames,
            &Painter::PanLayer,  &Painter::DropLayer,
        };
        const auto chosen = size_t(Below(int(std::size(deeds) + std::size(deeds_on_layers))));
        if (chosen < std::size(deeds))
            (this->*deeds[chosen])();
        else if (!m_model.layers.empty())
            (this->*deeds_on_layers[chosen - std::size(deeds)])();
    }

    // The first one in the file's frames, or an empty text.
    std::string FindFault()
    {
        if (Movie().current_frame != m_model.Current())
            return "frame " + std::to_string(m_model.Current()) + " did not come";
        const auto frames = FrameStack::Open(Movie().frames->Path());
        const int tolerance = frames->Format().kind == FrameKind::Cube ? 26 : 8; // they have fewer colours
        std::vector<uint32_t> row(width);
        for (int frame = 0; frame < m_model.Count(); ++frame) {
            if (!frames->LoadFrame(frame))
                return "frame " + std::to_string(frame) + " is missing";
            for (int cell = 0; cell < cells; ++cell) {
                if (cell % columns == 0)
                    frames->GetRow(cell / columns * side + side / 2, row.data());
                const uint32_t found = row[size_t(cell % columns * side + side / 2)] & white;
                const uint32_t wanted = m_model.Stored(frame)[size_t(cell)];
                if (difference(found, wanted) > tolerance)
                    return "frame " + std::to_string(frame) + " has " + text_of(cell, found) + " instead of " +
                           text_of(cell, wanted);
            }
        }
        return "";
    }

private:
    movie& Movie() { return *m_document.frame_of; }
    int Below(int end) { return int(m_random() % uint32_t(end)); }
    uint32_t NextColour()
    {
        ++m_colour;
        return uint32_t(m_colour * 37 % 200 << 16 | m_colour * 91 % 200 << 8 | m_colour * 53 % 200);
    }
    LayerOverFrames& SomeLayer() { return m_model.layers[size_t(Below(int(m_model.layers.size())))]; }

    void Note(const std::string& deed) { m_deeds += (m_deeds.empty() ? "" : ", ") + deed; }
    void Note(const std::string& deed, const LayerOverFrames& over)
    {
        Note(deed + " layer " + std::to_string(&over - m_model.layers.data()));
    }

    // Before the program does so.
    void StoreInModel() { m_model.Store(unsaved_work(m_document) != UnsavedWork::None); }

    void GoToFrame()
    {
        StoreInModel();
        const int end = std::min(m_model.Count() + 1, most_frames);
        const int frame = (m_model.Current() + 1 + Below(end - 1)) % end; // another one, or a new one
        Note("go to " + std::to_string(frame));
        movie_go_to_frame(&Movie(), frame, true);
        m_model.Show(frame, m_starts_blank);
    }

    void Save()
    {
        Note("save");
        StoreInModel();
        movie_store_current_frame(&Movie());
    }

    void PaintCell(int cell, uint32_t colour)
    {
        select_layer(&m_document, nullptr);
        set_current_layer(&m_document, nullptr);
        fill(m_document, cell, colour | unselected);
        tell_document_changed(m_document);
        m_model.canvas_colours[size_t(cell)] = colour;
    }
    void Paint()
    {
        const int cell = Below(cells);
        const uint32_t colour = NextColour();
        Note("paint " + text_of(cell, colour));
        PaintCell(cell, colour);
    }

    // A title, or a line across the picture.
    void AddLayer()
    {
        if (m_model.layers.size() == most_layers)
            return PaintOnLayer();
        const bool is_line = Below(2);
        const int row = Below(rows) * columns;
        const uint32_t colour = NextColour();
        const int first = is_line ? 0 : Below(columns - 3), end = is_line ? columns : first + 2;
        LayerOverFrames over = {new_layer_command()};
        for (int cell = row + first; cell < row + end; ++cell) {
            fill(*over.item, cell, colour);
            over.now.colours[cell] = colour;
        }
        tell_document_changed(m_document);
        m_model.layers.push_back(over);
        Note("paint " + text_of(row + first, colour) + (is_line ? " as line on new" : " as title on new"),
             m_model.layers.back());
    }

    void PaintOnLayer()
    {
        LayerOverFrames& over = SomeLayer();
        if (!over.now.is_visible)
            return;
        const int cell = Below(cells);
        layer& item = *over.item;
        const Rect area = area_in(item, cell);
        if (common_rect(area, item.Whole()) != area)
            return;
        const uint32_t colour = NextColour();
        Note("paint " + text_of(cell, colour) + " on", over);
        select_layer(&m_document, &item);
        fill(item, cell, colour);
        item.bounds = united_rects(item.bounds, area_of(cell));
        tell_document_changed(m_document);
        over.now.colours[cell] = colour;
    }

    // False: it would leave the picture.
    static bool Move(LayerLook& look, int h, int v)
    {
        std::map<int, uint32_t> moved;
        for (const auto& [cell, colour] : look.colours) {
            const int column = cell % columns + h, row = cell / columns + v;
            if (column < 0 || column >= columns || row < 0 || row >= rows)
                return false;
            moved[row * columns + column] = colour;
        }
        look.colours = std::move(moved);
        look.moved += v * columns + h;
        return true;
    }
    void MoveLayer()
    {
        LayerOverFrames& over = SomeLayer();
        if (!over.now.is_visible)
            return;
        const int h = Below(5) - 2, v = Below(5) - 2;
        LayerLook moved = over.now;
        if ((h == 0 && v == 0) || !Move(moved, h, v))
            return;
        select_layer(&m_document, over.item);
        move_selected_layers(m_document, h * side, v * side);
        const bool is_undone = Below(4) == 0;
        Note("move by " + std::to_string(h) + "," + std::to_string(v) + (is_undone ? " and back" : ""), over);
        if (is_undone)
            undo_last(false);
        else
            over.now = moved;
    }

    void ShowOrHideLayer()
    {
        LayerOverFrames& over = SomeLayer();
        const bool is_back = Below(2);
        bool& is_visible = over.now.is_visible;
        Note(std::string(is_visible ? "hide" : "show") + (is_back ? " for a moment" : ""), over);
        show_layer(m_document, *over.item, !is_visible);
        if (is_back)
            show_layer(m_document, *over.item, is_visible);
        else
            is_visible = !is_visible;
    }

    void LockLayer()
    {
        LayerOverFrames& over = SomeLayer();
        Note("lock and unlock", over);
        lock_layer(m_document, *over.item, true);
        lock_layer(m_document, *over.item, false);
    }

    void DropLayer()
    {
        LayerOverFrames& over = SomeLayer();
        if (!over.now.is_visible)
            return;
        Note("drop", over);
        select_layer(&m_document, over.item);
        drop_selected_layers(&m_document, false);
        for (const auto& [cell, colour] : over.now.colours)
            m_model.canvas_colours[size_t(cell)] = colour;
        m_model.layers.erase(m_model.layers.begin() + (&over - m_model.layers.data()));
    }

    // As a script that is applied to the movie.
    void ChangeAllFrames(const std::function<void(int frame)>& change)
    {
        StoreInModel();
        movie_store_current_frame(&Movie());
        const int before = m_model.Current();
        change_movie_frames(Movie(), false, [&](int frame) {
            if (frame != m_model.Current())
                m_model.Show(frame, false);
            change(frame);
            StoreInModel();
            return true;
        });
        m_model.Show(before, false);
    }
    void PaintInAllFrames()
    {
        const int column = Below(columns);
        const uint32_t colour = NextColour();
        Note("paint in all frames, each time a cell lower, from " + text_of(column, colour));
        ChangeAllFrames([&](int frame) { PaintCell(column + frame * columns, colour); });
    }
    void PanLayer()
    {
        LayerOverFrames& over = SomeLayer();
        LayerLook last = over.now;
        if (!over.now.is_visible || !Move(last, 0, m_model.Count() + 1))
            return;
        Note("pan", over);
        ChangeAllFrames([&](int) {
            select_layer(&m_document, over.item);
            move_selected_layers(m_document, 0, side);
            Move(over.now, 0, 1);
        });
    }

    canvas& m_document = *new_document(height, width, "", white, false);
    std::mt19937 m_random;
    int m_colour;
    const bool m_starts_blank; // each new frame; else as the one before
    FrameModel m_model;
    std::string m_deeds;
};

// --- Trials

// False: a frame came out wrong.
bool try_row(const std::string& file, FrameKind kind, uint32_t seed)
{
    Painter painter(file, kind, seed);
    for (int i = 0; i < deeds_in_row; ++i) {
        painter.DoSomething();
        const std::string fault = painter.FindFault();
        if (fault.empty())
            continue;
        std::printf("!! seed %u, kind %d: %s after: %s\n", seed, int(kind), fault.c_str(), painter.Deeds().c_str());
        return false;
    }
    return true;
}

} // namespace

int main(int count, char** arguments)
{
    const int tried = count > 1 ? std::atoi(arguments[1]) : 100;
    const uint32_t first = count > 2 ? uint32_t(std::atoi(arguments[2])) : 1;
    RIP_instance().init();
    const AlertSilence silence;
    const ScratchFolder folder;
    int wrong = 0;
    for (int i = 0; i < tried; ++i)
        for (const FrameKind kind : {FrameKind::Full, FrameKind::Thousands, FrameKind::Cube})
            wrong += !try_row(folder.path / "movie.frm", kind, first + uint32_t(i));
    std::printf("%d of %d rows came out wrong\n", wrong, 3 * tried);
    return wrong > 0;
}
