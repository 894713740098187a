/*
 * Keeps the decals and materials of the current traversal path in layer order and tells the
 * visitor how they differ from what it heard last. Operations are noted in the last level;
 * CommitOperation opens an empty level for the children, and PopOperation drops that one and
 * undoes the operations of the level before it. Both go through Tell when the number of entries
 * has changed. Pops must mirror the commits that returned true, or operations are undone at the
 * wrong node.
 */
#include "materials/QORDecalStack.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "Engine/VKLKernel.h"
#include "System/QORCheck.h"

namespace {

bool HasLevel(bool hasLevel, const char* operation) {
  if (!hasLevel)
    VKL::LogDefault(VKL::vLogLevel_Error, "QORDecalStack: %s failure (missing decal attach?)", operation);
  return hasLevel;
}

}  // namespace

void QORDecalStack::InstantiateDecal(const QORDecalProjector* projector, VisMaterialApplication* application,
                                     const QOR4x4Matrix& matrix, const float (&)[4], void* userData) {
  if (!HasLevel(!_levels.empty(), "InstantiateDecal")) return;
  // A projector has one instance per path. A second attempt is turned down before it is recorded,
  // so undoing this level can't erase the instance that a node above placed.
  if (!m_DecalMap.try_emplace(projector, matrix, application, userData).second) {
    std::fputs("WARNING : Several instantiation of same projector in current path\n", stderr);
    return;
  }
  _levels.back().push_back({projector, 0, Instantiated});
}

void QORDecalStack::ApplyDecal(const QORDecalProjector* projector, uint32_t layer,
                               const float (&placement)[4]) {
  if (!HasLevel(!_levels.empty(), "ApplyDecal")) return;
  // Finds the end of the decals of this layer. With decal A in layer 0, a material in layer 1 and
  // decal B in layer 2, a decal for layer 1 goes to position 1, before the material, and so isn't
  // hidden by it.
  const auto next = std::find_if(m_CurrentStack.begin(), m_CurrentStack.end(), [&](const Entry& entry) {
    return entry.layer > layer || (entry.layer == layer && projector && !entry.projector);
  });
  if (next != m_CurrentStack.end() && next->projector == projector &&
      std::memcmp(next->placement, placement, sizeof(placement)) == 0)
    return;
  if (!m_DecalMap.contains(projector)) return;
  Entry entry{projector, {}, layer};
  std::copy_n(placement, 4, entry.placement);
  Insert(next - m_CurrentStack.begin(), entry, DecalApplied);
}

void QORDecalStack::ApplyMaterial(uint32_t layer) {
  if (!HasLevel(!_levels.empty(), "ApplyMaterial")) return;
  // Behind everything of its own layer: in the same example a second material for layer 1 goes to
  // position 2, just before B.
  const auto next = std::find_if(m_CurrentStack.begin(), m_CurrentStack.end(),
                                 [&](const Entry& entry) { return entry.layer > layer; });
  Insert(next - m_CurrentStack.begin(), {nullptr, {}, layer}, MaterialApplied);
}

void QORDecalStack::Insert(size_t position, const Entry& entry, Kind kind) {
  _levels.back().push_back({entry.projector, static_cast<uint32_t>(position), kind});
  m_CurrentStack.insert(m_CurrentStack.begin() + position, entry);
}

bool QORDecalStack::CommitOperation(Visitor& visitor) {
  // An empty level opens no new one, so the caller must not pop after false.
  if (!HasLevel(!_levels.empty(), "CommitOperation") || _levels.back().empty()) return false;
  if (m_PreviousStack.size() != m_CurrentStack.size()) Tell(visitor);
  _levels.emplace_back();
  return true;
}

void QORDecalStack::PopOperation(Visitor& visitor) {
  if (!HasLevel(_levels.size() > 1, "PopOperation")) return;
  // The level dropped here must be empty again, since its operations would vanish without being
  // undone.
  _levels.pop_back();
  // The last one first: each then finds its entry where it put it.
  std::vector<Operation>& operations = _levels.back();
  for (; !operations.empty(); operations.pop_back()) Undo(operations.back());
  if (!m_PreviousStack.empty() && m_PreviousStack.size() != m_CurrentStack.size()) Tell(visitor);
}

void QORDecalStack::Undo(const Operation& operation) {
  if (operation.kind == Instantiated)
    m_DecalMap.erase(operation.projector);
  else if (QORCheckTrue(operation.m_InsertionPos < m_CurrentStack.size()))
    m_CurrentStack.erase(m_CurrentStack.begin() + operation.m_InsertionPos);
}

void QORDecalStack::Tell(Visitor& visitor) {
  // Counts the decals before the first material, or all entries when there is no material.
  const auto visible = [](const std::vector<Entry>& entries) {
    const auto material = std::ranges::find(entries, nullptr, &Entry::projector);
    return static_cast<size_t>(material - entries.begin());
  };
  const size_t known = visible(m_PreviousStack), wanted = visible(m_CurrentStack);
  size_t common = 0;
  while (common < std::min(known, wanted) &&
         m_PreviousStack[common].projector == m_CurrentStack[common].projector)
    ++common;
  // The visitor's decals form a stack, so a change in the middle takes off all above it. From A,
  // B, C to A, D, B, C, one is common: C and B are popped, then D, B and C pushed. Popping passes
  // the projector alone, as its instance may already be erased by Undo.
  for (size_t i = known; i-- > common;) visitor.PopDecal(m_PreviousStack[i].projector);
  for (size_t i = common; i < wanted; ++i) {
    const Entry& entry = m_CurrentStack[i];
    const auto instance = m_DecalMap.find(entry.projector);
    if (!QORCheckTrue(instance != m_DecalMap.end())) continue;
    visitor.PushDecal(entry.projector, instance->second.application, instance->second.matrix, entry.placement,
                      instance->second.userData);
  }
  // Hidden entries are copied too, because the callers compare the full sizes.
  m_PreviousStack = m_CurrentStack;
}
