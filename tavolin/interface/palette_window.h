#pragma once

#include "platform/toolbox/windows.h"
#include "tavolin/interface/palette_content.h"
#include "tavolin/interface/palette_item.h"

#include <memory>
#include <vector>

// A palette of the classic interface: it holds interface objects.
class PaletteWindow : public PaletteContent
{
public:
    PaletteWindow();
    ~PaletteWindow() override;

    WindowPtr Window() const { return m_window; }
    HWND NativeWindow() const override { return m_window->native; }
    void SetBounds(const RECT& on_screen) override;
    void Show(bool show) override;
    bool IsShown() const override;

    void RedrawItem(const PaletteItem& item, bool now);
    void UpdateHelpText(const PaletteItem& item, const std::wstring& text);
    void TypeBeside(const PaletteItem& item, bool backwards); // in the next value, round and round

    // What lies under the mouse gets its wheel and the keys. False: no palette lies there, or it has no use for them.
    static bool ScrollAt(Point screen_point, int rows);
    static bool KeyAt(Point screen_point, const EventRecord& event);

protected:
    template <class Item>
    Item* Add(std::unique_ptr<Item> item)
    {
        Item* const added = item.get();
        Adopt(std::move(item));
        return added;
    }

    void RestDuringDialogs(bool rests = true); // for one that changes the document, which the dialog works on
    void WorkDuringPlayback();                 // for one that changes nothing that scripts paint with
    void Clear(); // takes all items away; they live as long as the palette, since one of them may have asked for it

    virtual bool Scroll(int /*rows*/) { return false; } // false: what lies under the mouse scrolls
    void Rearrange();                                   // after what Layout goes by has changed

    // Gives every item its place.
    virtual void Layout(int width, int height) = 0;
    virtual void DrawGround(Graphics& graphics, int width, int height);

private:
    struct Record;

    void Adopt(std::unique_ptr<PaletteItem> item);
    void Draw(const RECT& part);
    PaletteItem* ItemAt(Point point) const;
    static PaletteWindow* PaletteAt(Point screen_point);
    PaletteItem* ItemAtScreenPoint(Point screen_point) const;
    void MakeHelp();

    std::unique_ptr<Record> m_record;
    WindowPtr m_window = nullptr;
    HWND m_help = nullptr; // tells the items' texts while the mouse rests
    std::vector<std::unique_ptr<PaletteItem>> m_items;
    std::vector<std::unique_ptr<PaletteItem>> m_retired;
};
