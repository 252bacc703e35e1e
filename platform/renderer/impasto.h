#pragma once

#include <array>
#include <cstdint>
#include <vector>

// Shades painted relief. The lights are gathered in a map: for every direction that a surface can face, how
// much light comes back from there.

struct MapLight {
    int16_t flag = 0;
    int16_t concentration = 0; // the higher, the smaller the highlight
    float brightness = 0;
    float x = 0, y = 0, z = 1;          // a unit vector; x right, y up, z towards the viewer
    float red = 0, green = 0, blue = 0; // 0 to 1
};

// What the paint is like.
struct photvecent {
    float f[6] = {0.4f, 0.6f, 0, 1, 1, 1};
    int16_t picture = 0; // how much the colour of the paint counts, 0 to 4096
    int16_t shine = 0;   // of the light's own colour
    int16_t refl = 0;    // of the surroundings
    int16_t pad = 0;
    uint32_t white = 0x00FFFFFF;
    int16_t unit[3] = {4096, 4096, 4096};
    int16_t pad2 = 0;
};

class CEmap
{
public:
    static constexpr int16_t light_capacity = 20;
    static constexpr int packed_size = 702; // bytes of the form in documents

    CEmap();
    CEmap(const CEmap& other);
    CEmap& operator=(const CEmap& other);
    virtual ~CEmap();

    int16_t size = 0;               // the map has size x size directions
    int16_t (*map)[4] = nullptr;    // base, red, green, blue, in 1/4096; null until compute_map
    int16_t radius = 0;             // (size - 1) / 2
    float depth_scale = 1 / 256.0f; // the slope of one unit of height, at an amount of 100
    float f[2] = {};                // stored with the picture, as are depth_scale and f2
    int16_t light_count = 0;
    int16_t max_lights = light_capacity;
    MapLight lights[light_capacity];
    float exposure = 1; // 0 to 2
    float f2 = 0;
    int16_t amount = 100; // of relief, 0 to 200 percent
    int16_t picture = 4096;
    int16_t shine = 1638;
    int16_t reflection = 0;
    bool lights_slopes_only = false; // flat paint keeps its colour, however the lights stand; not in the packed form

    // Gives a new map its first light, and leaves one that has lights alone.
    void init_lightvec();

    // The direction may have any length. False when the map is full.
    bool add_light(float brightness, const float direction[3], const float colour[3], int16_t concentration);

    // To be called after every change of lights or exposure.
    virtual bool compute_map();

    // The colour of the surroundings in a direction, for reflection; `u` and `v` are the normal + 4096, the
    // colour 8 bits x 16. False: there is nothing to reflect.
    virtual bool sample_environment(int16_t u, int16_t v, int16_t colour[3]);

    // The light of one direction, `x` and `y` in 1/4096 inside the unit disc.
    void get_emap(int16_t x, int16_t y, int16_t terms[4]);

    // The colour, 8 bits x 16, as it looks on a surface with the normal's x and y in 1/4096: 0x00RRGGBB.
    uint32_t xrender_shade(const int16_t normal[2], const photvecent* surface, const int16_t colour[3]);
    uint32_t shade(const int16_t normal[2], uint32_t colour); // 0x00RRGGBB, on the document's own surface

    // The normal of a surface that rises so much to the left and downwards, for `value` percent of relief. Its length
    // is half of what `xrender_shade` takes for one: painted relief is soft.
    void slope_normal(int32_t across, int32_t down, int32_t value, int16_t normal[2]) const;

    // The same for each cell of a composed depth row, from the left neighbour (the word before the row) and the row
    // above.
    void compute_normals(const uint32_t* row, const uint32_t* above, int16_t* normals, int32_t value, int32_t count);
    void render_shaded(const uint32_t* colours, const int16_t* normals, uint32_t* shaded, int32_t count);

    // Lights and surface as documents store them, but in the machine's byte order.
    void pack_emap_impasto(void* packed) const;
    void unpack_emap_impasto(const void* packed);

private:
    using LightTerms = std::array<float, 4>; // base, red, green, blue
    LightTerms LightAt(int16_t x, int16_t y) const;

    std::vector<int16_t> m_texels; // behind `map`
};

// Shades a row of colours in place. Both depth rows are composed ones; the word before `depth` is read too.
void apply_impasto(CEmap* map, uint32_t* colour, const uint32_t* depth, const uint32_t* above, int32_t count);

// The same for pixels with transparency, whose top byte stays. Without the flag, clear pixels are left alone.
void apply_impasto_alpha(CEmap* map, uint32_t* colour, const uint32_t* depth, const uint32_t* above, int32_t count,
                         int flag);
