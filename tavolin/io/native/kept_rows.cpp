#include "tavolin/io/native/kept_rows.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <ostream>

#include <fcntl.h>
#include <unistd.h>

namespace
{

constexpr int64_t block = 4096; // what disks give back at a time

// A row depends on the one above it, too.
bool has_changed(const kept_rows::part& rows, uint64_t period)
{
    const int columns = rows.pixels->GetXTiles(), last_row = rows.pixels->GetYTiles() - 1;
    const int from = std::clamp((rows.top + rows.first - 1) / tile_size, 0, last_row);
    const int to = std::clamp((rows.top + rows.end - 1) / tile_size, 0, last_row);
    for (int cell = from * columns; cell < (to + 1) * columns; cell++)
        if (rows.pixels->GetTileControl(cell)->HasChangedSince(period))
            return true;
    return false;
}

int64_t pixels_of(const IPictureDatabase& pixels)
{
    return int64_t(pixels.GetXTiles()) * pixels.GetYTiles() * tile_words;
}

} // namespace

kept_rows::kept_rows(const std::filesystem::path& folder)
{
    std::string name = (folder / "rows.XXXXXX").string();
    store_ = mkostemp(name.data(), O_CLOEXEC);
    if (store_ >= 0)
        unlink(name.c_str());
}

kept_rows::~kept_rows()
{
    if (store_ >= 0)
        close(store_);
}

void kept_rows::Forget(const kept_part& dropped)
{
    const int64_t size = (dropped.size + block - 1) / block * block;
    if (fallocate(store_, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, dropped.place, size) != 0)
        wasted_ += size;
}

void kept_rows::BeginFile(bool is_over_broken_off)
{
    constexpr int64_t most_waste = 1'000'000'000;
    current_ = nullptr;
    if (wasted_ > most_waste && ftruncate(store_, 0) == 0) {
        parts_.clear();
        end_ = wasted_ = 0;
    }
    if (is_over_broken_off)
        return;
    file_++;
    reached_.clear();
}

void kept_rows::BreakOff(int64_t end)
{
    reached_.push_back(end >= 0 ? end : INT64_MAX);
}

// Unless a later attempt has written over it.
bool kept_rows::IsInPlace(const kept_part& kept, int64_t place) const
{
    return kept.last_file == file_ && kept.place_in_file == place &&
           std::all_of(reached_.begin() + ptrdiff_t(std::min(kept.attempt + 1, reached_.size())), reached_.end(),
                       [&](int64_t end) { return end <= place; });
}

void kept_rows::EndFile()
{
    std::erase_if(codes_, [&](const auto& entry) { return entry.second.last_file != file_; });
    std::erase_if(parts_, [&](const auto& entry) {
        const bool is_needless = entry.second.last_file != file_;
        if (is_needless)
            Forget(entry.second);
        return is_needless;
    });
}

const huffman_code* kept_rows::FindCode(const IPictureDatabase& pixels)
{
    const auto found = codes_.find(&pixels);
    current_ = found == codes_.end() ? nullptr : &found->second;
    if (!current_ || current_->pixels_coded > 2 * pixels_of(pixels))
        return nullptr;
    current_->last_file = file_;
    return &current_->code;
}

const huffman_code& kept_rows::KeepCode(const IPictureDatabase& pixels, const huffman_code& code)
{
    current_ = &codes_[&pixels];
    *current_ = {code, ++last_code_, 0, file_};
    return current_->code;
}

bool kept_rows::Write(const part& rows, std::ostream& stream)
{
    const auto found = parts_.find(rows);
    if (found == parts_.end() || !current_ || found->second.code != current_->number ||
        has_changed(rows, found->second.period))
        return false;
    kept_part& kept = found->second;
    const auto place_in_file = int64_t(stream.tellp());
    if (IsInPlace(kept, place_in_file)) {
        kept.attempt = reached_.size();
        stream.seekp(kept.size, std::ios::cur);
        return true;
    }
    buffer_.resize(size_t(kept.size));
    if (pread(store_, buffer_.data(), buffer_.size(), kept.place) != ssize_t(kept.size))
        return false;
    stream.write(reinterpret_cast<const char*>(buffer_.data()), kept.size);
    kept.last_file = file_;
    kept.attempt = reached_.size();
    kept.place_in_file = place_in_file;
    return true;
}

void kept_rows::Keep(const part& rows, uint64_t period, std::span<const std::vector<uint8_t>> coded,
                     std::ostream& stream)
{
    if (!current_ || store_ < 0)
        return;
    if (const auto before = parts_.find(rows); before != parts_.end()) {
        Forget(before->second);
        parts_.erase(before);
    }
    kept_part kept = {
        .period = period, .code = current_->number, .place = end_, .last_file = file_, .attempt = reached_.size()};
    for (const std::vector<uint8_t>& bytes : coded) {
        if (pwrite(store_, bytes.data(), bytes.size(), end_ + kept.size) != ssize_t(bytes.size()))
            return; // the disk is full: it is coded again next time
        kept.size += int64_t(bytes.size());
    }
    end_ += (kept.size + block - 1) / block * block;
    kept.place_in_file = int64_t(stream.tellp()) - kept.size;
    parts_[rows] = kept;
    current_->pixels_coded += int64_t(rows.end - rows.first) * rows.width;
}
