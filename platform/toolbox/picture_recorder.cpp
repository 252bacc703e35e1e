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
    explicit PictureRecorder(const Rect& frame) : m_frame(frame) {}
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
        **to = {int16_t(size), m_frame};
        std::memcpy(*handle + sizeof(Picture), data.data(), data.size());
    }

    Rect m_frame;
};

class CommandRecorder final : public PictureRecorder
{
public:
    explicit CommandRecorder(const Rect& frame) : PictureRecorder(frame)
    {
        m_writer.Command(kVersionCommand);
        m_writer.Word(0x02FF);
        m_writer.Command(kHeaderCommand);
        constexpr int whole_inch = 72;
        for (const int word : {-2, 0, whole_inch, 0, whole_inch, 0})
            m_writer.Word(word);
        m_writer.Put(frame);
        m_writer.Long(0);
    }

    void RecordLine(GrafPort& port, Point from, Point to) override
    {
        Settings(port);
        m_writer.Command(kLineCommand);
        m_writer.Put(from);
        m_writer.Put(to);
    }

    void RecordShape(GrafPort& port, Verb verb, const Shape& shape, const Pattern* pattern) override
    {
        static constexpr uint16_t families[] = {kRectangleCommands, kRoundRectangleCommands, kOvalCommands,
                                                kRegionCommands};
        Settings(port);
        if (pattern) {
            m_writer.Command(kFillPatternCommand);
            m_writer.Put(pattern->rows);
        }
        if (shape.kind == Shape::Kind::RoundRectangle) {
            m_writer.Command(kOvalSizeCommand);
            m_writer.Put(shape.oval);
        }
        m_writer.Command(uint16_t(families[int(shape.kind)] + int(verb)));
        if (shape.kind == Shape::Kind::Region)
            m_writer.Put(*(*shape.region)->pixels);
        else
            m_writer.Put(shape.rect);
    }

    void RecordText(GrafPort& port, std::span<const uint8_t> text) override
    {
        Settings(port);
        m_writer.Command(kLongTextCommand);
        m_writer.Put(port.penPlace);
        const size_t length = std::min<size_t>(text.size(), 255);
        m_writer.Byte(int(length));
        m_writer.Put(text.first(length));
    }

    void RecordBits(GrafPort& port, const PixMap& from, const Rect& from_rect, const Rect& to_rect, int16_t mode,
                    RgnHandle mask) override
    {
        Settings(port);
        write_picture_bits(m_writer, from, from_rect, to_rect, mode, mask ? (*mask)->pixels : nullptr);
    }

    void Comment(int16_t kind, int16_t size, Handle data) override
    {
        m_writer.Command(size > 0 ? kLongCommentCommand : kShortCommentCommand);
        m_writer.Word(kind);
        if (size <= 0)
            return;
        m_writer.Word(size);
        m_writer.Put({*data, size_t(size)});
    }

    void Finish(PicHandle to) override
    {
        m_writer.Command(kEndCommand);
        Fill(to, m_writer.Bytes());
    }

private:
    template <class Value, class Write>
    void Change(uint16_t command, Value& written, const Value& now, Write write)
    {
        if (std::memcmp(&written, &now, sizeof now) == 0)
            return;
        written = now;
        m_writer.Command(command);
        write();
    }

    // Writes what has changed in the port since the last command.
    void Settings(const GrafPort& port)
    {
        if (port.clipRgn && !(*(*port.clipRgn)->pixels == m_clip)) {
            m_clip = *(*port.clipRgn)->pixels;
            m_writer.Command(kClipCommand);
            m_writer.Put(m_clip);
        }
        const auto word = [&](int value) { return [this, value] { m_writer.Word(value); }; };
        Change(kPenSizeCommand, m_last.penSize, port.penSize, [&] { m_writer.Put(port.penSize); });
        Change(kPenModeCommand, m_last.penMode, port.penMode, word(port.penMode));
        Change(kPenPatternCommand, m_last.penPattern, port.penPattern, [&] { m_writer.Put(port.penPattern.rows); });
        Change(kForeColourCommand, m_last.foreColor, port.foreColor, [&] { m_writer.Put(port.foreColor); });
        Change(kBackColourCommand, m_last.backColor, port.backColor, [&] { m_writer.Put(port.backColor); });
        Change(kTextFontCommand, m_last.textFont, port.textFont, word(port.textFont));
        Change(kTextSizeCommand, m_last.textSize, port.textSize, word(port.textSize));
        Change(kTextFaceCommand, m_last.textFace, port.textFace, [&] { m_writer.Byte(port.textFace); });
        Change(kTextModeCommand, m_last.textMode, port.textMode, word(port.textMode));
    }

    PictureWriter m_writer;
    NativeRegion m_clip;
    GrafPort m_last{}; // unlike any port that draws, so that the first command writes them all
};

// Draws at once, into a bitmap of its own.
class BitmapRecorder final : public PictureRecorder
{
public:
    explicit BitmapRecorder(const Rect& frame) : PictureRecorder(frame)
    {
        NewGWorld(&m_world, 32, &frame, nullptr, nullptr, 0);
    }
    ~BitmapRecorder() override { DisposeGWorld(m_world); }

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
        if (!m_world)
            return;
        const PixMap& map = **m_world->portPixMap;
        NativeBitmap bitmap(m_frame.right - m_frame.left, m_frame.bottom - m_frame.top);
        for (int32_t y = 0; y < bitmap.Height(); ++y)
            std::memcpy(bitmap.Row(y), map.baseAddr + ptrdiff_t(y) * map.rowBytes, size_t(bitmap.Width()) * 4);
        Fill(to, encode_dib(bitmap));
        HSetCBit(plain_handle(to));
    }

private:
    template <class Step>
    void Draw(const GrafPort& port, Step step)
    {
        if (!m_world)
            return;
        GrafPort target = port;
        target.portPixMap = m_world->portPixMap;
        target.portRect = m_frame;
        target.visRgn = nullptr;
        target.recorder = nullptr;
        target.drawn = nullptr;
        GrafPort* const previous = qd.thePort;
        qd.thePort = &target;
        step();
        qd.thePort = previous;
    }

    GWorldPtr m_world = nullptr;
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
