/*
 * Keeps what a walk has inherited at the object under visit, and takes it back level by level.
 * Attributes are written through Store, which logs the old value in _changes while a memento is
 * open; the small rest in _state is copied whole into each memento. PopMemento plays the log back
 * to where the level began and then restores that copy. SetAttribute checks locks and types before
 * anything is stored, and GetAttribute converts to the type asked for. Vertex components stand
 * outside the levels and go when the item type changes.
 */
#include "visit/VisSGVisitorContext.h"

#include <algorithm>

#include "geometry/VisMatrixValue.h"
#include "graph/QORGraphicAttributeSet.h"
#include "visit/VisSGStrategy.h"

namespace {

constexpr int FirstReadableFreeSlot = 20, LastReadableFreeSlot = 23;
constexpr double FullChannel = 255;

// Rests on the order of the enumeration: the identifiers up to VisAttributeID_NoShow are those
// whose types a QORGraphicAttributeSet is asked to judge.
bool IsOfSet(_VisAttributeID id) {
  return id <= VisAttributeID_NoShow;
}

// The four channels must stay consecutive, since SetColor and GetAttribute reach them as
// VisAttributeID_Red + i.
bool IsChannel(_VisAttributeID id) {
  return id >= VisAttributeID_Red && id <= VisAttributeID_Alpha;
}

// SetInheritanceMode reads the value as a uint32_t, so nothing but 32-bit integers may get there.
bool IsWord(_VisDataType type) {
  return type == VisDataType_UInt32 || type == VisDataType_Int32;
}

bool IsFraction(int kind) {
  return kind == VisDataType_Float || kind == VisDataType_Double;
}

}  // namespace

VisSGVisitorContext::VisSGVisitorContext() {
  constexpr std::pair<_VisAttributeID, uint8_t> defaults[] = {
      {VisAttributeID_ColorIndex, QORGraphicAttributeSet::DefaultColor},
      {VisAttributeID_LineType, 1},
      {VisAttributeID_ElementKind, 1},
      {VisAttributeID_Bits8To11, 4}};
  const uint32_t zero = 0;
  // Everything is zeroed first and the defaults then overwrite their few. No memento is open yet,
  // so none of this is logged and no PopMemento can undo it.
  for (int id = 0; id <= VisAttributeID_NoShow; ++id) Store(id, VisDataType_UInt8, &zero);
  for (const auto& [id, value] : defaults) Store(id, VisDataType_UInt8, &value);
  Store(VisAttributeID_RepValue, VisDataType_UInt32, &zero);
}

HRESULT VisSGVisitorContext::SetStrategy(const VisSGVisitorStrategyDefine& define,
                                         std::span<const std::unique_ptr<VisSGStrategy>> strategies) {
  _define = define;
  _strategies = strategies;
  return S_OK;
}

HRESULT VisSGVisitorContext::GetStrategy(VisSGVisitorStrategyDefine& define) const {
  define = _define;
  return S_OK;
}

HRESULT VisSGVisitorContext::AddFilter(IVisSGFilter& filter) {
  for (const auto& strategy : _strategies) {
    // The kind has to be asked before the cast, which checks nothing itself. With no filter
    // strategy the filter goes nowhere and the answer is still S_OK.
    if (strategy->GetStrategyKind() == VisSGStrategy::FilterStrategy)
      static_cast<VisSGFilterStrategy&>(*strategy).AddFilter(filter);
  }
  return S_OK;
}

HRESULT VisSGVisitorContext::RemoveFilter(IVisSGFilter& filter) {
  for (const auto& strategy : _strategies) {
    if (strategy->GetStrategyKind() == VisSGStrategy::FilterStrategy)
      static_cast<VisSGFilterStrategy&>(*strategy).RemoveFilter(filter);
  }
  return S_OK;
}

void VisSGVisitorContext::PopMemento() {
  if (_mementos.empty()) return;
  // Backwards, because an attribute can be logged more than once in a level. Going from 1 to 2 to
  // 3 logs 1 and then 2; undoing 2 first and 1 last ends at 1, the value before the level.
  for (; _changes.size() > _mementos.back().firstChange; _changes.pop_back())
    _attributes[_changes.back().first] = std::move(_changes.back().second);
  _state = std::move(_mementos.back().state);
  _mementos.pop_back();
}

// Attributes.

void VisSGVisitorContext::Store(int id, _VisDataType type, const void* value) {
  VisSGValue next(type, value);
  // Setting an equal value again costs no entry in the log.
  if (next == _attributes[id]) return;
  // Without an open memento there is nothing to return to, so the change stays. The old value may
  // be moved out because the next line replaces it.
  if (!_mementos.empty()) _changes.emplace_back(id, std::move(_attributes[id]));
  _attributes[id] = std::move(next);
}

bool VisSGVisitorContext::IsLocked(_VisAttributeID id) const {
  // Every identifier up to VisAttributeID_Color is locked by either bit: while just
  // QORInheritAlpha is imposed, setting VisAttributeID_Color does nothing either.
  const int imposition = id <= VisAttributeID_Color       ? QORInheritColor | QORInheritAlpha
                         : id == VisAttributeID_LineType  ? QORInheritLineType
                         : id == VisAttributeID_Thickness ? QORInheritThickness
                                                          : QORInheritNothing;
  // With inheritance switched off the mask is still gathered and saved, but it locks nothing.
  return _state.lockMask & imposition &&
         _define.IsAttributeApply(VisSGVisitorStrategy_AttributeApply_Inheritance);
}

HRESULT VisSGVisitorContext::SetColor(_VisDataType type, const void* value) {
  // The value is four scalars in a row, so for floats the channels are read at the byte offsets 0,
  // 4, 8 and 12. SetAttribute has to have checked the type before.
  const auto kind = static_cast<_VisDataType>(VisDataTypeScalarKind(type));
  for (int i = 0; i < 4; ++i)
    Store(VisAttributeID_Red + i, kind, static_cast<const char*>(value) + i * VisDataTypeSizeInBytes(kind));
  return S_OK;
}

void VisSGVisitorContext::SetInheritanceMode(const void* value) {
  const uint32_t mode = *static_cast<const uint32_t*>(value);
  // Modes add up on the way down: 1 and then 2 give a mask of 3, and 0 clears it for the rest of
  // the level. The mask is part of _state, so the end of the level brings the old one back.
  _state.lockMask = mode == 0 ? 0 : _state.lockMask | mode;
  if (mode != 0) Store(VisAttributeID_RepValue, VisDataType_UInt32, value);
}

void VisSGVisitorContext::SetMatrix(_VisDataType type, const void* value) {
  const QOR4x4Matrix given = VisReadMatrix(type, value);
  // The last column doesn't count.
  QORMathVector u, v, w;
  QORMathPoint origin;
  given.GetComponents(u, v, w, origin);
  const QOR4x4Matrix local(u, v, w, origin - QORMathPoint());
  // An identity changes nothing, so the attribute keeps the matrix from above, and
  // GetLocalToGlobalMatrix goes on failing if there was none.
  if (local.IsIdentity()) return;
  Store(VisAttributeID_Matrix, type, value);
  // A new matrix each time, because the mementos share the current one through their handlers;
  // multiplying in place would spoil what PopMemento restores.
  auto* const total = new QOR4x4Matrix(local);
  if (total && _state.localToGlobal) total->multiply(local, *_state.localToGlobal);
  _state.localToGlobal = QORHandler<QOR4x4Matrix>::Adopt(total);
}

HRESULT VisSGVisitorContext::SetAttribute(_VisAttributeID id, _VisDataType type, const void* value) {
  if (!value) return E_INVALIDARG;
  // The cast turns a negative identifier into a huge number, so one comparison covers both ends.
  if (static_cast<size_t>(id) >= _attributes.size()) return E_FAIL;
  // Comes before the checks of the type, so a locked attribute answers S_OK whatever type is
  // given.
  if (IsLocked(id)) return S_OK;
  if (IsOfSet(id)) {
    // A temporary set serves as the judge of type and range; its copy of the value is thrown away.
    if (const HRESULT fits = QORGraphicAttributeSet().SetAttribute(id, type, value); FAILED(fits))
      return fits;
    if (id == VisAttributeID_Color) return SetColor(type, value);
    Store(id, type, value);
  } else if (id == VisAttributeID_RepValue) {
    if (!IsWord(type)) return E_INVALIDARG;
    SetInheritanceMode(value);
  } else if (id == VisAttributeID_Matrix) {
    if (!VisIsMatrix4x4(type)) return E_INVALIDARG;
    SetMatrix(type, value);
  } else {
    Store(id, type, value);
  }
  return S_OK;
}

// Integers count up to 255, the others up to 1.
HRESULT VisSGVisitorContext::GetChannel(int id, int kind, void* value, int component) const {
  const VisSGValue& channel = _attributes[id];
  double number = 0;
  const HRESULT result = channel.ConvertData(0, VisDataType_Double, &number);
  // A stored integer 51 read as a fraction gives 51 / 255 = 0.2. Where both sides are of the same
  // sort the number passes unscaled.
  if (IsFraction(kind) && !IsFraction(channel.GetType())) number /= FullChannel;
  if (!IsFraction(kind) && IsFraction(channel.GetType())) {
    const bool isSingle = channel.GetType() == VisDataType_Float;
    // A single is scaled back in single precision: 0.7f times 255 is about 178.499997 as a double,
    // but 178.5 once rounded to float, and that is what Store is given.
    number = isSingle ? static_cast<float>(number * FullChannel) : number * FullChannel;
  }
  VisSGValue::Store(kind, number, value, component);
  return result;
}

HRESULT VisSGVisitorContext::GetAttribute(_VisAttributeID id, _VisDataType type, void* value) const {
  if (!value || static_cast<size_t>(id) >= _attributes.size()) return E_FAIL;
  if (IsOfSet(id)) {
    // Just the type is judged here; scratch has room for four doubles and its content is ignored.
    if (double scratch[4]; FAILED(QORGraphicAttributeSet().GetAttribute(id, type, scratch))) return E_FAIL;
  } else if (id == VisAttributeID_RepValue) {
    if (!IsWord(type)) return E_FAIL;
  } else if (id == VisAttributeID_Matrix || id == VisAttributeID_TextureMatrix) {
    if (!VisIsMatrix4x4(type)) return E_FAIL;
  } else if (id < FirstReadableFreeSlot || id > LastReadableFreeSlot) {
    return E_INVALIDARG;
  }
  if (IsChannel(id)) return GetChannel(id, type, value, 0);
  if (id != VisAttributeID_Color) return _attributes[id].ConvertData(0, type, value);
  // A colour is put together from its channels, as SetColor took it apart, so a channel set alone
  // shows up in it.
  for (int i = 0; i < 4; ++i) GetChannel(VisAttributeID_Red + i, VisDataTypeScalarKind(type), value, i);
  return S_OK;
}

HRESULT VisSGVisitorContext::GetLocalToGlobalMatrix(QOR4x4Matrix& matrix) const {
  if (_state.localToGlobal) matrix = *_state.localToGlobal;
  return _state.localToGlobal ? S_OK : E_FAIL;
}

HRESULT VisSGVisitorContext::SetBoundingElement(const QOR3DBoundingSphere& sphere) {
  // Part of _state, so the sphere of an object is gone again when its level ends and its next
  // sibling doesn't see it.
  _state.sphere = sphere;
  return S_OK;
}

HRESULT VisSGVisitorContext::GetBoundingElement(QOR3DBoundingSphere& sphere) const {
  if (_state.sphere) sphere = *_state.sphere;
  return _state.sphere ? S_OK : E_FAIL;
}

HRESULT VisSGVisitorContext::SetId(unsigned id) {
  _state.id = id;
  return S_OK;
}

HRESULT VisSGVisitorContext::GetId(unsigned& id) const {
  // Is 0 as long as neither this level nor one above has set one.
  id = _state.id;
  return S_OK;
}

// Vertex components. The type of an element is the number of its vertices.

HRESULT VisSGVisitorContext::SetPrimitiveItemType(VisitorPrimitiveItemType type) {
  // The exchange stores the new type and compares the old one, so going from one item to another
  // of the same type keeps the components.
  if (std::exchange(_itemType, type) == type) return S_OK;
  for (VisSGValue& component : _components) component.Clear();
  return S_OK;
}

HRESULT VisSGVisitorContext::SetComponent(_VisVertexComponent component, _VisDataType type,
                                          std::initializer_list<const void*> values) {
  // A single null pointer refuses the whole call before anything has changed.
  if (static_cast<size_t>(component) >= _components.size() || std::ranges::count(values, nullptr))
    return E_FAIL;
  _itemType = static_cast<VisitorPrimitiveItemType>(values.size());
  _components[component].SetData(type, values);
  return S_OK;
}

HRESULT VisSGVisitorContext::GetComponent(_VisVertexComponent component, _VisDataType type,
                                          std::initializer_list<void*> values) const {
  if (static_cast<size_t>(component) >= _components.size() || std::ranges::count(values, nullptr) ||
      static_cast<size_t>(_itemType) != values.size())
    return E_FAIL;
  for (unsigned vertex = 0; void* const value : values) {
    // The outputs are filled in the order of the vertices: if the third conversion of a triangle
    // fails, the first two have already been written.
    if (FAILED(_components[component].ConvertData(vertex++, type, value))) return E_FAIL;
  }
  return S_OK;
}

HRESULT VisSGVisitorContext::SetPointComponent(_VisVertexComponent component, _VisDataType type,
                                               const void* a) {
  // The length of the braced list is how SetComponent learns the type of the element: one pointer
  // makes it a PointItem.
  return SetComponent(component, type, {a});
}

HRESULT VisSGVisitorContext::SetLineComponent(_VisVertexComponent component, _VisDataType type, const void* a,
                                              const void* b) {
  return SetComponent(component, type, {a, b});
}

HRESULT VisSGVisitorContext::SetTriangleComponent(_VisVertexComponent component, _VisDataType type,
                                                  const void* a, const void* b, const void* c) {
  return SetComponent(component, type, {a, b, c});
}

HRESULT VisSGVisitorContext::GetPointComponent(_VisVertexComponent component, _VisDataType type,
                                               void* a) const {
  return GetComponent(component, type, {a});
}

HRESULT VisSGVisitorContext::GetLineComponent(_VisVertexComponent component, _VisDataType type, void* a,
                                              void* b) const {
  // Two outputs need an _itemType of 2, as left by the last SetPrimitiveItemType or by the last
  // component that was set.
  return GetComponent(component, type, {a, b});
}

HRESULT VisSGVisitorContext::GetTriangleComponent(_VisVertexComponent component, _VisDataType type, void* a,
                                                  void* b, void* c) const {
  return GetComponent(component, type, {a, b, c});
}
