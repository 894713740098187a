/*
 * Builds the draw information of a rep through a factory that can fail at a chosen request, and
 * measures what the resulting draws contain. Build runs a drawable and gives the caller ownership
 * of the result. Shown then visits the draws of a view mode, copies their buffers out through Fill
 * and FillIndices, and sums volume, line lengths by colour, triangles and points. Tests can so
 * compare results whatever topology, index width or batching was used.
 */
#pragma once

#include <gtest/gtest.h>
#include <map>

#include "Engine/VKLMath.h"
#include "batching/VisREIntermediateBatchBufferFactory.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vIVertexAssembly.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORSupportTypes.h"
#include "strategies/vStreamWriters.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"

// Builds draw information with a factory that may refuse, and reads what its draws show.

using Stream = vIDrawInfoStream;
using Indices = std::vector<uint32_t>;
inline constexpr uint32_t R = vRestartIndex;
inline constexpr int Shaded = QORViewFaces | QORViewEdges;

// Has options, and refuses one request.
struct Factory : vIDrawable::BufferFactory {
  explicit Factory(std::vector<FactoryPropertyOption> options = {}, int refused = -1)
      : options(options), countdown(refused) {}
  bool GetFactoryOption(FactoryPropertyOption option) const override {
    return std::ranges::count(options, option);
  }
  void AttachMemento(QORRep&, Memento*) override {}
  Memento* GetMemento() const override { return nullptr; }
  // The count is tested before it drops, so with 2 the first two requests pass, the third returns
  // null and later ones pass again. Starting at -1 it moves away from 0, and nothing is refused.
  // All four Create methods share the count; attaching streams does not use it.
  vIVertexAssembly* CreateAssembly() override { return countdown-- ? real.CreateAssembly() : nullptr; }
  Stream* CreateVertexBuffer(const VBDesc& layout) override {
    return countdown-- ? real.CreateVertexBuffer(layout) : nullptr;
  }
  Stream* CreateNamedVertexBuffer(const VBDesc& layout, const QORUnicodeString& name) override {
    return countdown-- ? real.CreateNamedVertexBuffer(layout, name) : nullptr;
  }
  Stream* CreateIndexBuffer(unsigned size, Stream::AttributeType type, VisRawBuffer* raw) override {
    return countdown-- ? real.CreateIndexBuffer(size, type, raw) : nullptr;
  }
  void SetAssemblyVertexBuffer(vIVertexAssembly* to, Stream* stream) override {
    real.SetAssemblyVertexBuffer(to, stream);
  }
  void SetAssemblyIndexBuffer(vIVertexAssembly* to, Stream* stream) override {
    real.SetAssemblyIndexBuffer(to, stream);
  }
  void AddAssemblyVertexBuffer(vIVertexAssembly* to, Stream* stream) override {
    real.AddAssemblyVertexBuffer(to, stream);
  }

  std::vector<FactoryPropertyOption> options;
  int countdown;
  VisREIntermediateBatchBufferFactory real{{}, false};
};

// These objects end through Destroy rather than delete. A unique_ptr does not call its deleter for
// null.
struct Destroyer {
  void operator()(auto* object) const { object->Destroy(); }
};
template <class T>
using Own = std::unique_ptr<T, Destroyer>;

template <class Drawable>
Own<vDrawInformation> Build(QORRep& rep, Factory&& factory = Factory()) {
  vDrawInformation* info = nullptr;
  const Held<Drawable> drawable(new Drawable);
  const HRESULT result =
      drawable->ComputeDrawInfoWithFactory(rep, 0, info, factory, vIDrawable::KeptByCaller, nullptr);
  // Success and a result must go together: a failed build may not leave an information behind, nor
  // a good one return null.
  EXPECT_EQ(result == S_OK, info != nullptr);
  return Own<vDrawInformation>(info);
}

// Into exactly its size, between words that must stay.
template <class Word>
std::vector<Word> Fill(Stream& stream, unsigned base = 0) {
  const size_t words = stream.GetCount() * stream.GetVBDesc().GetStride() / sizeof(Word);
  std::vector<Word> all(words + 2, std::bit_cast<Word>(R));
  // The offset and the end are both in bytes from the start of the memory, so the stream may write
  // from the second word up to the last but one.
  stream.CopyBufferData(all.data(), sizeof(Word), (words + 1) * sizeof(Word), base, nullptr);
  // The and of both guards equals R only while neither has lost a bit of it.
  EXPECT_EQ(std::bit_cast<uint32_t>(all.front()) & std::bit_cast<uint32_t>(all.back()), R);
  return {all.begin() + 1, all.end() - 1};
}

// Of any width.
inline Indices FillIndices(Stream& stream, unsigned base) {
  if (stream.GetVBDesc().GetStride() == sizeof(uint32_t)) return Fill<uint32_t>(stream, base);
  const bool isByte = stream.GetVBDesc().GetStride() == 1;
  std::vector<uint8_t> bytes(stream.GetCount() * stream.GetVBDesc().GetStride(), 0xFF);
  // The base is left at 0 here and added below, since a sum such as 200 + 1000 does not fit into a
  // byte.
  stream.CopyBufferData(bytes.data(), 0, bytes.size(), 0, nullptr);
  Indices indices;
  for (size_t i = 0; i < bytes.size(); i += isByte ? 1 : 2) {
    // Two bytes are put together low byte first: 0x34, 0x12 gives 0x1234.
    const uint32_t index = isByte ? bytes[i] : bytes[i] | bytes[i + 1] << 8;
    // The widest value of the type marks a restart. It becomes R without the base, so callers need
    // to know just one mark.
    indices.push_back(index == (isByte ? 0xFFu : 0xFFFFu) ? R : index + base);
  }
  return indices;
}

// What the draws of a view mode show.
struct Shown {
  Shown(const vDrawInformation& info, int viewMode, float sag = 0) {
    vImplDrawableUtils::ForEachDraw(info, viewMode, sag, [&](const DrawRecord& draw, auto& look) {
      Add(*info.GetVertexAssembly(draw.range.assembly), draw.range, look.attributes.GetSecondWord());
      ++draws;
    });
  }
  // Relies on each vertex starting with its position as three floats.
  void Add(const vIVertexAssembly& assembly, const vIndexBufferRange& range, uint32_t color) {
    // Added by the copy and taken off again below, which shows that the base reaches every index
    // used. An index without it would wrap around and fail in at().
    constexpr unsigned Base = 1000;
    const std::vector<float> floats = Fill<float>(*assembly.GetVertexBuffer());
    const size_t stride = assembly.GetVertexBuffer()->GetVBDesc().GetStride() / sizeof(float);
    const Indices indices =
        assembly.GetIndexBuffer() ? FillIndices(*assembly.GetIndexBuffer(), Base) : Indices();
    // The vertices since the last restart. Clearing it keeps lines and triangles from reaching
    // across a restart.
    std::vector<VKL::vTVec3<double>> run;
    for (uint32_t i = range.first; i < range.first + range.count; ++i) {
      if (!indices.empty() && indices.at(i) == R) {
        run.clear();
        continue;
      }
      // Without an index buffer, the range counts vertices directly.
      const size_t at = (indices.empty() ? i : indices[i] - Base) * stride;
      run.emplace_back(floats.at(at), floats.at(at + 1), floats.at(at + 2));
      const size_t n = run.size();
      const auto topology = range.primitive;
      points += topology == vTopology_Points;
      // Separate lines end at each second vertex, while a strip adds a segment with each vertex
      // after the first.
      if (topology == vTopology_Lines
              ? n % 2 == 0
              : (topology == vTopology_LineStrip || topology == vTopology_LineStrips) && n > 1)
        lengths[color] +=
            std::hypot(run[n - 1].x - run[n - 2].x, run[n - 1].y - run[n - 2].y, run[n - 1].z - run[n - 2].z);
      const bool isStrip = topology == vTopology_TriangleStrip || topology == vTopology_TriangleStrips;
      if (topology == vTopology_Triangles ? n % 3 == 0 : isStrip && n > 2) {
        const auto &a = run[n - 3], &b = run[n - 2], &c = run[n - 1];
        // A sixth of the determinant is the signed volume of the tetrahedron between the triangle
        // and the origin. Over a closed surface these add up to the enclosed volume, wherever the
        // origin lies.
        const double determinant =
            a.x * (b.y * c.z - b.z * c.y) + a.y * (b.z * c.x - b.x * c.z) + a.z * (b.x * c.y - b.y * c.x);
        // The winding of a strip alternates: the triangle that ends at vertex 3 counts as it is,
        // the one at vertex 4 with its sign turned.
        volume += (isStrip && n % 2 == 0 ? -1 : 1) * determinant / 6;
        ++triangles;
      }
    }
  }

  double volume = 0;
  std::map<uint32_t, double> lengths;  // by colour
  int triangles = 0, points = 0, draws = 0;
};

inline void ForceCompiledPath(Stage& stage, bool on) {
  l_QORSupport& letter = stage.GetSupport().GetLetter();
  // Changes one flag in a copy and writes the whole back, so the other settings keep their values.
  VisQualityData quality = letter.GetCurrentQuality(true);
  quality.ForceCompiledPath = on;
  letter.ModifyQuality(VisQuality::Static, quality);
}
