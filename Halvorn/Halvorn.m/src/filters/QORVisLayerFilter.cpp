/*
 * Keeps a mask of hidden layers and puts it on the stack of filters for as long as a walk is below
 * the filter. For a render, push and pop each hand over the mask that then holds. For a visitor,
 * push also adds a letter that looks up the rep's layer in the stack. Callers give bytes that are
 * non-zero where a layer is shown; the masks inside turn this round, with 1 for hidden.
 */
#include "filters/QORVisLayerFilter.h"

#include <algorithm>
#include <array>

#include "System/QORHolder.h"
#include "filters/QORVisFilterAdapter.h"
#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisPublisher.h"
#include "filters/QORVisVisitorQueries.h"
#include "filters/l_QORVisFilter.h"
#include "graph/QORRep.h"
#include "render/QORRepRender.h"
#include "stream/QORStreamer.h"

namespace {

using Mask = std::array<unsigned char, QORVisLayerFilter::LayerCount>;
// The limit for visitors, lower than the size of the mask: layer 999 is looked up, layer 1000 is
// not.
constexpr unsigned FilteredLayers = 1000;

// Visitors ask the letters, which all answer by the innermost mask.
struct VisitedLayers : l_QORVisFilter {
  explicit VisitedLayers(const QORVisFiltersStack& stack) : stack(stack) {}

  using l_QORVisFilter::IsFiltered;
  HRESULT IsFiltered(IVisSGNode& node, VisSGVisitor&, int& filtered) override {
    // Set before the node is resolved, so that a node without a rep fails with a defined answer of
    // 0.
    filtered = 0;
    QORRep* const rep = QORVisRepOfNode(node);
    if (!rep) return E_FAIL;
    const unsigned layer = rep->GetLayerNumber();
    filtered = layer < FilteredLayers && stack.IsLayerMasked(layer);
    return S_OK;
  }

  const QORVisFiltersStack& stack;
};

struct Letter : l_QORVisFilter {
  Letter(const unsigned char* shown, QORVisFilterMergeMode mode) { SetLayerFilter(shown, mode); }

  void SetLayerFilter(const unsigned char* shown, QORVisFilterMergeMode newMode) {
    mode = newMode;
    // The sense turns round here: shown bytes 0, 1, 7 become 1, 0, 0. A null array hides nothing.
    for (size_t i = 0; i < given.size(); ++i) given[i] = shown && !shown[i];
    hidden = given;
  }
  void UpdateLayerFilter(const unsigned char* shown) {
    if (mode == QORVisFilterCombineAndFollow) SetLayerFilter(shown, mode);
    if (mode != QORVisFilterReference) return;
    // It starts from the filter's own layers each time, so updates don't pile up: given 1, 0, 0
    // and shown 1, 0, 1 make hidden 1, 1, 0, and a later update with null brings back 1, 0, 0.
    for (size_t i = 0; i < given.size(); ++i) hidden[i] = given[i] || (shown && !shown[i]);
  }

  // A render tests the layers by itself.
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override {
    PushMask(stack);
    HandOver(stack, render);
  }
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override {
    // The mask must go first, so that the render gets the one of the filters around this one.
    stack.PopLayerMask();
    HandOver(stack, render);
  }

  HRESULT Push(VisSGVisitor&, QORVisFiltersStack& stack) override {
    PushMask(stack);
    stack.PushFilter(QORHolder<VisitedLayers>(new VisitedLayers(stack)).get());
    return S_OK;
  }
  HRESULT Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack) override {
    stack.PopLayerMask();
    return l_QORVisFilter::Pop(visitor, stack);
  }

  HRESULT Publish(QORVisPublisher& publisher) override {
    return publisher.PublishSection(
        "QORVisLayerFilter", [&] { publisher.PublishByteArray("layers", hidden.data(), hidden.size()); });
  }

  HRESULT InternalStream(QORStreamer& streamer, int withKind) override {
    if (withKind) streamer.WriteUChar(QORVisLayerFilter::Kind);
    // The filter's own layers are written, not the hidden ones, so a reference that is read back
    // has lost its last update.
    streamer.WriteUChar(given.data(), given.size());
    streamer.WriteUInt(mode);
    return S_OK;
  }
  void InternalUnStream(QORStreamer& streamer) override {
    given = {};
    streamer.ReadUChar(given.data(), given.size());
    hidden = given;
    unsigned number;
    streamer.ReadUInt(number);
    // The remainder is within 0 to 7, of which 4 to 7 are no mode and mark the stream as
    // corrupted.
    mode = QORVisFilterMergeMode(number % 8);
    if (mode > QORVisFilterReference) streamer.SetCorrupted();
  }

  void PushMask(QORVisFiltersStack& stack) const {
    stack.PushLayerMask(hidden.data(), mode == QORVisFilterCombine || mode == QORVisFilterCombineAndFollow);
  }
  static void HandOver(const QORVisFiltersStack& stack, QORRepRender& render) {
    Mask mask;
    stack.GetLayerMask(mask.data());
    render.SetLayersFilter(mask.data());
  }

  QORVisFilterMergeMode mode;
  Mask given;
  Mask hidden;  // the same, but for the updates of a reference
};

}  // namespace

QORVisLayerFilter* QORVisLayerFilter::Create(const unsigned char* shown, QORVisFilterMergeMode mode) {
  return new QORVisLayerFilter(shown, mode);
}

QORVisLayerFilter::QORVisLayerFilter(const unsigned char* shown, QORVisFilterMergeMode mode)
    : QORVisFilter(new Letter(shown, mode)) {}
QORVisLayerFilter::~QORVisLayerFilter() = default;

int QORVisLayerFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

void* QORVisLayerFilter::operator new(size_t size) noexcept {
  // As the operator is noexcept, a null from here would skip the constructor, and Create would
  // return null.
  return VisSGAllocate<QORVisFilterAdapter<IVisSGLayerFilter>>(size);
}

void QORVisLayerFilter::operator delete(void* filter) {
  VisSGFree(filter);
}

HRESULT QORVisLayerFilter::QueryInterface(const GUID& iid, void** out) {
  // The base is asked for the general interface instead, so both identifiers lead to the same
  // answer.
  return QORVisFilter::QueryInterface(iid == IID_IVisSGLayerFilter ? IID_IVisSGFilter : iid, out);
}

void QORVisLayerFilter::Modify(const unsigned char* shown, QORVisFilterMergeMode mode) {
  GetLetterAs<Letter>().SetLayerFilter(shown, mode);
  NotifyChange();
}

void QORVisLayerFilter::UpdateLayerFilter(const unsigned char* shown) {
  GetLetterAs<Letter>().UpdateLayerFilter(shown);
  NotifyChange();
}

void QORVisLayerFilter::GetLayerFilter(unsigned char* hidden, QORVisFilterMergeMode& mode) const {
  GetLayerFilter(hidden);
  mode = GetLetterAs<Letter>().mode;
}

void QORVisLayerFilter::GetLayerFilter(unsigned char* hidden) const {
  // Writes all 1024 bytes, for which the caller must have room.
  std::ranges::copy(GetLetterAs<Letter>().given, hidden);
}
