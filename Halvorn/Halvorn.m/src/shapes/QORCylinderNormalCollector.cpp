/*
 * Hands out shared rings of normals by number: a request is first looked up among the sets that
 * exist, and makes a new one when none fits. While the axes are of unit length the lookup goes
 * through a map of cells, else through the whole list. Adding holds the lock alone from the search
 * to the insertion, so two threads can't make the same set twice. Readers share the lock, and
 * their pointers stay good after it, since each set is allocated on its own.
 */
#include "shapes/QORCylinderNormalCollector.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>

#include "Math/QORMathConstant.h"
#include "Math/QORMathPoint.h"
#include "Math/QORTolerance.h"
#include "System/QORError.h"
#include "System/QORGetEnv.h"

QORImplementClass(QORCylinderNormalCollector, QORBaseUnknown);

namespace {

constexpr unsigned OutOfMemory = 0x20001;
constexpr int CellsPerUnit = 128;
// Axes that count as unit, and how far the coordinates of two such lie apart at most when they fit.
constexpr float UnitSlack = 1e-5f, Reach = 0.005f;

// Text that is no number counts as 0, as std::atoi has it.
int GetNumber(const char* variable, int fallback) {
  const char* const text = QORGetEnv(variable);
  return text ? std::atoi(text) : fallback;
}

bool UsesCells() {
  // Read once, at the first call: sets enter cells just while this is on, so it must not change
  // during a run.
  static const bool on = !QORGetEnv("DisablePerfoEnhancQORCylinder") && GetNumber("use_nbVertices2IdxSet", 1);
  return on;
}

size_t GetIncrement() {
  constexpr int Usual = 100000;
  static const int increment = GetNumber("CylinderNormalCollectorReallocIncrement", Usual);
  return increment > 0 ? increment : Usual;
}

bool IsUnit(const float* axis) {
  return std::abs(QORMathVectorf(axis).SquareNorm() - 1) < UnitSlack;
}

// Opposite axes share a cell, as the sign is dropped. With 128 cells per unit 0.5 lies in cell 64;
// less the reach it gives 63.36, so 63, and with the reach 64.64, so 64. A slightly negative sum
// is cut to 0.
int GetCell(float coordinate, float offset = 0) {
  return static_cast<int>((std::abs(coordinate) + offset) * CellsPerUnit);
}

}  // namespace

int QORCylinderNormalCollector::GetLeadingComponent(const float* unitAxis) {
  const auto least = static_cast<float>(std::sqrt(2 * QORGetDefaultTolerance().GetEpsilon()));
  return std::abs(unitAxis[0]) >= least ? 0 : std::abs(unitAxis[1]) >= least ? 1 : 2;
}

struct QORCylinderNormalCollector::Set {
  Set(const float* givenAxis, const float* givenU, const float* givenV, int count)
      : axis(givenAxis), u(givenU), v(givenV), normals(count) {
    // Opposite axes differ here, so that both get a ring that turns the same way.
    const bool forward = axis[GetLeadingComponent(givenAxis)] > 0;
    for (int i = 0; i < count; ++i) {
      // With four points a forward axis gives u, v, -u, -v, and a backward one u, -v, -u, v.
      const double angle = (forward ? QOR2PI : -QOR2PI) * i / count;
      normals[i] = u * static_cast<float>(std::cos(angle)) + v * static_cast<float>(std::sin(angle));
    }
  }

  // Axes that are nearly the same may yet begin their rings at different places.
  bool Fits(const float* otherAxis, const float* otherU, size_t count) const {
    constexpr float SameStart = 0.999f;
    const auto leastCosine = static_cast<float>(1 - QORGetDefaultTolerance().GetEpsilon());
    return normals.size() == count && std::abs(axis * QORMathVectorf(otherAxis)) > leastCosine &&
           u * QORMathDirectionf(otherU) > SameStart;
  }

  QORMathVectorf axis;
  QORMathDirectionf u, v;
  std::vector<QORMathVectorf> normals;
};

QORCylinderNormalCollector::QORCylinderNormalCollector() = default;
QORCylinderNormalCollector::~QORCylinderNormalCollector() = default;

int QORCylinderNormalCollector::AddNormalSet(const float* axis, const float* u, const float* v, int count) {
  count = std::max(count, 0);
  const std::lock_guard lock(_mutex);
  if (const int index = NormalSetIndex(axis, u, count); index >= 0) return index;
  try {
    return AddNormalSet2(axis, u, v, count);
  } catch (const std::bad_alloc&) {
    (new QORResourceError(OutOfMemory))->Throw(__FILE__, __LINE__);
  }
}

int QORCylinderNormalCollector::NormalSetIndex(const float* axis, const float* u, int count) const {
  // One axis that is not unit turns the search by cells off for good, since its set is in no cell.
  if (UsesCells() && _allAxesAreUnit && IsUnit(axis)) return SearchCells(axis, u, count);
  // With cells the oldest set that fits counts, without them the newest.
  const int size = static_cast<int>(_sets.size());
  for (int i = 0; i < size; ++i) {
    const int index = UsesCells() ? i : size - 1 - i;
    if (_sets[index]->Fits(axis, u, count)) return index;
  }
  return -1;
}

int QORCylinderNormalCollector::SearchCells(const float* axis, const float* u, int count) const {
  int oldest = -1;
  // The reach is 0.64 of a cell to either side, so up to three cells are tried for each
  // coordinate.
  for (int x = GetCell(axis[0], -Reach); x <= GetCell(axis[0], Reach); ++x) {
    for (int y = GetCell(axis[1], -Reach); y <= GetCell(axis[1], Reach); ++y) {
      const auto cell = _cells.find({count, x, y});
      if (cell == _cells.end()) continue;
      // Numbers stand in rising order within a cell, so the first fit is its oldest.
      const auto fit =
          std::ranges::find_if(cell->second, [&](int i) { return _sets[i]->Fits(axis, u, count); });
      if (fit != cell->second.end() && (oldest < 0 || *fit < oldest)) oldest = *fit;
    }
  }
  return oldest;
}

int QORCylinderNormalCollector::AddNormalSet2(const float* axis, const float* u, const float* v, int count) {
  const int index = static_cast<int>(_sets.size());
  auto set = std::make_unique<Set>(axis, u, v, count);
  // Room is made before a cell takes the number, so that the push_back below needs no memory and
  // can't leave a cell with a number that has no set.
  if (_sets.size() == _sets.capacity()) _sets.reserve(_sets.size() + GetIncrement());
  if (!IsUnit(axis))
    _allAxesAreUnit = false;
  else if (UsesCells())
    _cells[{count, GetCell(axis[0]), GetCell(axis[1])}].push_back(index);
  _sets.push_back(std::move(set));
  return index;
}

QORCylinderNormalCollector::Set* QORCylinderNormalCollector::Find(int index) const {
  const std::shared_lock lock(_mutex);
  // The cast turns a negative number into a huge one, so one comparison covers both ends.
  return static_cast<size_t>(index) < _sets.size() ? _sets[index].get() : nullptr;
}

float* QORCylinderNormalCollector::GetNormalSet(int index) const {
  Set* const set = Find(index);
  return set && !set->normals.empty() ? &set->normals[0].x : nullptr;
}

void QORCylinderNormalCollector::Get(int index, float** axis, float** u, float** v) const {
  if (Set* const set = Find(index)) *axis = &set->axis.x, *u = &set->u.x, *v = &set->v.x;
}

void QORCylinderNormalCollector::GetVectorBase(int index, float* axis, float* u, float* v) const {
  const Set* const set = Find(index);
  for (int k = 0; set && k < 3; ++k) axis[k] = set->axis[k], u[k] = set->u[k], v[k] = set->v[k];
}

unsigned QORCylinderNormalCollector::GetSizeInBytes(int mode) const {
  if (mode == 3) return sizeof *this;
  const std::shared_lock lock(_mutex);
  size_t size = mode == 1 ? sizeof *this : 0;
  // A set of 16 points counts as 19 vectors, with its axis, u and v; the cells are left out.
  for (const auto& set : _sets) size += (3 + set->normals.size()) * sizeof(QORMathVectorf) + sizeof(uint32_t);
  return static_cast<unsigned>(size);
}
