// The look that QORRepRender keeps track of: materials with all that they bring, and rendering styles.

#include <algorithm>

#include "System/QORCheck.h"
#include "environment/QORVisPLMRenderingStyleManager.h"
#include "graph/QORRep.h"
#include "materials/QORDecalStack.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialIBLParameters.h"
#include "materials/QORMaterialStack.h"
#include "materials/VisMaterialMapping.h"
#include "render/QORRepRender.h"
#include "reps/QORMapOnce.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORViewpoint.h"

namespace {

// Such a style changes neither faces nor edges, so SetCurrentPLMRenderingStlye neither imposes
// anything for it nor has anything to end.
bool IsPlain(const QORVisPLMRenderingStyleData& style) {
  return !style.GetMeshMaterial() && !style.GetEdgeVisibility();
}

// Lets the decal stack report to the render: while it commits or pops an operation, it calls back
// here for decals that come or go. The graphic material is taken from the application, which is
// why PlaceDecal instantiates no decal without one.
class DecalVisitor : public QORDecalStack::Visitor {
 public:
  explicit DecalVisitor(QORRepRender& render) : _render(render) {}
  void PushDecal(const QORDecalProjector* projector, VisMaterialApplication* application,
                 const QOR4x4Matrix& matrix, const float* placement, void*) override {
    _render.PushDecal(projector, application->GetGraphicMaterial(), matrix, placement);
  }
  void PopDecal(const QORDecalProjector* projector) override { _render.PopDecal(projector); }

 private:
  QORRepRender& _render;
};

}  // namespace

// For a rep that is drawn.
void QORRepRender::PushRepLook(QORRep& rep, uint32_t& word) {
  // What is entered here is noted as bits in the word, and PopRepLook undoes just that. The same
  // word therefore has to reach the matching PopRepLook.
  const bool shading = _viewMode & QORViewMaterials;
  // Only the outermost styled rep sets its style. Styled reps below it find _inStyledRep set and
  // leave no bit, so their end doesn't reset the style too early.
  if (_renderingStyleIndex >= 0 && shading && !_inStyledRep && !_isPicking) {
    if (const unsigned style = rep.GetPLMRenderingStyle(_renderingStyleIndex)) {
      _inStyledRep = true;
      word |= StyleEntered;
      SetCurrentPLMRenderingStlye(style);
    }
  }
  const list<QORMaterialApplication>& applications = rep.GetListOfMaterialApplication();
  // Comes before the decals, because PushRepDecals looks at MaterialPushed and at the layer of the
  // top material. Without shading the material is still stacked, just not applied.
  if (!IsMaterialLocked()) PushRepMaterial(rep, applications, word);
  if (!shading) return;
  // An open decal stack matters even to a rep without applications, since its own material may
  // cover decals from above.
  if (applications.Size() != 0 || m_DecalStack) PushRepDecals(rep, applications, word);
  // One that measures may begin anywhere, and then doesn't know all materials above.
  if (!IsA3DBoundingBoxRender() && !rep.GetIsValidTC()) QORMapOnce(rep, GetMaterialStack().Top());
}

// Undoes PushRepLook in reverse: decals, material, style. The data must not be null and has to
// begin with the word that PushRepLook filled.
void QORRepRender::PopRepLook(void*& data) {
  const uint32_t word = *static_cast<const uint32_t*>(data);
  if (word & DecalsActive) {
    DecalVisitor visitor(*this);
    m_DecalStack->PopOperation(visitor);
    // Dropping the stack once the outermost operation has ended makes the next rep with decals an
    // outermost one again, which PushRepDecals relies on.
    if (m_DecalStack->IsOutside()) m_DecalStack.reset();
  }
  if (word & MaterialPushed) PopMaterial(data);
  if (word & StyleEntered) {
    _inStyledRep = false;
    SetCurrentPLMRenderingStlye(0);
  }
}

// True when textures don't simply lie by the rep's own coordinates: the application on top is
// projected, a mapping operator applies, or the current UV transform isn't the default. A missing
// stack counts as an empty entry and isn't created.
bool QORRepRender::MovesTextures() const {
  const QORMaterialStackEntry above = m_MaterialStack ? m_MaterialStack->Top() : QORMaterialStackEntry();
  return (above.application && above.application->IsProjected()) || above.FindMappingOperator() ||
         (!m_uvTransformHeap.empty() && m_uvTransformHeap.back() != UVTransform());
}

QORMaterialStack& QORRepRender::GetMaterialStack() {
  // Created on first use. Methods that call this first may then use m_MaterialStack directly.
  if (!m_MaterialStack) m_MaterialStack.reset(new QORMaterialStack);
  return *m_MaterialStack;
}

// Tells the derived class what holds now.
void QORRepRender::ApplyMaterial(bool useDefault) {
  QORMaterialStackEntry& entry = useDefault ? GetMaterialStack().TopDefault() : GetMaterialStack().Top();
  // Only a material of this type is announced together with its application; otherwise null is
  // told, so that an earlier application doesn't stay in force.
  const bool isHolder = entry.material && entry.material->GetMatType() == REVisMaterial;
  SetCurrentVisMaterialApplication(isHolder ? entry.application : nullptr);
  std::span<const UVKeyPair> mappings = entry.mappings;
  // Declared out here because the span may point into it until the setters below have been called.
  std::vector<UVKeyPair> withLightMap;
  if (entry.lit) {
    // Told in any case, as the one before may have lain by other coordinates.
    constexpr int32_t slot = VisMaterialEnum::eUVSlot_Lightmap;
    // Room for the entry that is added below. Two mappings of which one is for the light map slot
    // become one kept mapping plus the one found through entry.lit, so the slot occurs once.
    withLightMap.reserve(mappings.size() + 1);
    for (const UVKeyPair& each : mappings)
      if (each.slot != slot) withLightMap.push_back(each);
    const QORMaterialStackEntry light{entry.lit->_GetMapping().GetExplicitMappings()};
    withLightMap.push_back({light.FindMappedSet(slot), slot});
    mappings = withLightMap;
  }
  const unsigned count = static_cast<unsigned>(mappings.size());
  // With mappings but no material only the coordinates change, and the current material stays.
  // With neither, the null material is told, which ends the one before.
  if (entry.material || count == 0)
    SetCurrentMaterialAndUV(entry.material, count, mappings.data());
  else
    SetCurrentUV(count, mappings.data());
  // PopMaterial reads this to learn whether the entry had any effect outside the stack.
  entry.applied = 1;
}

void QORRepRender::ApplyDefaultMaterial() {
  // Marks the top as not in force. When something pushed above it is popped later, PopMaterial
  // then goes back to the default instead of to this entry.
  GetMaterialStack().Top().applied = 0;
  ApplyMaterial(true);
}

// The result doesn't tell whether anything was pushed: it is null for the same application or a
// locked material, and the previous one, which may be null too, even if the stack refuses. What
// counts is the MaterialPushed bit in the data. With null data nothing is noted, and PopMaterial
// does nothing for null.
const VisMaterialApplication* QORRepRender::PushMaterial(const VisMaterialApplication* application,
                                                         void*& data) {
  const VisMaterialApplication* const previous = GetMaterialStack().Top().application;
  if (application == previous || IsMaterialLocked()) return nullptr;
  if (!m_MaterialStack->PushMaterialApplication(application, 0)) return previous;
  if (data) *static_cast<uint32_t*>(data) |= MaterialPushed;
  ApplyMaterial(false);
  return previous;
}

// Unlike in PushMaterial, the data must not be null here. Material and decals are independent: a
// locked or refused material still lets the decals through.
void QORRepRender::PushLookOfFace(const VisMaterialApplication* application,
                                  std::span<const QORHandler<VisMaterialApplication>> decals, void*& data) {
  uint32_t& word = *static_cast<uint32_t*>(data);
  if (!IsMaterialLocked() && GetMaterialStack().PushMaterialOfFace(application, 0)) {
    word |= MaterialPushed;
    // Has to be set before PushApplicationState, whose ApplyMaterial reads it to add the
    // coordinates of the light map.
    if (application->GetLightMapTexture()) GetMaterialStack().Top().lit = application;
    PushApplicationState(*application, word);
    if (application->GetLightMapTexture()) PushLightMap(*application, word);
  }
  if (decals.empty()) return;
  if (!m_DecalStack) m_DecalStack.reset(new QORDecalStack);
  constexpr uint32_t TopLayer = 0;  // no material of a rep covers them
  const QOR4x4Matrix frame = GetTopMatrix() ? *GetTopMatrix() : QOR4x4Matrix();
  for (VisMaterialApplication* const decal : decals) PlaceDecal(*decal, frame, TopLayer);
  // One commit for all decals of the face, so that one PopOperation takes them back together.
  CommitDecals(word);
}

// Same contract as for an application: the return value is the material before, and only the bit
// in the data says that there is something to pop.
QORGraphicMaterial* QORRepRender::PushMaterial(QORGraphicMaterial* material, unsigned inheritance,
                                               unsigned layer, void*& data) {
  QORGraphicMaterial* const previous = GetMaterialStack().Top().material;
  if (material == previous || IsMaterialLocked()) return nullptr;
  if (!m_MaterialStack->Push(material, inheritance, layer, 0)) return previous;
  if (data) *static_cast<uint32_t*>(data) |= MaterialPushed;
  ApplyMaterial(false);
  return previous;
}

QORGraphicMaterial* QORRepRender::PushMaterial(QORGraphicMaterial* material, unsigned inheritance,
                                               void*& data) {
  return PushMaterial(material, inheritance, VisMaterialApplication::NoLayer, data);
}

// Gives the material that holds afterwards, or null when nothing was popped. It does so only for
// data with MaterialPushed, and clears the bits it has dealt with, so a second call with the same
// data changes nothing. Bits for decals and style stay for PopRepLook.
QORGraphicMaterial* QORRepRender::PopMaterial(void*& data) {
  if (!data || !m_MaterialStack || IsMaterialLocked()) return nullptr;
  uint32_t& word = *static_cast<uint32_t*>(data);
  if (!(word & MaterialPushed)) return nullptr;
  // Read before the pop removes the entry. One that was stacked without being applied changed
  // nothing, so nothing needs to be put back.
  const bool wasApplied = m_MaterialStack->Top().applied;
  m_MaterialStack->Pop();
  QORGraphicMaterial* const material = m_MaterialStack->Top().material;
  // The one above may lie in a view that shows no materials.
  if (wasApplied) ApplyMaterial(!m_MaterialStack->Top().applied);
  // From here on the reverse of the pushes: PushLightMap came after PushApplicationState, which
  // pushed the UV transform before the IBL parameters.
  if (word & LightMapPushed) {
    PopLightingProperties();
    PopChannelTexture(VisMaterialEnum::eUVSlot_Lightmap);
  }
  if (word & IBLParametersPushed) PopIBLParameters();
  if (word & UVTransformPushed) PopUVTransform();
  word &= ~(MaterialPushed | LightMapPushed | IBLParametersPushed | UVTransformPushed);
  return material;
}

// The light map may come with an application that has no material, whichever lies on top.
void QORRepRender::PushRepMaterial(QORRep& rep, const list<QORMaterialApplication>& applications,
                                   uint32_t& word) {
  // Applications take precedence: the rep's own graphic material is looked at only when there are
  // none.
  if (applications.Size() != 0) {
    const VisMaterialApplication* const shown = VisMaterialApplication::ChooseForRep(applications);
    const VisMaterialApplication* const lit = VisMaterialApplication::FindLightMap(applications);
    QORMaterialStack& stack = GetMaterialStack();
    // If the shown application is refused, a different one that carries a light map may still
    // enter beneath what covers it. Only if that fails too is nothing pushed, and the word stays
    // as it was.
    if (!stack.PushMaterialApplication(shown, 0) &&
        !(lit && lit != shown && stack.PushCoveredApplication(*lit, 0)))
      return;
    word |= MaterialPushed;
    // Set before the entry is applied, as ApplyMaterial takes the light map coordinates from it.
    if (lit) stack.Top().lit = lit;
    // The entry stays unapplied in such a view, which tells PopMaterial not to restore anything
    // for it.
    if (!(_viewMode & QORViewMaterials)) return;
    // A light map alone leaves the material above as it lies.
    stack.Top().application == shown ? PushApplicationState(*shown, word) : ApplyMaterial(false);
    if (lit) PushLightMap(*lit, word);
    return;
  }
  QORGraphicMaterial* const material = rep.GetGraphicMaterial();
  if (!material) return;
  if (!GetMaterialStack().Push(material, rep.GetMaterialInheritance(), rep.GetTopMaterialLayer(), 0)) return;
  word |= MaterialPushed;
  if (_viewMode & QORViewMaterials) ApplyMaterial(false);
}

// A material hides the decals of higher layers. Decals that are attached to the rep lie in its frame, and
// cover the reps that apply them.
void QORRepRender::PushRepDecals(QORRep& rep, const list<QORMaterialApplication>& applications,
                                 uint32_t& word) {
  // Noted before the loop, which may create the stack and would then hide that this rep is the
  // outermost.
  const bool isOutermost = !m_DecalStack;
  // The stack is created only when an application has a projector, and the loop ends as soon as it
  // exists.
  for (int i = 0; !m_DecalStack && i < applications.Size(); ++i)
    if (applications[i]->GetVisuImpl()->GetDecalProjector()) m_DecalStack.reset(new QORDecalStack);
  if (!m_DecalStack) return;
  // The materials above the outermost one came before the stack; the top has the lowest layer.
  if (isOutermost || word & MaterialPushed) m_DecalStack->ApplyMaterial(GetMaterialStack().Top().layer);
  for (const QORMaterialApplication* item : applications) {
    VisMaterialApplication& application = *item->GetVisuImpl();
    if (application.GetDecalProjector()) PlaceDecal(application, GetFrameOf(rep), application.GetLayer());
  }
  CommitDecals(word);
}

// An application can do both: an attached one puts an instance of its projector into the given
// frame, an applied one makes the projector act on the current reps at the given layer. Faces pass
// layer 0, reps the layer of the application.
void QORRepRender::PlaceDecal(VisMaterialApplication& application, const QOR4x4Matrix& frame,
                              uint32_t layer) {
  constexpr float identity[] = {0, 0, 0, 1};
  const QORDecalProjector* const projector = application.GetDecalProjector();
  if (application.IsDecalAttached() && application.GetGraphicMaterial())
    m_DecalStack->InstantiateDecal(projector, &application, frame, identity, nullptr);
  if (application.IsDecalApplied()) m_DecalStack->ApplyDecal(projector, layer, identity);
}

void QORRepRender::CommitDecals(uint32_t& word) {
  DecalVisitor visitor(*this);
  // Without this bit PopRepLook won't call PopOperation, so it is set only if the commit reports
  // something to take back.
  if (m_DecalStack->CommitOperation(visitor)) word |= DecalsActive;
}

// That of its content: a bag's own matrix is pushed later.
QOR4x4Matrix QORRepRender::GetFrameOf(QORRep& rep) const {
  const QOR4x4Matrix frame = GetTopMatrix() ? *GetTopMatrix() : QOR4x4Matrix();
  // The placement goes on the left of the current matrix. A rep without one uses the current
  // matrix as it is.
  const QOR4x4Matrix* const own = rep.GetPlacement();
  return own ? *own * frame : frame;
}

// Applies the top entry first, then adds what the application brings beyond its material. Each
// push leaves its own bit, because PopMaterial must pop only the heaps that were really touched.
void QORRepRender::PushApplicationState(const VisMaterialApplication& application, uint32_t& word) {
  ApplyMaterial(false);
  UVTransform transform;
  application.GetUVTranslation(transform.offsetU, transform.offsetV);
  application.GetUVRotation(transform.rotation);
  application.GetUVScale(transform.scale);
  // None is pushed as well where it ends another one.
  if (transform != UVTransform() || (!m_uvTransformHeap.empty() && m_uvTransformHeap.back() != transform)) {
    // Four floats are read from offsetU on, so offsetU, offsetV, rotation and scale have to follow
    // each other in this order. A default transform is pushed over one with scale 2 to end it, but
    // not onto an empty heap.
    PushUVTransform(&transform.offsetU);
    word |= UVTransformPushed;
  }

  const QORMaterialIBLParameters* const light = application.GetIBLParameters();
  // Parameters with the same content as those in force aren't pushed again, even if they are
  // another object. An application without any keeps those from above.
  const QORMaterialIBLParameters* const outer =
      m_iblParamsHeap.empty() ? nullptr : m_iblParamsHeap.back().Get();
  if (light && light != outer && (!outer || *light != *outer)) {
    PushIBLParameters(const_cast<QORMaterialIBLParameters*>(light));
    word |= IBLParametersPushed;
  }
}

void QORRepRender::PushLightMap(const VisMaterialApplication& application, uint32_t& word) {
  PushChannelTexture(VisMaterialEnum::eUVSlot_Lightmap, application.GetLightMapTexture());
  LightingProperties properties;
  // Bit 0x40 says that 0x80 is being decided, so 0xC0 switches it on and 0x40 alone switches it
  // off, even if it was on above. PushLightingProperties merges them that way.
  properties.flags |= application.GetLightMapMode() == VisMaterialEnum::eLightMapModeOn ? 0xC0 : 0x40;
  PushLightingProperties(properties);
  word |= LightMapPushed;
}

void QORRepRender::PushDefaultMaterial(const VisMaterialApplication* application) {
  GetMaterialStack().PushDefault(application);
  ApplyMaterial(false);
}

// The argument isn't used. If the support has no default application, nothing is pushed.
void QORRepRender::PushDefaultMaterial(int) {
  if (const VisMaterialApplication* const application = _support->GetLetter().GetDefaultMaterialApplication())
    PushDefaultMaterial(application);
}

void QORRepRender::PopDefaultMaterial() {
  if (!m_MaterialStack) return;
  m_MaterialStack->PopDefault();
  ApplyMaterial(false);
}

void QORRepRender::PushUVTransform(const float* transform) {
  // Null pushes nothing, so no PopUVTransform may follow it.
  if (!transform) return;
  m_uvTransformHeap.push_back({transform[0], transform[1], transform[2], transform[3]});
  SetUVTransform(transform);
}

void QORRepRender::PopUVTransform() {
  if (!QORCheckTrue(!m_uvTransformHeap.empty())) return;
  m_uvTransformHeap.pop_back();
  // With the last one gone the default transform is told, so that the derived class doesn't keep
  // the one just popped.
  const UVTransform top = m_uvTransformHeap.empty() ? UVTransform() : m_uvTransformHeap.back();
  SetUVTransform(&top.offsetU);
}

void QORRepRender::PushIBLParameters(QORMaterialIBLParameters* parameters) {
  m_iblParamsHeap.emplace_back(parameters);
  SetIBLParameters(parameters);
}

void QORRepRender::PopIBLParameters() {
  if (!QORCheckTrue(!m_iblParamsHeap.empty())) return;
  m_iblParamsHeap.pop_back();
  // Null tells the derived class that no parameters hold any more.
  SetIBLParameters(m_iblParamsHeap.empty() ? nullptr : m_iblParamsHeap.back().Get());
}

// What the new properties leave open stays as it was.
void QORRepRender::PushLightingProperties(const LightingProperties& properties) {
  // Bit 0x01 announces the value, 0x02 the bits 0x3C, and 0x40 the bit 0x80. With 0xC6 on top, new
  // flags of 0x40 clear only 0x80 and give 0x46; new flags of 0x0A on that replace just the middle
  // bits and give 0x4A.
  LightingProperties merged = properties;
  if (!m_lightPropHeap.empty()) {
    merged = m_lightPropHeap.back();
    const uint32_t flags = properties.flags;
    if (flags & 0x01) {
      merged.value = properties.value;
      merged.flags |= 0x01;
    }
    if (flags & 0x02) merged.flags = (merged.flags & ~0x3Cu) | (flags & 0x3C) | 0x02;
    if (flags & 0x40) merged.flags = (merged.flags & ~0x80u) | (flags & 0x80) | 0x40;
  }
  // The merged result is stored, not the request, so a pop only has to tell the entry below.
  m_lightPropHeap.push_back(merged);
  SetLightingProperties(merged);
}

void QORRepRender::PopLightingProperties() {
  if (!QORCheckTrue(!m_lightPropHeap.empty())) return;
  m_lightPropHeap.pop_back();
  SetLightingProperties(m_lightPropHeap.empty() ? LightingProperties() : m_lightPropHeap.back());
}

// Channels count from 1, their stacks from 0. A null texture is stacked as well and covers the one
// below until it is popped.
void QORRepRender::PushChannelTexture(unsigned channel, const IVisTexturePtr& texture) {
  if (!IsChannel(channel)) return;
  _channelTextures[channel - 1].push_back(texture);
  SetChannelTexture(channel, _channelTextures[channel - 1].back());
}

void QORRepRender::PopChannelTexture(unsigned channel) {
  if (!IsChannel(channel)) return;
  std::vector<IVisTexturePtr>& textures = _channelTextures[channel - 1];
  if (!textures.empty()) textures.pop_back();
  // A copy, because SetChannelTexture takes a reference that it may write to, and an empty stack
  // has no element to refer to.
  IVisTexturePtr top = textures.empty() ? IVisTexturePtr() : textures.back();
  SetChannelTexture(channel, top);
}

bool QORRepRender::IsChannel(unsigned channel) {
  return QORCheckTrue(channel > 0) && QORCheckTrue(channel <= Channels);
}

void QORRepRender::SetCurrentUV(unsigned, const UVKeyPair*) {}
// Falls back to the call without coordinates, so a derived class that has no use for mappings
// needs to handle SetCurrentMaterial only.
void QORRepRender::SetCurrentMaterialAndUV(QORGraphicMaterial* material, unsigned, const UVKeyPair*) {
  SetCurrentMaterial(material);
}
void QORRepRender::SetCurrentVisMaterialAndUV(VisMaterial* material, unsigned, const UVKeyPair*) {
  SetCurrentVisMaterial(material);
}
// From here to PopDecal the defaults do nothing; a derived class overrides what it can show.
void QORRepRender::SetCurrentVisMaterialApplication(const VisMaterialApplication*) {}
void QORRepRender::SetIBLParameters(QORMaterialIBLParameters*) {}
void QORRepRender::SetLightingProperties(const LightingProperties&) {}
void QORRepRender::SetChannelTexture(unsigned, IVisTexturePtr&) {}
void QORRepRender::PushDecal(const QORDecalProjector*, QORGraphicMaterial*, const QOR4x4Matrix&,
                             const float*) {}
void QORRepRender::PopDecal(const QORDecalProjector*) {}

// Rendering styles.

void QORRepRender::BeginRenderingStyles(QORViewpoint& viewpoint) {
  constexpr int CustomStyles = 4, KeptViewModes = 0x1E0000;
  // A style set counts only in the main 3D viewpoint; elsewhere the mode of the viewpoint picks
  // the index. A negative index means that styles are off, and then nothing is changed that
  // EndRenderingStyles would have to restore.
  _renderingStyleIndex =
      _renderingStyleSet && QOR3DViewpoint::AsMain(&viewpoint) ? CustomStyles : viewpoint.GetPLMViewMode();
  if (_renderingStyleIndex < 0) return;
  // Saved before the mode is rebuilt below, which keeps only the bits in KeptViewModes and adds
  // faces and materials.
  _viewModeBeforeStyles = _viewMode;
  if (!_isPicking) {
    if (_viewMode & QORViewPolygons) SetPolygonMode(0);
    _viewMode = (_viewMode & KeptViewModes) | QORViewFaces | QORViewMaterials;
  }
  // Needs _renderingStyleIndex to be set already, as it returns at once for a negative one.
  SetCurrentPLMRenderingStlye(0);
}

void QORRepRender::EndRenderingStyles() {
  if (_renderingStyleIndex < 0) return;
  // Has to come before the index is reset, or it would return early and leave the edge look of the
  // last style imposed. Style -1 finds a plain style, which ends it.
  SetCurrentPLMRenderingStlye(-1);
  _renderingStyleIndex = -1;
  if (_isPicking) return;
  if (_viewModeBeforeStyles & QORViewPolygons) SetPolygonMode(1);
  _viewMode = _viewModeBeforeStyles;
}

// A plain one where there is none.
QORVisPLMRenderingStyleData QORRepRender::FindRenderingStyle(int style) const {
  using Style = QORVisPLMRenderingStyleData;
  // Copies the style, since the manager is given up below before the result is returned and a
  // pointer into it might not outlast that.
  const auto copy = [](const Style* found) { return found ? *found : Style(); };
  if (style < 0) return {};
  if (_renderingStyleSet) return copy(_renderingStyleSet->GetRenderingStyle(style));
  const Style found =
      copy(QORVisPLMRenderingStyleManager::GetManager()->GetRenderingStyle(_renderingStyleIndex, style));
  QORVisPLMRenderingStyleManager::Destroy();
  return found;
}

void QORRepRender::SetCurrentPLMRenderingStlye(int style) {
  // Repeating the current style costs nothing. Outside BeginRenderingStyles and EndRenderingStyles
  // the call has no effect.
  if (_renderingStyleIndex < 0 || style == _currentRenderingStyle) return;
  _currentRenderingStyle = style;
  const QORVisPLMRenderingStyleData old = std::exchange(_style, FindRenderingStyle(style));
  // The mesh material was set past the material stack, so the stack doesn't know of it. When the
  // new style has none, the top entry must be applied again to replace it.
  if (old.GetMeshMaterial() && !_style.GetMeshMaterial()) ApplyMaterial(false);
  if (!_isPicking) SetViewMode(QORViewEdges, _style.GetEdgeVisibility());

  // It outweighs what the reps above it impose.
  constexpr int EdgeLook = QORInheritColor | QORInheritThickness | QORInheritLineType;
  // The address of _style serves as the key and is the same for all styles, so the old look has to
  // end before a new one is imposed under it.
  if (!IsPlain(old)) EndOverruling(&_style);
  if (IsPlain(_style)) return;
  QORImposedLook edges;
  edges.Add(_style.GetEdgeAtt(), EdgeLook);
  edges.held = EdgeLook | QORInheritASMColor;
  OverruleAttributes(&_style, edges.held, edges);
  // Set directly and not pushed, so there is nothing to pop; the next change to a style without a
  // mesh material brings the stack's entry back.
  if (QORGraphicMaterial* const material = _style.GetMeshMaterial()) SetCurrentMaterial(material);
}
