/*
 * Sends scenes through the exchange format in memory, reads them back and measures them. ToStream
 * and FromStream use one stream, FromEntries hands over the manifest and its blocks separately,
 * and StreamOf wraps a manifest written by hand. Measure reduces a scene to area, volume and
 * length, so scenes can be compared whatever reps they consist of. The readers capture standard
 * output, and GoogleTest allows one such capture at a time, so a caller must end its own first.
 */
#pragma once

#include <cstring>
#include <gtest/gtest.h>
#include <memory>
#include <span>
#include <string>

#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
#include "exchange/StrovContainer.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DBagRep.h"
#include "surfacic/QORSurfacicRep.h"

struct RepDestroyer {
  void operator()(QORRep* rep) const { rep->Destroy(); }
};
using Scene = std::unique_ptr<QORRep, RepDestroyer>;

// Keeps what the reader prints, such as the sections that a small scene lacks, off the screen.
struct Printed {
  Printed() { testing::internal::CaptureStdout(); }
  ~Printed() { Take(); }
  // The flag is cleared on the first call, so the capture ends once; later calls, such as the
  // destructor's, give an empty string.
  std::string Take() { return std::exchange(_isOpen, false) ? testing::internal::GetCapturedStdout() : ""; }

 private:
  bool _isOpen = true;
};

inline std::string ToStream(QORRep* root, const QORStrovExportSettings& settings = {},
                            QORSupport* support = nullptr) {
  char* bytes = nullptr;
  uint64_t size = 0;
  EXPECT_EQ(QORExportToStrov().Export(root, support, settings, bytes, size), S_OK);
  // The bytes may contain zeros, so the size goes along. The caller owns the buffer and frees it
  // after the copy.
  std::string stream(bytes, size);
  ::operator delete(bytes);
  return stream;
}

// The result of Open is not checked: if it sets no root, the scene is null.
inline Scene FromStream(const std::string& stream, std::string* printed = nullptr) {
  Printed output;
  QORRep* root = nullptr;
  QORStrovReader().Open(stream.data(), stream.size(), root);
  if (printed) *printed = output.Take();
  return Scene(root);
}

// A package with one block, "b".
inline std::string StreamOf(const std::string& manifest, const std::string& bytes) {
  char* stream;
  uint64_t size;
  BuildStrovStreamBuffer(manifest, {{{"b", bytes.data(), bytes.size()}}}, stream, size);
  std::string copy(stream, size);
  ::operator delete(stream);
  return copy;
}

// The leaves below a rep, once for each path.
template <class Leaf>
std::vector<Leaf*> Leaves(QORRep& rep) {
  std::vector<Leaf*> leaves;
  // A rep of the wanted type ends the descent, even if it has children.
  if (auto* leaf = dynamic_cast<Leaf*>(&rep)) return {leaf};
  for (int i = 0; rep.GetChildren() && (*rep.GetChildren())[i]; ++i)
    std::ranges::copy(Leaves<Leaf>(*(*rep.GetChildren())[i]), back_inserter(leaves));
  return leaves;
}

// The same as separate entries.
inline Scene FromEntries(QORRep* root, const QORStrovExportSettings& settings,
                         std::string* manifest = nullptr) {
  char* text = nullptr;
  QORStrovBinaryBuffer* blocks = nullptr;
  uint32_t count = 0;
  EXPECT_EQ(QORExportToStrov().Export(root, settings, text, blocks, count), S_OK);
  if (!text) return nullptr;
  // The manifest is the first entry, hence count + 1 below.
  std::vector<QORUnicodeString> names{StrovManifestName};
  std::vector<const char*> entries{text};
  std::vector<uint64_t> sizes{std::strlen(text)};
  for (const auto& block : std::span(blocks, count))
    names.push_back(block.name), entries.push_back(block.data), sizes.push_back(block.size);
  QORRep* read = nullptr;
  {
    const Printed quiet;
    QORStrovReader().Open(names.data(), entries.data(), sizes.data(), count + 1, read);
  }
  if (manifest) *manifest = text;
  // The entries point into these buffers, so they are freed only after reading.
  for (const auto& block : std::span(blocks, count)) ::operator delete(block.data);
  delete[] blocks;
  delete[] text;
  return Scene(read);
}

// What a scene that was read holds in space, whatever its records are.
struct Truth {
  double area = 0, volume = 0, length = 0;
};

// The placement is a copy, so a bag's matrix reaches what is below it but not its siblings.
inline void Measure(QORRep& rep, QOR4x4Matrix placement, Truth& truth) {
  if (auto* bag = dynamic_cast<QOR3DBagRep*>(&rep)) {
    if (bag->GetMatrix()) placement = *bag->GetMatrix() * placement;
    for (int i = 0; QORRep* child = (*bag->GetChildren())[i]; ++i) Measure(*child, placement, truth);
  }
  auto* body = dynamic_cast<QORSurfacicRep*>(&rep);
  if (!body) return;
  const auto at = [&](const float* p) { return QORMathVector(placement * QORMathPoint(p[0], p[1], p[2])); };
  for (int f = 0; f < body->GeomNumberOfFaces(); ++f) {
    int allocated, floats, normalFloats, count, strips, fans;
    const float *points, *normals;
    const int *triangles, *unused;
    body->GeomFace(f)->GetReadOnly(&allocated, &points, &floats, &normals, &normalFloats, &triangles, &count,
                                   &unused, &strips, &unused, &unused, &fans, &unused);
    for (const int* t = triangles; t < triangles + 3 * count; t += 3) {
      const QORMathVector a = at(points + t[0]), normal = (at(points + t[1]) - a) ^ (at(points + t[2]) - a);
      truth.area += normal.Norm() / 2;
      // The signed volume between the triangle and the origin. Corners (1,0,0), (0,1,0) and
      // (0,0,1) give the normal (1,1,1) and so 1/6. Over a closed body the parts outside cancel
      // out.
      truth.volume += a * normal / 6;
    }
  }
  for (const QORGeomType type :
       {QORBoundaryEdge, QORInternalSharpeEdge, QORInternalSmoothEdge, QORWireEdge}) {
    for (int e = 0; e < body->GeomNumberOfElt(type); ++e) {
      const float* points;
      int count, kind;
      static_cast<QOR3DLineGP*>(body->GeomElt(type, e))->GetReadOnly(&points, &count, &kind);
      // Points count in pairs: four give the segments 0 to 1 and 2 to 3.
      for (int i = 0; i + 1 < count; i += 2)
        truth.length += (at(points + 3 * i + 3) - at(points + 3 * i)).Norm();
    }
  }
}

// A null scene measures zero.
inline Truth Measure(const Scene& scene) {
  Truth truth;
  if (scene) Measure(*scene, {}, truth);
  return truth;
}
