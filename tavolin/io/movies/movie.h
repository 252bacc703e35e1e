#pragma once

#include "tavolin/document/owned_cruiser.h"
#include "tavolin/io/movies/frame_layers.h"
#include "tavolin/io/movies/frame_stack.h"
#include "tavolin/upcalls/tracing_paper.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

struct canvas;
struct layer;
struct picture;

// A movie is a sequence of frames in a file. One of them at a time is a document, which the painter works on with every
// tool; going to another frame stores it first. Some frames beside it are kept for the strip of small pictures, and to
// show through while tracing paper is on.
struct movie {
    movie(std::unique_ptr<FrameStack> stack, int shown);
    ~movie();

    std::unique_ptr<FrameStack> frames;
    canvas* document = nullptr; // that shows it and owns this record

    int current_frame = 0; // from 0; the one behind the last is a new one, which the file gets when it is stored
    int loaded_frame = 0;  // whose pixels the document has: others may be looked at in passing
    bool clear_new_frames = false; // they start as blank paper, else as a copy of the frame before

    struct ShownFrame {
        OwnedCruiser<layer> pixels;      // null: the document itself
        std::vector<uint32_t> thumbnail; // white for a frame that does not exist
    };
    std::vector<ShownFrame> slots; // 2 to 5
    int current_slot;              // the document's

    std::vector<FrameLayers> layers_in_frames; // of those that were stored since the movie was opened
    FrameAsRead as_read;                       // whose pixels the document goes on with
    KnownLooks looks;                          // of the layers over it
    bool selection_waits = false;              // for the frame that has its mask
    // And when a picture of its own got all that it holds: kept selections, for example, which frames lack.
    std::optional<uint64_t> change_in_picture;

    int FrameCount() const { return frames->FrameCount(); }
    int CountWithNewFrame() const { return std::max(FrameCount(), current_frame + 1); }
    bool HasFrame(int index) const { return index >= 0 && index < FrameCount(); }
    int FrameOfSlot(int slot) const { return current_frame + slot - current_slot; }
};

// What the movie palette and the commands of the Movie menu work on: the current document's, or null.
movie* current_movie();
// The open document that shows the movie of a file, or null.
canvas* document_of_movie_file(const TNxStringUTF8& path);

// Joins a movie and a document of its size, which owns it from then on.
void movie_attach(std::unique_ptr<movie> joined, canvas& document);
// Another place for the current frame among those that are shown.
void movie_attach_slots(movie& shown, int current_slot);

// --- Frames. A full disk has been told to the user.

// Frames that are read into the movie's own document, one after the other, are never stored. Afterwards
// movie_go_to_frame leads back to the current one, which was stored before.
bool movie_read_frame(movie* source, int frame, picture* target);
bool movie_write_frame(movie* target, int frame); // as the document looks, with its layers
bool movie_store_current_frame(movie* stored);    // if it has changed, or is new

// Merges the layers that belong to the current frame alone into the document, which goes on in another one.
void movie_keep_own_layers(movie& shown);

// `blank`: a new frame may start empty. False: nothing changed.
bool movie_go_to_frame(movie* shown, int frame, bool blank = false);
bool movie_show_frame(movie* shown, int frame, bool blank = false); // without storing the one before

// Stores the last frame and goes on painting in a new one behind it. What led to the picture can still be taken back
// there, and a stroke that is being painted does not notice.
bool movie_go_on_in_new_frame(movie& shown);

// Other frames in the file, see FrameStack. The current one has been stored.
bool movie_rearrange_frames(movie& changed, const std::vector<FrameStack::Frame>& frames);

// --- Small pictures. Frames fit into a box of 89 by 67 pixels at scale 1.
struct ThumbnailSize {
    int height;
    int width;
};
ThumbnailSize movie_thumbnail_size(const FrameFormat& format);
void movie_update_current_thumbnail(movie& shown); // after painting
