#pragma once

#include <cstdint>
#include <memory>

#include "System/QORSysWeakRef.h"
#include "System/list.h"
#include "graph/QORRepRefs.h"

class QORRep;
class QORViewpoint;

enum QORInteractiveContext : int;

// One place in the scene graph: the reps from a root down to a leaf, in one viewpoint, possibly narrowed to
// numbered sub-elements of the leaf. A path keeps neither alive, so it can outlive them: then its reps are
// null and IsValid answers 0. It is counted, by one thread, and has one cursor for walks in both directions.
class QOR_EXPORT QORRepPath {
 public:
  explicit QORRepPath(QORViewpoint* viewpoint = nullptr);
  QORRepPath(const QORRepPath& other);
  // Keeps the manipulated rep, the interactive context, the mesh flag and the face of the target.
  QORRepPath& operator=(const QORRepPath& other);
  virtual ~QORRepPath();

  int AddRef() { return ++_RefNbr; }
  int Release();
  int GetRefNbr() const { return _RefNbr; }

  void AddRep(QORRep& rep, int allowTwice);
  void RemoveRep(QORRep& rep);
  void Empty();
  int Size() const { return _elements.Size(); }
  // Null outside the path, and for a rep that died.
  QORRep* operator[](int index) const;
  int IsValid() const;
  // Whether the other path runs along this one as far as this one goes, and shares its first sub-element.
  // The last rep that they have in common becomes the manipulated one.
  int Contains(QORRepPath& other);

  // A walk: NextElement first answers the root, or the leaf.
  virtual void InitToTopRep();
  virtual void InitToLeafRep();
  QORRep* NextElement();
  QORRep* NextChildRep() { return NextElement(); }
  QORRep* NextFatherRep() { return NextElement(); }
  QORRep* GetCurrentRep() const { return (*this)[_cursor]; }
  int GetCursorPosition() const { return _cursor; }
  void SetManipulatedRep() { _manipulated = _cursor; }
  QORRep* GetManipulatedRep() const { return (*this)[_manipulated]; }

  QORViewpoint* GetViewpoint() const;
  void SetViewpoint(QORViewpoint* viewpoint);

  // The values are copied.
  void SetSubElementList(const list<int>& identifiers);
  void SetFastSubElementList(const list<int>& identifiers) { SetSubElementList(identifiers); }
  const list<int>& GetSubElementList() const;
  int HasSubElement() const { return _subElements ? _subElements->Size() : 0; }

  int GetFurtive() const { return _furtive; }
  void SetFurtive(int furtive) { _furtive = furtive; }
  QORInteractiveContext GetInteractiveContext() const { return _context; }
  void SetInteractiveContext(QORInteractiveContext context) { _context = context; }
  int IsMesh() const { return _mesh; }
  void SetMesh(int mesh) { _mesh = mesh; }
  int GetPSOFaceZ() const { return _psoFaceZ; }
  void SetPSOFaceZ(int z) { _psoFaceZ = z; }
  unsigned char IsFrontSide() const { return _frontSide; }
  void SetFrontSide(unsigned char front) { _frontSide = front; }

 protected:
  int _cursor = 0;
  int _manipulated = 0;
  QORRepRefs _elements;
  QORBaseUnknown_WR _viewpoint;
  std::unique_ptr<list<int>> _subElements;  // of the paths that have some
  int _furtive = 0;
  QORInteractiveContext _context = QORInteractiveContext(2);
  int _mesh = 0;
  int _psoFaceZ = 0;
  int _RefNbr = 1;
  signed char _step = 1;
  unsigned char _frontSide = 1;
};
