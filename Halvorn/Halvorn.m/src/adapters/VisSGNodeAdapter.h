/*
 * Lets a rep be walked, queried and visited through a node interface. Calls go straight to the
 * rep, except that the reps met among children and parents are turned into their own interfaces by
 * Next. The steps of a visit are virtual and go to VisSGVisit, so a derived adapter can replace
 * one and keep the others.
 */
#pragma once

#include "adapters/VisSGAdapter.h"
#include "graph/QORRep.h"

// Adapter of a rep, for IVisSGNode and the interfaces below it: everything goes to the rep's own operations.
template <class Interface>
class VisSGNodeAdapter : public VisSGAdapter<Interface, QORRep> {
 public:
  HRESULT StartIterationOnChildren(void*& state) override { return Rep()->StartIterationOnChildren(state); }
  HRESULT GetNextChild(void*& state, IVisSGNode*& child) override {
    return Next(&QORRep::GetNextChild, state, child);
  }
  HRESULT EndIterationOnChildren(void*& state) override { return Rep()->EndIterationOnChildren(state); }
  HRESULT StartIterationOnParents(void*& state) override { return Rep()->StartIterationOnParents(state); }
  HRESULT GetNextParent(void*& state, IVisSGNode*& parent) override {
    return Next(&QORRep::GetNextParent, state, parent);
  }
  HRESULT EndIterationOnParents(void*& state) override { return Rep()->EndIterationOnParents(state); }
  HRESULT GetAttribute(_VisAttributeID id, _VisDataType type, void* value) override {
    return Rep()->GetAttribute(id, type, value);
  }
  HRESULT SetAttribute(_VisAttributeID id, _VisDataType type, void* value) override {
    return Rep()->SetAttribute(id, type, value);
  }

  // Its steps are those of a primitive. Here the node is visited alone.
  HRESULT Accept(VisSGVisitor& visitor) override { return VisSGVisit::Accept(*this, visitor); }
  virtual HRESULT BeginVisit(VisSGVisitor& visitor, bool& goOn) {
    return VisSGVisit::Begin(*this, visitor, goOn);
  }
  virtual HRESULT PrepareVisit(VisSGVisitor&) { return S_OK; }
  virtual HRESULT Visit(VisSGVisitor& visitor, bool& goOn) { return VisSGVisit::Node(*this, visitor, goOn); }
  virtual HRESULT EndVisit(VisSGVisitor& visitor) { return VisSGVisit::End(*this, visitor); }

 protected:
  // The base depends on the template's arguments, so Adapted is found through this-> alone.
  QORRep* Rep() { return this->Adapted(); }

 private:
  // Shared by both directions through a pointer to the rep's operation. The result is the rep's
  // own, so success may come with a null node; callers have to check the pointer. A node that is
  // given carries a reference which the caller releases.
  HRESULT Next(HRESULT (QORRep::*step)(void*&, QORRep*&), void*& state, IVisSGNode*& node) {
    QORRep* rep = nullptr;
    const HRESULT result = (Rep()->*step)(state, rep);
    node = SUCCEEDED(result) && rep ? rep->GetIVisSGNode() : nullptr;
    if (node) node->AddRef();
    return result;
  }
};
