#pragma once

#include "platform/toolbox/types.h"

struct movie;

// Going from frame to frame of the current movie. Without one nothing happens.

bool movie_next_frame(bool blank); // behind the last comes a new one, which may start empty or is a copy
void movie_previous_frame();
void movie_first_frame();
void movie_last_frame();
void movie_go_to_frame_dialog();
bool movie_go_to_frame_and_follow(int frame, bool blank = false); // to any frame, and the clone source with it

// Shows the frames one after the other, again and again, until the painter stops it.
void movie_play();
bool movie_is_playing();
Fixed& movie_playback_speed(); // frames a second, 1.0 to 40.0

// A movie that is the clone source goes on with the one that is painted, at the distance that their frames had before
// the first step. False: it has no such frame, and stays where it is.
void set_movie_clone_source();
void keep_clone_distance(const movie& shown); // before a step
bool clone_source_follow(const movie& shown, bool tell = true);
