/*
 * Names reps by text paths and finds them again. GetID climbs from a rep to the nearest one,
 * itself included, whose UUID leads back to it, or to the root, and then adds a segment for each
 * level down; FindRepFromPath follows such segments from the root. Both use Find, which gives the
 * first match in walking order, so an identifier is written only if Find returns that very rep.
 * Searches are kept between calls and hold raw pointers: Refresh must run after an edit of the
 * graph, before the next lookup.
 */
#include "scenegraph/QORSGElementPaths.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <tsl/robin_map.h>
#include <tsl/robin_set.h>
#include <unordered_map>
#include <vector>

#include "System/QORUuid.h"
#include "graph/QORGraphRevision.h"
#include "reps/QOR3DBagRep.h"
#include "scenegraph/QORSGRepLinks.h"
#include "scenegraph/QORSceneGraphImpl.h"

namespace {

constexpr std::string_view RootSegment = "rootrep", ChildSegment = "reps[";
// So many reps are looked at before a table is made.
constexpr int FewReps = 24;

// Addresses and identifiers come in regular steps, which a table of a power of two must not see.
struct Spread {
  // The low bits of a product depend only on low bits of the value, which are alike in aligned
  // addresses. The shift brings down the upper half, into which the others have been mixed.
  size_t operator()(uint64_t value) const { return (value * 0x9E3779B97F4A7C15) >> 32; }
  size_t operator()(const QORRep* rep) const { return (*this)(reinterpret_cast<uintptr_t>(rep)); }
};

QOR3DBagRep* AsBag(QORRep& rep) {
  return QORSceneGraphImpl::IsAQOR3DBagRep(&rep) ? static_cast<QOR3DBagRep*>(&rep) : nullptr;
}

std::optional<QORUuid> GetUuid(QORRep& rep) {
  QOR3DBagRep* const bag = AsBag(rep);
  if (!bag) return {};
  QORUuid uuid = QORUuid::FromBytes({});
  return SUCCEEDED(bag->GetUuid(uuid)) ? std::optional(uuid) : std::nullopt;
}

// Leaves are also found by 0.
std::optional<unsigned> GetModellerId(QORRep& rep) {
  const unsigned id = rep.GetZRWId();
  return rep.IsA3DRep() && (id || !AsBag(rep)) ? std::optional(id) : std::nullopt;
}

bool Matches(QORRep& rep, unsigned id) {
  return GetModellerId(rep) == id;
}

bool Matches(QORRep& rep, const QORUuid& uuid) {
  return GetUuid(rep) == uuid;
}

// Null also when it runs out of steps, which are negative then.
QORRep* FindNearby(QORRep& rep, const auto& key, int& steps) {
  // Walks in the same order as Search, so both give the same first match.
  if (--steps < 0) return nullptr;
  if (Matches(rep, key)) return &rep;
  if (!AsBag(rep)) return nullptr;
  for (unsigned i = 0; QORRep* const child = QORSGGetChild(rep, i); ++i) {
    if (QORRep* const found = FindNearby(*child, key, steps); found || steps < 0) return found;
  }
  return nullptr;
}

std::optional<unsigned> ParseNumber(std::string_view text) {
  unsigned number;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The whole text must be a number: "12x", an empty text and one beyond the range of unsigned all
  // give nothing.
  return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

void AppendNumber(std::string& text, unsigned number) {
  char digits[10];
  text.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
}

}  // namespace

// A walk from one bag down. It goes only as far as it was asked to, and keeps the first rep for every key.
struct QORSGElementPaths::Search {
  explicit Search(QORRep& start) { Meet(start); }

  QORRep* Known(unsigned id) const {
    const auto found = byId.find(id);
    return found == byId.end() ? nullptr : found->second;
  }
  QORRep* Known(const QORUuid& uuid) const {
    const auto found = byUuid.find(uuid);
    return found == byUuid.end() ? nullptr : found->second;
  }

  // The next rep, null after the last.
  QORRep* Advance() {
    while (!path.empty()) {
      // A rep with several parents can be reached more than once; shared lets it and what lies
      // below be walked only the first time.
      QORRep* const rep = QORSGGetChild(*path.back().first, path.back().second++);
      if (!rep) {
        path.pop_back();
      } else if (rep->GetNbParents() == 1 || shared.insert(rep).second) {
        Meet(*rep);
        return rep;
      }
    }
    return nullptr;
  }

  void Meet(QORRep& rep) {
    if (const auto id = GetModellerId(rep)) byId.try_emplace(*id, &rep);
    if (const auto uuid = GetUuid(rep)) byUuid.try_emplace(*uuid, &rep);
    if (AsBag(rep)) path.emplace_back(&rep, 0);
    ++size;
  }

  std::vector<std::pair<QORRep*, unsigned>> path;
  tsl::robin_set<const QORRep*, Spread> shared;
  tsl::robin_map<unsigned, QORRep*, Spread> byId;
  std::unordered_map<QORUuid, QORRep*> byUuid;
  size_t size = 0;
};

struct QORSGElementPaths::Tables {
  void DropSearches() {
    if (!searches.empty()) searches = decltype(searches)();
    searched = 0;
  }

  uint64_t revision = 0;
  std::unordered_map<const QORRep*, Search> searches;
  size_t searched = 0, longestSearch = 0;

  // Where reps stood in the list of the parent that named them, mostly their first one. They are checked when
  // used, so they outlast edits.
  tsl::robin_map<const QORRep*, int, Spread> places;
  uint64_t revisionOfPlaces = 0;
  int lastPlace = 0;

  std::vector<QORRep*> ancestors;
};

QORSGElementPaths::QORSGElementPaths(QORRep* root) : _root(root), _tables(std::make_unique<Tables>()) {}

QORSGElementPaths::~QORSGElementPaths() = default;

void QORSGElementPaths::Refresh() {
  const uint64_t revision = QORGraphRevision::Structure.Get();
  if (std::exchange(_tables->revision, revision) != revision) _tables->DropSearches();
}

template <class Key>
QORRep* QORSGElementPaths::Find(QORRep& start, const Key& key) {
  Tables& tables = *_tables;
  // Searches overlap: together they must not grow far beyond the graph.
  constexpr size_t MaxOverlap = 16, Allowance = 1 << 20;
  // If the longest search met 1000 reps, all are dropped after more than 16 * 1000 + 1048576 =
  // 1064576 steps in total. This must come before known is taken, as it ends every iterator.
  if (tables.searched > MaxOverlap * tables.longestSearch + Allowance) tables.DropSearches();

  auto known = tables.searches.find(&start);
  if (known == tables.searches.end()) {
    int steps = FewReps;
    // Steps that didn't run out mean that all below start was looked at, so even null is the final
    // answer.
    if (QORRep* const found = FindNearby(start, key, steps); steps >= 0) return found;
    known = tables.searches.try_emplace(&start, start).first;
  }
  Search& search = known->second;
  QORRep* found = search.Known(key);
  if (found) return found;
  // The walk goes on where the last one stopped, and everything it passes is entered for later
  // keys.
  while ((found = search.Advance())) {
    ++tables.searched;
    if (Matches(*found, key)) break;
  }
  tables.longestSearch = std::max(tables.longestSearch, search.size);
  return found;
}

unsigned QORSGElementPaths::GetPosition(QORRep& rep, QORRep& parent) {
  const list<QORRep>& children = *parent.GetChildren();
  const int last = children.Size() - 1;
  Tables& tables = *_tables;
  const auto isAt = [&](int place) {
    if (children[place] != &rep) return false;
    tables.lastPlace = place;
    return true;
  };
  const auto isKnown = [&] {
    const auto known = tables.places.find(&rep);
    return known != tables.places.end() && isAt(known->second);
  };

  // Positions count from the end of the list: of 30 children, the one at place 29 has position 0.
  if (last < FewReps) return last - children.FindUnique(&rep);
  if (isAt(tables.lastPlace + 1) || isAt(tables.lastPlace - 1) || isAt(tables.lastPlace) || isAt(last) ||
      isAt(0) || isKnown())
    return last - tables.lastPlace;
  if (std::exchange(tables.revisionOfPlaces, tables.revision) != tables.revision) tables.places.clear();
  if (tables.places.empty()) tables.places.reserve(children.Size());
  const bool isFirstParent = rep.GetRepParents(0) == &parent;
  for (int place = 0; place <= last; ++place) {
    // The table has one place for each rep, so children that differ from this one in having parent
    // as their first parent are passed over; their entries may belong to another list.
    if ((children[place]->GetRepParents(0) == &parent) == isFirstParent)
      tables.places[children[place]] = place;
  }
  // Not found gives a position past the last child.
  return isKnown() ? last - tables.lastPlace : children.Size();
}

// Modeller identifiers outlast edits, but need not be unique.
void QORSGElementPaths::AppendSegment(std::string& id, QORRep& rep, QORRep& parent) {
  id += '/';
  // A child reads "/#42", or "/reps[3]" if its number is 0 or leads to another rep first.
  if (const unsigned number = rep.GetZRWId(); number && Find(parent, number) == &rep) {
    id += '#';
    AppendNumber(id, number);
  } else {
    id += ChildSegment;
    AppendNumber(id, GetPosition(rep, parent));
    id += ']';
  }
}

HRESULT QORSGElementPaths::GetStoredID(QORRep* rep, std::string& id) {
  const HRESULT result = GetID(rep, id);
  if (FAILED(result) && rep && rep == _root) return id = RootSegment, S_OK;
  // After E_INVALIDARG the climb is tried once more with parents other than the first.
  return result == E_INVALIDARG ? GetID(rep, id, true) : result;
}

// Whether nothing on the way by first parents lies outside, where other threads may be ending it.
bool QORSGElementPaths::IsBelowByFirstParents(const QORRep* rep) const {
  // Held for the whole climb. The qualified call avoids virtual dispatch, whose target changes
  // while a rep is being destroyed.
  const QORParentsLock lock;
  while (rep && rep != _root) rep = rep->QORRep::GetRepParents(0);
  return rep;
}

// The first one, or any. Null where it lies outside.
QORRep* QORSGElementPaths::GetParentInGraph(QORRep& rep, bool byAnyParent) const {
  const QORParentsLock lock;
  QORRep* parent = rep.QORRep::GetRepParents(0);
  for (int i = 1; parent && !QORSGLeadsUpTo(parent, _root); ++i)
    parent = byAnyParent ? rep.QORRep::GetRepParents(i) : nullptr;
  return parent;
}

HRESULT QORSGElementPaths::GetID(QORRep* rep, std::string& id, bool byAnyParent) {
  id.clear();
  if (!_root || !rep) return E_INVALIDARG;
  std::vector<QORRep*>& ancestors = _tables->ancestors;
  ancestors.clear();
  // If first parents lead to the root all the way, GetParentInGraph needn't test each level.
  const bool isBelow = IsBelowByFirstParents(rep);
  QORRep* top = rep;
  for (; top; ancestors.push_back(top),
              top = isBelow ? top->GetRepParents(0) : GetParentInGraph(*top, byAnyParent)) {
    if (!top->IsA3DRep() || (top != rep && !top->GetChildren()))
      return QORSGLeadsUpTo(top, _root) ? E_FAIL : E_INVALIDARG;
    // Where reps share an identifier, only the first in walking order can be named by it.
    if (const auto uuid = GetUuid(*top); uuid && Find(*_root, *uuid) == top) {
      id.append("#").append(uuid->ToString().ConvertToChar());
      break;
    }
    if (top == _root) {
      if (!AsBag(*top)) return E_INVALIDARG;
      id = RootSegment;
      break;
    }
  }
  if (!top) return E_INVALIDARG;
  // From the top down: for C in B in A, where A ended the climb, ancestors holds C and B, so B's
  // segment is added below A and then C's below B.
  for (; !ancestors.empty(); top = ancestors.back(), ancestors.pop_back())
    AppendSegment(id, *ancestors.back(), *top);
  return S_OK;
}

QORRep* QORSGElementPaths::Follow(QORRep& start, std::string_view segment) {
  if (segment == RootSegment) return _root;
  if (segment.starts_with(ChildSegment)) {
    segment.remove_prefix(ChildSegment.size());
    // Drops the closing bracket. With nothing after the opening one, the length wraps around, the
    // number is empty and the result null.
    const auto position = ParseNumber(segment.substr(0, segment.size() - 1));
    return position && start.IsA3DRep() ? QORSGGetChild(start, *position) : nullptr;
  }
  if (!segment.starts_with('#')) return nullptr;
  segment.remove_prefix(1);
  // Refuses "#007", so each number has one spelling; only "#0" may begin with 0.
  if (const auto number = ParseNumber(segment))
    return segment.size() == 1 || segment[0] != '0' ? Find(start, *number) : nullptr;
  const QORUnicodeString text(segment);
  const QORUuid uuid(text);
  return uuid.ToString() == text ? Find(start, uuid) : nullptr;
}

QORRep* QORSGElementPaths::FindRepFromPath(std::string_view path) {
  QORRep* rep = path.empty() ? nullptr : _root;
  while (rep && !path.empty()) {
    // "a//b" has an empty segment, for which Follow gives null, and the walk ends.
    const size_t length = std::min(path.find('/'), path.size());
    rep = Follow(*rep, path.substr(0, length));
    path.remove_prefix(std::min(length + 1, path.size()));
  }
  return rep;
}
