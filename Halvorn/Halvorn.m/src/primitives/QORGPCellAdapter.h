#pragma once

#include <atomic>

#include "Engine/IVisSG.h"
#include "System/QORHandler.h"

class QORGraphicPrimitive;

// A primitive as a cell of its body: a line or an edge of dimension 1, a face of dimension 2. The neighbours
// of an edge are its faces; the others name none. The cell keeps the primitive alive.
class QORGPCellAdapter final : public IVisSGCell {
 public:
  enum Kind { Line, Edge, Face };

  // A new cell with one reference, as QueryInterface answers it.
  static HRESULT Create(QORGraphicPrimitive& gp, Kind kind, void** out);

  HRESULT QueryInterface(const GUID& iid, void** out) override;
  uint32_t AddRef() override { return ++_references; }
  uint32_t Release() override;
  void* GetObject() override { return _gp; }

  HRESULT GetDimension(unsigned& dimension) override;
  HRESULT GetId(_VisDataType type, void* value) override;
  HRESULT StartIteration(void*& state) override;
  HRESULT GetNext(void*& state, IVisSGCell*& neighbour) override;
  HRESULT EndIteration(void*& state) override;

 private:
  QORGPCellAdapter(QORGraphicPrimitive& gp, Kind kind);
  ~QORGPCellAdapter();

  const QORHandler<QORGraphicPrimitive> _gp;
  const Kind _kind;
  std::atomic<uint32_t> _references{1};
};
