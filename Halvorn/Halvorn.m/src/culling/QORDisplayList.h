#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <new>
#include <vector>

#include "System/QORExport.h"
#include "culling/QORDisplayListRecord.h"
#include "graph/QORImpositions.h"
#include "graph/QORVizElementType.h"

class QOR3x3Matrix;
class QORViewpoint;
class VisMaterial;
class VisMaterialApplication;
class vIVertexAssembly;

enum DisplayListType : int { DisplayList3D = 0, DisplayList2D = 1 };

// What the culling pass found to draw for one viewpoint, as one list of records for each element type; the
// drawing pass replays them. See QORDLOpcode for the records.
//
// States reach a list when geometry follows: attributes, impositions, matrices and the states of all lists
// that change between two elements of a list cost it nothing, and an empty pair of matrices leaves no trace.
// Nothing is allocated once a frame of the same size was recorded: Reset keeps all storage.
class QOR_EXPORT QORDisplayList {
 public:
  explicit QORDisplayList(DisplayListType type = DisplayList3D);
  QORDisplayList(const QORDisplayList&) = delete;
  QORDisplayList& operator=(const QORDisplayList&) = delete;
  ~QORDisplayList();
  void Reset();
  // Makes room for as much as another one holds.
  void ReserveAs(const QORDisplayList& other);

  DisplayListType GetDisplayListType() const { return _type; }
  QORViewpoint* GetViewpoint() const { return _viewpoint; }
  void SetViewpoint(QORViewpoint* viewpoint) { _viewpoint = viewpoint; }
  QORVizElementType GetDefaultList(unsigned mode2D) const;
  // The types that get the states of all.
  int FirstList() const { return _type == DisplayList2D ? QORVizFurtiveElements : QORVizVolumes; }
  int LastList() const { return _type == DisplayList2D ? QORVizLastElements : QORVizFurtiveElements; }
  unsigned GetSizeInBytes() const;

  // The records of a list. Both addresses hold until the next record.
  int GetNbElem(int type) { return CatchUp(type)._count; }
  void** GetList(int type, int index) { return CatchUp(type)._values + index; }
  int* GetTypes(int type, int index) { return CatchUp(type)._opcodes + index; }
  // 0 without geometry, 2 when some of it may belong to a dialog.
  int ContainsGeometry(int type) const { return _lists[type]._geometry; }
  void SetContainsGeometry(int type, int state) { _lists[type]._geometry = state; }
  // Whether faces of a QORDLSolid lie in other lists than that of the volumes.
  bool HasScatteredSolids() const { return _hasScatteredSolids; }
  void BeginSolid(int type, QORDLSolid* solid) {
    _hasScatteredSolids |= type != QORVizVolumes;
    AddState(type, solid, QORDLOpcode::BeginSurfacicRep);
  }

  // Recording. The forms without a type write to every list that is drawn.
  void AddGeometry(int type, void* gp, int opcode);
  // The last one first.
  void AddGeometries(int type, void** gps, int count, int opcode);
  void AddGPGPU(void* gp, int opcode);
  // What needs the states but is no geometry: a list without geometry is not replayed.
  void AddSpecialGeometry(int type, void* value, int opcode);
  void AddSpecialGeometry(void* value, int opcode);
  void AddState(int type, void* value, int opcode);
  void AddState(void* value, int opcode);
  void AddValue(int type, int value);
  // The same, but the end of a matrix cancels a matrix without content, a vertex buffer takes the place of
  // the one before, and attributes and references wait for geometry.
  void AddSpecialState(int type, void* value, int opcode);
  void AddSpecialState(void* value, int opcode);
  // States that may change from part to part, and of which only the last value before a record counts.
  enum SharedState {
    VertexBuffer,
    PolygonMode,
    Inside,
    GeomIndex,
    Refinement,
    Quality,
    OnPath,
    SharedStateCount
  };
  void SetSharedState(SharedState state, void* value) { _sharedStates[state] = {value, ++_stamp}; }
  void SetAttribute(int type, const QORGraphicAttributeSet& attributes) {
    const bool rgba = attributes.GetColor() == QORGraphicAttributeSet::RGBAColor;
    QORGraphicAttributeSet& pending = _lists[type]._pendingAttribute;
    pending = {attributes.GetFirstWord(), rgba ? attributes.GetSecondWord() : pending.GetSecondWord()};
  }
  // From PushMatrix to PopMatrix, all lists are in the frame of the matrix. It is copied unless it lasts as
  // long as the records.
  void PushMatrix(const QOR4x4Matrix& matrix, bool lasts = false);
  void PushMatrix(const QOR3x3Matrix& matrix);
  void PopMatrix();
  void AddDialogState(int dialog);
  void AddRepViewMode(int type);
  // For the geometry to come; a negative mode ends it.
  void SetRepViewMode(int mode);
  int GetRepViewMode() const { return _repViewMode; }

  // What is imposed on the geometry to come, as a whole or step by step, by the flags of
  // QORRender::InheritAttributes. It ends with each list at the latest.
  void SetImposedLook(const QORImposedLook& look);
  void AddStateInheritAttribute(unsigned secondWord, unsigned firstWord, int flags);
  void EndStateInheritAttribute(int type);
  void GetSavedAttrib(QORGraphicAttributeSet& attributes) const {
    attributes = _imposed.GetLook().attributes;
  }
  // Has the list know the attributes before something that depends on them.
  void UpdateStateInheritAttribute(int type) { Prepare(type); }
  // What a recorder notes for itself; a change of the impositions clears the first word.
  QORGraphicAttributeSet* GetLastAttribute(int type);
  void SetLastAttribute(int type, const QORGraphicAttributeSet* attributes) {
    *GetLastAttribute(type) = *attributes;
  }

  // What was recorded last.
  QORGraphicMaterial* GetCurrentMaterial(int type) const { return _lists[type]._material; }
  void SetCurrentMaterial(int type, QORGraphicMaterial* material) { _lists[type]._material = material; }
  VisMaterial* GetCurrentVisMaterial(int type) const { return _lists[type]._visMaterial; }
  void SetCurrentVisMaterial(int type, VisMaterial* material) { _lists[type]._visMaterial = material; }
  // That by which the material lies, or null.
  const VisMaterialApplication* GetCurrentApplication(int type) const { return _applications[type]; }
  void SetCurrentApplication(int type, const VisMaterialApplication* application) {
    _applications[type] = application;
  }
  const vIVertexAssembly* GetCurVAssembly(int type) const { return _lists[type]._vertexAssembly; }
  void SetCurVAssembly(int type, const vIVertexAssembly* assembly) {
    _lists[type]._vertexAssembly = assembly;
  }
  // Start all lists of faces with this material.
  void InitDLForMaterial(int setCurrent, QORGraphicMaterial* material);
  void InitDLForVisMaterial(int setCurrent, VisMaterial* material);

  // Room for what records point to, until the next Reset.
  void* AllocateElem(int size);
  void* DuplicateElem(const void* source, int size);
  template <class T>
  T* Duplicate(const T& source) {
    return new (AllocateElem(sizeof(T))) T(source);
  }

  // Up to six planes, three floats for each point and normal.
  void SetClippingPlanes(int count, const float* points, const float* normals, int mode);
  int GetClippingPlanes(float** points, float** normals, int* mode);

  // Several threads record parts of this list, each into a sheet of its own, passage by passage; then these
  // are appended in order. A passage knows nothing of those around it: it says all that its records need, and
  // leaves the matrices that it entered. Sheets keep their storage as this list does.
  struct Passage {
    int type, first, count, geometry;
    QORGraphicAttributeSet attribute;  // in force at the end
  };
  QORDisplayList& GetSheet(size_t index);
  void BeginPassage(const QORDisplayList& whole);
  std::vector<Passage> EndPassage();
  // Ends one, and begins the next in the same state.
  std::vector<Passage> CutPassage();
  void DropPassage();
  void AppendPassages(const QORDisplayList& sheet, const std::vector<Passage>& passages);

  // Doubles the room of a list; null, and nothing changes, when there is none to be had.
  void* IncreaseSize(int type);

 private:
  // A pushed matrix. Those that some list has recorded stay, so that each list finds its way from the matrix
  // it is in to the current one.
  struct Level;

  struct List {
    ~List();

    void** _values = nullptr;
    int* _opcodes = nullptr;
    int _count = 0;
    int _capacity = 0;
    int _geometry = 0;
    int _passage = 0;             // where the current passage began
    bool _followsStates = false;  // gets the states of the whole display list
    bool _viewModeRecorded = false;

    // What was recorded last, and what waits for geometry.
    unsigned _stamp = 0;
    Level* _level = nullptr;
    QORGraphicAttributeSet _attribute;
    QORGraphicAttributeSet _pendingAttribute;
    int _reference = 0;
    int _pendingReference = 0;
    unsigned _impositions = 0;  // the state of the impositions that the list knows
    QORImposedLook _imposed;

    unsigned _lastAttributeImpositions = 0;
    QORGraphicAttributeSet _lastAttribute;
    QORGraphicMaterial* _material = nullptr;
    VisMaterial* _visMaterial = nullptr;
    const vIVertexAssembly* _vertexAssembly = nullptr;
  };
  static_assert(sizeof(List) == 128);  // each record looks for its list

  struct Chunk {
    std::unique_ptr<char[]> data;
    size_t size;
  };

  static void ResetList(List& list);
  static bool Grow(List& list, int count);
  static bool Append(List& list, void* value, int opcode) {
    if (list._count == list._capacity && !Grow(list, 1)) return false;
    // Long lists have left the caches since the last frame. A line of these holds eight values.
    if (list._count % 8 == 0) {
      __builtin_prefetch(list._values + std::min(list._count + 64, list._capacity), 1);
      __builtin_prefetch(list._opcodes + std::min(list._count + 64, list._capacity), 1);
    }
    list._values[list._count] = value;
    list._opcodes[list._count++] = opcode;
    return true;
  }
  // Brings a list into the current matrix before something else is recorded or read.
  List& CatchUp(int type) {
    List& list = _lists[type];
    if (list._level != _level || list._stamp != _stamp) RecordStates(list);
    return list;
  }
  void RecordStates(List& list);
  // The same, with the attributes, for geometry.
  List& Prepare(int type) {
    List& list = CatchUp(type);
    if (list._impositions != _impositions) RecordImpositions(list);
    if (!(list._pendingAttribute == list._attribute) || list._pendingReference != list._reference)
      RecordAttribute(list);
    return list;
  }
  void* AllocateInNextChunk(size_t size);
  void RecordAttribute(List& list);
  void RecordImpositions(List& list);
  void ImpositionsChanged();
  void ChangeLevel(List& list);
  static void RecordPush(List& list, Level* level, const Level* outer);
  static void RecordPop(List& list);
  void PushLevel(Level* level, void* matrix, int opcode);
  bool ChangeMatrix(void* value, int opcode);
  void BeginPassage();

  DisplayListType _type;
  int _dialogState = 1;
  bool _hasScatteredSolids = false;
  int _repViewMode = -1;
  Level* _level = nullptr;
  QORViewpoint* _viewpoint = nullptr;

  // The stamp grows with every change; a list knows the states up to its own stamp.
  struct StampedValue {
    void* value;
    unsigned stamp;
  };
  StampedValue _sharedStates[SharedStateCount] = {};
  unsigned _stamp = 0;

  unsigned _impositions = 0;  // grows with every change
  QORImpositions _imposed;
  QORImposedLook* _imposedRecord = nullptr;  // once a list needs it

  List _lists[QORVizElementTypeCount];
  const VisMaterialApplication* _applications[QORVizElementTypeCount] = {};
  std::vector<std::unique_ptr<QORDisplayList>> _sheets;

  // The chunks before the one in use are full; a new one is as large as all before it.
  std::vector<Chunk> _chunks;
  size_t _chunk = 0;
  size_t _used = 0;

  int _clippingPlaneCount = 0;
  int _clippingMode = 0;
  float _clippingPoints[6][3] = {};
  float _clippingNormals[6][3] = {};
};
