#pragma once

#include <string>

// One scene on each road from the graph to the picture, which look alike: display lists, draw information,
// the engine, and the engine with a batched assembly. Writes four PNG files into the folder; false when that
// fails.
bool DrawRoads(const std::string& folder);
