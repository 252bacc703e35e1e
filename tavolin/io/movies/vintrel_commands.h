#pragma once

// The colour transform: programs of the painter's own that compute new colours, for the current picture or for all
// frames of the current movie.
void vintrel_command();
void vintrel_movie_command();
