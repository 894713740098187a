/*
 * Lists the settings of exposure, tone mapping, gamma and grading as fields, each pairing a member
 * with a key and, where given, a range. The two automatic exposures build on the list of their
 * common base through Join. Order counts, since blocks are compared field by field in the order of
 * these lists.
 */
#include "ambiance/QORVisColorProcessingData.h"

QORVisFields QORVisExposureFixData::Fields() {
  return {
      QORVisFieldOf(_value, "Value"),
  };
}

// The ranges go along when the settings are written as parameters; nothing here forces a member
// into them. _eyeAdaptation is an integer, but its Switch trait makes it travel as a boolean, so a
// 2 comes back as 1.
QORVisFields QORVisExposureAutomaticData::Fields() {
  return {
      QORVisFieldOf(_evc, "EVC").Range(-20, 20, 0.1f),
      QORVisFieldOf(_evMin, "EVMin").Range(-20, 20, 0.1f),
      QORVisFieldOf(_evMax, "EVMax").Range(-20, 20, 0.1f),
      QORVisFieldOf(_eyeAdaptation, "EyeAdaptation").With(QORVisField::Switch),
      QORVisFieldOf(_eyeSpeedUp, "EyeSpeedUp").Range(0, 1, -1),
      QORVisFieldOf(_eyeSpeedDown, "EyeSpeedDown").Range(0, 1, -1),
  };
}

QORVisFields QORVisExposureAutomaticBasicData::Fields() {
  return Join({QORVisExposureAutomaticData::Fields(),
               {
                   QORVisFieldOf(_luminanceLevel, "LuminanceLevel").Range(1, 12),
               }});
}

// Puts its precision ahead of the shared fields and the rest after them, so the shared ones start
// at the second place here but at the first in the basic variant.
QORVisFields QORVisExposureAutomaticHistogramData::Fields() {
  return Join({{
                   QORVisFieldOf(_precision, "Precision").Range(8, 1024),
               },
               QORVisExposureAutomaticData::Fields(),
               {
                   QORVisFieldOf(_lowPercentage, "LowPercentage").Range(0, 100, 0.1f),
                   QORVisFieldOf(_highPercentage, "HighPercentage").Range(0, 100, 0.1f),
                   QORVisFieldOf(_histoEVMin, "HistoEVMin").Range(-20, 20, 0.1f),
                   QORVisFieldOf(_histoEVMax, "HighEVMax").Range(-20, 20, 0.1f),
               }});
}

QORVisFields QORVisToneMappingFilmicALUData::Fields() {
  return {
      QORVisFieldOf(a, "A"), QORVisFieldOf(b, "B"), QORVisFieldOf(c, "C"), QORVisFieldOf(d, "D"),
      QORVisFieldOf(e, "E"), QORVisFieldOf(f, "F"), QORVisFieldOf(w, "W"),
  };
}

QORVisFields QORVisToneMappingPhotographicData::Fields() {
  return {
      QORVisFieldOf(_crushBlacks, "CrushBlacks"),
      QORVisFieldOf(_burnHighlights, "BurnHighlights"),
      QORVisFieldOf(_saturation, "Saturation"),
      QORVisFieldOf(_colorCorrection, "ColorCorrection"),
  };
}

QORVisFields QORVisGammaCorrectionData::Fields() {
  return {
      QORVisFieldOf(_activation, "Activation"),
      QORVisFieldOf(_value, "Value"),
  };
}

// The table appears twice: as a string under the key LUT and as the loaded texture, which is
// listed without a name.
QORVisFields QORVisColorGradingLUTData::Fields() {
  return {
      QORVisFieldOf(_lookupTable, "LUT"),
      QORVisFieldOf(_texture),
      QORVisFieldOf(_size, "Size"),
      QORVisFieldOf(_numTilePerLine, "NumTilePerLine"),
      QORVisFieldOf(_interpolationMode, "InterpolationMode"),
      QORVisFieldOf(_correctInterpolation, "CorrectInterpolation"),
      QORVisFieldOf(_flipY, "FlipY"),
  };
}

QORVisFields QORVisColorGradingSMHData::Fields() {
  return {
      QORVisFieldOf(_shadows, "Shadows"),
      QORVisFieldOf(_midTones, "MidTones"),
      QORVisFieldOf(_highlights, "Highlights"),
  };
}
