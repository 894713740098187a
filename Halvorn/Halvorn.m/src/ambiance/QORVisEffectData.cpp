/*
 * Lists the settings of the effects on the finished picture as fields, for shared code to compare
 * and copy. The loaded texture and the older glowing are listed without names, the rest under a
 * key. A setting missing from its list goes unnoticed when lists are compared; _options of
 * QORVisEffectData is such a one.
 */
#include "ambiance/QORVisEffectData.h"

QORVisFields QORVisDOFBokehData::Fields() {
  return {
      QORVisFieldOf(_bokehTexture, "Texture"),
      QORVisFieldOf(_texture),
  };
}

QORVisFields QORVisVignettingPhotographicData::Fields() {
  return {
      QORVisFieldOf(_power, "Power"),
  };
}

QORVisFields QORVisMotionBlurCameraMotionData::Fields() {
  return {
      QORVisFieldOf(_strength, "Strength"),
  };
}

QORVisFields QORVisGlowingData::Fields() {
  return {
      QORVisFieldOf(_activation),  QORVisFieldOf(_level),       QORVisFieldOf(_size),
      QORVisFieldOf(_intensity),   QORVisFieldOf(_blurMode),    QORVisFieldOf(_blurNumPass),
      QORVisFieldOf(_blurSize),    QORVisFieldOf(_firstFactor), QORVisFieldOf(_secondFactor),
      QORVisFieldOf(_thirdFactor),
  };
}

// The array is listed as two fields, as each field points to a single string.
QORVisFields QORVisDOFShaderData::Fields() {
  return {QORVisFieldOf(_shaderFile[0], "Shader"), QORVisFieldOf(_shaderFile[1], "Shader2"),
          QORVisFieldOf(_parameters, "Parameters")};
}

// The table is static, so it outlives the call that returns fields made from it. It pairs the enum
// with other numbers: QORVisAfterAll is 1 in memory but 4 in the table, and 0, 1 and 2 all stand
// for QORVisAfterOthers.
QORVisFields QORVisEffectData::Fields() {
  // The last three are places that older stores name.
  static constexpr QORVisField::Code positions[] = {{QORVisAfterOthers, 3, "QORVisAfterOthers"},
                                                    {QORVisAfterAll, 4, "QORVisAfterAll"},
                                                    {QORVisAfterOthers, 0, nullptr},
                                                    {QORVisAfterOthers, 1, nullptr},
                                                    {QORVisAfterOthers, 2, nullptr}};
  return {
      QORVisFieldOf(_shaderFile, "Name"),
      QORVisFieldOf(_shaderFile2, "Name2"),
      QORVisFieldOf(_technique, "Technique").Ignored(),
      QORVisFieldOf(_activation, "Activation"),
      QORVisFieldOf(_recursivity, "Recursivity"),
      QORVisFieldOf(_quality._downScaleRatio, "DownScaleRatio"),
      QORVisFieldOf(_quality._forceNoMSAA, "ForceNoMSAA"),
      QORVisFieldOf(_mirrorQuality._downScaleRatio, "MirrorDownScaleRatio"),
      QORVisFieldOf(_mirrorQuality._forceNoMSAA, "MirrorForceNoMSAA"),
      QORVisFieldOf(_position, "Position").Coded(positions).IfAbsent(0).Ignored(),
      QORVisFieldOf(_parameters, "Parameters"),
  };
}
