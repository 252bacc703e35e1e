#include "tavolin/io/movies/movie_dialogs.h"

#include "tavolin/base/content/features.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/toolbox/item_numbers.h"

#include <initializer_list>

namespace
{

constexpr int16_t whole_text = 32767;

// A dialog with groups of choices and fields for whole numbers.
class ChoiceDialog : public CDialogHandler
{
protected:
    struct Choices {
        int16_t first;
        int16_t last;
    };

    ChoiceDialog(int16_t dialog, std::initializer_list<Choices> choices)
        : CDialogHandler({.dialog = dialog}), m_choices(choices)
    {
    }

    void Choose(int16_t item)
    {
        for (const Choices& group : m_choices)
            if (item >= group.first && item <= group.last)
                for (int16_t other = group.first; other <= group.last; ++other)
                    SetControlValue(other, other == item);
    }
    int Chosen(int16_t first_item) const
    {
        int16_t item = first_item;
        while (!GetControlValue(item))
            ++item;
        return item - first_item;
    }

    void AddNumber(int16_t item, int value, int least, int most)
    {
        SetItemNumber(item, value);
        m_fields.AddIntField(item, least, most, 1);
    }
    // False after a message: the field stays selected.
    bool GetNumber(int16_t item, int16_t& value, int least, int most)
    {
        if (get_item_short(ItemHandle(item), &value, int16_t(least), int16_t(most)))
            return true;
        Select(item);
        return false;
    }
    void Select(int16_t item) { SelectDialogItemText(Dialog(), item, 0, whole_text); }

    virtual void ChoiceChanged() {}

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        Choose(item);
        ChoiceChanged();
        return Request::GoOn;
    }
    bool FilterKey(uint8_t, const EventRecord& event) override
    {
        return m_fields.HandleArrowKey(int16_t(reinterpret_cast<const DialogRecord*>(Dialog())->editField + 1), event);
    }

private:
    const std::vector<Choices> m_choices;
    EditControlHelper m_fields{Dialog()};
};

class MovieOptionsDialog : public ChoiceDialog
{
public:
    MovieOptionsDialog(bool for_new, const MovieOptions& options)
        : ChoiceDialog(for_new ? 169 : 170, {{kTwoFrames, kTwoFrames + 3}, {kFirstKind, kFirstKind + 3}}),
          m_for_new(for_new),
          m_options(options)
    {
        Choose(int16_t(kTwoFrames + options.frames_shown - 2));
        if (for_new)
            Choose(int16_t(kFirstKind + int16_t(options.kind) - 1));
    }

    MovieOptions Options() const { return m_options; }

private:
    enum Item : int16_t { kTwoFrames = 3, kFirstKind = 7 };

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        return item < kFirstKind || m_for_new ? ChoiceDialog::ItemHit(item, event) : Request::GoOn;
    }
    bool Accept() override
    {
        m_options.frames_shown = 2 + Chosen(kTwoFrames);
        if (m_for_new)
            m_options.kind = FrameKind(1 + Chosen(kFirstKind));
        return true;
    }

    const bool m_for_new;
    MovieOptions m_options;
};

class SaveMovieDialog : public ChoiceDialog
{
public:
    explicit SaveMovieDialog(const MovieSaveChoice& proposed) : ChoiceDialog(193, {{kFirstMode, kLastMode}})
    {
        AddNumber(kRate, proposed.frames_per_second, 1, most_frames);
        EnableControl(kFirstMode + int16_t(MovieSaveMode::Avi), feature_enabled("ft_Movies"));
        EnableControl(kFirstMode + int16_t(MovieSaveMode::Gif), feature_enabled("ft_GIF"));
        Choose(int16_t(kFirstMode + int16_t(proposed.mode)));
        ChoiceChanged();
    }

    MovieSaveChoice choice;

private:
    enum Item : int16_t { kFirstMode = 3, kLastMode = 7, kRateLabel = 8, kRate = 9 };
    static constexpr int most_frames = 100;

    void ChoiceChanged() override
    {
        const bool wanted = MovieSaveMode(Chosen(kFirstMode)) == MovieSaveMode::Avi;
        for (const int16_t item : {kRateLabel, kRate})
            wanted ? ShowDialogItem(Dialog(), item) : HideItem(item);
    }
    bool Accept() override
    {
        choice.mode = MovieSaveMode(Chosen(kFirstMode));
        return choice.mode != MovieSaveMode::Avi || GetNumber(kRate, choice.frames_per_second, 1, most_frames);
    }
};

// Four places for new frames, of which the first two ask for a frame.
class PositionDialog : public ChoiceDialog
{
public:
    FramePosition position;

protected:
    PositionDialog(int16_t dialog, int16_t first_mode, int frame_count, const FramePosition& proposed)
        : ChoiceDialog(dialog, {{first_mode, int16_t(first_mode + 3)}}),
          position(proposed),
          m_first_mode(first_mode),
          m_frame_count(frame_count)
    {
        position.frame = std::clamp(proposed.frame, 0, frame_count - 1);
        AddNumber(FrameItem(), position.frame + 1, 1, frame_count);
        Choose(int16_t(first_mode + proposed.mode));
        ChoiceChanged();
    }

    bool Accept() override
    {
        const auto mode = FramePosition::Mode(Chosen(m_first_mode));
        int16_t number = int16_t(position.frame + 1);
        if (mode <= FramePosition::After && !GetNumber(FrameItem(), number, 1, m_frame_count))
            return false;
        position = {mode, number - 1};
        return true;
    }

private:
    int16_t FrameItem() const { return int16_t(m_first_mode + 4); }

    void ChoiceChanged() override
    {
        if (Chosen(m_first_mode) > FramePosition::After)
            HideItem(FrameItem());
        else
            ShowDialogItem(Dialog(), FrameItem());
    }

    const int16_t m_first_mode;
    const int m_frame_count;
};

class AddFramesDialog : public PositionDialog
{
public:
    AddFramesDialog(int frame_count, int proposed, const FramePosition& position)
        : PositionDialog(178, 4, frame_count, position)
    {
        AddNumber(kCount, proposed, 1, most_added);
        Select(kCount);
    }

    int16_t count = 0;

private:
    enum Item : int16_t { kCount = 3 };
    static constexpr int most_added = 1000;

    bool Accept() override { return GetNumber(kCount, count, 1, most_added) && PositionDialog::Accept(); }
};

struct InsertMovieDialog : PositionDialog {
    InsertMovieDialog(int frame_count, const FramePosition& position) : PositionDialog(181, 3, frame_count, position) {}
};

class FrameRangeDialog : public ChoiceDialog
{
public:
    FrameRangeDialog(FrameRangeUse use, int frame_count, const FrameRange& proposed)
        : ChoiceDialog(int16_t(use), {}), m_frame_count(frame_count)
    {
        AddNumber(kFirst, proposed.first + 1, 1, frame_count);
        AddNumber(kLast, proposed.last + 1, 1, frame_count);
        Select(kFirst);
    }

    FrameRange range;

private:
    enum Item : int16_t { kFirst = 3, kLast = 4 };

    bool Accept() override
    {
        int16_t first = 0, last = 0;
        if (!GetNumber(kFirst, first, 1, m_frame_count) || !GetNumber(kLast, last, first, m_frame_count))
            return false;
        range = {first - 1, last - 1};
        return true;
    }

    const int m_frame_count;
};

class GrainPositionDialog : public ChoiceDialog
{
public:
    explicit GrainPositionDialog(const MovieGrain& proposed)
        : ChoiceDialog(172, {{kFirstMode, kFirstMode + 2}}), grain(proposed)
    {
        AddNumber(kStepH, grain.step_h, -most_pixels, most_pixels);
        AddNumber(kStepV, grain.step_v, -most_pixels, most_pixels);
        Choose(int16_t(kFirstMode + int16_t(grain.mode)));
        ChoiceChanged();
    }

    MovieGrain grain;

private:
    enum Item : int16_t {
        kFirstMode = 3,
        kStepH = 6,
        kStepV = 7,
        kQuestion = 8,
        kLabelsH = 9,
        kLabelsV = 11,
        kLastItem = 12
    };
    static constexpr int most_pixels = 9999;

    bool IsLinear() const { return Chosen(kFirstMode) == MovieGrain::Linear; }
    void ChoiceChanged() override
    {
        for (int16_t item = kStepH; item <= kLastItem; ++item)
            if (item != kQuestion) // the question above all choices
                IsLinear() ? ShowDialogItem(Dialog(), item) : HideItem(item);
    }
    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        if (item >= kLabelsH)
            Select(item < kLabelsV ? kStepH : kStepV);
        return item >= kStepH ? Request::GoOn : ChoiceDialog::ItemHit(item, event);
    }
    bool Accept() override
    {
        if (IsLinear() && (!GetNumber(kStepH, grain.step_h, -most_pixels, most_pixels) ||
                           !GetNumber(kStepV, grain.step_v, -most_pixels, most_pixels)))
            return false;
        grain.mode = MovieGrain::Mode(Chosen(kFirstMode));
        return true;
    }
};

} // namespace

int FramePosition::Index(int frame_count) const
{
    switch (mode) {
    case Before:
        return frame;
    case After:
        return frame + 1;
    case Start:
        return 0;
    default:
        return frame_count;
    }
}

bool run_movie_options_dialog(bool for_new, MovieOptions& options)
{
    MovieOptionsDialog dialog(for_new, options);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    options = dialog.Options();
    return true;
}

bool run_save_movie_dialog(MovieSaveChoice& choice)
{
    SaveMovieDialog dialog(choice);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    choice = dialog.choice;
    return true;
}

bool run_add_frames_dialog(int frame_count, int& count, FramePosition& position)
{
    AddFramesDialog dialog(frame_count, count, position);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    count = dialog.count;
    position = dialog.position;
    return true;
}

bool run_insert_movie_dialog(int frame_count, FramePosition& position)
{
    InsertMovieDialog dialog(frame_count, position);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    position = dialog.position;
    return true;
}

bool run_frame_range_dialog(FrameRangeUse use, int frame_count, FrameRange& range)
{
    FrameRangeDialog dialog(use, frame_count, range);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    range = dialog.range;
    return true;
}

bool run_grain_position_dialog(MovieGrain& grain)
{
    GrainPositionDialog dialog(grain);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    grain = dialog.grain;
    return true;
}
