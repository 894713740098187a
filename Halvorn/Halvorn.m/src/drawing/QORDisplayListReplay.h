#pragma once

#include <set>
#include <vector>

#include "drawing/QORDrawRender.h"
#include "graph/QORVizElementType.h"
#include "viewpoint/QORMovedView.h"

class QOR3x3Matrix;
class QORDisplayList;

// One walk through a list of a display list: each record becomes a call on the current render, the top of a
// stack that matrices push to and pop from.
class QORDisplayListReplay {
 public:
  // Marks of faces share a list with those of what is painted over faces, which cuts may spare. The first
  // walk leaves such faces out, and adds their places to the set; one that begins with some draws nothing
  // else.
  QORDisplayListReplay(QORDrawRender& render, QORVizElementType type, std::set<int>& cutFaces);
  void Run(QORDisplayList& displayList);

 private:
  // A level of matrices; the value that a record announces for later ones belongs to it.
  struct Level {
    QORDrawRender* render;
    const QOR4x4Matrix* inSpace = nullptr;  // or
    const QOR3x3Matrix* onSheet = nullptr;
    int value = 0;
  };

  void ReplayPrimitive(int opcode, void* value);
  void ReplayWithView(int opcode, void* value);
  void ReplayState(int opcode, void* value);
  void ReplayRareState(int opcode, void* value);
  void ReplayMaterialState(int opcode, void* value);
  void ReplayBatchState(int opcode, void* value);
  void ReplayClipping(int opcode, void* value);
  bool IsSpared(int opcode, void* value);
  [[gnu::noinline]] bool IsOfOtherWalk();

  void MoveView();
  void PushMatrix(int opcode, void* value);
  void PopMatrix();
  void SetAttribute(int firstWord);
  void SkipSlaveWindow(bool begin, int window);
  void SetRepViewMode(int mode);
  void SetMaterial(void* value);
  void ListChannels(const QORGraphicMaterial* material);
  void SetDialog(int dialog);
  void FilterRayTracing(int mode);
  void DrawVoxel(void* value);
  void EndPlanes(float* planes);

  // Clipping sections may want what lies between their records several times.
  void BeginSections(l_QORVisClippingSectionsFilter* filter);
  void EndSections(l_QORVisClippingSectionsFilter* filter);
  void BeginElementSections(l_QORVisClippingSectionsFilter* filter);
  void EndElementSections(l_QORVisClippingSectionsFilter* filter);
  bool HasGeometryBefore(int opcode, bool orImpositions) const;
  void RewindTo(int index);

  int FxUpdatePass(bool geometry) { return _render.FxUpdatePass(geometry, _index, _opcodes, _values); }
  void MoveTo(int index);
  int GetCircumstances() const;
  bool IsHidden(int opcode, const void* value) const;
  [[gnu::noinline]] bool IsLeftOut(int opcode, const void* value) const;
  bool IsMarked() const;
  QORDrawRender& Current() const { return *renderStack.back().render; }

  QORDrawRender& _render;
  const QORVizElementType _type;
  const int _viewMode;
  std::vector<Level> renderStack;
  std::set<int>& _cutFaces;
  const bool _drawsCutFaces;
  const bool _movesView;                  // to where primitives stand
  int _sparingCuts = 0;                   // that are in force for faces only
  std::vector<char> isPushedMatrixStack;  // whether each matrix added a level

  // The pointers stand at the record with the index.
  int _index = 0;
  int _count = 0;
  int* _opcodes = nullptr;
  void** _values = nullptr;

  // A slave window leaves out what stands in brackets with its number.
  int _slaveWindow = -1;
  int _skipping = 0;  // the circumstances that follow from that
  size_t _skipDepth = 0;
  QORGraphicAttributeSet _skippedAttribute{0, 0};

  bool _isTimed = false;
  int _geometryState = 0;
  QORViewpoint* _viewpoint = nullptr;  // as recorded
  QORViewport* _viewport = nullptr;
  QORMovedView _movedView;
  bool _movedViewIsStale = true;
  const QORImposedLook* _imposed = nullptr;  // that was replayed last
  int _bufferIndex = -1;
  int _dialog = 0;
  std::vector<l_QORVisClippingSectionsFilter*> _outerSections;
  int _rewoundFrom = -1;  // matrices before it were pushed already
};
