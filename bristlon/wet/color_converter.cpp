#include "bristlon/wet/color_converter.h"

#include "platform/renderer/density_tables.h"

const int16_t* ColorConverter::m_atab;
const uint8_t* ColorConverter::m_dtab;

void ColorConverter::Initialize()
{
    m_atab = getAbsorptionTable();
    m_dtab = getDensityTable();
}
