#pragma once

#include <string>

// A pipe run with flanges and a valve, of which no face is tessellated by hand: pipes.png.
bool DrawPipes(const std::string& folder);
