#pragma once

#include <memory>
#include <vector>

#include "Engine/IVisSG.h"

class QORVisFiltersStack;
class VisSGVisitorStrategyDefine;

// A visitor asks its strategies before it begins an object, before it visits it and before every element, and
// tells them when it has ended the object. One that clears the flag stops it there; results don't count.
class QOR_EXPORT VisSGStrategy {
 public:
  enum Kind { FilterStrategy = 0, OtherStrategy = 1 };

  virtual ~VisSGStrategy();
  virtual Kind GetStrategyKind() const { return OtherStrategy; }

  virtual HRESULT BeginApplyStrategy(VisSGPrimitiveItem&, unsigned char&) { return S_OK; }
  virtual HRESULT BeginApplyStrategy(IVisSGPrimitive&, unsigned char&) { return S_OK; }
  virtual HRESULT BeginApplyStrategy(IVisSGNode&, unsigned char&) { return S_OK; }
  virtual HRESULT ApplyStrategy(VisSGPrimitiveItem&, unsigned char&) { return S_OK; }
  virtual HRESULT ApplyStrategy(IVisSGPrimitive&, unsigned char&) { return S_OK; }
  virtual HRESULT ApplyStrategy(IVisSGNode&, unsigned char&) { return S_OK; }
  virtual HRESULT EndApplyStrategy(VisSGPrimitiveItem&) { return S_OK; }
  virtual HRESULT EndApplyStrategy(IVisSGPrimitive&) { return S_OK; }
  virtual HRESULT EndApplyStrategy(IVisSGNode&) { return S_OK; }
  virtual HRESULT ApplyStrategyOnPoint(_VisDataType, void*, unsigned char&) { return S_OK; }
  virtual HRESULT ApplyStrategyOnLine(_VisDataType, void*, void*, unsigned char&) { return S_OK; }
  virtual HRESULT ApplyStrategyOnTriangle(_VisDataType, void*, void*, void*, unsigned char&) { return S_OK; }
};

// Applies the filters of one interface that the walk is under: to nodes, and perhaps to elements.
class QOR_EXPORT VisSGFilterStrategy final : public VisSGStrategy {
 public:
  VisSGFilterStrategy(VisSGVisitor& visitor, const GUID& filterInterface, bool testsElements);
  ~VisSGFilterStrategy() override;
  Kind GetStrategyKind() const override { return FilterStrategy; }
  // With a reference for the caller.
  HRESULT GetVisitor(VisSGVisitor*& visitor) const;

  // Both fail for filters of other kinds. The last one added is removed first.
  HRESULT AddFilter(IVisSGFilter& filter);
  HRESULT RemoveFilter(IVisSGFilter& filter);

  using VisSGStrategy::BeginApplyStrategy;
  using VisSGStrategy::EndApplyStrategy;
  HRESULT BeginApplyStrategy(IVisSGNode& node, unsigned char& goOn) override;
  HRESULT EndApplyStrategy(IVisSGNode& node) override;
  HRESULT ApplyStrategyOnPoint(_VisDataType type, void* point, unsigned char& goOn) override;
  HRESULT ApplyStrategyOnLine(_VisDataType type, void* a, void* b, unsigned char& goOn) override;
  HRESULT ApplyStrategyOnTriangle(_VisDataType type, void* a, void* b, void* c, unsigned char& goOn) override;

 private:
  bool IsOwnKind(IVisSGFilter& filter) const;
  HRESULT TestElement(unsigned char& goOn, auto&& test) const;

  VisSGVisitor& _visitor;
  const GUID _filterInterface;
  const bool _testsElements;
  QORVisFiltersStack* _stack = nullptr;  // none before the first filter
  std::vector<bool> _entered;            // for each open node, whether the filters were told of it
};

struct QOR_EXPORT VisSGStrategyFactory {
  // The level, what is shown, what can be picked, and the filters, as far as they are asked for.
  static std::vector<std::unique_ptr<VisSGStrategy>> Build(const VisSGVisitorStrategyDefine& define,
                                                           VisSGVisitor& visitor);
};
