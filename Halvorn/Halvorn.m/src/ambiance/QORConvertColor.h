#pragma once

#include "System/QORExport.h"

// Colours as red, green and blue, as hue, saturation and lightness, and as hue, saturation and value. Floats
// lie between 0 and 1, integers between 0 and 255, the hue as well; inputs outside are clamped.

QOR_EXPORT void QORConvertFloatRGBToFloatHSL(float r, float g, float b, float* h, float* s, float* l);
QOR_EXPORT void QORConvertFloatRGBToFloatHSV(float r, float g, float b, float* h, float* s, float* v);
QOR_EXPORT void QORConvertFloatHSLToFloatRGB(float h, float s, float l, float* r, float* g, float* b);
QOR_EXPORT void QORConvertFloatHSVToFloatRGB(float h, float s, float v, float* r, float* g, float* b);

QOR_EXPORT void QORConvertFloatRGBToIntHSL(float r, float g, float b, int* h, int* s, int* l);
QOR_EXPORT void QORConvertFloatRGBToIntHSV(float r, float g, float b, int* h, int* s, int* v);
QOR_EXPORT void QORConvertFloatHSLToIntRGB(float h, float s, float l, int* r, int* g, int* b);
QOR_EXPORT void QORConvertFloatHSVToIntRGB(float h, float s, float v, int* r, int* g, int* b);

QOR_EXPORT void QORConvertIntRGBToFloatHSL(int r, int g, int b, float* h, float* s, float* l);
QOR_EXPORT void QORConvertIntRGBToFloatHSV(int r, int g, int b, float* h, float* s, float* v);
QOR_EXPORT void QORConvertIntHSLToFloatRGB(int h, int s, int l, float* r, float* g, float* b);
QOR_EXPORT void QORConvertIntHSVToFloatRGB(int h, int s, int v, float* r, float* g, float* b);
// The hue in degrees.
QOR_EXPORT void QORConvertIntRBGToFloatHSV(int r, int g, int b, float* h, float* s, float* v);

QOR_EXPORT void QORConvertIntRGBToIntHSL(int r, int g, int b, int* h, int* s, int* l);
QOR_EXPORT void QORConvertIntRGBToIntHSV(int r, int g, int b, int* h, int* s, int* v);
QOR_EXPORT void QORConvertIntHSLToIntRGB(int h, int s, int l, int* r, int* g, int* b);
QOR_EXPORT void QORConvertIntHSVToIntRGB(int h, int s, int v, int* r, int* g, int* b);
