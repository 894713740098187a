// How attributes, impositions and materials choose the list that an element goes to.

#include <algorithm>

#include "base/QORVisualizationScheduler.h"
#include "culling/QORCullingRender.h"
#include "culling/QORDisplayList.h"
#include "graph/QORRep.h"
#include "graph/QORVizElementType.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialStack.h"
#include "materials/QORVisMaterialIterator.h"
#include "materials/VisMaterial.h"
#include "materials/l_QORGraphicMaterial.h"
#include "textures/IVisTexture.h"

namespace {

// Relies on the order of the type values: skin and whatever is numbered above it count as faces,
// so a new type must be placed with this in mind.
bool IsFace(const QORGraphicAttributeSet& attributes) {
  return attributes.GetType() >= QORTypeSkin;
}

// Element-type modes. Attributes and materials choose the type in mode 0, priorities in mode 2, and it stays
// in mode 1. Highlighted edges have that of their list, but for what is painted over everything.
constexpr int PriorityTypes = 2, HighlightedEdgeTypes = 3, HighlightedHiddenType = 4, HiddenType = 5,
              FurtiveEdgeTypes = 6;

// The first list of a priority; the one behind it serves the advanced priority. The default list lies among
// them.
int GetPriorityList(unsigned priority) {
  // Two lists per priority, with one more place skipped after priority 8: priority 8 gives offset
  // 16, priority 9 gives 18 + 1 = 19. Of the two places between, ChooseByPriority uses 18 for the
  // advanced 8, and 17 belongs to no priority.
  return QORVizFirstPriority + 2 * priority + (priority >= 9);
}

// Mode 1 is split up by the list it comes with, while other modes pass through. The former mode
// matters for hidden edges, so that it is known after them whether they lay among highlighted
// ones: from mode 3 they lead to 4, from mode 0 to 5.
int GetTypeMode(int type, int mode, int former) {
  if (mode != 1) return mode;
  switch (type) {
    case QORVizHighlightedEdges:
      return HighlightedEdgeTypes;
    case QORVizFurtiveEdges:
      return FurtiveEdgeTypes;
    case QORVizHiddenEdges:
      return former == HighlightedEdgeTypes ? HighlightedHiddenType : HiddenType;
    default:
      return mode;
  }
}

}  // namespace

bool QORCullingRender::Draws2DMode() const {
  const int mode = Get2DMode();
  return mode == 2 || mode == 4;
}

// Of 2D mode, in which nothing hides it or its mark.
bool QORCullingRender::IsLineInPlane(const QORGraphicAttributeSet& attributes) const {
  return Draws2DMode() && Get2DModeState() == 1 && !IsFace(attributes);
}

// Materials are for faces in space, and leave sheets as they are.
bool QORCullingRender::IsMaterialUsed() const {
  const bool isOnSheet = _currentRep && !_currentRep->IsA3DRep();
  // One of the two view bits is enough. Without a current rep nothing counts as a sheet.
  return _viewMode & (QORViewMaterials | QORViewAppearance) && !isOnSheet;
}

// Below a material, the same attributes may belong into another list there.
void QORCullingRender::CrossEdgeOfSheet(QORRep& rep) {
  if ((_currentMaterial || _currentVisMaterial) && !rep.IsA3DRep()) _currentAttribute = {0, 255};
}

bool QORCullingRender::IsShownAsBackground() const {
  // Nesting can be negative, which counts as outside, just as zero does.
  return _backgroundNesting > 0 && _background3DViewMode & 16;
}

// Whatever lies in the background shows through, and the main dialog has one list for all.
bool QORCullingRender::IsAmongClearParts() const {
  return _mainDialog || IsShownAsBackground();
}

// Chooses the list for the attributes by the current mode, records them there and remembers them.
// Modes 1, 4 and 5 have no branch here, so the list set by InheritElementType stays.
void QORCullingRender::SetCurrentAttribute(const QORGraphicAttributeSet& attributes) {
  // Repeated attributes end here. Code that changes something the choice depends on therefore has
  // to reset _currentAttribute, as CrossEdgeOfSheet, ImpositionsChanged and SetAllElementInZMode
  // do, or the next element stays in the former list.
  if (!_displayList || attributes == _currentAttribute) return;
  if (_elementTypeMode == 0)
    _currentElementType = ChooseElementType(attributes);
  else if (_elementTypeMode == PriorityTypes)
    _currentElementType = ChooseByPriority(attributes);
  else if (_elementTypeMode == HighlightedEdgeTypes)
    _currentElementType = attributes.GetType() == QORTypeOverlay || IsLineInPlane(attributes)
                              ? QORVizHighlightedElements
                              : QORVizHighlightedEdges;
  else if (_elementTypeMode == FurtiveEdgeTypes)
    _currentElementType = attributes.GetType() == QORTypeOverlay && !_allElementInZMode
                              ? QORVizFurtiveElements
                              : QORVizFurtiveEdges;
  QORGraphicAttributeSet recorded = attributes;
  // Planes spare the mark as they do the line.
  if (_currentElementType == QORVizHighlightedElements && IsLineInPlane(attributes))
    recorded.SetType(QORTypeOverlay);
  _displayList->SetAttribute(_currentElementType, recorded);
  // Furtive elements and furtive edges can follow each other without new attributes, so in 3D both
  // lists are told.
  if (_currentElementType == QORVizFurtiveElements && _displayList->GetDisplayListType() == DisplayList3D) {
    _displayList->SetAttribute(QORVizFurtiveEdges, attributes);
  }
  // Remembers what the caller passed and not the overlay copy, because the next call is compared
  // with the caller's attributes.
  _currentAttribute = attributes;
  if (AreFacesOpaque()) {
    constexpr uint32_t transparent = QORGraphicAttributeSet::Transparent;
    // InheritElementType and RecordMaterial choose from the remembered copy, so it loses its
    // transparent bit while faces are opaque. Transparent attributes then differ from it when they
    // come again, and get recorded once more.
    _currentAttribute = {attributes.GetFirstWord() & ~transparent, attributes.GetSecondWord()};
  }
}

// The order of the tests decides: a line in the plane comes before everything, even the main
// dialog and 2D lists. In the main dialog the other elements, lines included, go on to
// ChooseFaceType.
int QORCullingRender::ChooseElementType(const QORGraphicAttributeSet& attributes) {
  const bool mode2D = Draws2DMode();
  const bool transparent = attributes.Has(QORGraphicAttributeSet::Transparent);
  if (IsLineInPlane(attributes)) return QORVizDefaultElements;
  if (!_mainDialog) {
    if (_displayList->GetDisplayListType() == DisplayList2D) {
      // Sorted transparency has one list per priority, so priority 3 goes to
      // QORVizFirstTransparent2D + 3. It is tested before the furtive state and wins over it.
      if (transparent && IsTransparencySortedIn2D())
        return QORVizFirstTransparent2D + attributes.GetPriority();
      return _furtive ? QORVizFurtiveElements : _displayList->GetDefaultList(mode2D);
    }
    if (!IsFace(attributes)) {
      // In Z mode elements that are neither faces nor edges share the lists of edges, furtive or
      // not.
      if (attributes.GetType() == QORTypeEdge || _allElementInZMode) {
        if (_furtive) return QORVizFurtiveEdges;
        return transparent ? QORVizTransparentElements : QORVizEdges;
      }
      return _furtive ? QORVizFurtiveElements : _displayList->GetDefaultList(mode2D);
    }
  }
  return ChooseFaceType(attributes);
}

// With materials the list depends on the one in force as well. A material that comes next may still change
// the list, so the other one gets the attributes too.
int QORCullingRender::ChooseFaceType(const QORGraphicAttributeSet& attributes) {
  const QORImposedLook& imposed = GetImposedLook();
  const bool hasImposedAlpha = imposed.kinds & QORInheritAlpha,
             isImposedClear = hasImposedAlpha && imposed.attributes.Has(QORGraphicAttributeSet::Transparent);
  // The element's own transparency counts if no alpha is imposed or the imposed one is clear too.
  // A transparent skin under an imposed opaque alpha thus ends among the skins.
  const bool transparent =
      attributes.Has(QORGraphicAttributeSet::Transparent) && (!hasImposedAlpha || isImposedClear);
  const int plain = attributes.GetType() == QORTypeVolume ? QORVizVolumes : QORVizSkins;
  // Puts even an element without transparency of its own into the transparent list. Opaque faces
  // cancel this for an imposed look, but not for the background.
  const bool forced = (isImposedClear && !AreFacesOpaque()) || IsShownAsBackground();
  const int type = forced ? QORVizTransparentElements : plain;
  if (!IsMaterialUsed()) return transparent && !AreFacesOpaque() ? QORVizTransparentElements : type;

  // Records the attributes in the list that was not chosen and returns the chosen one, whose
  // attributes are left to the caller.
  const auto choose = [&](int chosen, int other) {
    _displayList->SetAttribute(other, attributes);
    return chosen;
  };
  // Alpha-tested and sparse materials come first, so their list is kept even if the material or
  // the element is transparent.
  if (const int own = GetOwnListOfMaterial()) return choose(own, type);
  if (IsMaterialInDLTranspart(_currentMaterial) || IsMaterialInDLTranspart(_currentVisMaterial) ||
      IsAmongClearParts())
    return choose(QORVizTransparentElements, type);
  // Active material properties overrule the transparency of the element and of the imposed look: a
  // transparent volume stays in the list of volumes.
  if (_currentMaterial && _currentMaterial->GetMaterialPropertiesActivation())
    return choose(plain, QORVizTransparentElements);
  return transparent ? choose(QORVizTransparentElements, type) : choose(type, QORVizTransparentElements);
}

int QORCullingRender::ChooseByPriority(const QORGraphicAttributeSet& attributes) const {
  const bool mode2D = Draws2DMode();
  // In 2D mode priorities count only in state 1; otherwise the default list takes everything,
  // whatever its type.
  if (mode2D && Get2DModeState() != 1) return _displayList->GetDefaultList(mode2D);
  switch (attributes.GetType()) {
    case QORTypeEdge:
      return QORVizEdges;
    case QORTypeSkin:
      return QORVizSkins;
    case QORTypeVolume:
      return QORVizVolumes;
  }
  const unsigned priority = attributes.GetPriority();
  if (!GetAdvancedPriority()) return GetPriorityList(priority);
  // The advanced list is the next one, except for priority 8, where the place behind is not a list
  // of priorities: 8 goes from offset 16 to 18, while 7 goes from 14 to 15.
  return GetPriorityList(priority) + (priority == 8 ? 2 : 1);
}

// Enters or leaves a list: the mode is settled first, then a type is picked, and at the end the
// remembered attributes are told again so that the new list gets them.
void QORCullingRender::InheritElementType(int type, int mode) {
  if (!_displayList) return;
  const QORGraphicAttributeSet attributes = _currentAttribute;
  const bool transparent = attributes.Has(QORGraphicAttributeSet::Transparent);
  const bool is2D = _displayList->GetDisplayListType() == DisplayList2D;
  const int furtive = _allElementInZMode ? QORVizFurtiveEdges : QORVizFurtiveElements;

  // Smooth edges have no list of their own among hidden edges and among highlighted ones. These go on after
  // the hidden ones among them.
  if (type == QORVizSmoothEdges && _elementTypeMode >= HighlightedEdgeTypes) return;
  // Leaving the hidden edges inside highlighted ones returns to the highlighted ones: mode 3
  // becomes 4 on entry, and here 4 becomes 3 again instead of 0.
  if (_elementTypeMode == HighlightedHiddenType && type == QORVizHiddenEdges && mode == 0)
    type = QORVizHighlightedEdges, mode = 1;
  _elementTypeMode = GetTypeMode(type, mode, _elementTypeMode);
  // Has to come before isMark is computed, which reads it. Other types leave the flag as it was.
  if (type == QORVizHighlightedElements) _isAmongHighlighted = mode != 0;
  const bool isMark = HighlightInheritance() || _isAmongHighlighted;
  // In mode 0 the call of SetCurrentAttribute at the end chooses again with ChooseElementType. The
  // type picked here remains when that call returns early, which happens for attributes {0, 0}.
  if (mode == 0) {
    if (is2D)
      type = _displayList->GetDefaultList(0);
    else if (const int own = GetOwnListOfMaterial())
      type = own;
    else if (IsFace(attributes))
      type = transparent                             ? QORVizTransparentElements
             : attributes.GetType() == QORTypeVolume ? QORVizVolumes
                                                     : QORVizSkins;
    else if (_furtive)
      type = attributes.GetType() == QORTypeEdge ? QORVizFurtiveEdges : furtive;
    else if (attributes.GetType() == QORTypeEdge || _allElementInZMode)
      type = transparent ? QORVizTransparentElements : QORVizEdges;
    else
      type = _displayList->GetDefaultList(0);
  } else if (type == QORVizHighlightedElements) {
    if (_furtive) type = furtive;
  } else if (type == QORVizEdges && isMark && IsLineInPlane(attributes)) {
    // SetCurrentAttribute then finds a line in the plane within the highlighted list and records
    // it with the overlay type.
    type = QORVizHighlightedElements;
  } else if (type == QORVizElementTypeCount) {
    // The count of types names no list of its own, so the state decides: furtive comes first, then
    // Z mode, then whether this is a mark in a 3D list.
    if (_furtive)
      type = furtive;
    else if (_allElementInZMode)
      type = QORVizEdges;
    else
      type = isMark && !is2D ? QORVizHighlightedElements : _displayList->GetDefaultList(0);
  }
  _currentElementType = type;
  // Without this reset the call below would find its attributes equal to the remembered ones and
  // return before it records them.
  _currentAttribute = {0, 0};
  SetCurrentAttribute(attributes);
}

void QORCullingRender::InheritAttributes(const QORGraphicAttributeSet* attributes, int flags) {
  if (!_displayList) return;
  // The nesting changes before the base class handles the attributes, so these already meet the
  // view mode and list choice of the new side. If both flags are set, it counts as entering.
  if (flags & (PushBackground | PopBackground)) ChangeBackgroundNesting(flags & PushBackground);
  QORRepRender::InheritAttributes(attributes, flags);
}

// Below zero among reps that leave the background within others that did.
void QORCullingRender::ChangeBackgroundNesting(bool enter) {
  _backgroundNesting += enter ? 1 : -1;
  // Only the steps from 0 to 1 and from 1 to 0 cross the border. From 1 to 2 and back nothing is
  // swapped, nor from 0 to -1 and back to 0.
  if (_backgroundNesting != (enter ? 1 : 0)) return;
  _currentAttribute = {0, 255};  // the same may belong into another list now
  if (!(_background3DViewMode & 16)) return;
  constexpr int LeftOut = 0x5046, Lines = QORViewEdges | QORViewOutlines;
  // A rep's own mode also holds there, and a line drawing is nothing without its lines.
  const int changed = (LeftOut | FaintViewMode) & ~_ownedViewBits & ~(_isLineDrawing ? Lines : 0);
  // Annotations may have changed what holds on the side that is left, and comes back after the rep.
  int& left = enter ? _viewModeOverBackground : _viewModeInBackground;
  // The bits in force are stored for the side that is left before those of the other side are
  // loaded; the other order would lose them. If bit 0x40 may change and is set outside but not in
  // the background, entering stores and clears it, and leaving sets it again.
  left = (left & ~changed) | (_viewMode & changed);
  _viewMode = (_viewMode & ~changed) | ((enter ? _viewModeInBackground : _viewModeOverBackground) & changed);
}

// The choice in ChooseFaceType depends on the imposed look, so the remembered attributes are
// dropped and the next ones find their list anew.
void QORCullingRender::ImpositionsChanged() {
  QORRepRender::ImpositionsChanged();
  if (_displayList) _displayList->SetImposedLook(GetImposedLook());
  _currentAttribute = {0, 255};
}

// Kinds are bits that add up in _keptOut, and at most one overruling is in force for them. Keeping
// out 1 and then 2 ends the overruling for 1 and starts one for 3; letting 1 in again leaves one
// for 2.
void QORCullingRender::KeepOut(int kind, bool isKeptOut) {
  const int former = std::exchange(_keptOut, isKeptOut ? _keptOut | kind : _keptOut & ~kind);
  if (former == _keptOut) return;
  // The address of _keptOut serves as the key of the overruling. It is ended before the new look
  // is taken, so that two of them never stand under the same key.
  if (former != 0) EndOverruling(&_keptOut);
  if (_keptOut == 0) return;
  QORImposedLook look = GetImpositions().GetLookWithout(_keptOut);
  look.held |= _keptOut & QORInheritASMColor;
  OverruleAttributes(&_keptOut, QORImposedLook::Colors | QORInheritAlpha, look);
}

// The state is kept even without a display list. Both nonzero modes choose the same list, but only
// mode 2 is also recorded as a state.
void QORCullingRender::SetFurtive(int mode) {
  _furtive = mode != 0;
  if (!_displayList) return;
  if (mode != 0)
    _currentElementType = _allElementInZMode ? QORVizFurtiveEdges : QORVizFurtiveElements;
  else
    _currentElementType = _allElementInZMode ? QORVizEdges : _displayList->GetDefaultList(0);
  if (mode == 2) _displayList->AddState(QORDLValue::From(mode), QORDLOpcode::Furtive);
}

void QORCullingRender::SetAllElementInZMode(int on) {
  if (!_displayList) return;
  // The same attributes may belong into another list now.
  if (std::exchange(_allElementInZMode, on) != on) _currentAttribute = {0, 255};
  // Recorded on each call, even if the value is the same as before; only the reset of the
  // attributes depends on a change.
  for (const int type : {QORVizDefaultElements, QORVizHiddenEdges}) {
    _displayList->AddState(type, QORDLValue::From(on), QORDLOpcode::AllElementInZMode);
  }
}

// Materials.

bool QORCullingRender::IsMaterialInDLTranspart(QORGraphicMaterial* material) {
  return material && material->GetLetter().IsTransparent();
}

// Zero means that the material has no list of its own, which callers use directly as a condition.
// The alpha test is asked first and wins over a sparse texture. A VisMaterial has no say here.
int QORCullingRender::GetOwnListOfMaterial() const {
  if (!_currentMaterial) return 0;
  if (_currentMaterial->IsAlphaTestEnabled()) return QORVizAlphaTestedElements;
  return _currentMaterial->GetLetter().ContainsSparseTexture() ? QORVizSparseElements : 0;
}

bool QORCullingRender::IsMaterialInDLTranspart(VisMaterial* material) {
  return material && material->IsTransparent();
}

void QORCullingRender::SetCurrentMaterial(QORGraphicMaterial* material) {
  SetCurrentMaterialAndUV(material, 0, nullptr);
}

// A material that gives an iterator is recorded part by part, each with the same mappings, and the
// last part stays the current material. If the iterator has no parts, nothing is recorded and the
// former material remains.
void QORCullingRender::SetCurrentMaterialAndUV(QORGraphicMaterial* material, unsigned count,
                                               const UVKeyPair* mappings) {
  const QORVisMaterialIteratorPtr parts(material ? material->CreateIterator() : nullptr);
  if (!parts) return SetInternalCurrentMaterial(material, count, mappings);
  parts->First();
  while (QORGraphicMaterial* const part = parts->Next()) SetInternalCurrentMaterial(part, count, mappings);
}

void QORCullingRender::SetCurrentUV(unsigned count, const UVKeyPair* mappings) {
  // Passing null also takes away the current material: null is recorded like a material, and the
  // mappings follow it.
  SetInternalCurrentMaterial(nullptr, count, mappings);
}

void QORCullingRender::SetInternalCurrentMaterial(QORGraphicMaterial* material, unsigned count,
                                                  const UVKeyPair* mappings) {
  // While a material is inherited from an owner, those set below it are ignored, along with their
  // mappings.
  if (!_displayList || _inheritedMaterialOwner) return;
  // Must be set before RecordMaterial, which reads it through GetOwnListOfMaterial and
  // ChooseFaceType.
  _currentMaterial = material;
  RecordMaterial(IsMaterialInDLTranspart(material), material && material->GetMaterialPropertiesActivation(),
                 material, QORDLOpcode::Material, count, mappings);
}

void QORCullingRender::SetCurrentVisMaterial(VisMaterial* material) {
  SetCurrentVisMaterialAndUV(material, 0, nullptr);
}

void QORCullingRender::SetCurrentVisMaterialAndUV(VisMaterial* material, unsigned count,
                                                  const UVKeyPair* mappings) {
  if (!_displayList || _inheritedMaterialOwner) return;
  _currentVisMaterial = material;
  RecordMaterial(IsMaterialInDLTranspart(material), false, material, QORDLOpcode::NewMaterial, count,
                 mappings);
}

void QORCullingRender::SetCurrentVisMaterialApplication(const VisMaterialApplication* application) {
  // Takes effect with the next material or mappings that are recorded, so it has to be set before
  // them. Only the pointer is kept.
  _materialApplication = application;
}

// Decides which lists learn of the material. A 2D list, a priority list and a material's own list
// each take it alone; otherwise it goes to the transparent list or to several lists of faces,
// since later elements may land in different ones.
void QORCullingRender::RecordMaterial(bool transparent, bool active, void* material, int opcode,
                                      unsigned count, const UVKeyPair* mappings) {
  if (_displayList->GetDisplayListType() == DisplayList2D)
    return _FastAddMaterialInDL(QORViz2DElements, material, opcode, count, mappings);
  // Nothing is recorded for furtive elements, although the caller has already changed the current
  // material.
  if (_furtive) return;
  const int type = _currentElementType;
  if (type >= QORVizFirstPriority && type <= QORVizLastPriority && type != QORVizDefaultElements)
    return _FastAddMaterialInDL(type, material, opcode, count, mappings);

  // Highlights keep to their list, whatever the part wears.
  const bool isChosen = _elementTypeMode == 0;
  // Asked only for a QORGraphicMaterial; a VisMaterial goes on below even if the other current
  // material has a list of its own.
  if (const int own = opcode == QORDLOpcode::Material ? GetOwnListOfMaterial() : 0) {
    if (isChosen) _currentElementType = own;
    if (IsFace(_currentAttribute)) _displayList->SetAttribute(own, _currentAttribute);
    return _FastAddMaterialInDL(own, material, opcode, count, mappings);
  }

  // Reps below one in the background may leave it.
  const bool isForAll = IsAmongClearParts();
  // The element that comes next may have the same attributes, and doesn't tell them again.
  if (IsFace(_currentAttribute) && isChosen) {
    // The new material may move elements to another list. SetCurrentAttribute would return early
    // for equal attributes, so the choice is repeated here and the list is told.
    _currentElementType = ChooseFaceType(_currentAttribute);
    _displayList->SetAttribute(_currentElementType, _currentAttribute);
  }
  if (material) _displayList->UpdateStateInheritAttribute(_currentElementType);
  if (transparent && !isForAll)
    return _FastAddMaterialInDL(QORVizTransparentElements, material, opcode, count, mappings);
  // An opaque material without active properties goes to all five lists, with active ones to
  // volumes and skins alone. Null comes this way too and replaces the former material in all five.
  // In the background and the main dialog even a transparent one reaches them all.
  for (const int target : {QORVizVolumes, QORVizSkins, QORVizAlphaTestedElements, QORVizTransparentElements,
                           QORVizSparseElements}) {
    if (active && !isForAll && target != QORVizVolumes && target != QORVizSkins) continue;
    _FastAddMaterialInDL(target, material, opcode, count, mappings);
  }
}

// Each list remembers its last material, separately for both kinds, and its last application. The
// states are added only if one of these differs, but mappings are added on every call.
void QORCullingRender::_FastAddMaterialInDL(int type, void* material, int opcode, unsigned count,
                                            const UVKeyPair* mappings) {
  const bool isNew = opcode == QORDLOpcode::NewMaterial;
  const void* const current = isNew ? static_cast<void*>(_displayList->GetCurrentVisMaterial(type))
                                    : static_cast<void*>(_displayList->GetCurrentMaterial(type));
  // Only a material has a driver forget by which application the last one lay.
  if (material != current || _materialApplication != _displayList->GetCurrentApplication(type)) {
    _displayList->AddState(type, material, opcode);
    _displayList->AddState(type, const_cast<VisMaterialApplication*>(_materialApplication),
                           QORDLOpcode::MaterialApplication);
    _displayList->SetCurrentApplication(type, _materialApplication);
    if (isNew)
      _displayList->SetCurrentVisMaterial(type, static_cast<VisMaterial*>(material));
    else
      _displayList->SetCurrentMaterial(type, static_cast<QORGraphicMaterial*>(material));
  }
  for (unsigned i = 0; i < count; ++i) {
    const uint64_t slot = static_cast<uint32_t>(mappings[i].slot);
    const uint64_t key = mappings[i].mapping.ComputeHashKey();
    // The pointer carries a value and is no address: the low 32 bits of the hash lie above the 32
    // bits of the slot. Hash 0x1A and slot 2 give 0x0000001A00000002. The cast to uint32_t above
    // keeps a negative slot from spilling into the hash.
    _displayList->AddState(type, reinterpret_cast<void*>(key << 32 | slot), QORDLOpcode::UVAssociation);
  }
}

bool QORCullingRender::RecordsLight() const {
  return _displayList && !_outlineMode && _displayList->GetDisplayListType() == DisplayList3D;
}

void QORCullingRender::SetIBLParameters(QORMaterialIBLParameters* parameters) {
  if (RecordsLight()) _displayList->AddState(parameters, QORDLOpcode::IBLParameters);
}

void QORCullingRender::SetLightingProperties(const LightingProperties& properties) {
  if (!RecordsLight()) return;
  const QORDLLightingProperties record{static_cast<uint32_t>(properties.value), properties.flags};
  // The record is local to this call, so the state gets the duplicate made by the display list and
  // not its address.
  _displayList->AddState(_displayList->Duplicate(record), QORDLOpcode::LightingProperties);
}

void QORCullingRender::SetChannelTexture(unsigned channel, IVisTexturePtr& texture) {
  if (!RecordsLight()) return;
  const QORDLChannelTexture record{texture.Get(), static_cast<uint8_t>(channel)};
  _displayList->AddState(_displayList->Duplicate(record), QORDLOpcode::ChannelTexture);
  // The record holds a bare pointer. The function handed to the scheduler owns a reference of its
  // own, so the texture lives at least until the scheduler drops that function.
  QORVisualizationScheduler::RegisterGenericDelayedDestructor([held = texture] {});
}

void QORCullingRender::PushDecal(const QORDecalProjector* projector, QORGraphicMaterial* material,
                                 const QOR4x4Matrix& matrix, const float* placement) {
  if (!projector || !material || !_displayList || _displayList->GetDisplayListType() == DisplayList2D) return;
  QORDLDecal* const record = _displayList->Duplicate(QORDLDecal{projector, material, matrix, {}});
  // The caller must pass at least four floats; they are copied into the duplicate, so the array
  // may go away after the call.
  std::copy_n(placement, 4, record->placement);
  _displayList->AddState(record, QORDLOpcode::PushDecal);
}

void QORCullingRender::PopDecal(const QORDecalProjector* projector) {
  // Decals are left out of 2D lists on both sides, so a pop is skipped there just as its push was.
  if (!projector || !_displayList || _displayList->GetDisplayListType() == DisplayList2D) return;
  _displayList->AddState(const_cast<QORDecalProjector*>(projector), QORDLOpcode::PopDecal);
}
