#pragma once

#include <algorithm>
#include <atomic>
#include <mutex>
#include <vector>

#include "System/QORMutex.h"
#include "composites/QORSGComposite.h"

// A list that readers walk without a lock while writers change its other half; Switch publishes what they
// wrote. Nobody may read during a Switch: its owner sees to that.
template <class T>
class QORIODBufferedArray {
 public:
  using Buffer = std::vector<T>;

  QORIODBufferedArray() = default;
  QORIODBufferedArray(const QORIODBufferedArray& other) { *this = other; }
  QORIODBufferedArray& operator=(const QORIODBufferedArray& other) {
    if (this == &other) return *this;
    const std::scoped_lock lock(_mutex, other._mutex);
    _buffers[0] = other._buffers[0];
    _buffers[1] = other._buffers[1];
    _readIndex = other._readIndex.load();
    return *this;
  }

  // What is published.
  auto Begin() { return _readView().begin(); }
  auto End() { return _readView().end(); }
  auto CBegin() const { return _creadView().begin(); }
  auto CEnd() const { return _creadView().end(); }
  auto begin() const { return CBegin(); }
  auto end() const { return CEnd(); }
  auto Find(const T& element) const { return std::ranges::find(_creadView(), element); }

  // Changes, unseen until the next Switch. Removing what isn't there succeeds.
  HRESULT PushBack(T element);
  // The element that had the position moves to the end; a gap before it is filled with empty ones.
  HRESULT InsertAt(int position, T element);
  HRESULT Remove(const T& element);
  HRESULT Swap(int a, int b);
  HRESULT Switch();

  size_t SizeInBytes() const { return (_buffers[0].size() + _buffers[1].size()) * sizeof(T); }

 protected:
  using Lock = std::lock_guard<QORMutex>;

  Buffer& _readView() { return _buffers[_readIndex.load(std::memory_order_acquire)]; }
  const Buffer& _creadView() const { return _buffers[_readIndex.load(std::memory_order_acquire)]; }
  Buffer& _writeView() { return _buffers[1 - _readIndex.load(std::memory_order_relaxed)]; }

  mutable QORMutex _mutex;

 private:
  Buffer _buffers[2];
  std::atomic<uint8_t> _readIndex{0};
};

class QOR_EXPORT QORCompositePtrList : public QORIODBufferedArray<QORCompositeTPtr<QORSGComposite>> {
 public:
  // Takes what the other list has published.
  HRESULT Copy(const QORCompositePtrList& other);
  // The other list may be longer.
  bool SameContent(const QORCompositePtrList& other) const;
  // Null entries are left out.
  HRESULT TraverseAll(QORSGTraverse<QORCompositeTPtr<QORSGComposite>>& visitor);
  HRESULT TraverseAll(QORSGConstTraverse<QORCompositeTPtr<QORSGComposite>>& visitor) const;
};

template <class T>
HRESULT QORIODBufferedArray<T>::PushBack(T element) {
  const Lock lock(_mutex);
  _writeView().push_back(std::move(element));
  return S_OK;
}

template <class T>
HRESULT QORIODBufferedArray<T>::InsertAt(int position, T element) {
  if (position < 0) return E_INVALIDARG;
  const Lock lock(_mutex);
  Buffer& view = _writeView();
  const size_t index = static_cast<size_t>(position);
  if (view.size() <= index) view.resize(index + 1);
  std::swap(view[index], element);
  if (element) view.push_back(std::move(element));
  return S_OK;
}

template <class T>
HRESULT QORIODBufferedArray<T>::Remove(const T& element) {
  const Lock lock(_mutex);
  Buffer& view = _writeView();
  const auto found = std::ranges::find(view, element);
  if (found != view.end()) view.erase(found);
  return S_OK;
}

template <class T>
HRESULT QORIODBufferedArray<T>::Swap(int a, int b) {
  const Lock lock(_mutex);
  Buffer& view = _writeView();
  const auto isInside = [&](int i) { return i >= 0 && static_cast<size_t>(i) < view.size(); };
  if (!isInside(a) || !isInside(b)) return E_INVALIDARG;
  std::swap(view[a], view[b]);
  return S_OK;
}

template <class T>
HRESULT QORIODBufferedArray<T>::Switch() {
  const Lock lock(_mutex);
  _readIndex.store(1 - _readIndex.load(std::memory_order_relaxed), std::memory_order_release);
  _writeView() = _readView();
  return S_OK;
}
