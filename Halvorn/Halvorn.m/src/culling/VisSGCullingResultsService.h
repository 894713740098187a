#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "System/QORSysTypes.h"
#include "graph/QORRepWeakRef.h"

// Tells what the last culling of a support found. Hosts that load data on demand implement it and give it to
// the support.
class QOR_EXPORT VisSGCullingResultsService {
 public:
  // A rep, and how much it matters in the picture: more than 0 when it is seen.
  class CullingResult {
   public:
    CullingResult() = default;
    CullingResult(QORRepWeakRef* rep, float score) : _score(score) { SetRepWeakRef(rep); }
    CullingResult(const CullingResult& other) : CullingResult(other._rep, other._score) {}
    CullingResult(CullingResult&& other) noexcept
        : _rep(std::exchange(other._rep, nullptr)), _score(other._score) {}
    CullingResult& operator=(CullingResult other) noexcept {
      std::swap(_rep, other._rep);
      _score = other._score;
      return *this;
    }
    ~CullingResult() {
      if (_rep) _rep->Release();
    }

    QORRepWeakRef* GetRepWeakRef() const { return _rep; }
    // Whether that changed anything.
    bool SetRepWeakRef(QORRepWeakRef* rep) {
      if (rep == _rep) return false;
      if (rep) rep->AddRef();
      if (_rep) _rep->Release();
      _rep = rep;
      return true;
    }
    float GetScore() const { return _score; }
    void SetScore(float score) { _score = score; }

    friend bool operator<(const CullingResult& a, const CullingResult& b) { return a._score < b._score; }

   private:
    QORRepWeakRef* _rep = nullptr;
    float _score = 0;
  };

  virtual ~VisSGCullingResultsService() = default;
  // They stay as they are until the next culling.
  virtual HRESULT GetCullingResults(const std::vector<CullingResult>*& results) = 0;
  // Whether they are new to who asks; that one resets it.
  virtual bool IsModified() = 0;
  virtual void SetModified(bool modified) = 0;
};

// The services that a support got from its host.
class VisSGCullingServicesHandler {
 public:
  VisSGCullingResultsService* GetCullingResultsService() const { return _results.get(); }
  void SetCullingResultsService(std::unique_ptr<VisSGCullingResultsService> service) {
    _results = std::move(service);
  }

 private:
  std::unique_ptr<VisSGCullingResultsService> _results;
};
