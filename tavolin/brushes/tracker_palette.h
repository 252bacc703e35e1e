#pragma once

#include "tavolin/base/binding/data_source.h"
#include "tavolin/interface/palette_window.h"

// The brushes that painted last. A click brings one back as it was then.
class TrackerPalette : public PaletteWindow, private DataBinding::IDataListener
{
public:
    TrackerPalette();
    ~TrackerPalette() override;

    int HeightFor(int width) const override;
    int LeastHeight() const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    void OnDataChanged(DataBinding::IDataSource* source) override;

    PaletteItem* m_list;
    PaletteItem* m_scroll_bar;
};

// --- The palette's menu

enum class TrackerView : int16_t { List = 1, Thumbnails = 2, Strokes = 3 };
TrackerView tracker_view_mode();
void set_tracker_view_mode(TrackerView view);

// On the brush that was clicked last.
bool tracker_has_selection();
bool tracker_selection_is_locked(); // it stays when others come
void tracker_lock_variant();        // or unlocks it
void tracker_clear_selected();
void tracker_save_variant();
