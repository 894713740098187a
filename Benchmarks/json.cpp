// Reads one generated manifest of 50 MB with our reader and with nlohmann/json.
#include <benchmark/benchmark.h>
#include <cstdio>
#include <nlohmann/json.hpp>
#include <string>

#include "Engine/VisJSON.h"

namespace {

// Parts with a matrix, a material and a binary range each, as exported scenes have them.
std::string MakeManifest(size_t size) {
  std::string text = R"({"header": {"version": "4.0", "content": "model"}, "nodes": [)";
  // A fixed start makes the text the same in each run, so results can be compared.
  uint32_t random = 1;
  const auto number = [&](const char* format, double scale) {
    // Unsigned arithmetic wraps modulo 2^32. The first value is 1015568748, which a scale of 1e-7
    // and seven digits turn into 101.5569.
    random = random * 1664525u + 1013904223u;
    char buffer[40];
    std::snprintf(buffer, sizeof(buffer), format, random * scale);
    text += buffer;
  };
  // The length is checked between parts, so the text ends with a whole part and may exceed the
  // wanted size a little.
  for (int part = 0; text.size() < size; ++part) {
    const std::string id = std::to_string(part);
    if (part > 0) text += ",\n";
    // In a raw string the backslashes reach the text, so readers have escaped quotes to resolve in
    // each name.
    text += R"({"id": )" + id + R"(, "name": "Bracket assembly \"left\" )" + id +
            R"(", "visible": true, "matrix": [)";
    for (int i = 0; i < 12; ++i) {
      if (i > 0) text += ", ";
      number("%.7g", 1e-7);
    }
    // Names repeat after 977 parts: part 977 has material_0 again.
    text += R"(], "material": "material_)" + std::to_string(part % 977) +
            R"(", "color": [0.5, 0.25, 1.0], "mesh": {)";
    text += R"("uri": "Binary_)" + id + R"(", "byteOffset": )";
    number("%.0f", 1);
    text += R"(, "byteLength": )";
    number("%.0f", 1e-3);
    text += R"(, "parent": null}})";
  }
  return text + "]}";
}

const std::string& Manifest() {
  // Built once, on the first call, and then shared by all benchmarks.
  static const std::string text = MakeManifest(50 << 20);
  return text;
}

void ReadVisJSON(benchmark::State& state) {
  // Builds the text before the loop, so that the first iteration does not pay for it.
  Manifest();
  for (auto _ : state) {
    VisJSONValue value;
    if (!VisJSONReader::Parse(Manifest(), value)) state.SkipWithError("not read");
    // The value dies at the end of each iteration, so taking it apart is timed too, as it is for
    // the other reader.
    benchmark::DoNotOptimize(value);
  }
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * Manifest().size()));
}
BENCHMARK(ReadVisJSON)->Unit(benchmark::kMillisecond);

void ReadNlohmann(benchmark::State& state) {
  Manifest();
  for (auto _ : state) {
    nlohmann::json value = nlohmann::json::parse(Manifest());
    benchmark::DoNotOptimize(value);
  }
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * Manifest().size()));
}
BENCHMARK(ReadNlohmann)->Unit(benchmark::kMillisecond);

void WriteVisJSON(benchmark::State& state) {
  VisJSONValue value;
  VisJSONReader::Parse(Manifest(), value);
  size_t size = 0;
  for (auto _ : state) size += VisCompactJSONWriter::Write(value).size();
  // Counts the bytes written, since compact output is not as long as the manifest.
  state.SetBytesProcessed(static_cast<int64_t>(size));
}
BENCHMARK(WriteVisJSON)->Unit(benchmark::kMillisecond);

void WriteNlohmann(benchmark::State& state) {
  const nlohmann::json value = nlohmann::json::parse(Manifest());
  size_t size = 0;
  for (auto _ : state) size += value.dump().size();
  state.SetBytesProcessed(static_cast<int64_t>(size));
}
BENCHMARK(WriteNlohmann)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
