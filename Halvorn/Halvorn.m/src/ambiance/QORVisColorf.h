#pragma once

// Colour with components from 0 to 1.
struct QORVisColorf {
  float red = 0;
  float green = 0;
  float blue = 0;
  float alpha = 1;

  friend bool operator==(const QORVisColorf&, const QORVisColorf&) = default;
};
