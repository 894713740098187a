/*
 * Turns the draw information of a rep into buffers in the document and pieces for the caller.
 * Write gets a drawable under the culling mutex, computes one draw information at a time and lets
 * a Job sort its draws by instance buffer and assembly. WritePiece then writes the vertices once
 * for each set of streams, and WriteAssembly turns the draws into plain lists of indices into
 * them. Members such as _bytes, _indices, _lists and _buffers are scratch space shared by these
 * steps, so the steps must run in order and a writer can't serve two threads at once.
 */
#include "exchange/StrovGeometryWriter.h"

#include <cstring>
#include <mutex>
#include <numeric>
#include <set>

#include "System/QORNewOrThrow.h"
#include "base/QORVizStaticCodeExtension.h"
#include "batching/VisREIntermediateBatchBufferFactory.h"
#include "culling/QORCullingRender.h"
#include "drawables/vCustomRepGPKindVisitor.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vDrawableData.h"
#include "drawinfo/vGPSetSupportVisitor.h"
#include "drawinfo/vIDrawInfoStreamBaseAdaptor.h"
#include "drawinfo/vIVertexAssembly.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "exchange/StrovVertexCodes.h"
#include "geometry/QORPlace.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "primitives/QORMadePrimitives.h"
#include "primitives/VisInstanceRun.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QORRepGeometry.h"
#include "surfacic/QOR3DGeomRep.h"

using namespace strov;
using Stream = vIDrawInfoStream;

namespace {

constexpr uint32_t ShadedWithEdges = 11;  // the view mode whose draws are written
constexpr uint32_t Restart = UINT32_MAX;

// By vPrimitiveTopology.
constexpr DrawMode drawModes[] = {Points, Lines, Lines, Triangles, Triangles, Triangles, Lines, Points};

// Deleter for the unique pointers in Write, as these objects end through their own Destroy.
struct Destroyer {
  void operator()(vDrawInformation* info) const { info->Destroy(); }
  // Data that observes reps leaves them as it ends, and frames look through their observers.
  void operator()(vDrawableData* data) const {
    const std::lock_guard lock(QORCullingRender::GetCullingMutex());
    data->Destroy();
  }
};

// One attribute in the bytes of its stream.
struct Values {
  // Points into the bytes without copying them, so they must neither change nor go away while this
  // is in use. A stride of 0 means that the elements are packed. Types other than float and double
  // leave the count at 0 and thus read as zeros.
  Values(const Stream::AttributeDesc& attribute, const std::vector<char>& bytes)
      : data(bytes.data() + attribute.offset),
        stride(attribute.stride ? attribute.stride : attribute.GetSize()),
        components(std::min<int>(attribute.count, 3)),
        isDouble(attribute.type == Stream::eDouble) {
    // Counts the elements that lie wholly within the bytes. Twelve bytes at offset 0 with a stride
    // of 32 in a stream of 76 give (76 - 12) / 32 + 1 = 3, though the third has no full stride
    // behind it.
    const size_t end = attribute.offset + size_t{attribute.GetSize()};
    if ((isDouble || attribute.type == Stream::eFloat) && stride > 0 && end <= bytes.size())
      count = (bytes.size() - end) / stride + 1;
  }

  // Zeros for what is missing.
  Float3 operator[](size_t vertex) const {
    Float3 value{};
    if (vertex >= count) return value;
    // Three floats are copied at once. The loop below handles doubles, which are narrowed, and
    // shorter attributes, whose remaining components stay 0.
    if (!isDouble && components == 3) return std::memcpy(&value, data + vertex * stride, sizeof value), value;
    for (int c = 0; c < components; ++c) {
      double wide;
      if (isDouble)
        std::memcpy(&wide, data + vertex * stride + c * sizeof wide, sizeof wide),
            value[c] = static_cast<float>(wide);
      else
        std::memcpy(&value[c], data + vertex * stride + c * sizeof(float), sizeof(float));
    }
    return value;
  }

  const char* data;
  size_t stride, count = 0;
  int components;
  bool isDouble;
};

// Null stands for a buffer that is written already.
void Encode(const Values& values, size_t count, char* out, auto code) {
  for (size_t v = 0; out && v < count; ++v) {
    const auto element = code(values[v]);
    // Elements are packed by their own size, so the code must return three components of the
    // buffer's format; WriteStream reserves just that much. The copy by bytes makes no demand on
    // alignment.
    std::memcpy(out + v * sizeof element, &element, sizeof element);
  }
}

// The cube around the sphere, or the box of the vertices where that doesn't hold them.
void ChooseBox(const Values& positions, size_t count, const QOR3DBoundingSphere& sphere,
               QORStrovBounds& box) {
  // Starts inside out, so that the first usable vertex sets both ends and an axis without any can
  // be told by min > max.
  Float3 min{INFINITY, INFINITY, INFINITY}, max{-INFINITY, -INFINITY, -INFINITY};
  for (size_t v = 0; v < count; ++v) {
    const Float3 p = positions[v];
    if (!QORIsPlace(p.data())) continue;
    for (int a = 0; a < 3; ++a) min[a] = std::min(min[a], p[a]), max[a] = std::max(max[a], p[a]);
  }
  const Float3 center{sphere.GetCenter().x, sphere.GetCenter().y, sphere.GetCenter().z};
  // A sphere that is empty, infinite or of the special containing kind says nothing about the
  // extent, so the vertices decide.
  bool holds = !sphere.IsEmpty() && !sphere.IsInfinite() && !sphere.IsContain();
  for (int a = 0; a < 3; ++a) {
    if (min[a] > max[a]) min[a] = max[a] = 0;
    // Widened by 1%: radius 10 around 0 gives -10.1 to 10.1. A vertex at 10.05 still fits, while
    // one at 10.2 switches all three axes to the box of the vertices.
    box.m_BoxMin[a] = center[a] - 1.01f * sphere.GetRadius();
    box.m_BoxMax[a] = center[a] + 1.01f * sphere.GetRadius();
    holds &= box.m_BoxMin[a] <= min[a] && max[a] <= box.m_BoxMax[a];
  }
  if (!holds) box.m_BoxMin = min, box.m_BoxMax = max;
}

// Vertices that are infinitely far away or no number, if there are any.
void NoteLost(const Values& positions, size_t count, std::vector<bool>& isLost) {
  for (size_t v = 0; v < count; ++v) {
    if (QORIsPlace(positions[v].data())) continue;
    // Sized at the first lost vertex, so an empty vector means that there are none; further calls
    // change nothing about the size.
    isLost.resize(count);
    isLost[v] = true;
  }
}

// -1 for one that documents don't hold. Slot 0 is the main stream.
int AttributeOf(Stream::AttributeRole role, int slot) {
  // Slot 2 holds the second texture coordinates, and the other slots the first. All other roles
  // count in the main stream alone.
  if (role == Stream::eUV) return slot == 2 ? eUV1 : eUV0;
  if (slot != 0) return -1;
  return role == Stream::ePosition   ? ePosition
         : role == Stream::eNormal   ? eNormal
         : role == Stream::eTangent  ? eTangent
         : role == Stream::eBiNormal ? eBinormal
                                     : -1;
}

void Fill(Stream& stream, std::vector<char>& bytes) {
  // Zeroed first, so bytes that the copy doesn't deliver are defined. The cast relies on the
  // stream being a vIDrawInfoStreamBaseAdaptor, which isn't checked.
  bytes.assign(static_cast<vIDrawInfoStreamBaseAdaptor&>(stream).GetSizeInBytes(), 0);
  stream.CopyBufferData(bytes.data(), 0, bytes.size(), 0, nullptr);
}

// Appends the triangles or segments of a run. An index that is no vertex ends a strip.
void Expand(std::span<const uint32_t> run, vPrimitiveTopology topology, uint32_t vertexCount,
            std::vector<uint32_t>& lists) {
  const size_t corners = drawModes[topology] == Triangles ? 3 : 2;
  const bool isList = topology == vTopology_Triangles || topology == vTopology_Lines;
  // A list whose indices are all vertices is copied as it stands, less an incomplete end: of 8
  // triangle indices, 6 are taken.
  if (isList && !run.empty() && std::ranges::max(run) < vertexCount) {
    lists.insert(lists.end(), run.begin(), run.end() - run.size() % corners);
    return;
  }
  size_t length = 0;
  for (size_t i = 0; i < run.size(); ++i) {
    // Counts the valid indices in a row. An invalid one, such as a restart mark, sets it back to
    // 0, so no primitive reaches across the gap.
    length = run[i] < vertexCount ? length + 1 : 0;
    // In a list, primitives end just at multiples of the corner count, measured from the start of
    // the run. One bad index therefore costs its own primitive and doesn't shift those behind it.
    if (length < corners || (isList && (i + 1) % corners != 0)) continue;
    const uint32_t* c = &run[i + 1 - corners];
    if (corners == 2) {
      lists.insert(lists.end(), {c[0], c[1]});
    } else if (c[0] != c[1] && c[1] != c[2] && c[0] != c[2]) {
      // Every other triangle of a strip runs the opposite way round and has its first two corners
      // swapped. The strip 0 1 2 3 gives 0 1 2 and then 2 1 3.
      const bool isTurned = !isList && length % 2 == 0;
      lists.insert(lists.end(), {c[isTurned], c[!isTurned], c[2]});
    }
  }
}

// Triangles or segments, behind the first ones, by their corners.
void LeaveOut(size_t first, size_t corners, std::vector<uint32_t>& lists, auto isUnwanted) {
  // Closes the gaps in place, the write position never passing the read position. What lies behind
  // the first index must be whole primitives, as Expand leaves it.
  size_t kept = first;
  for (size_t i = first; i < lists.size(); i += corners) {
    if (isUnwanted(std::span(lists).subspan(i, corners))) continue;
    std::copy_n(&lists[i], corners, &lists[kept]);
    kept += corners;
  }
  lists.resize(kept);
}

// Whether its vertices lie where they are seen. Those of symbols that keep their size don't. Skins are
// written in their rest pose.
bool IsInPlace(const vIVertexAssembly& assembly) {
  constexpr uint16_t symbols =
      1 << vShader_FixedSize | 1 << vShader_Arrow | 1 << vShader_ArrowText | 1 << vShader_Label;
  return !(assembly.GetShaderOptionsFlags() & symbols);
}

// The buffer and the number of the places where a draw is repeated.
using Instances = std::pair<VisRawBuffer*, uint32_t>;

// Draws from other pools, with an index out of range or without an instance buffer, all get the
// empty pair, which stands for being drawn once.
Instances InstancesOf(const DrawRecord& draw, const vDrawInformation& info) {
  const vGfxAttribSGXa* look =
      draw.GetPool() == DrawRecord::SGXaPool && draw.GetPoolIndex() < info.GetPoolSize(DrawRecord::SGXaPool)
          ? info.GetSGXaAttrib(draw.GetPoolIndex())
          : nullptr;
  return look && look->instanceBuffer ? Instances(look->instanceBuffer, look->instanceCount) : Instances();
}

// An empty result has two meanings: no instance buffer, or one that couldn't be read. Write tells
// them apart by the pointer. Instances for which Place returns false are skipped, so there may be
// fewer places than the count says.
std::vector<QOR4x4Matrix> PlacesOf(const Instances& instances) {
  std::vector<QOR4x4Matrix> places;
  VisInstanceRun run;
  if (!instances.first || !run.Read(*instances.first, instances.second)) return places;
  for (unsigned i = 0; i < instances.second; ++i) {
    if (QOR4x4Matrix place; run.Place(i, place)) places.push_back(place);
  }
  return places;
}

// Primitives that are missing or have a show mode set don't count. A single other one that is
// neither supported faces nor lines makes Write report the rep as incomplete.
bool HoldsOnlyFacesAndLines(const QOR3DCustomRep& rep) {
  for (int i = 0; i < rep.GetGPSize(); ++i) {
    QORGraphicAttributeSet attributes;
    rep.GetAttribut(i, attributes);
    const QORGraphicPrimitive* const gp = rep.GetGP(i);
    if (!gp || attributes.GetShowMode()) continue;
    vCustomRepGPKindVisitor kind;
    gp->Visit(kind);
    if (!vGPSetSupportVisitor::Supports(*gp) ||
        (kind.GetKind() != kind.Faces && kind.GetKind() != kind.Lines))
      return false;
  }
  return true;
}

// Whether draw information leaves out a primitive that shows as others do.
bool NeedsStandIn(const QOR3DCustomRep& rep) {
  return std::ranges::any_of(rep.GetSlots(), [](const QORGPSlot& slot) {
    return !QORIsReadable(*slot.gp) && !vGPSetSupportVisitor::Supports(*slot.gp) &&
           !QORListShown(*slot.gp).empty();
  });
}

// The same faces and lines, for what has no drawable. Null without any.
QORHolder<QOR3DCustomRep> MakeStandIn(QOR3DRep& rep, bool& isWhole) {
  const QORRepGeometry shown(rep);
  QORHolder<QOR3DCustomRep> standIn(shown.GetCount() ? QOROrThrow(QOR3DCustomRep::CreateRep()) : nullptr);
  if (!standIn) return {};
  for (size_t i = 0; i < shown.GetCount(); ++i) {
    QORHolder<QORGraphicPrimitive> gp = shown.GetPrimitive(i);
    const QORGraphicAttributeSet look = shown.GetLook(i);
    if (gp && QORIsReadable(*gp))
      standIn->AddGP(gp.release(), look);
    else if (!look.GetShowMode())
      isWhole = false;
  }
  standIn->SetGraphicAttributeSet(rep.GetRepGAS());
  standIn->SetBoundingElement(rep.GetBoundingElement());
  return standIn;
}

StrovLook LookOf(const DrawRecord& draw, const vDrawInformation& info, const QORRep& rep) {
  const vImplDrawableUtils::Look look = vImplDrawableUtils::GetLook(info, draw, rep.GetRepGAS());
  StrovLook copy{vGfxAttribMat(look.attributes, const_cast<VisMaterialApplication*>(look.material)),
                 (draw.flags & DrawRecord::ImposedColor) != 0, (draw.flags & DrawRecord::AssemblyColor) != 0,
                 (draw.flags & DrawRecord::PartMaterial) != 0};
  // The decals are copied into the look's own vector, because the looks are handed out with the
  // pieces while the draw information ends with each round in Write.
  copy.decals.assign(look.decals.begin(), look.decals.end());
  return copy;
}

}  // namespace

// A material of a part is combined with the one from above, otherwise the rule for faces chooses
// between the two. FindNamed asks the same question, so texture coordinates follow the material
// that is really used.
const VisMaterialApplication* StrovLook::ChooseMaterial(SerializerCtx& context,
                                                        const VisMaterialApplication* above) const {
  return isOfPart ? context.CombineMaterials(GetMaterial(), above)
                  : VisMaterialApplication::ChooseForFace(GetMaterial(), above);
}

// The draw information of one piece.
struct StrovGeometryWriter::Job {
  Job(SerializerCtx& context, const vDrawInformation& info, const QORRep& rep, bool batch,
      const QORUnicodeString& lightMapSet, const VisMaterialApplication* above)
      : context(context), info(info), rep(rep), above(above), lightMapSet(lightMapSet) {
    // With size classes every level of detail is written, otherwise just level 0. The maximum of 1
    // makes sure that a header without a level count is still read once.
    const bool takesAllLevels = info.GetLODMode() == vDrawInformation::SizeClasses;
    for (unsigned cursor = 0; const LODListHeader* header = info.NextDraw(cursor, ShadedWithEdges);)
      for (unsigned level = 0; level < (takesAllLevels ? std::max(header->lodCount, 1u) : 1); ++level)
        for (const DrawRecord& draw : header->GetPackedRecord(level)->GetDraws()) {
          // Also guards the table: topologies it doesn't know are dropped here, so later steps
          // index drawModes without checking again.
          if (draw.range.primitive >= std::size(drawModes) || drawModes[draw.range.primitive] == Points)
            continue;
          const StrovLook look = LookOf(draw, info, rep);
          if (look.gas.Has(QORGraphicAttributeSet::Hidden)) continue;
          DrawsOf(InstancesOf(draw, info))[draw.range.assembly].push_back(draw);
          if (firstNamed.IsNull()) firstNamed = FindNamed(draw, look);
        }
    // Notes where faces and edges begin, so that draws can be split into primitives. For a batch
    // the set stays empty, and each stretch of a draw counts as one primitive.
    for (uint32_t type = Face; !batch && type <= WireEdge; ++type) {
      const vIndexBufferRange *ranges, *second;
      for (unsigned i = 0, count = info.GetGPMap(type, ranges, second); i < count; ++i)
        starts.emplace(ranges[i].assembly, ranges[i].primitive, ranges[i].first);
    }
  }

  Draws& DrawsOf(const Instances& instances) {
    // The new number is the size before the push, hence the place of the new entry. The returned
    // reference holds until another entry is added, so it is to be used at once.
    const auto [place, isNew] = places.try_emplace(instances, draws.size());
    if (isNew) draws.push_back({instances, {}});
    return draws[place->second].second;
  }

  // Where the face or edge ends that begins at this index of a draw.
  size_t EndOfPrimitive(const vIndexBufferRange& range, size_t first) const {
    const size_t end = size_t{range.first} + range.count;
    if (range.primitive == vTopology_LineStrip || range.primitive == vTopology_TriangleStrip) return end;
    // The starts are ordered by assembly, topology and index, so the next one counts just if it
    // lies in the same assembly and topology before the end. With starts at 0, 30 and 90 in a draw
    // of 120 indices, the primitives end at 30, 90 and 120.
    const auto next = starts.upper_bound({range.assembly, range.primitive, first});
    return next != starts.end() && *next < Start(range.assembly, range.primitive, end) ? std::get<2>(*next)
                                                                                       : end;
  }

  // The texture coordinates that the material of a face names.
  QORUnicodeString FindNamed(const DrawRecord& draw, const StrovLook& look) const {
    return drawModes[draw.range.primitive] == Triangles
               ? SerializerCtx::FindOwnSet(look.ChooseMaterial(context, above), lightMapSet)
               : QORUnicodeString();
  }

  // Without a light map, what names none goes with the first that names one.
  QORUnicodeString SetOf(const DrawRecord& draw) const {
    // No material names a set, so the looks needn't be worked out again for each draw.
    if (firstNamed.IsNull()) return {};
    const QORUnicodeString named = FindNamed(draw, LookOf(draw, info, rep));
    return named.IsNull() && lightMapSet.IsNull() ? firstNamed : named;
  }

  // Slot 0 is the main stream, slot 1 the first coordinates and slot 2 the second. Without a light
  // map, slot 1 takes the default set and slot 2 the named one, or the last other set if none is
  // named. With a light map, slot 2 belongs to it and slot 1 takes the material's own set, or else
  // the default.
  Streams StreamsOf(const vIVertexAssembly& assembly, const QORUnicodeString& named) const {
    const bool isLit = !lightMapSet.IsNull();
    const QORUnicodeString& second = isLit ? lightMapSet : named;
    Streams streams{assembly.GetVertexBuffer()};
    Stream *usual = nullptr, *own = nullptr;
    QORUnicodeString name;
    for (unsigned i = 0; Stream* stream = assembly.GetNamedVertexBuffer(i, name); ++i) {
      const bool isUsual = name == QORVisTextureCoordinateSet::s_DefaultTCSet;
      if (isUsual) usual = stream;
      if (isLit && name == named) own = stream;
      if (name == second || (second.IsNull() && !isUsual)) streams[2] = stream;
    }
    streams[1] = own ? own : usual;
    // Default coordinates may lie among the vertices.
    if (!streams[2] && !second.IsNull()) streams[2] = usual ? usual : streams[0];
    return streams;
  }

  using Start = std::tuple<uint32_t, vPrimitiveTopology, size_t>;

  // Mostly references to what the caller holds, so a job must not outlive its draw information,
  // which lasts for one round of the loop in Write.
  SerializerCtx& context;
  const vDrawInformation& info;
  const QORRep& rep;
  const VisMaterialApplication* const above;
  const QORUnicodeString& lightMapSet;
  QORUnicodeString firstNamed;
  std::vector<std::pair<Instances, Draws>> draws{{}};  // first those that stand there once
  std::map<Instances, size_t> places{{{}, 0}};         // in them
  std::set<Start> starts;
};

std::vector<StrovPiece> StrovGeometryWriter::Write(QOR3DRep& rep, bool batch,
                                                   const QORUnicodeString& lightMapSet,
                                                   const VisMaterialApplication* above, bool& isWhole) {
  // Frames make what reps keep for drawing, and hold this as well. They don't wait for what is written.
  std::unique_lock lock(QORCullingRender::GetCullingMutex());
  std::shared_ptr<vIDrawable> drawable;
  RetrievevIDrawable(drawable, static_cast<QORRep*>(&rep));
  const auto* const custom = QORSysDynamicCast<QOR3DCustomRep>(&rep);
  if (!drawable || (custom && NeedsStandIn(*custom))) {
    bool hasAll = true;
    const QORHolder<QOR3DCustomRep> standIn = rep.GetChildren() ? nullptr : MakeStandIn(rep, hasAll);
    if (!standIn) return {};
    lock.unlock();
    std::vector<StrovPiece> pieces = Write(*standIn, batch, lightMapSet, above, isWhole);
    // Joined afterwards, because the nested call sets the flag anew and would overwrite what
    // MakeStandIn found.
    isWhole &= hasAll;
    return pieces;
  }
  vDrawableData* data = nullptr;
  unsigned count = 1;
  const QOR4x4Matrix* matrices = nullptr;
  // Default for reps that skip the questions below: one geometry, no matrix and the rep's own
  // sphere. GetNumberOfGeometries may replace all three.
  const QOR3DBoundingSphere* spheres = &rep.GetBoundingElement();
  isWhole = !custom || HoldsOnlyFacesAndLines(*custom);
  // Reps of primitives are written as far as they can be, whether or not the engine draws them.
  if (!custom && !QORSysDynamicCast<QOR3DGeomRep>(&rep)) {
    bool compilable = false, observable = false;
    // Only a bag that is drawn as a whole is written as one.
    const bool checkRoot = rep.GetChildren();
    // An application's own heir of a shape has no place for draw information unless it asked for one.
    const bool isUnmarked = !checkRoot && !vImplDrawableUtils::NeedComposite(rep);
    if (FAILED(drawable->IsCompilable(rep, checkRoot, compilable, observable, data)) ||
        !(compilable || isUnmarked) ||
        FAILED(
            drawable->GetNumberOfGeometries(rep, vIDrawable::KeptByCaller, count, matrices, spheres, data)))
      return {};
  }
  // Data that the rep keeps itself is not ours to destroy; in that case, or without any data, the
  // pointer is null and nothing happens at the end.
  const std::unique_ptr<vDrawableData, Destroyer> ownData(
      data != vImplDrawableUtils::GetRepDrawableData(rep) ? data : nullptr);

  // Frames may write both as soon as the lock is free.
  const std::vector<QOR4x4Matrix> places(matrices, matrices ? matrices + count : nullptr);
  const std::vector<QOR3DBoundingSphere> bounds(spheres, spheres ? spheres + count : nullptr);

  std::vector<StrovPiece> pieces;
  VisREIntermediateBatchBufferFactory factory({}, false);
  for (unsigned i = 0; i < count; ++i) {
    vDrawInformation* made = nullptr;
    // The first round still holds the lock from above, later ones take it again. It covers the
    // computing and not the slower writing, so frames can be drawn in between.
    if (!lock) lock.lock();
    drawable->ComputeDrawInfoWithFactory(rep, i, made, factory, vIDrawable::KeptByCaller, data);
    lock.unlock();
    const std::unique_ptr<vDrawInformation, Destroyer> info(made);
    if (!info) continue;
    for (unsigned k = 0; k < info->GetNumVertexAssembly(); ++k) {
      vIVertexAssembly* assembly = info->GetVertexAssembly(k);
      if (assembly) assembly->SetDrawInfo(made);
      // WritePiece leaves out the assemblies that aren't in place, so the result can't be whole if
      // there is one.
      isWhole &= !assembly || IsInPlace(*assembly);
    }
    const Job job(_context, *info, rep, batch, lightMapSet, above);
    for (const auto& [instances, draws] : job.draws) {
      // Added before it is known whether there is anything to write, so pieces without geometries
      // occur and callers have to expect them.
      StrovPiece& piece = pieces.emplace_back();
      if (matrices) piece.matrix = places[i];
      if (spheres) piece.sphere = bounds[i];
      piece.instances = PlacesOf(instances);
      // The buffer of places couldn't be read. The geometry must not appear once at the origin
      // instead, so the piece stays empty.
      if (instances.first && piece.instances.empty()) continue;
      WritePiece(job, draws, piece);
    }
  }
  const auto isEmpty = [](const StrovPiece& piece) { return piece.geometries.empty(); };
  // Empty pieces are dropped when something is missing. If the rep is whole they remain, which
  // tells a rep with nothing to draw from one that couldn't be written.
  if (!isWhole && std::ranges::all_of(pieces, isEmpty)) pieces.clear();
  return pieces;
}

void StrovGeometryWriter::WritePiece(const Job& job, const Draws& all, StrovPiece& piece) {
  std::map<Streams, Vertices> written;
  // Buffers are found again by stream and attribute within one piece alone. Quantized positions
  // depend on the sphere of the piece, so another piece can't take them over.
  _buffers.clear();
  for (const auto& [index, draws] : all) {
    const vIVertexAssembly* assembly = job.info.GetVertexAssembly(index);
    if (!assembly || !assembly->GetVertexBuffer() || assembly->GetVertexBuffer()->GetCount() == 0 ||
        !IsInPlace(*assembly))
      continue;
    // Draws that need different texture coordinates can't share a vertex layout, so each set makes
    // geometries of its own.
    std::map<QORUnicodeString, std::vector<DrawRecord>> bySet;
    for (const DrawRecord& draw : draws) bySet[job.SetOf(draw)].push_back(draw);
    for (const auto& [set, itsDraws] : bySet) {
      // Assemblies and sets that end up with the same streams share the vertices already written
      // for them.
      const auto [place, isNew] = written.try_emplace(job.StreamsOf(*assembly, set));
      if (isNew) place->second = WriteVertices(place->first, piece.sphere);
      for (const auto& [lacking, record] : place->second.records)
        WriteAssembly(job, index, itsDraws, place->second, lacking, piece);
    }
  }
}

// Gathers the draws of one assembly into a single geometry, for those primitives whose vertices
// lack just the given attributes. All draws share one index buffer, and the starts of groups and
// primitives are positions in it.
void StrovGeometryWriter::WriteAssembly(const Job& job, unsigned index, const std::vector<DrawRecord>& draws,
                                        const Vertices& vertices, uint8_t lacking, StrovPiece& piece) {
  const vIVertexAssembly& assembly = *job.info.GetVertexAssembly(index);
  const uint32_t vertexCount = assembly.GetVertexBuffer()->GetCount();
  ReadIndices(assembly.GetIndexBuffer(), vertexCount);
  StrovGeometry geometry;
  geometry.record = vertices.records.at(lacking);
  _lists.clear();
  std::vector<QORStrovPrimitiveRecord> primitives;
  for (const DrawRecord& draw : draws) {
    // The end is held to the indices there are, since the range of a draw may reach beyond them.
    const size_t start = _lists.size(),
                 end = std::min(size_t{draw.range.first} + draw.range.count, _indices.size());
    primitives.clear();
    for (size_t first = draw.range.first, next; first < end; first = next) {
      next = std::min(job.EndOfPrimitive(draw.range, first), end);
      const auto before = static_cast<uint32_t>(_lists.size());
      Expand(std::span(_indices).subspan(first, next - first), draw.range.primitive, vertexCount, _lists);
      const size_t corners = drawModes[draw.range.primitive] == Triangles ? 3 : 2;
      // The first corner decides for the whole primitive, so each primitive lands in exactly one
      // of the geometries that WritePiece asks for.
      if (!vertices.lacking.empty())
        LeaveOut(before, corners, _lists,
                 [&](auto primitive) { return vertices.lacking[primitive[0]] != lacking; });
      if (!vertices.isLost.empty())
        LeaveOut(before, corners, _lists, [&](auto primitive) {
          // A single lost vertex is enough to drop the primitive.
          return std::ranges::any_of(primitive, [&](uint32_t vertex) { return vertices.isLost[vertex]; });
        });
      if (_lists.size() > before)
        primitives.push_back({0, 0, before, static_cast<uint32_t>(_lists.size() - before)});
    }
    // A draw of which nothing is left gets no group and no look. The two lists must stay equally
    // long, as the n-th look belongs to the n-th group.
    if (primitives.empty()) continue;
    geometry.record.m_DrawingGroups.push_back({.m_Start = static_cast<int64_t>(start),
                                               .m_Count = static_cast<int32_t>(_lists.size() - start),
                                               .m_Primitives = WritePrimitives(primitives, draw.kind),
                                               .m_Mode = drawModes[draw.range.primitive],
                                               .m_GeometricType = draw.kind});
    geometry.looks.push_back(LookOf(draw, job.info, job.rep));
  }
  if (geometry.looks.empty()) return;
  // Indices are smaller than the vertex count, which Expand ensures, so 16 bits do up to 65535
  // vertices; from 65536 on 32 bits are used.
  geometry.record.m_IndexBuffer = WriteIndices(vertexCount > UINT16_MAX);
  piece.geometries.push_back(std::move(geometry));
}

// Writes the streams once and makes a record for each combination of texture coordinates that
// vertices lack. The records share the buffers and differ in which of them they list.
auto StrovGeometryWriter::WriteVertices(const Streams& streams, const QOR3DBoundingSphere& sphere)
    -> Vertices {
  Vertices vertices;
  QORStrovGeometryRecord geometry;
  // WriteStream adds to both over several slots, so they are cleared once here and not in there.
  _lacking.clear();
  _isLost.clear();
  geometry.m_PositionQuantized = _context.GetSettings().positionQuantization;
  geometry.m_NormalsOct24 = _context.GetSettings().normalCompression;
  QORStrovVertexLayout layout;
  for (int slot = 0; slot < std::ssize(streams); ++slot)
    if (streams[slot]) WriteStream(streams, slot, sphere, geometry, layout);
  vertices.isLost = _isLost;
  if (std::ranges::any_of(_lacking, std::identity())) vertices.lacking = _lacking;
  // The distinct masks among the vertices. If some have everything and others lack eUV1, there are
  // two records, one with all the buffers and one without that of eUV1. If nothing is lacking, the
  // mask 0 stands alone.
  std::set<uint8_t> kinds(vertices.lacking.begin(), vertices.lacking.end());
  if (kinds.empty()) kinds.insert(0);
  for (const uint8_t lacking : kinds) {
    QORStrovGeometryRecord& record = vertices.records[lacking] = geometry;
    QORStrovVertexLayout own = layout;
    // Layout and buffers run in parallel, so both lose the same position. Going backwards keeps
    // the positions still to be visited valid.
    for (size_t i = own.size(); i-- > 0;) {
      if (!(GetFlag(own[i][0].m_Attribute) & lacking)) continue;
      own.erase(own.begin() + i);
      record.m_VertexBuffers.erase(record.m_VertexBuffers.begin() + i);
    }
    record.m_VertexLayout = _context.WriteVertexLayout(own);
  }
  return vertices;
}

void StrovGeometryWriter::WriteStream(const Streams& streams, int slot, const QOR3DBoundingSphere& sphere,
                                      QORStrovGeometryRecord& geometry, QORStrovVertexLayout& layout) {
  Stream& stream = *streams[slot];
  // The main stream sets the number for all slots; where another stream is shorter, Values fills
  // up with zeros.
  const size_t count = streams[0]->GetCount();
  Fill(stream, _bytes);
  const Stream::VBDesc description = stream.GetVBDesc();
  for (const Stream::AttributeDesc& declared : description.attributes) {
    const int attribute = AttributeOf(declared.role, slot);
    // Coordinates among the vertices give way to a set of their own.
    if (attribute < 0 || (attribute == eUV0 && slot == 0 && streams[1])) continue;
    const ComponentFormat format = attribute == ePosition && geometry.m_PositionQuantized ? UnsignedShort
                                   : attribute == eNormal && geometry.m_NormalsOct24      ? UnsignedByte
                                                                                          : Float;
    layout.push_back({{attribute, format}});
    const Values values(declared, _bytes);
    if (attribute == ePosition) NoteLost(values, count, _isLost);
    // Streams can return in another combination of slots. A known buffer isn't written again, out
    // is then null, but its number still goes into this geometry.
    const auto [buffer, isNew] = _buffers.try_emplace({&stream, attribute});
    char* const out =
        isNew ? AddBuffer(VertexData, GetFlag(attribute), count * 3 * componentSizes[format], buffer->second)
              : nullptr;
    geometry.m_VertexBuffers.push_back(buffer->second);
    if (format == UnsignedShort) {
      // Done even for a buffer that exists already, because the box belongs to the new record. The
      // same values and sphere give the same box, so it fits the earlier encoding.
      ChooseBox(values, count, sphere, geometry);
      const Float3 &min = geometry.m_BoxMin, &max = geometry.m_BoxMax;
      const Quantizer x(min[0], max[0]), y(min[1], max[1]), z(min[2], max[2]);
      Encode(values, count, out, [&](const Float3& p) {
        return std::array{x.Encode(p[0]), y.Encode(p[1]), z.Encode(p[2])};
      });
    } else if (format == UnsignedByte) {
      Encode(values, count, out, EncodeOct24Normal);
    } else {
      if (attribute == eUV0 || attribute == eUV1) {
        // The size is the same for each slot, so marks from an earlier one are kept. A first
        // coordinate that is no number marks the vertex as lacking the set; the encoding below
        // then turns it into 0.
        _lacking.resize(count);
        for (size_t v = 0; v < count; ++v)
          if (std::isnan(values[v][0])) _lacking[v] |= GetFlag(attribute);
      }
      // Other programs expect numbers.
      Encode(values, count, out, [](Float3 value) {
        for (float& component : value)
          if (std::isnan(component)) component = 0;
        return value;
      });
    }
  }
}

void StrovGeometryWriter::ReadIndices(Stream* stream, size_t vertexCount) {
  if (stream) {
    _indices = stream->ReadIndices();
  } else {
    // Without an index buffer the vertices are taken in their order, so 4 vertices give 0 1 2 3.
    _indices.resize(vertexCount);
    std::iota(_indices.begin(), _indices.end(), 0);
  }
}

// The narrow form cuts the indices down to 16 bits without a check, so the caller has to ask for
// the wide one in time.
int StrovGeometryWriter::WriteIndices(bool wide) {
  int index;
  if (wide)
    std::ranges::copy(_lists, reinterpret_cast<uint32_t*>(
                                  AddBuffer(IndexData, Index32, _lists.size() * sizeof(uint32_t), index)));
  else
    std::ranges::copy(_lists, reinterpret_cast<uint16_t*>(
                                  AddBuffer(IndexData, Index16, _lists.size() * sizeof(uint16_t), index)));
  return index;
}

// Primitives of all types share their blocks.
int StrovGeometryWriter::WritePrimitives(std::span<const QORStrovPrimitiveRecord> primitives, int type) {
  int index;
  // Requested with format 0 and given the type afterwards, so the choice of a block doesn't see
  // the type.
  std::memcpy(AddBuffer(PrimitiveData, 0, primitives.size_bytes(), index), primitives.data(),
              primitives.size_bytes());
  _document.GetBuffer(index)->m_Format = type;
  return index;
}

// Makes room for the bytes and adds the record that describes them, whose number goes to index.
// The bytes are for the caller to fill, and the callers here do so before they ask for another
// buffer.
char* StrovGeometryWriter::AddBuffer(BufferKind kind, int format, size_t size, int& index) {
  QORStrovBufferRecord buffer{.m_Size = static_cast<int64_t>(size), .m_Kind = kind, .m_Format = format};
  char* bytes = _document.AddBinaryBuffer(buffer);
  index = _document.AddBuffer(buffer);
  return bytes;
}
