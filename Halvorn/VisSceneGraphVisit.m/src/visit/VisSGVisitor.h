#pragma once

#include "Engine/IVisSG.h"
#include "System/QORBaseUnknown.h"
#include "visit/VisSGVisitorContext.h"

// What a client derives from to walk a scene: it overrides what it wants to hear of, and learns from the
// context of the visitor where that lies and what it looks like. Clearing the flag skips all below an object.
//
// It comes with a visitor, and each holds the other: end with SetOperatingVisitor (nullptr) on that.
class QOR_EXPORT VisSGOperatingVisitor : public QORBaseUnknown {
 public:
  VisSGOperatingVisitor();
  VisSGOperatingVisitor(const VisSGOperatingVisitor&) = delete;
  VisSGOperatingVisitor& operator=(const VisSGOperatingVisitor&) = delete;
  ~VisSGOperatingVisitor() override;

  // The objects are nodes and primitives.
  virtual HRESULT BeginVisit(VisSGPrimitiveItem&, unsigned char&) { return S_OK; }
  virtual HRESULT BeginVisit(IVisSGObject&, unsigned char&) { return S_OK; }
  virtual HRESULT Visit(VisSGPrimitiveItem&, unsigned char&) { return S_OK; }
  virtual HRESULT Visit(IVisSGObject&, unsigned char&) { return S_OK; }
  virtual HRESULT EndVisit(VisSGPrimitiveItem&) { return S_OK; }
  virtual HRESULT EndVisit(IVisSGObject&) { return S_OK; }
  // Positions in the frame of their primitive.
  virtual HRESULT VisitPoint(_VisDataType, void*) { return S_OK; }
  virtual HRESULT VisitLine(_VisDataType, void*, void*) { return S_OK; }
  virtual HRESULT VisitTriangle(_VisDataType, void*, void*, void*) { return S_OK; }

 protected:
  // With a reference for the caller.
  virtual HRESULT GetVisitor(VisSGVisitor*& visitor);

 private:
  VisSGVisitor* _visitor;
};

// Walks a scene through its interfaces: nodes, their primitives, the items of those, and their points, lines
// and triangles. The objects lead the walk: each calls BeginVisit, and unless that clears the flag tells the
// context about itself and calls Visit, and unless that does hands on what it holds; it always calls
// EndVisit. The visitor passes on to its operating visitor what none of its strategies stops; without one,
// all fails.
//
// For one thread at a time. It starts with one reference.
class QOR_EXPORT VisSGVisitor {
 public:
  explicit VisSGVisitor(VisSGOperatingVisitor* operating = nullptr);
  VisSGVisitor(const VisSGVisitor&) = delete;
  VisSGVisitor& operator=(const VisSGVisitor&) = delete;
  ~VisSGVisitor();
  void AddRef() { ++_references; }
  void Release();

  // It holds a reference.
  HRESULT SetOperatingVisitor(VisSGOperatingVisitor* operating);
  // Until the first call nothing is stopped, not even by filters.
  HRESULT SetStrategy(const VisSGVisitorStrategyDefine& define);
  HRESULT GetStrategy(VisSGVisitorStrategyDefine& define) const { return _context.GetStrategy(define); }
  VisSGVisitorContext& GetVisitorContext() { return _context; }

  // Walks a node or a primitive, and all below it.
  HRESULT VisitSG(IVisSGObject& object);

  HRESULT BeginVisit(IVisSGNode& node, unsigned char& goOn);
  HRESULT BeginVisit(IVisSGPrimitive& primitive, unsigned char& goOn);
  HRESULT BeginVisit(VisSGPrimitiveItem& item, unsigned char& goOn);
  HRESULT Visit(IVisSGNode& node, unsigned char& goOn);
  HRESULT Visit(IVisSGPrimitive& primitive, unsigned char& goOn);
  HRESULT Visit(VisSGPrimitiveItem& item, unsigned char& goOn);
  HRESULT EndVisit(IVisSGNode& node);
  HRESULT EndVisit(IVisSGPrimitive& primitive);
  HRESULT EndVisit(VisSGPrimitiveItem& item);
  HRESULT VisitPoint(_VisDataType type, void* point);
  HRESULT VisitLine(_VisDataType type, void* a, void* b);
  HRESULT VisitTriangle(_VisDataType type, void* a, void* b, void* c);

 private:
  friend class VisSGOperatingVisitor;

  bool BeginApplyStrategy(auto& object);
  bool IsLetThrough(auto&& ask) const;
  HRESULT BeginLevel(auto& object, unsigned char& goOn);
  HRESULT VisitAny(auto& object, unsigned char& goOn);
  HRESULT EndLevel(auto& object);

  uint32_t _references = 1;
  QORHandler<VisSGOperatingVisitor> _operating;
  std::vector<std::unique_ptr<VisSGStrategy>> _strategies;
  VisSGVisitorContext _context;
  std::vector<bool> _begun;  // for each open node and primitive, whether it reached the operating visitor
};
