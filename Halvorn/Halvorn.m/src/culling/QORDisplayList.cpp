/*
 * Records drawing commands as parallel arrays of values and opcodes, a pair for each element type,
 * and writes many states as late as it can. Matrices, shared states, impositions and attributes
 * are first only noted; CatchUp and Prepare compare them with what a list already knows and append
 * the difference ahead of the next record. Copies that records point to lie in chunks, which Reset
 * hands out again from the start. For several threads, sheets record passages between BeginPassage
 * and EndPassage, and AppendPassages copies their records into the whole list.
 */
#include "culling/QORDisplayList.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "System/QORMemoryGuard.h"
#include "geometry/QOR3x3Matrix.h"

namespace {

constexpr int FirstCapacity = 64;
constexpr size_t FirstChunk = 2000;

// No attribute of an element looks like this.
constexpr QORGraphicAttributeSet NoAttribute(0xFFFFFFFF, 0xAAAAAAAA);

// What a passage may leave in another state than it found.
constexpr QORDisplayList::SharedState PassageStates[] = {QORDisplayList::VertexBuffer,
                                                         QORDisplayList::PolygonMode, QORDisplayList::Inside};

}  // namespace

// The outermost level has depth 1; having no level counts as depth 0. Once recorded is set, some
// list points here, and PopMatrix must leave the room alone.
struct QORDisplayList::Level {
  Level* outer;
  void* matrix;
  int depth;
  short opcode;
  bool recorded;
};

QORDisplayList::QORDisplayList(DisplayListType type) : _type(type) {
  const auto allocate = [](List& list) {
    list._values = static_cast<void**>(std::malloc(FirstCapacity * sizeof(void*)));
    list._opcodes = static_cast<int*>(std::malloc(FirstCapacity * sizeof(int)));
    // The capacity is set last: a list that lacks either array keeps capacity 0, and Grow then
    // refuses every record for it.
    if (!list._values || !list._opcodes) return void(QORMemoryGuard::NoMemory());
    list._capacity = FirstCapacity;
  };
  // A 2D list has no room for the types of 3D ones: what is recorded there is dropped.
  const int first = type == DisplayList2D ? FirstList() : 0;
  std::for_each(_lists + first, _lists + QORVizGPGPUElements + 1, allocate);
  for (int i = FirstList(); i <= LastList(); ++i) _lists[i]._followsStates = true;
  for (List& list : _lists) ResetList(list);
  _chunks.push_back({std::make_unique_for_overwrite<char[]>(FirstChunk), FirstChunk});
}

QORDisplayList::~QORDisplayList() = default;

QORDisplayList::List::~List() {
  std::free(_values);
  std::free(_opcodes);
}

void QORDisplayList::ResetList(List& list) {
  list._count = 0;
  list._geometry = 0;
  list._viewModeRecorded = false;
  list._level = nullptr;
  list._stamp = 0;
  list._material = nullptr;
  list._visMaterial = nullptr;
  list._vertexAssembly = nullptr;
  list._attribute = list._pendingAttribute = NoAttribute;
  list._reference = list._pendingReference = 0;
  list._impositions = list._lastAttributeImpositions = 0;
  list._imposed = {};
}

void QORDisplayList::Reset() {
  for (List& list : _lists) ResetList(list);
  std::ranges::fill(_applications, nullptr);
  _level = nullptr;
  std::ranges::fill(_sharedStates, StampedValue{});
  _stamp = 0;
  _impositions = 0;
  _imposed.Reset({});
  _imposedRecord = nullptr;
  _hasScatteredSolids = false;
  _repViewMode = -1;
  _dialogState = 1;
  _chunk = 0;
  _used = 0;
  for (const std::unique_ptr<QORDisplayList>& sheet : _sheets) sheet->Reset();
}

QORVizElementType QORDisplayList::GetDefaultList(unsigned mode2D) const {
  if (_type == DisplayList2D) return QORViz2DElements;
  return mode2D ? QORViz2DModeElements : QORVizDefaultElements;
}

unsigned QORDisplayList::GetSizeInBytes() const {
  size_t size = 0;
  for (const List& list : _lists) size += list._capacity * sizeof(void*);
  for (const Chunk& chunk : _chunks) size += chunk.size;
  for (const std::unique_ptr<QORDisplayList>& sheet : _sheets) size += sheet->GetSizeInBytes();
  return static_cast<unsigned>(size);
}

// Storage.

bool QORDisplayList::Grow(List& list, int count) {
  int capacity = list._capacity;
  // Doubling 0 would never end, and 0 marks a list that takes no records.
  if (capacity == 0) return false;
  // Doubles until the new records fit: with 60 used and 100 wanted, a capacity of 64 leaves 4, 128
  // leaves 68 and 256 leaves 196, so it ends at 256.
  while (capacity - list._count < count) {
    if (capacity > INT32_MAX / 2) return false;
    capacity *= 2;
  }
  void* const values = std::realloc(list._values, capacity * sizeof(void*));
  // Taken over at once, as realloc may already have freed the old array. If the opcodes then fail,
  // the capacity stays as it was, and both arrays still hold that many.
  if (values) list._values = static_cast<void**>(values);
  void* const opcodes = values ? std::realloc(list._opcodes, capacity * sizeof(int)) : nullptr;
  if (!opcodes) {
    QORMemoryGuard::NoMemory();
    return false;
  }
  list._opcodes = static_cast<int*>(opcodes);
  list._capacity = capacity;
  return true;
}

void QORDisplayList::ReserveAs(const QORDisplayList& other) {
  for (size_t i = 0; i < std::size(_lists); ++i) {
    List& list = _lists[i];
    if (list._capacity < other._lists[i]._count) Grow(list, other._lists[i]._count - list._count);
  }
}

void* QORDisplayList::IncreaseSize(int type) {
  List& list = _lists[type];
  // Asking for one more than is free makes Grow double exactly once: with capacity 64 and 10 used,
  // it asks for 55 where 54 are free, and gets 128.
  return Grow(list, list._capacity - list._count + 1) ? list._values : nullptr;
}

void* QORDisplayList::AllocateElem(int size) {
  // Rounded up to a multiple of 8, 20 to 24 for example, so that each piece starts aligned to 8
  // bytes.
  const size_t needed = (static_cast<size_t>(size) + 7) & ~size_t{7};
  if (_used + needed > _chunks[_chunk].size) return AllocateInNextChunk(needed);
  char* const place = _chunks[_chunk].data.get() + _used;
  _used += needed;
  return place;
}

void* QORDisplayList::AllocateInNextChunk(size_t size) {
  do {
    // Here continue goes to the loop's condition, so a chunk kept from an earlier frame is taken
    // when it is large enough, and otherwise skipped until the next Reset. With only the first
    // chunk of 2000 bytes, a request for 24 adds another 2000, and the next new one has 4000.
    if (++_chunk < _chunks.size()) continue;
    size_t total = 0;
    for (const Chunk& chunk : _chunks) total += chunk.size;
    const size_t length = std::max(size, total);
    _chunks.push_back({std::make_unique_for_overwrite<char[]>(length), length});
  } while (size > _chunks[_chunk].size);
  _used = size;
  return _chunks[_chunk].data.get();
}

void* QORDisplayList::DuplicateElem(const void* source, int size) {
  return std::memcpy(AllocateElem(size), source, size);
}

// Recording.

void QORDisplayList::AddGeometry(int type, void* gp, int opcode) {
  _lists[type]._geometry = _dialogState;
  if (_repViewMode >= 0) AddRepViewMode(type);
  // Prepare may append matrices, shared states, impositions and attributes, in this order; the
  // geometry has to come after them to be drawn with them.
  Append(Prepare(type), gp, opcode);
}

void QORDisplayList::AddGeometries(int type, void** gps, int count, int opcode) {
  _lists[type]._geometry = _dialogState;
  if (_repViewMode >= 0) AddRepViewMode(type);
  List& list = Prepare(type);
  if (count <= 0 || (list._capacity - list._count < count && !Grow(list, count))) return;
  while (count > 0) Append(list, gps[--count], opcode);
}

void QORDisplayList::AddGPGPU(void* gp, int opcode) {
  List& list = _lists[QORVizGPGPUElements];
  list._geometry = _dialogState;
  Append(list, gp, opcode);
}

void QORDisplayList::AddSpecialGeometry(int type, void* value, int opcode) {
  Append(Prepare(type), value, opcode);
}

void QORDisplayList::AddSpecialGeometry(void* value, int opcode) {
  if (ChangeMatrix(value, opcode)) return;
  for (int type = FirstList(); type <= LastList(); ++type) AddSpecialGeometry(type, value, opcode);
}

void QORDisplayList::AddState(int type, void* value, int opcode) {
  Append(CatchUp(type), value, opcode);
}

void QORDisplayList::AddState(void* value, int opcode) {
  if (ChangeMatrix(value, opcode)) return;
  for (int type = FirstList(); type <= LastList(); ++type) {
    if (!Append(CatchUp(type), value, opcode)) return;
  }
}

void QORDisplayList::AddValue(int type, int value) {
  AddState(type, QORDLValue::From(value), QORDLOpcode::Facing);
}

void QORDisplayList::AddSpecialState(int type, void* value, int opcode) {
  List& list = _lists[type];
  switch (opcode) {
    case QORDLOpcode::PopMatrix:
      return RecordPop(CatchUp(type));
    case QORDLOpcode::Reference:
      list._pendingReference = QORDLValue::ToInt(value);
      return;
    case QORDLOpcode::AttributeColor:
      list._pendingAttribute = {list._pendingAttribute.GetFirstWord(), QORDLValue::ToUnsigned(value)};
      return;
    case QORDLOpcode::Attribute:
      list._pendingAttribute = {QORDLValue::ToUnsigned(value), list._pendingAttribute.GetSecondWord()};
      return;
    case QORDLOpcode::VertexBuffer:
      // CatchUp comes first because it may append records itself, and only a vertex buffer that is
      // still the last record may be overwritten. Nothing was recorded after that one, so two in a
      // row leave one record with the second value.
      CatchUp(type);
      if (list._count > 0 && list._opcodes[list._count - 1] == QORDLOpcode::VertexBuffer) {
        list._values[list._count - 1] = value;
        return;
      }
  }
  AddState(type, value, opcode);
}

void QORDisplayList::AddSpecialState(void* value, int opcode) {
  if (opcode == QORDLOpcode::VertexBuffer) return SetSharedState(VertexBuffer, value);
  if (opcode == QORDLOpcode::Reference && _type == DisplayList3D) return;
  if (ChangeMatrix(value, opcode)) return;
  for (int type = FirstList(); type <= LastList(); ++type) AddSpecialState(type, value, opcode);
}

void QORDisplayList::AddDialogState(int dialog) {
  AddState(QORDLValue::From(dialog), QORDLOpcode::Dialog);
  _dialogState = dialog ? 2 : 1;
}

void QORDisplayList::AddRepViewMode(int type) {
  List& list = _lists[type];
  if (_repViewMode < 0 || list._viewModeRecorded) return;
  list._viewModeRecorded = true;
  AddState(type, QORDLValue::From(_repViewMode), QORDLOpcode::RepViewMode);
}

void QORDisplayList::SetRepViewMode(int mode) {
  // A negative old mode was recorded nowhere, so there is nothing to end. Otherwise each list that
  // got the old mode receives -1, and takes a new one with its next geometry.
  if (std::exchange(_repViewMode, mode) < 0) return;
  for (int type = 0; type <= QORVizLastElements; ++type) {
    if (!_lists[type]._viewModeRecorded) continue;
    _lists[type]._viewModeRecorded = false;
    AddState(type, QORDLValue::From(-1), QORDLOpcode::RepViewMode);
  }
}

// Matrices and shared states. A scene pushes as many matrices as it has parts, and most lists get nothing of
// most parts: a list learns of a matrix with the first record below it.

void QORDisplayList::PushLevel(Level* level, void* matrix, int opcode) {
  *level = {_level, matrix, _level ? _level->depth + 1 : 1, static_cast<short>(opcode), false};
  _level = level;
}

void QORDisplayList::PushMatrix(const QOR4x4Matrix& matrix, bool lasts) {
  // Level and copy share one piece, the matrix directly behind the level; PopMatrix knows by this
  // that it can take back both. With lasts, the caller's own matrix is recorded and must outlive
  // the records.
  char* const place = static_cast<char*>(AllocateElem(sizeof(Level) + (lasts ? 0 : sizeof(matrix))));
  void* const recorded =
      lasts ? const_cast<QOR4x4Matrix*>(&matrix) : new (place + sizeof(Level)) QOR4x4Matrix(matrix);
  PushLevel(new (place) Level, recorded, QORDLOpcode::PushMatrix);
}

void QORDisplayList::PushMatrix(const QOR3x3Matrix& matrix) {
  char* const place = static_cast<char*>(AllocateElem(sizeof(Level) + sizeof(matrix)));
  PushLevel(new (place) Level, new (place + sizeof(Level)) QOR3x3Matrix(matrix), QORDLOpcode::PushMatrix2D);
}

void QORDisplayList::PopMatrix() {
  if (!_level) return;
  Level* const level = _level;
  _level = level->outer;
  // Records and lists may still point to it. A list leaves it later, in ChangeLevel, when it is
  // next brought up to date.
  if (level->recorded) return;
  // Nobody refers to it: when it came last, its room is free again.
  char* const data = _chunks[_chunk].data.get();
  char* const place = reinterpret_cast<char*>(level);
  size_t size = sizeof(Level);
  if (level->matrix == level + 1)
    size += level->opcode == QORDLOpcode::PushMatrix ? sizeof(QOR4x4Matrix) : sizeof(QOR3x3Matrix);
  // Holds only when nothing was allocated after it: a level at offset 400 then sets _used back to
  // 400. Otherwise the room stays taken until Reset.
  if (place + size == data + _used) _used = place - data;
}

bool QORDisplayList::ChangeMatrix(void* value, int opcode) {
  if (opcode == QORDLOpcode::PopMatrix && _level) {
    PopMatrix();
    return true;
  }
  if (opcode != QORDLOpcode::PushMatrix && opcode != QORDLOpcode::PushMatrix2D) return false;
  PushLevel(new (AllocateElem(sizeof(Level))) Level, value, opcode);
  return true;
}

void QORDisplayList::RecordStates(List& list) {
  if (!list._followsStates) return;
  // The matrix goes first: RecordPop cancels an empty push only when it finds it at the end of the
  // list, and a shared state written before would hide it.
  if (list._level != _level) ChangeLevel(list);
  constexpr int Opcodes[SharedStateCount] = {
      QORDLOpcode::VertexBuffer, QORDLOpcode::PolygonMode, QORDLOpcode::Inside, QORDLOpcode::GeomIndex,
      QORDLOpcode::Refinement,   QORDLOpcode::Quality,     QORDLOpcode::OnPath};
  // Each change has a stamp of its own, and most are those of the first state.
  unsigned changes = _stamp - list._stamp;
  // The difference is an upper bound, as one state may have changed several times. With the list
  // at stamp 5 and a new vertex buffer at 6, the loop ends after the first state. With two, at 6
  // and 7, only the last value is written, and the loop looks through the other states as well.
  for (int i = 0; changes > 0 && i < SharedStateCount; ++i) {
    if (_sharedStates[i].stamp <= list._stamp) continue;
    Append(list, _sharedStates[i].value, Opcodes[i]);
    --changes;
  }
  list._stamp = _stamp;
}

void QORDisplayList::ChangeLevel(List& list) {
  if (list._level && _level && list._level->outer == _level->outer) {
    // From one part to the one beside it.
    RecordPop(list);
    list._level = _level;
    _level->recorded = true;
    Append(list, _level->matrix, _level->opcode);
    return;
  }
  const auto depth = [](const Level* level) { return level ? level->depth : 0; };
  Level* from = list._level;
  // Both paths are followed outwards until they meet, with one pop for each level that the list
  // leaves. Take a list in A, B, C, from the outside in, and a current path A, D: C is popped,
  // then B while D gives way to A, where both meet; then D is pushed.
  const Level* common = _level;
  while (depth(common) > depth(from)) common = common->outer;
  while (from != common) {
    if (depth(common) == depth(from)) common = common->outer;
    RecordPop(list);
    from = from->outer;
  }
  RecordPush(list, _level, common);
  list._level = _level;
}

void QORDisplayList::RecordPush(List& list, Level* level, const Level* outer) {
  if (level == outer) return;
  // Outer levels go first, so that the matrices nest as they were pushed. The argument outer must
  // lie on the path of level or be null, or the recursion runs past the end.
  RecordPush(list, level->outer, outer);
  level->recorded = true;
  Append(list, level->matrix, level->opcode);
}

void QORDisplayList::RecordPop(List& list) {
  const int* const last = list._opcodes + list._count;
  const auto isPush = [](int opcode) {
    return opcode == QORDLOpcode::PushMatrix || opcode == QORDLOpcode::PushMatrix2D;
  };
  if (list._count >= 1 && isPush(last[-1])) {
    --list._count;
  } else if (list._count >= 2 && last[-1] == QORDLOpcode::NormalColumn &&
             last[-2] == QORDLOpcode::PushMatrix) {
    list._count -= 2;
  } else {
    Append(list, nullptr, QORDLOpcode::PopMatrix);
  }
}

// Attributes.

void QORDisplayList::RecordAttribute(List& list) {
  const QORGraphicAttributeSet& pending = list._pendingAttribute;
  if (list._pendingReference != list._reference) {
    list._reference = list._pendingReference;
    Append(list, QORDLValue::From(list._reference), QORDLOpcode::Reference);
  } else if (pending.GetFirstWord() == list._attribute.GetFirstWord() &&
             pending.GetColor() != QORGraphicAttributeSet::RGBAColor) {
    // Only the second word differs, which is worth a record of its own only with an RGBA colour.
    // The list's _attribute stays as it was, so Prepare comes back here with the next geometry.
    return;
  }
  if (list._capacity - list._count < 2 && !Grow(list, 2)) return;
  Append(list, QORDLValue::From(pending.GetSecondWord()), QORDLOpcode::AttributeColor);
  Append(list, QORDLValue::From(pending.GetFirstWord()), QORDLOpcode::Attribute);
  list._attribute = pending;
}

void QORDisplayList::SetImposedLook(const QORImposedLook& look) {
  if (look == _imposed.GetLook()) return;
  _imposed.Reset(look);
  ImpositionsChanged();
}

void QORDisplayList::AddStateInheritAttribute(unsigned secondWord, unsigned firstWord, int flags) {
  _imposed.Change({firstWord, secondWord}, flags);
  ImpositionsChanged();
}

void QORDisplayList::ImpositionsChanged() {
  // Lists that recorded the old copy still point to it, so it stays unchanged in its chunk, and
  // the next list that needs the new look makes another copy.
  _imposedRecord = nullptr;
  ++_impositions;
}

void QORDisplayList::RecordImpositions(List& list) {
  if (!list._followsStates) return;
  list._impositions = _impositions;
  if (list._imposed == _imposed.GetLook()) return;
  list._imposed = _imposed.GetLook();
  if (!_imposedRecord) _imposedRecord = Duplicate(list._imposed);
  Append(list, _imposedRecord, QORDLOpcode::ImposedLook);
  // Prepare then finds the pending attributes different and records them again under the new look.
  list._attribute = NoAttribute;  // it shows in another way now
}

void QORDisplayList::EndStateInheritAttribute(int type) {
  static constinit QORImposedLook nothing;
  List& list = CatchUp(type);
  if (list._imposed == nothing) return;
  list._imposed = nothing;
  Append(list, &nothing, QORDLOpcode::ImposedLook);
}

QORGraphicAttributeSet* QORDisplayList::GetLastAttribute(int type) {
  List& list = _lists[type];
  if (list._lastAttributeImpositions != _impositions) {
    list._lastAttributeImpositions = _impositions;
    list._lastAttribute = {0, list._lastAttribute.GetSecondWord()};
  }
  return &list._lastAttribute;
}

// Materials.

void QORDisplayList::InitDLForMaterial(int setCurrent, QORGraphicMaterial* material) {
  for (const int type : {QORVizVolumes, QORVizSkins, QORVizAlphaTestedElements, QORVizSparseElements,
                         QORVizTransparentElements}) {
    AddState(type, material, QORDLOpcode::Material);
    if (setCurrent) SetCurrentMaterial(type, material);
  }
  AddState(QORVizEdges, nullptr, QORDLOpcode::Material);
}

void QORDisplayList::InitDLForVisMaterial(int setCurrent, VisMaterial* material) {
  for (const int type : {QORVizVolumes, QORVizSkins, QORVizAlphaTestedElements, QORVizSparseElements,
                         QORVizTransparentElements}) {
    AddState(type, material, QORDLOpcode::NewMaterial);
    if (setCurrent) SetCurrentVisMaterial(type, material);
  }
  AddState(QORVizEdges, nullptr, QORDLOpcode::NewMaterial);
}

// Passages of several threads.

QORDisplayList& QORDisplayList::GetSheet(size_t index) {
  while (_sheets.size() <= index) _sheets.push_back(std::make_unique<QORDisplayList>(_type));
  // The sheets lie behind pointers, so references to them hold when the vector grows. The growth
  // itself takes no lock: threads must not ask for missing sheets at the same time.
  return *_sheets[index];
}

void QORDisplayList::BeginPassage(const QORDisplayList& whole) {
  _level = nullptr;
  _dialogState = whole._dialogState;
  for (const SharedState state : PassageStates) _sharedStates[state].value = whole._sharedStates[state].value;
  for (int type = 0; type < QORVizElementTypeCount; ++type)
    _lists[type]._pendingAttribute = whole._lists[type]._pendingAttribute;
  BeginPassage();
}

void QORDisplayList::BeginPassage() {
  // Stamps newer than that of any list have these states written before its next record, even when
  // their values are unchanged.
  for (const SharedState state : PassageStates) _sharedStates[state].stamp = ++_stamp;
  for (List& list : _lists) {
    list._passage = list._count;
    list._geometry = 0;
    list._attribute = NoAttribute;
  }
}

std::vector<QORDisplayList::Passage> QORDisplayList::EndPassage() {
  // Without a current level, ChangeLevel pops every matrix that a list is still in. The level is
  // put back at the end for CutPassage, where the next records push it again.
  Level* const level = std::exchange(_level, nullptr);
  std::vector<Passage> passages;
  for (int type = 0; type < QORVizElementTypeCount; ++type) {
    List& list = _lists[type];
    if (list._level) ChangeLevel(list);
    if (const int count = list._count - list._passage)
      passages.push_back({type, list._passage, count, list._geometry, list._attribute});
  }
  _level = level;
  return passages;
}

std::vector<QORDisplayList::Passage> QORDisplayList::CutPassage() {
  std::vector<Passage> passages = EndPassage();
  BeginPassage();
  return passages;
}

void QORDisplayList::DropPassage() {
  for (List& list : _lists) {
    list._count = list._passage;
    list._level = nullptr;
  }
}

void QORDisplayList::AppendPassages(const QORDisplayList& sheet, const std::vector<Passage>& passages) {
  _hasScatteredSolids |= sheet._hasScatteredSolids;
  for (const Passage& passage : passages) {
    if (passage.geometry != 0) {
      _lists[passage.type]._geometry = passage.geometry;
      if (_repViewMode >= 0) AddRepViewMode(passage.type);
    }
    // Matrices and shared states are those of this list at this point. Attributes are not written
    // here, as the passage records its own before its geometry.
    List& list = CatchUp(passage.type);
    if (list._impositions != _impositions) RecordImpositions(list);
    if (list._capacity - list._count < passage.count && !Grow(list, passage.count)) continue;
    const List& source = sheet._lists[passage.type];
    // Only the pointers are copied. What they point to may lie in the chunks of the sheet, so the
    // sheet must not be reset while these records are in use.
    std::copy_n(source._values + passage.first, passage.count, list._values + list._count);
    std::copy_n(source._opcodes + passage.first, passage.count, list._opcodes + list._count);
    list._count += passage.count;
    // Prepare compares with this value, so it must be what the copied records left in force, or
    // later geometry could go without its attributes.
    if (!(passage.attribute == NoAttribute)) list._attribute = passage.attribute;
  }
  // The passage may have left other values behind, so the next record of each list that follows
  // states has these written before it again.
  for (const SharedState state : PassageStates) _sharedStates[state].stamp = ++_stamp;
}

void QORDisplayList::SetClippingPlanes(int count, const float* points, const float* normals, int mode) {
  // At most six planes are kept: a count of 9 becomes 6, and 18 floats are read from each array.
  // Reset leaves the planes alone.
  _clippingPlaneCount = std::clamp(count, 0, 6);
  _clippingMode = mode;
  std::copy_n(points, 3 * _clippingPlaneCount, &_clippingPoints[0][0]);
  std::copy_n(normals, 3 * _clippingPlaneCount, &_clippingNormals[0][0]);
}

int QORDisplayList::GetClippingPlanes(float** points, float** normals, int* mode) {
  *points = &_clippingPoints[0][0];
  *normals = &_clippingNormals[0][0];
  *mode = _clippingMode;
  return _clippingPlaneCount;
}
