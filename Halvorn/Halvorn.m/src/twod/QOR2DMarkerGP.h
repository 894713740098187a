/*
 * Declares a graphic primitive for marked points that can be drawn, visited and streamed, and that
 * also answers as IVisSG2DPoint.
 */
#pragma once

#include "primitives/QORGPTypes.h"
#include "primitives/QORGraphicPrimitive.h"
#include "twod/QOR2DArray.h"

class IVisSG2DPoint;

// Points in 2D, each marked by the same symbol.
class QOR_EXPORT QOR2DMarkerGP : public QORGraphicPrimitive {
  QORDeclareClass;

  QOR2DMarkerGP() = default;
  // Without a copy the points must outlive the markers.
  QOR2DMarkerGP(const float* points, int count, QORSymbolType symbol, int copy);
  QOR2DMarkerGP(const QOR2DMarkerGP&) = default;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* gp);

  using QORGraphicPrimitive::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG2DPoint* GetIVisSG2DPoint() const;
  const QORVizMetaClass& MetaClass() const override;
  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

  void Get(const float** points, int* count, QORSymbolType* symbol) const;
  HRESULT GetSymbol(QORSymbolType& symbol) const;
  HRESULT SetSymbol(QORSymbolType symbol);

 protected:
  // Protected, so that outside code can neither put markers on the stack nor delete them directly.
  ~QOR2DMarkerGP() override;

 private:
  QOR2DPoints _points;
  // Markers made without arguments are crosses until SetSymbol or UnStream changes this.
  QORSymbolType _symbol = CROSS;
};
