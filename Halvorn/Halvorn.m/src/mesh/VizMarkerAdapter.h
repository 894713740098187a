/*
 * Passes the symbol type of a scene-graph point straight to the adapted marker and back, without a
 * copy of its own, and answers S_OK in both directions.
 */
#pragma once

#include "adapters/VisSGAdapter.h"

// Scene-graph interface of a packed marker.
template <class Marker>
class VizMarkerAdapter : public VisSGPrimitiveAdapter<IVisSG3DPoint, Marker> {
 public:
  HRESULT SetSymbolType(QORSymbolType symbol) override {
    this->Adapted()->SetSymbolType(symbol);
    return S_OK;
  }
  HRESULT GetSymbolType(QORSymbolType& symbol) override {
    symbol = this->Adapted()->GetSymbolType();
    return S_OK;
  }
};
