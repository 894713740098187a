#include "opentype/SfntFont.h"

#include <algorithm>
#include <cmath>

#include "System/QORFiles.h"
#include "fonts/QORFontReport.h"
#include "opentype/SfntGlyph.h"

namespace {

const char* GetWeightName(int weight) {
  constexpr const char* names[] = {"Thin", "Ultra-light", "Light",      "Regular", "Medium",
                                   "Demi", "Bold",        "Ultra-bold", "Heavy"};
  return weight >= 100 && weight <= 900 && weight % 100 == 0 ? names[weight / 100 - 1] : "Regular";
}

bool IsBoldWeight(const std::string& name) {
  return name == "Demi" || name == "Bold" || name == "Ultra-bold" || name == "Heavy";
}

void ReadStyle(const SfntFontData& data, EnvOutlineFontHeaderType& header) {
  QORFontPostScriptInfo info;
  data.ReadPostScriptInfo(info);
  header.ItalicAngle = info.italicAngle;
  header.IsVariablePitch = info.isFixedPitch == 0;
  int weight = 0, width = 0;
  data.ReadOS2WeightWidth(weight, width);
  header.Weight = GetWeightName(weight);
  header.Width = static_cast<int16_t>(width >= 1 && width <= 9 ? width - 5 : 0);
}

}  // namespace

HRESULT SfntFont::ReadNameTable(FILE* file, QORUnicodeString& family, QORUnicodeString& subfamily,
                                QORUnicodeString& uniqueId, QORUnicodeString& fullName,
                                QORUnicodeString& postScriptName, unsigned faceOffset) {
  SfntFontData data;
  data.LoadSfntHeaders(file, faceOffset);
  QORFontNames names;
  if (FAILED(data.ReadNameTableStrings(names))) return E_FAIL;
  family = names.familyName;
  subfamily = names.subfamilyName;
  uniqueId = names.uniqueId;
  fullName = names.fullName;
  postScriptName = names.postScriptName;
  return S_OK;
}

HRESULT SfntFont::ReadOS2Table(FILE* file, int& weightClass, int& widthClass, unsigned* unicodeRange,
                               unsigned faceOffset) {
  SfntFontData data;
  data.LoadSfntHeaders(file, faceOffset);
  return unicodeRange ? data.ReadOS2WeightWidth(weightClass, widthClass, unicodeRange) : E_FAIL;
}

HRESULT SfntFont::ReadPostTable(FILE* file, int& italicAngle, int& underlinePosition, int& underlineThickness,
                                int& isFixedPitch, unsigned faceOffset) {
  SfntFontData data;
  data.LoadSfntHeaders(file, faceOffset);
  QORFontPostScriptInfo info;
  if (FAILED(data.ReadPostScriptInfo(info))) return E_FAIL;
  italicAngle = static_cast<int>(info.italicAngle);
  underlinePosition = info.underlinePosition;
  underlineThickness = info.underlineThickness;
  isFixedPitch = static_cast<int>(info.isFixedPitch);
  return S_OK;
}

void SfntFont::SetCell(const OTFMetricsStruct& metrics, int capHeight) {
  constexpr float avgWidthFactor = 1.15f;
  const int depth = std::abs(metrics.descent), ascent = metrics.height - depth;
  const int width = static_cast<int>(static_cast<float>(metrics.avgCharWidth) * avgWidthFactor);
  const int cell[] = {ascent, capHeight, -depth, width, 0};
  const int extents[] = {ascent, -depth, width, 0, ascent, -depth};
  std::ranges::copy(cell, _fontMetrics);
  std::ranges::copy(extents, _glyphExtents);
}

void SfntFont::StartPolygon(QOR2DGeomTextTriPrimitiveList& out) {
  out.Clear();
  textPrimitiveTotal = textVertexTotal = textIndexTotal = 0;
  polygonTriangleCount = polygonContourCount = 0;
  polygonContourPointCounts.clear();
}

bool SfntFont::AppendToPolygon(SfntGlyph& glyph, const float* offset, const float* matrix,
                               QOR2DGeomTextTriPrimitiveList& out) {
  const QOR2DGeomTextTriPrimitiveList& triangles = glyph.GetGlyphTriPrimitiveList();
  if (triangles.vertexCount == 0) return true;
  if (!out.Append(triangles, offset, matrix)) return false;
  const QOR2DGeomTextPolylineList& lines = glyph.GetGlyphPolylineList();
  textPrimitiveTotal += triangles.primitiveCount;
  textVertexTotal += triangles.vertexCount;
  textIndexTotal += triangles.indexCount;
  polygonTriangleCount = textVertexTotal;
  polygonContourCount += lines.polylineCount;
  std::copy_n(lines.polylinePointCounts, lines.polylineCount, std::back_inserter(polygonContourPointCounts));
  return true;
}

SfntFont::FontTable SfntFont::sListFonts(QORFontType type) {
  FontTable fonts;
  for (int i = 0; i < sEnvOutlineFontCount; ++i) {
    if (sEnvFontGenInfo[sEnvOutlineFontGenInfo[i].fontIndex].fontType == type) fonts.push_back({i, {}});
  }
  return fonts;
}

HRESULT SfntFont::sReadHeader(EnvSfntFontGeneralInformationType& font) {
  sInitializeOutlineStaticFontInformation(font.outlineIndex);
  EnvOutlineFontHeaderType& header = *sEnvOutlineFontGenInfo[font.outlineIndex].header;
  const EnvFontGeneralInformationType& entry =
      sEnvFontGenInfo[sEnvOutlineFontGenInfo[font.outlineIndex].fontIndex];
  const QORFileHolder file(QOROpenFile(entry.fontPath.c_str(), "rb"));
  SfntFontData data;
  data.LoadSfntHeaders(file.get(), entry.faceOffset);

  const bool isTrueType = entry.fontType == QORFontTypeTrueType;  // old ones may have no names for Windows
  QORFontNames names;
  const HRESULT result = data.ReadNameTableStrings(names, isTrueType);
  const std::string stem = entry.fontName.substr(0, entry.fontName.find("." + entry.fileExtension));
  const auto choose = [&](const QORUnicodeString& name) {
    return name.IsEmpty() ? stem : name.ConvertToChar();
  };
  font.familyName = choose(names.familyName);
  header.FullName = choose(names.fullName);
  header.FontName = choose(names.postScriptName);
  if (isTrueType && names.subfamilyName.FindPosition("Italic") >= 0) header.IsItalic = 1;
  ReadStyle(data, header);

  // The stand-in for a missing font has no file.
  if (!file && !entry.fontPath.empty()) QORThrowFontError(FoInNotReadable, entry.fontPath.c_str());
  return result;
}

void SfntFont::sCompleteHeaders(std::span<EnvSfntFontGeneralInformationType> fonts) {
  constexpr size_t maxFamilyLength = 59;
  for (EnvSfntFontGeneralInformationType& font : fonts) {
    if (font.familyName.empty()) CatchFontErrors([&] { sReadHeader(font); });
    EnvOutlineFontHeaderType& header = *sEnvOutlineFontGenInfo[font.outlineIndex].header;
    header.ShortTabName = header.LongTabName = font.familyName;
    header.FamilyName = font.familyName.substr(0, maxFamilyLength);
    header.IsItalic = header.IsItalic == 1 || std::abs(header.ItalicAngle) > 0.1f;
    header.IsBold = IsBoldWeight(header.Weight);
  }
}
