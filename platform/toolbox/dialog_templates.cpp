#include "platform/toolbox/dialog_templates.h"

#include <cstring>

namespace
{
// Reads fields one after another; past the end everything is 0 and the record counts as damaged.
class Fields
{
public:
    explicit Fields(std::span<const uint8_t> record) : m_record(record) {}

    template <class Value>
    Value Take()
    {
        Value value{};
        if (m_at + sizeof value > m_record.size())
            m_damaged = true;
        else
            std::memcpy(&value, m_record.data() + m_at, sizeof value);
        m_at += sizeof value;
        return value;
    }

    std::string Text(size_t length)
    {
        if (m_damaged || length > m_record.size() - m_at) {
            m_damaged = true;
            return {};
        }
        const auto* start = reinterpret_cast<const char*>(m_record.data()) + m_at;
        m_at += length;
        return {start, length};
    }

    bool Damaged() const { return m_damaged; }

private:
    std::span<const uint8_t> m_record;
    size_t m_at = 0;
    bool m_damaged = false;
};

bool names_resource(int kind)
{
    return kind == 7 || kind == 32 || kind == 64;
}
} // namespace

std::optional<DialogTemplate> read_dialog_template(std::span<const uint8_t> record)
{
    Fields fields(record);
    DialogTemplate dialog;
    dialog.bounds = fields.Take<Rect>();
    dialog.definition = fields.Take<int16_t>();
    dialog.visible = fields.Take<int16_t>() != 0;
    dialog.close_box = fields.Take<int16_t>() != 0;
    dialog.items = fields.Take<int16_t>();
    dialog.title = fields.Text(fields.Take<uint8_t>());
    return fields.Damaged() ? std::nullopt : std::optional(std::move(dialog));
}

std::optional<std::vector<DialogItemTemplate>> read_item_list(std::span<const uint8_t> record)
{
    Fields fields(record);
    const int count = fields.Take<int16_t>();
    std::vector<DialogItemTemplate> items;
    for (int i = 0; i < count && !fields.Damaged(); ++i) {
        DialogItemTemplate item;
        item.rect = fields.Take<Rect>();
        item.kind = fields.Take<uint8_t>();
        fields.Take<uint8_t>();
        const auto length = fields.Take<uint16_t>();
        item.text = fields.Text(length);
        if (length % 2 != 0)
            fields.Take<uint8_t>();
        if (names_resource(item.kind & 0x7F) && item.text.size() == 2) {
            std::memcpy(&item.resource, item.text.data(), 2);
            item.text.clear();
        }
        items.push_back(std::move(item));
    }
    return fields.Damaged() ? std::nullopt : std::optional(std::move(items));
}
