#pragma once

#include <vector>

#include "base/QORVizAllocator.h"
#include "geometry/QOR3x3Matrix.h"
#include "graph/QORRepPath.h"
#include "picking/QORPickFrame.h"

// Why a hit is hidden; 1: by what lies in front of it.
enum QORVizPickPathHiddenMode : int;

// One result of a pick: the reps from a root down to the one that was hit, and what the render found there.
// The point, the normal and the tangent lie in the frame of the element; the GetGlobal… forms answer them in
// the frame of the root, where a scale of the world has stretched them: divide by it before you measure.
//
// While a render walks the scene, it keeps the path to the rep under visit with Push, Load and Pop.
//
// A selection may make a million paths, and new memory costs more time than all else: what only few of them
// have lies in a record that is allocated on demand.
class QOR_EXPORT QORPickPath : public QORRepPath {
 public:
  explicit QORPickPath(QORViewpoint* viewpoint = nullptr) : QORRepPath(viewpoint) {}
  explicit QORPickPath(QORRep* rep) { Load(rep); }
  QORPickPath(const QORPickPath& other);
  // The target stays hidden or visible as it is.
  QORPickPath& operator=(const QORPickPath& other);
  static void* operator new(size_t size) { return QORVizAllocator::PermanentNew(size); }
  static void operator delete(void* path) { QORVizAllocator::PermanentDeallocate(path); }

  // The walk. A rep that is loaded takes the place of its elder brother.
  void Push() { ++_depth; }
  void Pop();
  void Load(const QORRep* rep);
  // The sub-elements under visit; -1: none.
  void Load(int subElement);
  void Load(const list<int>& subElements) { SetSubElementList(subElements); }

  // Keeps the way to the element, and becomes ready for another hit on it.
  void ForgetHit();

  QORRep* GetTopRep() const { return (*this)[0]; }
  int GetCurrentSubElement() const { return _subElements ? *(*_subElements)[0] : -1; }
  int HasSubElement() const { return GetCurrentSubElement() != -1; }
  // The item of a generic primitive, and its kind.
  void SetPrimitiveItem(int index, unsigned kind);
  void GetPrimitiveItem(int& index, unsigned& kind) const;

  // From the element to the root.
  const QOR4x4Matrix& GetMatrix() const { return _frame.GetMatrix(); }
  const QOR3x3Matrix& Get2DMatrix() const { return GetRare().sheetMatrix; }
  void SetMatrix(const QOR4x4Matrix& matrix) { _frame.SetMatrix(matrix); }
  void SetMatrix(const QOR3x3Matrix& matrix);

  const QORMathPoint& GetIntersectionPoint() const { return _intersection; }
  QORMathPointf GetIntersection() const { return QORMathPointf(_intersection); }
  void SetIntersection(const QORMathPoint& point) { _intersection = point; }
  void SetIntersection(const QORMathPointf& point) { _intersection = QORMathPoint(point); }
  // Of a line, its tangent.
  const QORMathDirectionf& GetNormal() const { return GetDimension() == 1 ? _tangent : _normal; }
  const QORMathDirectionf& GetTangent() const { return _tangent; }
  QORMathDirectionf GetNormalVector() const { return _normal; }
  QORMathDirectionf GetTangentVector() const { return _tangent; }
  void SetNormal(const QORMathDirectionf& normal) { _normal = normal; }
  void SetTangent(const QORMathDirectionf& tangent) { _tangent = tangent; }
  QORMathPointf GetGlobalIntersection() const { return QORMathPointf(GetGlobalIntersectionPoint()); }
  QORMathPoint GetGlobalIntersectionPoint() const;
  QORMathDirectionf GetGlobalNormal() const {
    return GetDimension() == 1 ? GetGlobalTangentVector() : GetGlobalNormalVector();
  }
  QORMathDirectionf GetGlobalNormalVector() const;
  QORMathDirectionf GetGlobalTangentVector() const;

  // 0 a point, 1 a line, 2 a face. A hit through a filter is told by 3 more.
  float GetDimension() const { return HasFilter() ? _dimension - 3 : _dimension; }
  void SetDimension(float dimension) { _dimension = dimension; }
  bool HasFilter() const { return _dimension + 0.1f > 3; }
  // Where the hit lies on the ray: 0 at its begin, 1 at its end.
  float GetDeep() const { return _deep; }
  void SetDeep(float deep) { _deep = deep; }
  // From the middle of the pick window, or of the ball.
  float GetDistance() const { return _distance; }
  void SetDistance(float distance) { _distance = distance; }
  // 1 for an element that others may hide, which is sorted by its depth.
  int GetZBuffer() const { return _zBuffer; }
  void SetZBuffer(int on) { _zBuffer = on != 0; }
  // Of a rep that its viewpoint shows on top, and so before all others.
  bool IsOnTop() const { return _isOnTop; }
  void SetOnTop(bool on) { _isOnTop = on; }
  // A face of the type QORTypeSkin: it bounds no solid, and so gets no cap.
  bool IsOnSkin() const { return _isOnSkin; }
  void SetOnSkin(bool on) { _isOnSkin = on; }
  // The number that the element has within its primitive, from 1 on: triangles come first, then fans, then
  // strips, and each fan or strip is one element. No index into arrays that come in another order.
  // A line of connected segments, but for those of a VisPrimitive, is one element with the number 0:
  // GetIntersectionPoint tells the place on it.
  int GetId() const { return _id; }
  void SetId(int id) { _id = id; }
  // The smaller, the better.
  int GetPriority() const { return _priority; }
  void SetPriority(int priority) { _priority = priority; }

  void SetAsHidden(unsigned char hidden, QORVizPickPathHiddenMode mode);
  unsigned char IsHidden(QORVizPickPathHiddenMode& mode) const;
  // Also tells whether SetAsHidden was called.
  unsigned char IsHidden(QORVizPickPathHiddenMode& mode, unsigned char& known) const;

  // For the highlight of point clouds that are not in memory. Copies are not transient.
  void SetOOCPCHLfrustum(const float (&planes)[6][4]);
  void GetOOCPCHLfrustum(float (&planes)[6][4]) const;
  void SetOOCPCTransientData(unsigned char on) { _transientCloud = on; }
  unsigned char HasOOCPCTransientData() const { return _transientCloud; }

 private:
  struct Rare {
    QOR3x3Matrix sheetMatrix;
    int primitiveItem = -1;
    unsigned primitiveKind = 0;
    std::vector<float> cloudFrustum;
  };

  const Rare& GetRare() const;
  Rare& MakeRare();
  bool IsMovedOnSheet() const { return _rare && !_rare->sheetMatrix.IsIdentity() && _frame.IsIdentity(); }
  QORMathDirectionf ToRootOnSheet(const QORMathDirectionf& direction) const;
  void CopyHit(const QORPickPath& other);

  bool _zBuffer = false;
  bool _isOnSkin = false;
  bool _isOnTop = false;
  unsigned char _transientCloud = 0;
  unsigned char _isHiddenKnown = 0;
  unsigned char _isHidden = 0;
  QORVizPickPathHiddenMode _hiddenMode{};
  int _depth = -1;  // of the rep under visit, among the elements
  float _dimension = 0;
  float _deep = 1;
  float _distance = 0;
  int _id = 0;
  int _priority = 11;
  QORMathPoint _intersection;
  QORMathDirectionf _tangent;
  QORMathDirectionf _normal;
  QORPickFrame _frame;
  std::unique_ptr<Rare> _rare;
};
static_assert(sizeof(QORPickPath) <= 192, "the next larger block of the pool takes a tenth more time");
