#pragma once

#include <functional>
#include <string>
#include <vector>

#include "Engine/QORModelEvents.h"
#include "clouds/QOR3DPointCloudRep.h"

// The owner of a model notes what shall change in how a cloud is shown, and whoever has its rep applies it,
// any number of times. What the cloud lacks, such as an effect or its engine, changes nothing.
class QOR_EXPORT QORModify3DPointCloudRep : public QORModify {
  QORDeclareClass;

  explicit QORModify3DPointCloudRep(QORBaseUnknown* sender);
  QORModelNotification* Clone() const override;
  // In the order in which they were noted.
  void ApplyTo(QOR3DPointCloudRep& cloud) const;

  // The effect, see QORPointCloudEffect.
  void SetMinPointSize(float size);
  void SetMaxPointSize(float size);
  void SetImpostorMinPointSize(float size);
  void SetImpostorMaxPointSize(float size);
  void SetPixelAreaThreshold(float pixels);
  void SetSplattingFactor(float factor);
  // Points with colours grow until they close the gaps between them.
  void EnableSplatting(bool on);
  void SetParameterFloat(const char* name, float value);
  void SetParameterFloat2(const char* name, const float (&values)[2]);
  void SetParameterFloat3(const char* name, const float (&values)[3]);
  void SetParameterFloat4(const char* name, const float (&values)[4]);
  void SetShader(const char* name);
  void SetRenderingEffect(QOR3DPointCloudRep::Rendering mode, const char* dataName, oocpc::visu::Type type,
                          bool dynamicHillshade);
  void AddPaletteElement(float min, float max, unsigned color);
  void ClearPalette();
  void HighlightTrap(bool on);

  // The engine, see QOR3DPointCloudRepImpl.
  void DisplayLODOnly(bool on);
  void SetMovable(bool on);
  void BuildLOD(bool on);
  void DirtyAll();
  void ForceUpdate();
  void SetVersion(uint64_t version);
  void SetBlockCloudOcclusion(bool on);

 private:
  using Operation = std::function<void(QOR3DPointCloudRep&)>;

  void AddForEffect(std::function<void(QORPointCloudEffect&)> operation);
  void AddForEngine(std::function<void(QOR3DPointCloudRepImpl&)> operation);
  void AddParameter(const char* name, std::vector<float> values);

  std::vector<Operation> _operations;
};
