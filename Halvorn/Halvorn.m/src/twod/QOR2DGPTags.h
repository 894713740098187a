#pragma once

// What 2D primitives are known by in streams; 181 is a geometric text.
enum QOR2DGPTag : unsigned char {
  QOR2DLineTag = 163,
  QOR2DLineGeometryTag = 164,
  QOR2DMarkerTag = 165,
  QOR2DRectangleTag = 166,
  QOR2DPolygonTag = 167,
  QOR2DQuadStripTag = 168,
  QOR2DArcEllipseTag = 169,
  QOR2DArcCircleTag = 170,
  QOR2DAnnotationTextTag = 171,
  QOR2DTextTag = 172,
  QOR2DFixedArrowTag = 173,
  QOR2DImagePixelTag = 174,
  QOR2DSymbolTag = 175,
  QOR2DNurbsTag = 176,
  QOR2DPolyBezierTag = 179,
  QOR2DPolyPolygonTag = 180
};
