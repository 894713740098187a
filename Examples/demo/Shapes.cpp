/*
 * Fills a sheet of twelve views with solids, a streamline, billboards, voxels, a lattice and
 * impostor boxes, and draws a second sheet with line types. The makers return new reps, mostly
 * coloured by Paint, which DrawShapes wraps into studio viewpoints and lays out on one canvas.
 * Primitive gathers the vertex buffers for the streamline, the one shape here that is put together
 * from raw triangles. The impostor boxes depend on a manager that DrawShapes holds until its
 * pictures are saved.
 */
#include "Shapes.h"

#include <cmath>
#include <numbers>

#include "Canvas.h"
#include "Engine/VisCore.h"
#include "Math/QORMathTransformation.h"
#include "System/QORHolder.h"
#include "builders/QORVizGenerateVoxels.h"
#include "builders/VisSolids.h"
#include "builders/VisStreamlineHelper.h"
#include "clouds/QOR3DUniformLatticeRep.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORSupportTypes.h"
#include "io/QORKdopImpostorRepManager.h"
#include "reps/QORVizVoxelRep.h"
#include "reps/Vis3DBillboardRep.h"
#include "reps/Vis3DFixedSizeNodeGroupRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "support/QORSupport.h"
#include "surfacic/QORSurfacicRep.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DLineGP.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Turn is a full circle in radians. Sag is how far the flat facets may stray from the true curve.
constexpr double Turn = 2 * std::numbers::pi, Sag = 0.01;
constexpr uint32_t Ink = 0x203050FF, Blue = 0x7C9CC8FF, Orange = 0xE0A840FF, Green = 0x70B070FF,
                   Red = 0xD06858FF;

// Changes the rep in place and returns it, so that it can be wrapped round a call of a builder.
// The rep must not be null.
QOR3DRep* Paint(QOR3DRep* rep, uint32_t color) {
  rep->SetGraphicAttributeSet(QORGraphicAttributeSet::FromRGBA(color, QORTypeVolume));
  rep->SetInheritanceMode(QORInheritColor);
  return rep;
}

QOR3DRep* MakeTorus() {
  // Four fifths of the circle, 288 degrees. The plain torus and the voxels both start from this
  // shape.
  return CreateVis3DTorus(QORMathAxis(), 3, 1, 0, 0.8 * Turn, Sag);
}

// Buffers of the render engine.
class Primitive {
 public:
  // The vertex description starts empty. Add fills it component by component, and CreateRep hands
  // it to the primitive, so the calls to Add have to come first.
  Primitive() {
    VisCoreFactory::GetCoreFactory(_factory);
    VisVerticesDescription* vertices = nullptr;
    _factory->CreateVerticesDescription(&vertices);
    _vertices.reset(vertices);
  }

  // The size is in bytes. The holder takes over the new buffer, so the caller has no release to
  // write.
  QORHolder<VisRawBuffer> MakeBuffer(size_t size) const {
    VisRawBuffer* buffer = nullptr;
    _factory->CreateCPUGPURawBuffer(static_cast<unsigned>(size), VisRawBufferAllocation_Default,
                                    VisRawBufferContent_Any, nullptr, &buffer);
    return QORHolder<VisRawBuffer>(buffer);
  }
  // Offset and stride are in bytes, so components may share a buffer, as position and normal do,
  // or have their own, as the colours do.
  void Add(_VisVertexComponent component, VisRawBuffer& buffer, size_t count, _VisDataType type,
           unsigned offset, unsigned stride) {
    _vertices->SetComponent(component, &buffer, static_cast<unsigned>(count), 1, type, offset,
                            VisVerticesDescriptionCardinality_PerVertex, stride);
  }
  // The count is that of the indices, three for a triangle. They must be 32 bits wide, as the
  // description says.
  QOR3DRep* CreateRep(VisRawBuffer& indices, size_t count, float radius) const {
    VisIndicesDescription* description = nullptr;
    _factory->CreateIndicesDescription(&description);
    // Gives up this method's hold on the description at the return, once the primitive has been
    // given it.
    const QORHolder<VisIndicesDescription> hold(description);
    description->SetIndices(&indices, static_cast<unsigned>(count), VisDataType_UInt32, 0);
    auto* const primitive = new VisPrimitive;
    primitive->SetVerticesDescription(_vertices.get());
    primitive->StoreIndicesDescription(description, VisDrawType_Triangles);
    const QORHolder<VisAttribute> look(new VisAttribute);
    look->SetGAS(QORGraphicAttributeSet::FromRGBA(Blue, QORTypeVolume));
    VisPrimitiveGroupRep* const rep = VisPrimitiveGroupRep::CreateRep(primitive, *look);
    // Nothing works the radius out from the vertices: the caller has to pass one that encloses
    // them about the origin.
    rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), radius, 0));
    return rep;
  }

 private:
  VisCoreFactory* _factory = nullptr;
  QORHolder<VisVerticesDescription> _vertices;
};

// A coil whose colour changes along its way.
QOR3DRep* MakeStreamline() {
  constexpr size_t Count = 240;
  std::vector<float> path, colors;
  for (size_t i = 0; i < Count; ++i) {
    // Dividing by Count - 1 lets the last point reach 1 exactly: the coil makes four turns while z
    // climbs from -3 to 3.
    const double part = static_cast<double>(i) / (Count - 1), angle = 4 * Turn * part;
    for (const double place : {3 * std::cos(angle), 3 * std::sin(angle), 6 * part - 3})
      path.push_back(static_cast<float>(place));
    // Three waves a third of a turn apart make red, green and blue. The coil starts with (1, 0.25,
    // 0.25) and comes back to it at the end.
    for (const double shift : {0.0, 1 / 3.0, 2 / 3.0})
      colors.push_back(static_cast<float>(0.5 + 0.5 * std::cos(Turn * (part + shift))));
  }
  const VisStreamlineHelper::Tube tube(Count, 0.45f, 24);
  const size_t vertexCount = tube.GetNumberOfVertices(), indexCount = 3 * tube.GetNumberOfTriangles();
  // A vertex is a position and a normal, 24 bytes together; a colour takes 12 bytes in a buffer of
  // its own.
  constexpr unsigned ColorSize = 3 * sizeof(float), VertexSize = 6 * sizeof(float);
  Primitive primitive;
  const auto vertices = primitive.MakeBuffer(vertexCount * VertexSize),
             indices = primitive.MakeBuffer(indexCount * sizeof(uint32_t)),
             tints = primitive.MakeBuffer(vertexCount * ColorSize);
  tube.GenerateTriangles(path.data(), vertices.get(), indices.get());
  // There is one colour for each point of the path but many vertices around it, so the colours are
  // spread over the tube here.
  tube.CopyData(colors.data(), ColorSize, tints.get());
  primitive.Add(VisVertexComponent_Position, *vertices, vertexCount, VisDataType_Floatx3, 0, VertexSize);
  // The normal follows the three floats of the position, hence the offset of 12 bytes in a stride
  // of 24.
  primitive.Add(VisVertexComponent_Normal, *vertices, vertexCount, VisDataType_Floatx3, 3 * sizeof(float),
                VertexSize);
  primitive.Add(VisVertexComponent_Color, *tints, vertexCount, VisDataType_Floatx3, 0, ColorSize);
  // The path gets no further from the origin than the root of 3 * 3 + 3 * 3, about 4.24. With 0.45
  // for the tube that stays below the 5 given here.
  return primitive.CreateRep(*indices, indexCount, 5);
}

// Puts the rep into a new bag that carries the shift, so a matrix or a behaviour of the rep itself
// is left alone.
QOR3DBagRep* Place(QOR3DRep* rep, const QORMathVectorf& to) {
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  bag->SetMatrix(QOR4x4Matrix(to));
  bag->AddChild(*rep);
  return bag;
}

// An arrow-like plate that faces +z.
QOR3DRep* MakePlate(uint32_t color) {
  // Starts at minus half of each size, so that the plate of 2 by 3 by 0.2 is centred on the
  // origin.
  return Paint(CreateVis3DCuboid(QORMathPoint(-1, -1.5, -0.1), QORMathVector(2, 0, 0), QORMathVector(0, 3, 0),
                                 QORMathVector(0, 0, 0.2)),
               color);
}

// A plate that lies as it is, one that turns about its upright axis, and one that always faces the viewer.
QOR3DRep* MakeBillboards() {
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  bag->AddChild(*Place(MakePlate(Blue), QORMathVectorf(-3.2f, 0, 0)));
  // The plates stand at -3.2, 0 and 3.2. Being 2 wide, they leave gaps of 1.2.
  float x = 0;
  for (const auto type : {Vis3DBillboardType_Cylindrical, Vis3DBillboardType_Spherical}) {
    Vis3DBillboardRep* const board = Vis3DBillboardRep::CreateRep(type);
    board->AddChild(*MakePlate(type == Vis3DBillboardType_Cylindrical ? Orange : Green));
    bag->AddChild(*Place(board, QORMathVectorf(x, 0, 0)));
    x += 3.2f;
  }
  return bag;
}

// Balls at growing distances: the front row shrinks, the back row keeps its size.
QOR3DRep* MakeFixedSizes() {
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  for (int i = 0; i < 4; ++i) {
    const float x = -3.6f + 2.4f * static_cast<float>(i), away = 12 * static_cast<float>(i);
    // The sag grows with the radius, so the small and the large balls look equally round: 0.0045
    // for 0.9 and 0.04 for 8.
    const auto makeBall = [](double radius, uint32_t color) {
      return Paint(CreateVis3DSphere(QORMathAxis(), radius, 0, Turn, -Turn / 4, Turn / 4, radius / 200),
                   color);
    };
    // The last ball is 36 away, which shifts it by (-11.52, 28.8, -16.2) on top of its place in
    // the row.
    const QORMathVectorf aside(x, 0, -1.5f), backwards(-0.32f * away, 0.8f * away, -0.45f * away);
    bag->AddChild(*Place(makeBall(0.9, Blue), aside + backwards));
    Vis3DFixedSizeNodeGroupRep* const group = Vis3DFixedSizeNodeGroupRep::CreateRep();
    group->SetScaleFactor(1);
    // The 8 is not to be compared with the 0.9 above: the group holds its size in the picture,
    // whatever the distance.
    group->AddChild(*makeBall(8, Orange));
    // The centre of the ball is the point that stays put while the group is scaled.
    group->SetInvariantPoint(QORMathPointf());
    bag->AddChild(*Place(group, aside + backwards + QORMathVectorf(0, 0, 3)));
  }
  return bag;
}

QOR3DRep* MakeVoxels() {
  QOR3DRep* const torus = MakeTorus();
  QOR3DRep* const voxels = QORVizGenerateVoxels(torus, 0.4f);
  // The torus was just the input for the voxels and goes into no view, so it is released here.
  torus->Destroy();
  return Paint(voxels, Green);
}

// A corner of the grid is cut off.
QOR3DRep* MakeLattice() {
  constexpr int Side = 8;
  constexpr double Step = 0.7;
  std::vector<int> cells;
  for (int i = 0; i < Side * Side * Side; ++i) {
    // Splits the running number into a cell: 200 becomes x 0, y 1, z 3.
    const int x = i % Side, y = i / Side % Side, z = i / Side / Side;
    // The sums run up to 21, and cells from 14 on are left out. That takes 120 of the 512 and
    // leaves 392.
    if (x + y + z < 2 * Side - 2) cells.insert(cells.end(), {x, y, z});
  }
  QORRep* motif = nullptr;
  QORKdopImpostorRepManager::CreateCuboid({}, {0.45f, 0.45f, 0.45f}, 0, 0, 0, 1, motif);
  // The grid is 8 * 0.7 = 5.6 wide, so starting at -2.8 centres it on the origin.
  const QORMathVector corner(-Step * Side / 2, -Step * Side / 2, -Step * Side / 2);
  const QORMathTransformation grid({Step, 0, 0}, {0, Step, 0}, {0, 0, Step}, corner);
  QOR3DRep* const lattice =
      QOR3DUniformLatticeRep::CreateRep(static_cast<QORSurfacicRep*>(motif), &grid,
                                        static_cast<unsigned>(cells.size() / 3), cells.data(), true);
  // Gives up the motif once the lattice has been made from it; the caller gets the lattice alone.
  motif->Destroy();
  return lattice;
}

// A winding staircase. The manager lives as long as the picture.
QOR3DRep* MakeImpostors(QORKdopImpostorRepManager& manager) {
  constexpr int Count = 48;
  std::vector<float> boxes;
  for (int i = 0; i < Count; ++i) {
    // Twenty boxes make a turn, so 48 wind round 2.4 times. A box lies 0.125 above the one before,
    // less than its height of 0.2.
    const double angle = Turn * i / 20, x = 2.4 * std::cos(angle), y = 2.4 * std::sin(angle);
    const double z = 6.0 * i / Count - 3;
    // The lower corner comes first, then the upper one, six numbers to a box.
    for (const double coordinate : {x - 0.45, y - 0.45, z - 0.1, x + 0.45, y + 0.45, z + 0.1})
      boxes.push_back(static_cast<float>(coordinate));
  }
  const std::vector<uint32_t> all(4, ~0u);
  manager.CreateRep(0.85f, 0.65f, 0.3f, 1);
  manager.UpdateGeometry(Count, boxes.data(), all.data());
  auto* const bag = static_cast<QOR3DRep*>(manager.GetBag());
  // The manager has its own hold on the bag. The added reference is the one the caller may pass
  // on, as with the reps of the other makers.
  bag->AddRef();
  return bag;
}

// Line types 9 to 19, on a sheet in millimetres.
bool DrawLineTypes(const std::string& path) {
  constexpr int First = 9, Last = 19;
  constexpr float Column = 36, Height = 92;
  QOR2DCustomRep* const sheet = QOR2DCustomRep::CreateRep();
  // Ink and thickness are the same for everything on the sheet, so the line type is the one
  // difference to be seen.
  const auto add = [&](QORGraphicPrimitive* gp, unsigned lineType) {
    auto look = QORGraphicAttributeSet::FromRGBA(Ink, QORTypeOverlay);
    look.SetThickness(1);
    look.SetLineType(lineType);
    sheet->AddGP(gp, look);
  };
  for (int type = First; type <= Last; ++type) {
    // A column for each type: type 12 starts at 4 + 3 * 36 = 112. The samples are 30 wide and
    // leave 6 to the next column.
    const float x = 4 + Column * static_cast<float>(type - First);
    const auto lineType = static_cast<unsigned>(type);
    const std::string label = "Line type " + std::to_string(type);
    add(new QOR2DAnnotationTextGP(QORMathPoint2Df(x, Height - 6), QORUnicodeString(label.c_str()), BASELEFT,
                                  0, 0),
        1);
    const float segment[] = {x, Height - 13, x + 30, Height - 13};
    const float polyline[] = {x, Height - 30, x + 10, Height - 20, x + 20, Height - 30, x + 30, Height - 20};
    // The points are copied because both arrays end with this pass of the loop, long before the
    // sheet is drawn.
    add(new QOR2DLineGP(segment, 2, QORCopyPoints, QORLineOpen), lineType);
    add(new QOR2DLineGP(polyline, 4, QORCopyPoints, QORLineOpen), lineType);
    add(new QOR2DArcCircleGP(x + 15, Height - 48, 11, 0, Turn, QOROutlined), lineType);
    add(new QOR2DArcEllipseGP(x + 15, Height - 76, 14, 8, 0, Turn, 0.3, QOROutlined), lineType);
  }
  // Eleven columns make the box 400 wide and 92 high. The picture of 1600 by 370 thus has about
  // four pixels to a millimetre both ways.
  const QOR2DBoundingBox box(0, 4 + Column * (Last - First + 1), 0, Height);
  sheet->SetBoundingElement(box);
  QOR2DViewpoint* const viewpoint = new QOR2DViewpoint;
  viewpoint->AddRep(sheet);
  constexpr int PictureWidth = 1600, PictureHeight = 370;
  Canvas canvas(PictureWidth, PictureHeight);
  if (const QORSupport* const support = canvas.GetSupport())
    viewpoint->ReframeOn(box, PictureWidth, PictureHeight, support->GetMMInSupportUnit(),
                         support->GetRatioWH());
  canvas.Add(viewpoint, 0, 0, PictureWidth, PictureHeight);
  return canvas.Save(path);
}

}  // namespace

bool DrawShapes(const std::string& folder) {
  const QORMathPoint bottom(0, 0, -2.5), top(0, 0, 2.5);
  // Declared before the canvas and so destroyed after it, which keeps the boxes alive until the
  // pictures are done.
  QORKdopImpostorRepManager boxes;
  // The order here is the order on the sheet, row by row from the upper left. The number of
  // entries has to match Rows * Columns.
  QOR3DViewpoint* const views[] = {
      MakeStudio("A cone", Paint(CreateVis3DCone(bottom, top, 3, 1, Sag), Blue)),
      MakeStudio("A cylinder", Paint(CreateVis3DCylinder(bottom, top, 2.5, Sag), Orange)),
      MakeStudio("A cuboid", Paint(CreateVis3DCuboid(QORMathPoint(-3, -2, -2), QORMathVector(6, 0, 0),
                                                     QORMathVector(0, 4, 0), QORMathVector(0.8, 0, 4)),
                                   Green)),
      MakeStudio(
          "A part of a sphere",
          Paint(CreateVis3DSphere(QORMathAxis(), 3.2, 0, 0.8 * Turn, -0.2 * Turn, 0.2 * Turn, Sag), Red)),
      MakeStudio("A part of a torus", Paint(MakeTorus(), Blue)),
      MakeStudio("A tube", Paint(CreateVis3DTube(bottom, top - bottom, 3, 2, Sag), Orange)),
      MakeStudio("A coloured streamline", MakeStreamline()),
      MakeStudio("Lying, upright, facing you", MakeBillboards()),
      MakeStudio("Shrinking, and of fixed size", MakeFixedSizes()),
      MakeStudio("The torus as voxels", MakeVoxels()),
      MakeStudio("A lattice", MakeLattice()),
      MakeStudio("Boxes that stand for parts", MakeImpostors(boxes))};
  constexpr int Width = 320, Height = 300, Columns = 4, Rows = 3;
  Canvas canvas(Columns * Width, Rows * Height);
  if (QORSupport* const support = canvas.GetSupport()) support->SetViewMode(QORViewMaterials, 1);
  // Rows count from below on the canvas: view 0 goes to (0, 600) and view 11 to (960, 0).
  for (int i = 0; i < Rows * Columns; ++i)
    canvas.Add(views[i], i % Columns * Width, (Rows - 1 - i / Columns) * Height, Width, Height);
  // The single & draws the line types even when the first picture could not be saved.
  return canvas.Save(folder + "/shapes.png") & DrawLineTypes(folder + "/linetypes.png");
}
