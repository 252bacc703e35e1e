#include "platform/drawing/bitmap.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/picture_data.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/postscript_pages.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/resources.h"

#include <cstring>
#include <memory>

// Pictures as they are recorded: drawing commands, or one bitmap.

namespace
{
constexpr OSType picture_type = 0x50494354; // 'PICT'

class PictureRecorder : public PortRecorder
{
public:
    explicit PictureRecorder(const Rect& frame) : frame(frame) {}
    virtual void Comment(int16_t, int16_t, Handle) {}
    virtual void Finish(PicHandle picture) = 0;

    PicHandle picture = nullptr;

protected:
    void Fill(PicHandle to, std::span<const uint8_t> data) const
    {
        const Handle handle = plain_handle(to);
        const auto size = int64_t(sizeof(Picture) + data.size());
        SetHandleSize(handle, size);
        if (GetHandleSize(handle) != size)
            return;
        **to = {int16_t(size), frame};
        std::memcpy(*handle + sizeof(Picture), data.data(), data.size());
    }

    Rect frame;
};

class CommandRecorder final : public PictureRecorder
{
public:
    explicit CommandRecorder(const Rect& frame) : PictureRecorder(frame)
    {
        writer.Command(kVersionCommand);
        writer.Word(0x02FF);
        writer.Command(kHeaderCommand);
        constexpr int whole_inch = 72;
        for (const int word : {-2, 0, whole_inch, 0, whole_inch, 0})
            writer.Word(word);
        writer.Put(frame);
        writer.Long(0);
    }

    void RecordLine(GrafPort& port, Point from, Point to) override
    {
        Settings(port);
        writer.Command(kLineCommand);
        writer.Put(from);
        writer.Put(to);
    }

    void RecordShape(GrafPort& port, Verb verb, const Shape& shape, const Pattern* pattern) override
    {
        static constexpr uint16_t families[] = {kRectangleCommands, kRoundRectangleCommands, kOvalCommands,
                                                kRegionCommands};
        Settings(port);
        if (pattern) {
            writer.Command(kFillPatternCommand);
            writer.Put(pattern->rows);
        }
        if (shape.kind == Shape::Kind::RoundRectangle) {
            writer.Command(kOvalSizeCommand);
            writer.Put(shape.oval);
        }
        writer.Command(uint16_t(families[int(shape.kind)] + int(verb)));
        if (shape.kind == Shape::Kind::Region)
            writer.Put(*(*shape.region)->pixels);
        else
            writer.Put(shape.rect);
    }

    void RecordText(GrafPort& port, std::span<const uint8_t> text) override
    {
        Settings(port);
        writer.Command(kLongTextCommand);
        writer.Put(port.penPlace);
        const size_t length = std::min<size_t>(text.size(), 255);
        writer.Byte(int(length));
        writer.Put(text.first(length));
    }

    void RecordBits(GrafPort& port, const PixMap& from, const Rect& from_rect, const Rect& to_rect, int16_t mode,
                    RgnHandle mask) override
    {
        Settings(port);
        write_picture_bits(writer, from, from_rect, to_rect, mode, mask ? (*mask)->pixels : nullptr);
    }

    void Comment(int16_t kind, int16_t size, Handle data) override
    {
        writer.Command(size > 0 ? kLongCommentCommand : kShortCommentCommand);
        writer.Word(kind);
        if (size <= 0)
            return;
        writer.Word(size);
        writer.Put({*data, size_t(size)});
    }

    void Finish(PicHandle to) override
    {
        writer.Command(kEndCommand);
        Fill(to, writer.Bytes());
    }

private:
    template <class Value, class Write>
    void Change(uint16_t command, Value& written, const Value& now, Write write)
    {
        if (std::memcmp(&written, &now, sizeof now) == 0)
            return;
        written = now;
        writer.Command(command);
        write();
    }

    // Writes what has changed in the port since the last command.
    void Settings(const GrafPort& port)
    {
        if (port.clipRgn && !(*(*port.clipRgn)->pixels == clip)) {
            clip = *(*port.clipRgn)->pixels;
            writer.Command(kClipCommand);
            writer.Put(clip);
        }
        const auto word = [&](int value) { return [this, value] { writer.Word(value); }; };
        Change(kPenSizeCommand, last.penSize, port.penSize, [&] { writer.Put(port.penSize); });
        Change(kPenModeCommand, last.penMode, port.penMode, word(port.penMode));
        Change(kPenPatternCommand, last.penPattern, port.penPattern, [&] { writer.Put(port.penPattern.rows); });
        Change(kForeColourCommand, last.foreColor, port.foreColor, [&] { writer.Put(port.foreColor); });
        Change(kBackColourCommand, last.backColor, port.backColor, [&] { writer.Put(port.backColor); });
        Change(kTextFontCommand, last.textFont, port.textFont, word(port.textFont));
        Change(kTextSizeCommand, last.textSize, port.textSize, word(port.textSize));
        Change(kTextFaceCommand, last.textFace, port.textFace, [&] { writer.Byte(port.textFace); });
        Change(kTextModeCommand, last.textMode, port.textMode, word(port.textMode));
    }

    PictureWriter writer;
    NativeRegion clip;
    GrafPort last{}; // unlike any port that draws, so that the first command writes them all
};

// Draws at once, into a bitmap of its own.
class BitmapRecorder final : public PictureRecorder
{
public:
    explicit BitmapRecorder(const Rect& frame) : PictureRecorder(frame)
    {
        NewGWorld(&world, 32, &frame, nullptr, nullptr, 0);
    }
    ~BitmapRecorder() override { DisposeGWorld(world); }

    void RecordLine(GrafPort& port, Point from, Point to) override
    {
        Draw(port, [&] {
            current_port().penPlace = from;
            MacLineTo(to.h, to.v);
        });
    }
    void RecordShape(GrafPort& port, Verb verb, const Shape& shape, const Pattern* pattern) override
    {
        Draw(port, [&] { draw_shape(verb, shape, pattern); });
    }
    void RecordText(GrafPort& port, std::span<const uint8_t> text) override
    {
        Draw(port, [&] { DrawText(text.data(), 0, int16_t(text.size())); });
    }
    void RecordBits(GrafPort& port, const PixMap& from, const Rect& from_rect, const Rect& to_rect, int16_t mode,
                    RgnHandle mask) override
    {
        Draw(port, [&] { CopyBits(&from, *current_port().portPixMap, &from_rect, &to_rect, mode, mask); });
    }

    void Finish(PicHandle to) override
    {
        if (!world)
            return;
        const PixMap& map = **world->portPixMap;
        NativeBitmap bitmap(frame.right - frame.left, frame.bottom - frame.top);
        for (int32_t y = 0; y < bitmap.Height(); ++y)
            std::memcpy(bitmap.Row(y), map.baseAddr + ptrdiff_t(y) * map.rowBytes, size_t(bitmap.Width()) * 4);
        Fill(to, encode_dib(bitmap));
        HSetCBit(plain_handle(to));
    }

private:
    template <class Step>
    void Draw(const GrafPort& port, Step step)
    {
        if (!world)
            return;
        GrafPort target = port;
        target.portPixMap = world->portPixMap;
        target.portRect = frame;
        target.visRgn = nullptr;
        target.recorder = nullptr;
        target.drawn = nullptr;
        GrafPort* const previous = qd.thePort;
        qd.thePort = &target;
        step();
        qd.thePort = previous;
    }

    GWorldPtr world = nullptr;
};

template <class Recorder>
PicHandle open_picture(const Rect& frame)
{
    GrafPort& port = current_port();
    if (port.recorder)
        return nullptr;
    const auto picture = reinterpret_cast<PicHandle>(NewHandleClear(sizeof(Picture)));
    if (!picture)
        return nullptr;
    (*picture)->picFrame = frame;
    auto recorder = std::make_unique<Recorder>(frame);
    recorder->picture = picture;
    port.recorder = recorder.release();
    return picture;
}
} // namespace

PicHandle OpenPicture(const Rect* frame)
{
    return open_picture<CommandRecorder>(*frame);
}

PicHandle Qmw_OpenScrapPict(const Rect* frame)
{
    return open_picture<BitmapRecorder>(*frame);
}

void ClosePicture()
{
    GrafPort& port = current_port();
    const std::unique_ptr<PictureRecorder> recorder(dynamic_cast<PictureRecorder*>(port.recorder));
    if (!recorder)
        return;
    port.recorder = nullptr;
    recorder->Finish(recorder->picture);
}

void PicComment(int16_t kind, int16_t size, Handle data)
{
    const auto length = data ? std::clamp<int64_t>(size, 0, GetHandleSize(data)) : 0;
    if (auto* recorder = dynamic_cast<PictureRecorder*>(current_port().recorder))
        recorder->Comment(kind, int16_t(length), data);
    else
        take_print_comment(current_port(), kind, {data ? *data : nullptr, size_t(length)});
}

PicHandle GetPicture(int16_t id)
{
    return reinterpret_cast<PicHandle>(GetResource(picture_type, id));
}

void KillPicture(PicHandle picture)
{
    DisposeHandle(plain_handle(picture));
}

void SetStdCProcs(StdProcs* procedures)
{
    *procedures = {};
}

PicHandle picture_from_bitmap(const NativeBitmap& bitmap)
{
    const std::vector<uint8_t> data = encode_dib(bitmap);
    const auto picture = reinterpret_cast<PicHandle>(NewHandleClear(int64_t(sizeof(Picture) + data.size())));
    if (!picture)
        return nullptr;
    **picture = {int16_t(sizeof(Picture) + data.size()), {0, 0, int16_t(bitmap.Height()), int16_t(bitmap.Width())}};
    std::memcpy(*plain_handle(picture) + sizeof(Picture), data.data(), data.size());
    HSetCBit(plain_handle(picture));
    return picture;
}
