/*
 * Turns the document's material records into what reps and callers use: either a material
 * application or plain graphic attributes such as colour, thickness and show mode.
 * GetMaterialApplication decides which, and its null sends the scene builder to
 * SetAttributesFromMaterial. The applications it gives belong to the document, so
 * BuildMaterialApplications copies them before it sets layers, decals and mappings for one use.
 * Both list builders append to what the caller already has.
 */
#include "System/QORCheck.h"
#include "exchange/QORStrovSceneGraphBuilder.h"
#include "exchange/StrovMappings.h"
#include "exchange/VisMaterialStrovSerializer.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterialApplication.h"

using namespace strov;
using Builder = QORStrovSceneGraphBuilder;

namespace {

// Null tells an absent parameter from one that holds 0 or false. The pointer goes into the
// record's own map.
template <class T>
const T* Find(const QORStrovMaterialRecord::Parameters<T>& parameters, std::string_view name) {
  const auto found = parameters.find(name);
  return found == parameters.end() ? nullptr : &found->second;
}

bool GetMaterialFlag(const QORStrovMaterialRecord& material, std::string_view name, bool usual) {
  const bool* flag = Find(material.m_BoolParameters, name);
  return flag ? *flag : usual;
}

// Truncated, but a byte that was divided by 255 comes back.
unsigned ToByte(float component) {
  // 0.5 gives 127. A byte whose quotient falls just short, such as 127.9999 after the
  // multiplication, is lifted over the edge by the 0.001. Values above 1 give 255, negative ones
  // and NaN 0.
  return component > 0 ? static_cast<unsigned>(std::min(component, 1.f) * 255 + 0.001f) : 0;
}

void SetDecalProjector(const QORStrovDecalProjectorRecord& record,
                       const QORStrovMaterialApplicationRecord& use, VisMaterialApplication& application) {
  const QORHolder<QORDecalProjector> projector(new QORDecalProjector);
  projector->SetBoundingGeom(QORDecalProjector::BoundingShape_t{record.m_BoundingShape});
  projector->SetMode(QORDecalProjector::Mode_t{record.m_ExplicitBounds});
  projector->SetImplicitScaleU(record.m_ImplicitScale[0]);
  projector->SetImplicitScaleV(record.m_ImplicitScale[1]);
  // The operator's type indexes the table directly, so it must lie within it.
  projector->SetProjector(QORDecalProjector::Projector_t{decalProjectors[record.m_Operator.m_Type]});
  projector->SetMatrix(ToMatrix(record.m_Operator.m_Transform));
  // These two flags come from the use and not from the projector, so uses that share a projector
  // record can differ in them.
  application.SetDecalProjector(projector.get(), use.m_IsDecalApplied, use.m_IsDecalAttached);
}

}  // namespace

QORMaterialApplication* Builder::GetMaterialApplication(int index) const {
  const QORStrovMaterialRecord* material = _document.MaterialAt(index);
  // Follows one step only: a base that is itself a shader isn't resolved further.
  if (material && material->m_Type == ShaderMaterial)
    material = _document.MaterialAt(material->m_BaseMaterial);
  if (!material) return nullptr;
  return material->m_pPhysicalMaterial ? material->m_pPhysicalMaterial.get() : material->m_pMaterial.get();
}

void Builder::SetAttributesFromMaterial(QORGraphicAttributeSet& attributes, int index) const {
  const QORStrovMaterialRecord* material = _document.MaterialAt(index);
  // These two are set even without a record, so the caller always gets a definite type and show
  // mode. A show mode of 1 means hidden, the reverse of "visible".
  attributes.SetType(material && material->m_DoubleSided ? QORTypeSkin : QORTypeVolume);
  attributes.SetShowMode(material && !GetMaterialFlag(*material, "visible", true));
  if (!material) return;
  if (const float* width = Find(material->m_FloatParameters, "lineWidth");
      width && material->m_Type == LineBasic)
    attributes.SetThickness(*width >= 0 && *width < QORGraphicAttributeSet::LastThickness + 1
                                ? static_cast<unsigned>(*width)
                                : 1);
  const Float3* color = Find(material->m_VectorParameters, "color");
  if (!color) color = Find(material->m_VectorParameters, "diffuse");
  const float* opacity = Find(material->m_FloatParameters, "opacity");
  // Opacity only matters together with a colour; without one the colour and alpha stay as they
  // were.
  if (color)
    attributes.SetColorRGBA(ToByte((*color)[0]), ToByte((*color)[1]), ToByte((*color)[2]),
                            ToByte(opacity ? *opacity : 1));
  attributes.SetTransparentMode(GetMaterialFlag(*material, "transparent", false));
}

bool Builder::BuildMaterialApplications(std::vector<QORMaterialApplication*>& oMatApp) {
  const size_t before = oMatApp.size();
  for (const QORStrovMaterialApplicationRecord& record : _document.m_MaterialApplications) {
    const QORMaterialApplication* source = GetMaterialApplication(record.m_Material);
    if (!source) continue;
    // A copy, because several records may use the same material with different layers and
    // mappings.
    QORMaterialApplication& copy = *oMatApp.emplace_back(new QORMaterialApplication(*source));
    copy.SetLayer(record.m_Layer);
    copy.SetMaterialInheritance(record.m_Inheritance);
    if (const auto* projector = _document.DecalProjectorAt(record.m_DecalProjector))
      SetDecalProjector(*projector, record, *copy.GetVisuImpl());
    for (const auto& pair : record.m_TextureMappings)
      if (const QORStrovMappingRecord* mapping = _document.MappingAt(pair.mapping))
        VisMaterialStrovSerializer::ApplyMapping(*copy.GetVisuImpl(), pair.parameter, *mapping);
  }
  // Compared with the former size, as the list may not have been empty. The plain materials below
  // are listed only when no record gave an application.
  if (oMatApp.size() > before) return true;

  // The base of a shader comes once, in the shader's place.
  std::set<int> bases;
  for (const QORStrovMaterialRecord& material : _document.m_Materials)
    if (_document.MaterialAt(material.m_BaseMaterial)) bases.insert(material.m_BaseMaterial);
  // A set counts a base that two shaders share once: 5 materials of which two are shaders on the
  // same base make 4 expected applications.
  const size_t nbMat = before + _document.GetMaterialCount() - bases.size();
  // A base is skipped at its own index, and the shader's index yields the base's application
  // instead.
  for (int i = 0; i < _document.GetMaterialCount(); ++i)
    if (const QORMaterialApplication* source = bases.contains(i) ? nullptr : GetMaterialApplication(i))
      oMatApp.push_back(new QORMaterialApplication(*source));
  QORCheckTrue(nbMat == oMatApp.size());
  return true;
}

bool Builder::BuildTextures(std::vector<IVisTexturePtr>& oTextures) {
  const size_t nbTextures = oTextures.size() + _document.GetTextureCount();
  // A record whose image gives no texture is passed over, so positions in the list needn't match
  // the document's texture indices.
  for (const QORStrovTextureRecord& record : _document.m_Textures)
    if (IVisTexturePtr texture = _document.GetTexture(record.m_Image, true)) oTextures.push_back(texture);
  QORCheckTrue(nbTextures == oTextures.size());
  return true;
}
