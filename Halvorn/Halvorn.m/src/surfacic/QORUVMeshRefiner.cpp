// The refiner that the library brings along. Level n cuts each segment into n + 1 steps.
#include <string_view>
#include <unordered_map>

#include "Math/QORZRWDynamic.h"
#include "System/QORHolder.h"
#include "System/QORNewOrThrow.h"
#include "mesh/QORLastingTextures.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizOptimizedVertexBuffer.h"
#include "mesh/QORVizRefinementLevel.h"
#include "mesh/QORVizUV3DPrimitives.h"
#include "surfacic/QORMeshRefiner.h"
#include "surfacic/QORUVSubdivision.h"

namespace {

constexpr unsigned WideIndices = 2, FinestLevel = 15;
constexpr unsigned char VertexNumbers = 1;
constexpr QORMathVectorf Nowhere(QORVisTextureCoordinateSet::Nowhere);

struct BytesHash {
  template <size_t N>
  size_t operator()(const std::array<float, N>& values) const {
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(values.data()), sizeof values});
  }
};

// Gathers the vertices of all refined faces and edges in one buffer.
class Refinement {
 public:
  Refinement(const QORVizRefinementLevel& input, int steps, QORVizRefinementLevel& output)
      : _input(input), _steps(steps), _output(output) {}

  HRESULT Run();

 private:
  const QORVizVertexBuffer* FindBuffer(const QORVizVertexBuffer* own) const {
    return own ? own : _input.GetVertexBuffer();
  }
  uint32_t AddVertex(const QORMathPointf& point, const QORMathVectorf& normal,
                     const QORMathVectorf& textures = Nowhere);
  void AddFace(QORViz3DFace& face);
  void FindBorders(const QORVizUV3DFace& face, const std::vector<uint32_t>& numbers);
  std::vector<QORMathPointf> GetPoints(QORVizUV3DEdge& edge) const;
  void AddEdge(QORVizGeomType type, QORViz3DEdge& edge);
  void AddOther(QORVizGeomType type, QORVizPrimitive& primitive);

  const QORVizRefinementLevel& _input;
  const int _steps;
  bool _hasRoundFaces = false;  // others are exact as they are
  QORVizRefinementLevel& _output;
  QORUVSubdivision::Mesh _mesh;
  std::vector<QORMathPointf> _points;
  std::vector<QORMathVectorf> _normals, _textures;
  bool _hasTextures = false;
  std::unordered_map<const QORViz3DFace*, QORVizUV3DFace*> _faces;
  std::unordered_map<const QORViz3DEdge*, std::vector<uint32_t>> _borders;  // in their first faces
};

uint32_t Refinement::AddVertex(const QORMathPointf& point, const QORMathVectorf& normal,
                               const QORMathVectorf& textures) {
  _points.push_back(point), _normals.push_back(normal), _textures.push_back(textures);
  return static_cast<uint32_t>(_points.size() - 1);
}

void Refinement::AddFace(QORViz3DFace& face) {
  _mesh = {};
  if (const QORVizVertexBuffer* const buffer = FindBuffer(face.GetVertexBuffer())) {
    const QORLastingTextures textures(*buffer);
    QORUVSubdivision::RefineFace(face, *buffer, textures.dimension == 3 ? textures.values : nullptr,
                                 _hasRoundFaces && QORUVSubdivision::CanRefine(face) ? _steps : 1, _mesh);
  }
  _hasTextures |= !_mesh.textures.empty();
  std::unordered_map<std::array<float, 9>, uint32_t, BytesHash> welded;
  std::vector<uint32_t> numbers;
  for (size_t i = 0; i < _mesh.points.size(); ++i) {
    const auto& p = _mesh.points[i];
    const auto& n = _mesh.normals[i];
    const bool isPlaced =
        !_mesh.textures.empty() && !QORVisTextureCoordinateSet::IsNowhere(_mesh.textures[i].x);
    const QORMathVectorf t = isPlaced ? _mesh.textures[i] : QORMathVectorf();
    // Adding 0 takes the sign off a zero.
    const auto [place, isNew] = welded.try_emplace(
        {p.x + 0.f, p.y + 0.f, p.z + 0.f, n.x + 0.f, n.y + 0.f, n.z + 0.f, t.x + 0.f, t.y + 0.f, t.z + 0.f});
    if (isNew) place->second = AddVertex(p, n, isPlaced ? t : Nowhere);
    numbers.push_back(place->second);
  }
  for (uint32_t& corner : _mesh.triangles) corner = numbers[corner];
  const QORHolder<QORVizUV3DFace> refined(QORNewOrThrow<QORVizUV3DFace>(
      _mesh.triangles.data(), static_cast<unsigned>(_mesh.triangles.size() / 3), nullptr, 0, nullptr, nullptr,
      0, nullptr, WideIndices, face.GetNormalReadOnly(), VertexNumbers, 1, nullptr));
  refined->SetId(face.GetId());
  _output.AddFace(_faces[&face] = refined.get());
  if (const auto* const withEdges = dynamic_cast<QORVizUV3DFace*>(&face)) FindBorders(*withEdges, numbers);
}

void Refinement::FindBorders(const QORVizUV3DFace& face, const std::vector<uint32_t>& numbers) {
  const auto getKey = [](const QORMathPointf& p) { return std::array{p.x + 0.f, p.y + 0.f, p.z + 0.f}; };
  std::unordered_map<std::array<float, 3>, uint32_t, BytesHash> places;
  for (size_t i = 0; i < numbers.size(); ++i) places.try_emplace(getKey(_mesh.points[i]), numbers[i]);
  for (QORVizUV3DEdge* const edge : *face.GetEdges()) {
    if (edge->GetFace1() != &face || _borders.contains(edge)) continue;
    std::vector<uint32_t>& indices = _borders[edge];
    for (const QORMathPointf& point : GetPoints(*edge)) {
      const auto found = places.find(getKey(point));
      indices.push_back(found != places.end() ? found->second : AddVertex(point, {0, 0, 1}));
    }
  }
}

std::vector<QORMathPointf> Refinement::GetPoints(QORVizUV3DEdge& edge) const {
  std::vector<QORMathPointf> points;
  if (const QORVizVertexBuffer* const buffer = FindBuffer(edge.GetVertexBuffer()))
    QORUVSubdivision::RefineEdge(edge, *buffer, _steps, points);
  return points;
}

void Refinement::AddEdge(QORVizGeomType type, QORViz3DEdge& edge) {
  auto* const known = dynamic_cast<QORVizUV3DEdge*>(&edge);
  std::vector<uint32_t>& indices = _borders[&edge];
  if (indices.empty()) {
    const void* stored;
    unsigned count, indexType;
    edge.GetReadOnly(stored, count, indexType, 0);
    const QORHolder<QORVizUV3DEdge> plain(
        known ? nullptr : QORNewOrThrow<QORVizUV3DEdge>(stored, count, indexType, edge.IsPacked(), 1, 1, 0));
    for (const QORMathPointf& point : GetPoints(known ? *known : *plain))
      indices.push_back(AddVertex(point, {0, 0, 1}));
  }
  const QORHolder<QORVizUV3DEdge> refined(QORNewOrThrow<QORVizUV3DEdge>(
      indices.data(), static_cast<unsigned>(indices.size()), WideIndices, VertexNumbers, 1, 1, 0));
  refined->SetId(edge.GetId());
  refined->SetSeam(edge.IsSeam());
  for (unsigned i = 0; known && i < 2; ++i) {
    const auto found = _faces.find(known->GetFace(i));
    if (found != _faces.end()) refined->AddFace(found->second), found->second->AddEdge(refined.get());
  }
  _output.AddPrimitive(type, refined.get());
}

// What can't be refined stays itself.
void Refinement::AddOther(QORVizGeomType type, QORVizPrimitive& primitive) {
  std::vector<QORMathPointf> points;
  auto* const line = dynamic_cast<QORVizUV3DLine*>(&primitive);
  if (!line || !QORUVSubdivision::RefineLine(*line, _steps, points) ||
      points.size() > QORViz3DLine::MaxPoints)
    return _output.AddPrimitive(type, &primitive);
  const QORHolder<QORViz3DLine> refined(QORNewOrThrow<QORViz3DLine>(
      &points[0].x, static_cast<unsigned>(points.size()), QORLineOpen, QORCopyPoints, 0));
  _output.AddPrimitive(type, refined.get());
}

HRESULT Refinement::Run() {
  _output.Clear(1);
  _faces.reserve(_input.GetNbFaces());
  _borders.reserve(2 * _input.GetNbFaces());
  for (unsigned i = 0; !_hasRoundFaces && i < _input.GetNbFaces(); ++i)
    _hasRoundFaces = QORUVSubdivision::IsRound(*_input.GetFace(i));
  for (unsigned i = 0; i < _input.GetNbFaces(); ++i) AddFace(*_input.GetFace(i));
  for (int number = 0; number <= QORVizEdge; ++number) {
    const auto type = static_cast<QORVizGeomType>(number);
    for (unsigned i = 0; type != QORVizFace && i < _input.GetNbPrimitives(type); ++i) {
      QORVizPrimitive& primitive = *_input.GetPrimitive(type, i);
      auto* const edge = dynamic_cast<QORViz3DEdge*>(&primitive);
      edge ? AddEdge(type, *edge) : AddOther(type, primitive);
    }
  }
  if (_points.empty()) return S_OK;
  const auto count = static_cast<unsigned>(_points.size());
  const QORHolder<QORVizVertexBuffer> buffer(QORNewOrThrow<QORVizOptimizedMutableVertexBuffer>(
      count, count, &_points[0].x, &_normals[0].x, _hasTextures ? &_textures[0].x : nullptr,
      _hasTextures ? 3 : 0, nullptr, nullptr));
  _output.SetVertexBuffer(buffer.get());
  for (unsigned i = 0; i < _output.GetNbFaces(); ++i) _output.GetFace(i)->SetVertexBuffer(buffer.get());
  return S_OK;
}

class QORUVMeshRefiner : public QORMeshRefiner {
 public:
  using QORMeshRefiner::RefineMesh;
  HRESULT RefineMesh(unsigned, unsigned level, const QORVizRefinementLevel& input,
                     QORVizRefinementLevel& output, float& quality, void*& data, QORRep*&) override {
    const int steps = static_cast<int>(std::min(level, FinestLevel)) + 1;
    quality /= static_cast<float>(steps * steps);
    data = nullptr;
    return Refinement(input, steps, output).Run();
  }
  void ReleaseRefinementData(void*) override {}
};

[[gnu::constructor]] void RegisterRefiner() {
  if (QORZRWDynamic::Load(QORZRWDynamic::CreateRefiner)) return;
  QORZRWDynamic::Register(QORZRWDynamic::CreateRefiner,
                          []() -> void* { return static_cast<QORMeshRefiner*>(new QORUVMeshRefiner); });
}

}  // namespace
