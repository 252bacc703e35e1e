#include "riplib/combine/density.h"
#include "riplib/combine/dissolve.h"
#include "riplib/combine/forms.h"
#include "riplib/combine_methods.h"
#include "riplib/rip.h"

constinit thread_local CombineProc IRIP::float_combine_proc = nullptr;
constinit thread_local uint16_t IRIP::float_combine_opacity = 0;
constinit thread_local IRIP::CoordinatesProc IRIP::set_combine_coords = nullptr;

DensityTables density_tables;
thread_local DissolvePlace dissolve_place;

namespace
{

constexpr uint16_t full_opacity = 0xFFFF;

void leave_destination(uint32_t*, const uint32_t*, int16_t) {}

CombineProc procedure_for(int method, CombineForm form, uint16_t opacity)
{
    if (form == form_transparent_destination)
        return transparent_destination_procedure(method);
    const CombineFamily* family = canvas_family(method, opacity == full_opacity);
    return family ? family->procedures[form] : nullptr;
}

// Methods that nobody has defined go on with what was selected before, if anything was.
void select(CombineProc procedure)
{
    if (procedure)
        IRIP::float_combine_proc = procedure;
    else if (!IRIP::float_combine_proc)
        IRIP::float_combine_proc = RIP_fc_opacity_mask_flat;
}

CombineForm form_for(bool use_transparency, bool invert_transparency, bool mask_on, bool mask_inverted,
                     bool transparent_destination)
{
    const CombineForm masked = mask_on ? (mask_inverted ? form_inv : form_norm) : form_flat;
    if (!use_transparency)
        return mask_on ? CombineForm(masked - form_norm + form_norm_ignored) : form_flat_ignored;
    if (invert_transparency)
        return mask_on ? CombineForm(masked - form_norm + form_norm_inverted) : form_flat_inverted;
    return !mask_on && transparent_destination ? form_transparent_destination : masked;
}

} // namespace

void RIP_fc_dissolve_set_coords(int x, int y)
{
    dissolve_place = {x, y};
}

void IRIP::SetCombineCoordinates(int x, int y)
{
    if (set_combine_coords)
        set_combine_coords(x, y);
}

void IRIP::float_combine_setup(uint16_t opacity, bool show_transparency, int method, bool use_transparency,
                               bool invert_transparency, bool mask_on, bool mask_inverted, bool transparent_destination)
{
    float_combine_opacity = opacity;
    set_combine_coords = nullptr;
    if (opacity == 0) {
        float_combine_proc = leave_destination;
        return;
    }
    if (show_transparency && !transparent_destination) {
        float_combine_proc = opacity == full_opacity ? show_transparency_fully : show_transparency_partly;
        return;
    }
    if (method == dissolve_method)
        set_combine_coords = RIP_fc_dissolve_set_coords;
    select(procedure_for(
        method, form_for(use_transparency, invert_transparency, mask_on, mask_inverted, transparent_destination),
        opacity));
}

void IRIP::float_combine_setup_shapes(uint16_t opacity, int method)
{
    float_combine_opacity = opacity;
    set_combine_coords = method == dissolve_method ? RIP_fc_dissolve_set_coords : nullptr;
    if (opacity == 0)
        float_combine_proc = leave_destination;
    else
        select(procedure_for(method, form_flat, opacity));
}

void IRIP::SetAbsorbtionDensityTables(const int16_t* density_of_channel, const uint8_t* channel_of_density)
{
    density_tables = {density_of_channel, channel_of_density};
}
