#pragma once

#include <string>

// A picture of the city model in a CityGML file, from above its south-west.
bool DrawCity(const std::string& file, const std::string& picture);
