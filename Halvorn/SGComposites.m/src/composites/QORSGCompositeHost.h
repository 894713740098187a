/*
 * Gives an abstract kind of composite its reference count, its trait lookup and default answers
 * for the rest, so that an implementation writes only what its kind adds. The three templates
 * build on each other, and each overrides what its extra fields make possible; much of what a
 * layer doesn't support answers E_NOTIMPL. Counting starts at zero: the first counted pointer
 * takes an object over, and the Release that ends the last reference deletes it, so such objects
 * must come from new.
 */
#pragma once

#include <algorithm>
#include <atomic>
#include <type_traits>

#include "composites/QORSGComposite.h"

class QORIOBuffer;

// The common operations of composites, for the abstract kind T. With QORSGComposite as second argument the
// composite also answers to the trait that all composites share. Three hosts differ in what an object
// carries: this one the count alone, the next also its owner and context, the last also listeners.
template <class T, class Also = void>
class QORSGCompositeHostDedicated : public T {
  // Tests only whether a second argument was given; the trait added is QORSGComposite's whatever
  // the type.
  static constexpr bool isCommon = !std::is_void_v<Also>;

 public:
  int AddRef() override { return static_cast<int>(_references.fetch_add(1, std::memory_order_relaxed) + 1); }
  // With a count of 1, fetch_sub returns 1, left is 0 and the object goes. The acquire and release
  // order lets the deleting thread see what others wrote before they let go.
  int Release() override {
    const int left = static_cast<int>(_references.fetch_sub(1, std::memory_order_acq_rel) - 1);
    if (left <= 0) delete this;
    return left;
  }
  HRESULT SetOwner(QORCompositeTWeakPtr<QORSGComposite>) override { return E_NOTIMPL; }
  QORCompositeTWeakPtr<QORSGComposite> GetOwner() const override { return nullptr; }

  HRESULT OnRingEvt(const QORRingEvt&) override { return E_NOTIMPL; }
  HRESULT OnCompositeEvt(QORCompositeEvt&) override { return E_NOTIMPL; }
  HRESULT OnRepEvt(const QORRepEvt&) override { return E_NOTIMPL; }
  HRESULT DispatchCompositeEvt(QORCompositeEvt&) override { return E_NOTIMPL; }
  HRESULT RegisterEvtListener(const QORCompositeTPtr<QORSGComposite>&) override { return E_NOTIMPL; }
  HRESULT UnRegisterEvtListener(const QORCompositeTPtr<QORSGComposite>&) override { return E_NOTIMPL; }

  std::vector<QORTraitRawInfo> GetTraits() const override {
    if constexpr (isCommon) return {T::Trait(), QORSGComposite::Trait()};
    return {T::Trait()};
  }
  QORTraitRawInfo GetTrait() const override { return T::Trait(); }
  // Knows the tag of T alone. Without the test for NoTag, a search for -1 would match kinds that
  // have no tag. The common trait has none either, and is found by its identifier only.
  bool IsTraitSupported(const int& tag) const override {
    return tag != QORTraitRawInfo::NoTag && tag == T::Trait().GetTraitTag();
  }
  bool IsTraitSupported(const GUID& guid) const override {
    return guid == T::Trait().GetTraitGUID() || (isCommon && guid == QORSGComposite::Trait().GetTraitGUID());
  }

  // sizeof takes the class in which it is written, so the layers below repeat this, and an
  // implementation with fields of its own needs its own.
  uint32_t GetSizeInBytes(int withObject) override { return withObject ? sizeof(*this) : 0; }
  const QORSGExecutionGroup* GetExecutionGroup() const override { return nullptr; }
  QORSGExecutionGroup* GetExecutionGroup() override { return nullptr; }
  HRESULT BorrowOutOfCoreView(QOROnStackBorrowPtr<QORCompOutOfCore>&) override { return E_NOTIMPL; }

 protected:
  // GetContext stays abstract here, so a class that derives from this host directly has to supply
  // it.
  void SetContext(QORSGContext*) override {}

 private:
  std::atomic<uint32_t> _references{0};
};

template <class T, class Also = void>
class QORSGCompositeHostNoListeners : public QORSGCompositeHostDedicated<T, Also> {
 public:
  explicit QORSGCompositeHostNoListeners(QORSGContext* context = nullptr) : _context(context) {}

  // Rings set the owner when they take a composite, and clear it when they give it up or end.
  HRESULT SetOwner(QORCompositeTWeakPtr<QORSGComposite> owner) override {
    _owner = owner;
    return S_OK;
  }
  QORCompositeTWeakPtr<QORSGComposite> GetOwner() const override { return _owner; }
  const QORSGContext* GetContext() const override { return _context; }
  QORSGContext* GetContext() override { return _context; }
  uint32_t GetSizeInBytes(int withObject) override { return withObject ? sizeof(*this) : 0; }

 protected:
  void SetContext(QORSGContext* context) override { _context = context; }

 private:
  QORCompositeTWeakPtr<QORSGComposite> _owner = nullptr;
  QORSGContext* _context;
};

template <class T, class Also = void>
class QORSGCompositeHost : public QORSGCompositeHostNoListeners<T, Also> {
 public:
  using QORSGCompositeHostNoListeners<T, Also>::QORSGCompositeHostNoListeners;

  HRESULT DispatchCompositeEvt(QORCompositeEvt& event) override {
    // Walks a copy, since a listener may register or unregister others during the call; those
    // added then hear only later events. The listeners' results are dropped.
    for (const auto& listener : std::vector(_listeners)) listener->OnCompositeEvt(event);
    return S_OK;
  }
  HRESULT RegisterEvtListener(const QORCompositeTPtr<QORSGComposite>& listener) override {
    // Null and a second registration are ignored, still with S_OK, so one listener hears an event
    // once.
    if (listener && std::ranges::find(_listeners, listener) == _listeners.end())
      _listeners.push_back(listener);
    return S_OK;
  }
  HRESULT UnRegisterEvtListener(const QORCompositeTPtr<QORSGComposite>& listener) override {
    const auto found = std::ranges::find(_listeners, listener);
    if (found != _listeners.end()) _listeners.erase(found);
    return S_OK;
  }
  uint32_t GetSizeInBytes(int withObject) override { return withObject ? sizeof(*this) : 0; }

  // Composites carry no buffers of their users.
  HRESULT AllocateUserDataBuffer(const GUID&) { return E_NOTIMPL; }
  HRESULT DiscardUserDataBuffer(const GUID&) { return E_NOTIMPL; }
  HRESULT TryGetUserDataBuffer(const GUID&, QORCompositeTPtr<QORIOBuffer>&) { return E_NOTIMPL; }

 private:
  std::vector<QORCompositeTPtr<QORSGComposite>> _listeners;
};

// The forms that default implementations derive from, with QORSGComposite as second argument.
template <class T, class Also>
using QORSGCompositeHost1Dedicated = QORSGCompositeHostDedicated<T, Also>;
template <class T, class Also>
using QORSGCompositeHost1NoListeners = QORSGCompositeHostNoListeners<T, Also>;
template <class T, class Also>
using QORSGCompositeHost1 = QORSGCompositeHost<T, Also>;
