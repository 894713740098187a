/*
 * Keeps a list of reps by weak references, so a path does not keep its reps alive and an element
 * can turn null. InitToTopRep or InitToLeafRep sets the cursor and its direction, and NextElement
 * then walks the list. Sub-element identifiers are copies that the path owns.
 */
#include "graph/QORRepPath.h"

#include "System/QORFatalError.h"
#include "base/QORVisBaseEnv.h"
#include "graph/QORRep.h"
#include "graph/QORRepWeakRef.h"
#include "viewpoint/QORViewpoint.h"

QORRepPath::QORRepPath(QORViewpoint* viewpoint) : _viewpoint(viewpoint) {}

QORRepPath::QORRepPath(const QORRepPath& other)
    : _cursor(other._cursor),
      _manipulated(other._manipulated),
      _elements(other._elements),
      _viewpoint(other._viewpoint),
      _furtive(other._furtive),
      _context(other._context),
      _mesh(other._mesh),
      _step(other._step),
      _frontSide(other._frontSide) {
  if (other._subElements) SetSubElementList(*other._subElements);
}

// The target keeps its own reference count, _manipulated, _context and _mesh, which the copy
// constructor treats differently except for the count.
QORRepPath& QORRepPath::operator=(const QORRepPath& other) {
  if (this == &other) return *this;
  _cursor = other._cursor;
  _step = other._step;
  _elements = other._elements;
  _viewpoint = other._viewpoint;
  _furtive = other._furtive;
  _frontSide = other._frontSide;
  SetSubElementList(other.GetSubElementList());
  return *this;
}

QORRepPath::~QORRepPath() {
  if (QORVisBaseEnv::GetCheckLifecycle() == 1) QORAssertFatal(_RefNbr == 1);
  if (_subElements) SetSubElementList({});
}

int QORRepPath::Release() {
  // The last reference is not counted down, because the destructor checks for a count of 1.
  if (_RefNbr != 1) return --_RefNbr;
  delete this;
  return 0;
}

void QORRepPath::AddRep(QORRep& rep, int allowTwice) {
  // Comes with a reference, which the list takes over or Release gives back.
  QORRepWeakRef* const element = rep.GetRepWeakRef();
  if (allowTwice || _elements.Find(element) < 0)
    _elements.Append(element);
  else
    element->Release();
}

void QORRepPath::RemoveRep(QORRep& rep) {
  QORRepWeakRef* const element = rep.GetRepWeakRef();
  _elements.RemoveAt(_elements.Find(element));
  element->Release();
}

void QORRepPath::Empty() {
  _elements.Empty();
}

QORRep* QORRepPath::operator[](int index) const {
  const QORRepWeakRef* const element = _elements[index];
  return element ? element->GiveRep() : nullptr;
}

int QORRepPath::IsValid() const {
  for (const QORRepWeakRef* element : _elements) {
    if (!element->GiveRep()) return 0;
  }
  return 1;
}

// Looks for the first rep of other, then compares in step; a difference after that gives 0 without
// a new start. In A B C D, the path B C is found, and _manipulated becomes 2, the index of C. Both
// cursors move, so a walk in progress on either path is lost.
int QORRepPath::Contains(QORRepPath& other) {
  InitToTopRep();
  other.InitToTopRep();
  QORRep* wanted = other.NextElement();
  bool found = false, differs = false;
  for (const QORRep* rep = NextElement(); rep && wanted && !differs; rep = NextElement()) {
    if (rep == wanted) {
      found = true;
      wanted = other.NextElement();
    } else {
      differs = found;
    }
  }
  if (!found || differs) return 0;
  int contains = !other.HasSubElement();
  for (const int* identifier : other.GetSubElementList()) {
    // One identifier of other that equals the first one here is enough.
    contains = contains || (HasSubElement() && *identifier == *(*_subElements)[0]);
  }
  _manipulated = _cursor - 1;
  return contains;
}

void QORRepPath::InitToTopRep() {
  _step = 1;
  // One before the first element, as NextElement steps before it reads.
  _cursor = -1;
}

void QORRepPath::InitToLeafRep() {
  _step = -1;
  _cursor = Size();
}

QORRep* QORRepPath::NextElement() {
  _cursor += _step;
  return GetCurrentRep();
}

QORViewpoint* QORRepPath::GetViewpoint() const {
  return static_cast<QORViewpoint*>(QORSysDynamicCast(_viewpoint.Get(), "QORViewpoint"));
}

void QORRepPath::SetViewpoint(QORViewpoint* viewpoint) {
  _viewpoint = viewpoint;
}

// Copies first and frees afterwards, so the path's own list may be passed in. Copying stops at a
// null entry, and an empty result leaves _subElements null.
void QORRepPath::SetSubElementList(const list<int>& identifiers) {
  std::unique_ptr<list<int>> copies;
  for (const int* identifier : identifiers) {
    if (!identifier) break;
    if (!copies) copies = std::make_unique<list<int>>();
    copies->AppendItem(new int(*identifier));
  }
  if (_subElements)
    for (int* identifier : *_subElements) delete identifier;
  _subElements = std::move(copies);
}

const list<int>& QORRepPath::GetSubElementList() const {
  // Shared by the paths without sub-elements and left undestroyed, so the reference holds even at
  // exit.
  static const auto& none = *new list<int>;
  return _subElements ? *_subElements : none;
}
