/*
 * Draws many axis-aligned boxes as instances of one cube. CreateRep comes first: it builds the
 * cube with no instances, gives it its material and puts it below a filtering bag. UpdateGeometry
 * then replaces the texture of corners, the visibility bits and the instance count together, while
 * UpdateVisibilityOnly overwrites the bits in the buffer that is already there. Both reach the
 * cube through the weak reference _rep, so they fail once the host has destroyed it. CreateCuboid
 * shares none of this state and builds a plain rep from six faces.
 */
#include "io/QORKdopImpostorRepManager.h"

#include <algorithm>
#include <cstring>

#include "Engine/IVisSG.h"
#include "Image/QORPixelImage.h"
#include "System/QORString.h"
#include "filters/QORVisRepViewModeFilter.h"
#include "graph/QORSupportTypes.h"
#include "materials/QORGraphicMaterial.h"
#include "occurrence/VisSGObservableStatus.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/VisPrimitiveGroupBuilder.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "surfacic/QORSurfacicRep.h"
#include "textures/VisTextureFactory.h"

namespace {

constexpr uint32_t FaceKind = 3;
constexpr void* CubeEntry = nullptr;  // the first of the group

constexpr int MaxTextureWidth = 16384;
// Two texels a box have to fit into 16384 rows of 16384 texels, which are 2^28. The largest count,
// 134217727, needs 268435454 texels, so the int arithmetic in MakeTexture can't overflow either.
constexpr uint64_t MaxBoxCount = 0xFFFFFFF / 2;
constexpr unsigned BoxesOfBlock = 128, BlockSize = 16;

// Four corners a face: +z, +x, +y, -x, -y, -z.
constexpr unsigned CubeVertexCount = 24;
constexpr float H = 0.5f;
// clang-format off
constexpr float CubePositions[CubeVertexCount][3] = {
    { H,  H,  H}, {-H,  H,  H}, {-H, -H,  H}, { H, -H,  H},
    { H,  H,  H}, { H, -H,  H}, { H, -H, -H}, { H,  H, -H},
    { H,  H,  H}, { H,  H, -H}, {-H,  H, -H}, {-H,  H,  H},
    {-H,  H,  H}, {-H,  H, -H}, {-H, -H, -H}, {-H, -H,  H},
    {-H, -H, -H}, { H, -H, -H}, { H, -H,  H}, {-H, -H,  H},
    { H, -H, -H}, {-H, -H, -H}, {-H,  H, -H}, { H,  H, -H}};
// clang-format on
constexpr float CubeNormals[6][3] = {{0, 0, 1}, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}, {0, 0, -1}};

// The corners aren't shared between faces, because each face needs its own normal: vertex i takes
// normal i / 4. The indices walk the faces in the same order, so i = 7 gives 4 * 1 + Quad[1] = 5,
// the second corner of the +x face.
QOR3DRep* CreateCubes() {
  constexpr uint32_t Quad[] = {0, 1, 2, 2, 3, 0};
  float normals[CubeVertexCount][3];
  for (unsigned i = 0; i < CubeVertexCount; ++i) std::ranges::copy(CubeNormals[i / 4], normals[i]);
  std::vector<uint32_t> corners;
  for (uint32_t i = 0; i < 36; ++i) corners.push_back(4 * (i / 6) + Quad[i % 6]);
  VisPrimitiveGroupBuilder builder;
  builder.AddComponent(VisVertexComponent_Position, builder.MakeBuffer(CubePositions), CubeVertexCount, 3,
                       VisDataType_Float);
  builder.AddComponent(VisVertexComponent_Normal, builder.MakeBuffer(normals), CubeVertexCount, 3,
                       VisDataType_Float);
  builder.SetIndices(corners);
  builder.SetAttribute(VisAttributeID_ElementKind, FaceKind);
  return builder.CreateRep(VisDrawType_Triangles);
}

// There is a block of bits even without boxes.
HRESULT SetInstances(IVisSG3DPrimitiveGroup& group, uint32_t count, const uint32_t* visibility) {
  VisCoreFactory* core = nullptr;
  if (FAILED(VisCoreFactory::GetCoreFactory(core))) return E_FAIL;
  // One bit a box, rounded up to blocks of 16 bytes: 128 boxes take 16 bytes, 129 take 32.
  const unsigned size = BlockSize * std::max((count + BoxesOfBlock - 1) / BoxesOfBlock, 1u);
  VisRawBuffer* made = nullptr;
  HRESULT result = core->CreateCPUGPURawBuffer(
      size, VisRawBufferAllocation_Derived, VisRawBufferContent_Other, count ? visibility : nullptr, &made);
  // Takes over the buffer before the result is looked at, so that the failing returns let go of it
  // as well. The count is set last: if no buffer could be made, the group keeps its old bits and
  // its old count.
  const QORHolder<VisRawBuffer> bits(made);
  if (SUCCEEDED(result))
    result =
        group.SetPrimitiveAttribute(CubeEntry, VisAttributeID_InstanceBuffer, VisDataType_Pointer, &made);
  if (FAILED(result)) return result;
  return group.SetPrimitiveAttribute(CubeEntry, VisAttributeID_InstanceCount, VisDataType_UInt32, &count);
}

void SetLook(QOR3DRep& rep, float red, float green, float blue, float alpha) {
  const QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
  material->setShaderFileName(QORString("LdhBoxImpostor"), nullptr);
  material->setParameterColor(material->getParameter("u_color"), red, green, blue, alpha);
  material->SetMaterialPropertiesActivation(1);
  rep.SetGraphicMaterial(material.get());
  rep.SetMaterialInheritance(1);
  QORGraphicAttributeSet attributes = rep.GetRepGAS();
  attributes.SetType(FaceKind);
  rep.SetGraphicAttributeSet(attributes);
  rep.SetViewMode(QORViewMaterials, 1, 0);
}

// Two texels a box, row by row.
IVisTexturePtr MakeTexture(uint32_t count, const float* geometry) {
  if (count == 0) return {};
  const int texels = static_cast<int>(2 * count);
  const QORHolder<QORPixelImage> image(new QORPixelImage(
      std::min(texels, MaxTextureWidth), (texels + MaxTextureWidth - 1) / MaxTextureWidth, RGB_f));
  if (!image->IsValid()) return {};
  std::copy_n(geometry, size_t{6} * count, image->GetFloatingPixelsToModify());
  return VisTextureFactory::CreateTexture(image.get(), false, false);
}

unsigned ToByte(float component) {
  // The comparison also sends NaN to 0, which a cast to unsigned couldn't take. Values above 1 are
  // clamped and fractions cut off: 0.5 gives 127.
  return component > 0 ? static_cast<unsigned>(std::min(component, 1.0f) * 255) : 0;
}

// The corners go in the order of a triangle strip: origin, origin + u, origin + v, and the one
// opposite. Strip holds offsets into the float array, hence the steps of three. The normal is u x
// v, so swapping u and v turns the face round. The arrays are locals, which is why QORCopyArrays
// is passed.
QOR3DFaceGP* MakeQuad(const QORMathPointf& origin, const QORMathVectorf& u, const QORMathVectorf& v) {
  constexpr int Strip[] = {0, 3, 6, 9}, StripLength = 4;
  const QORMathPointf a = origin + u, b = origin + v, c = a + v;
  const float corners[] = {origin.x, origin.y, origin.z, a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z};
  const QORMathDirectionf direction(u ^ v);
  const float normal[] = {direction.x, direction.y, direction.z};
  return new QOR3DPlanarFaceGP(corners, std::size(corners), normal, nullptr, 0, Strip, 1, &StripLength,
                               nullptr, 0, nullptr, nullptr, 3, QORCopyArrays, nullptr, nullptr);
}

}  // namespace

QORKdopImpostorRepManager::~QORKdopImpostorRepManager() {
  ReleaseReps();
}

// What the host's scene still holds shows nothing any more.
void QORKdopImpostorRepManager::ReleaseReps() {
  // Has to come before the loop, as it finds the cube through _rep. Without a rep it fails, and
  // that is ignored here.
  UpdateGeometry(0, nullptr, nullptr);
  for (QORRep_WR* const own : {&_rep, &_bag}) {
    // A weak reference gives null once its rep is destroyed, so only a living rep has its
    // reference released.
    if (QORRep* const rep = own->GiveRep()) rep->Release();
    *own = nullptr;
  }
}

VisPrimitiveGroupRep* QORKdopImpostorRepManager::GetGroup() const {
  return QORSysDynamicCast<VisPrimitiveGroupRep>(GetRep());
}

HRESULT QORKdopImpostorRepManager::CreateRep(float red, float green, float blue, float alpha) {
  // New objects are complete before ReleaseReps drops the old ones, so a failure on the way leaves
  // the manager as it was. Until release() the holder frees the cube on the early returns.
  QORHolder<QOR3DRep> cubes(CreateCubes());
  if (!cubes) return E_FAIL;
  const HRESULT result =
      SetInstances(*static_cast<VisPrimitiveGroupRep&>(*cubes).GetIVisSG3DPrimitiveGroup(), 0, nullptr);
  if (FAILED(result)) return result;
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  if (!bag) return E_OUTOFMEMORY;

  QOR3DRep* const rep = cubes.release();
  SetLook(*rep, red, green, blue, alpha);
  VisSGObservableStatus::SetObservable(*rep, 0);
  // The effect moves the instances, so the bounds of the unit cube say nothing about where the
  // boxes appear. With finite bounds they could be culled while in view.
  QOR3DBoundingSphere everywhere;
  everywhere.SetInfinite();
  rep->SetBoundingElement(everywhere);
  bag->AddFilter(QORHolder<QORVisFilter>(QORVisRepViewModeFilter::Create(QORViewMaterials)).get());
  bag->AddChild(*rep);
  // Must precede the assignments: afterwards it would empty and release the new reps.
  ReleaseReps();
  _rep = rep;
  _bag = bag;
  return S_OK;
}

HRESULT QORKdopImpostorRepManager::UpdateGeometry(uint64_t count, const float* geometry,
                                                  const uint32_t* visibility) {
  VisPrimitiveGroupRep* const rep = GetGroup();
  // The count is checked in 64 bits, before the casts below narrow it. Null pointers are accepted
  // only with a count of 0, which is how ReleaseReps empties the cube.
  if (!rep || count > MaxBoxCount || (count > 0 && (!geometry || !visibility))) return E_INVALIDARG;
  QORGraphicMaterial* const material = rep->GetGraphicMaterial();
  if (!material) return E_FAIL;
  _geometry = MakeTexture(static_cast<uint32_t>(count), geometry);
  material->SetParameterTexture(material->getParameter("TextureGeometry"), _geometry);
  return SetInstances(*rep->GetIVisSG3DPrimitiveGroup(), static_cast<uint32_t>(count), visibility);
}

HRESULT QORKdopImpostorRepManager::UpdateVisibilityOnly(const uint32_t* visibility) {
  const VisPrimitiveGroupRep* const rep = GetGroup();
  if (!rep) return E_INVALIDARG;
  // Stays null if the attribute can't be read, which then ends in E_FAIL.
  VisRawBuffer* found = nullptr;
  rep->GetPrimitiveAttribute(CubeEntry, VisAttributeID_InstanceBuffer, VisDataType_Pointer, &found);
  const QORHolder<VisRawBuffer> buffer(found);
  void* bits = buffer ? buffer->Map(VisRawBuffer::MapWrite, 0, 0) : nullptr;
  if (!bits) return E_FAIL;
  if (visibility) {
    // The size of the buffer decides how much is read, not the number of boxes: after 129 boxes
    // the caller must supply 32 bytes, and after none still 16.
    std::memcpy(bits, visibility, buffer->GetSizeInBytes());
  } else {
    std::memset(bits, 0, buffer->GetSizeInBytes());
  }
  return buffer->Unmap(bits);
}

HRESULT QORKdopImpostorRepManager::CreateCuboid(const QORMathPointf& corner, const QORMathPointf& opposite,
                                                float red, float green, float blue, float alpha,
                                                QORRep*& rep) {
  QORSurfacicRep* const cuboid = QORSurfacicRep::CreateRep();
  if (!cuboid) return E_OUTOFMEMORY;
  const QORMathVectorf diagonal = opposite - corner;

  QORGraphicAttributeSet attributes = cuboid->GetRepGAS();
  attributes.SetType(FaceKind);
  attributes.SetTransparentMode(alpha < 1);
  attributes.SetColorRGBA(ToByte(red), ToByte(green), ToByte(blue), ToByte(alpha));
  const QORMathVectorf x(diagonal.x, 0, 0), y(0, diagonal.y, 0), z(0, 0, diagonal.z);
  // Three faces start at corner and three at opposite, with edges ordered so that the normals
  // point outwards when corner is the lowest one. With a diagonal of (2, 3, 4), z x y is (-12, 0,
  // 0), which faces -x at the low end of x.
  for (QOR3DFaceGP* const face :
       {MakeQuad(corner, z, y), MakeQuad(corner, x, z), MakeQuad(corner, y, x), MakeQuad(opposite, -y, -z),
        MakeQuad(opposite, -z, -x), MakeQuad(opposite, -x, -y)})
    cuboid->AddGeomFace(face, QORAllocateAttributes(attributes));
  // The sphere passes through the corners: a diagonal of (2, 3, 6) has length 7, so the radius is
  // 3.5.
  cuboid->SetBoundingElement(QOR3DBoundingSphere(corner + diagonal * 0.5f, diagonal.Norm() * 0.5f));
  rep = cuboid;
  return S_OK;
}
