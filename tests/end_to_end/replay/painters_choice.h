#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

struct canvas;
struct cruiser;
struct saved_selection;
enum class ToolKind : int16_t;

std::vector<cruiser*> items_of(canvas& document); // layers, groups and what they hold

// What a painter would choose again in a picture that looks the same: layers, channel, selection, tool and view.
class PaintersChoice
{
public:
    explicit PaintersChoice(canvas& document);
    ~PaintersChoice();

    void In(canvas& document) const; // a selection that it has stays

private:
    const ToolKind m_tool;
    const int32_t m_zoom, m_rotation;        // 16.16
    const bool m_path_mode, m_path_mode_alt; // where the brush paints
    int m_channel_row = 0;
    std::optional<size_t> m_current;
    std::vector<size_t> m_others;
    std::unique_ptr<saved_selection> m_selection;
};
