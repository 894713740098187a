// Imports generated cities, beside a bare walk of the same file and, where it is installed, libcitygml.
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>
#include <unistd.h>

#include "System/QORUnicodeString.h"
#include "System/QORXMLPullReader.h"
#include "scenegraph/QORSceneGraphImpl.h"
#ifdef HALVORN_HAS_CITYGML
#include <citygml/citygml.h>
#include <citygml/citymodel.h>
#endif

namespace {

// The last building is closed only if polygonsInBuilding divides polygons, as both values in main
// do: 10, and the number of polygons itself.
void WriteCity(const std::string& path, int polygons, int polygonsInBuilding) {
  std::ofstream file(path);
  file << R"(<CityModel xmlns="http://www.opengis.net/citygml/2.0" xmlns:gml="http://www.opengis.net/gml" )"
       << R"(xmlns:bldg="http://www.opengis.net/citygml/building/2.0">)" << std::fixed;
  // With std::fixed this counts decimals. Three are enough to write steps of 3.125 exactly.
  file.precision(3);
  for (int i = 0; i < polygons; ++i) {
    if (i % polygonsInBuilding == 0)
      file << "<cityObjectMember><bldg:Building gml:id=\"b" << i
           << "\"><bldg:lod2MultiSurface><gml:MultiSurface>\n";
    file << "<gml:surfaceMember><gml:Polygon gml:id=\"p" << i
         << "\"><gml:exterior><gml:LinearRing><gml:posList>";
    // A row holds 1000 polygons, and i / 1000 is a whole division: polygon 2001 gets x =
    // 458003.125 and y = 5438006.25.
    const double x = 458000 + i % 1000 * 3.125, y = 5438000 + i / 1000 * 3.125;
    // Bit 0 of a corner moves it 3 along x, bit 1 lifts it by 2. The order 0, 1, 3, 2 goes round
    // an upright rectangle, and the last 0 closes the ring.
    for (const int corner : {0, 1, 3, 2, 0})
      file << x + (corner & 1) * 3 << ' ' << y << ' ' << 112.5 + (corner & 2) << ' ';
    file << "</gml:posList></gml:LinearRing></gml:exterior></gml:Polygon></gml:surfaceMember>\n";
    if ((i + 1) % polygonsInBuilding == 0)
      file << "</gml:MultiSurface></bldg:lod2MultiSurface></bldg:Building></cityObjectMember>\n";
  }
  file << "</CityModel>\n";
}

double Measure(auto work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

}  // namespace

int main() {
  // The process id keeps runs at the same time from writing to one file.
  const std::string path =
      std::filesystem::temp_directory_path() / ("city-" + std::to_string(getpid()) + ".gml");
  std::puts("polygons  a building  µs a polygon  import / walk  libcitygml / walk");
  for (const int polygons : {10000, 500000}) {
    for (const int polygonsInBuilding : {10, polygons}) {
      WriteCity(path, polygons, polygonsInBuilding);
      const double walk = Measure([&] {
        QORXMLPullReader reader(path.c_str());
        // Next does the reading and sets the event, so the loop needs no body. It ends at the end
        // of the document or at the first failure.
        for (int event = 0; event != QORXMLPullReader::endOfDocument && SUCCEEDED(reader.Next(event));)
          continue;
      });
      // Each case imports into a graph of its own, so that none adds to the city of the one
      // before.
      QORSceneGraphImpl graph;
      HRESULT result = E_FAIL;
      const double import = Measure([&] { result = graph.ImportFromFile(path.c_str()); });
      if (FAILED(result)) return 1;
      std::printf("%8d  %10d  %12.2f  %13.2f", polygons, polygonsInBuilding, import * 1e6 / polygons,
                  import / walk);
#ifdef HALVORN_HAS_CITYGML
      // Declared outside the lambda, so that taking the model apart falls outside the measurement.
      std::shared_ptr<const citygml::CityModel> city;
      std::printf("  %17.2f", Measure([&] { city = citygml::load(path, {}); }) / walk);
#endif
      std::puts("");
    }
  }
  std::filesystem::remove(path);
}
