#pragma once

// Measuring of commands; the service is not part of this platform, so it never monitors.
class QORCGAMeasure {
 public:
  static constexpr int IsMonitoring() { return 0; }
};
