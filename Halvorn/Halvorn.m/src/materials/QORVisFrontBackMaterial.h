#pragma once

#include "materials/QORGraphicMaterial.h"
#include "materials/QORVisMaterialApplication.h"

// Retired: effects give the two sides of a surface their materials. It is a default material that keeps
// nothing of what it is given, and its operations report their use.
class QOR_EXPORT QORVisFrontBackMaterial : public QORGraphicMaterial {
 public:
  using Channel = QORVisMaterialApplication::Channel;
  using VisTexCoordSet = QORVisMaterialApplication::VisTexCoordSet;

  QORVisFrontBackMaterial() { Report(); }
  QORVisFrontBackMaterial(const QORGraphicMaterial&, const QORGraphicMaterial&) { Report(); }
  QORVisFrontBackMaterial(const QORVisFrontBackMaterial&) : QORGraphicMaterial() { Report(); }
  QORVisFrontBackMaterial& operator=(const QORVisFrontBackMaterial&) = default;
  QORGraphicMaterialType GetMatType() const override { return QORFrontBackMaterial; }

  // One default material of the process. The two that allow changes don't report.
  QORGraphicMaterial& GetFrontMaterial() { return GetDefault(); }
  QORGraphicMaterial& GetBackMaterial() { return GetDefault(); }
  const QORGraphicMaterial& GetFrontMaterial() const { return Report(), GetDefault(); }
  const QORGraphicMaterial& GetBackMaterial() const { return Report(), GetDefault(); }
  void SetFrontMaterial(const QORGraphicMaterial&) { Report(); }
  void SetBackMaterial(const QORGraphicMaterial&) { Report(); }

  Channel GetFrontChannel() const { return Report(), 0; }
  Channel GetBackChannel() const { return Report(), 0; }
  void SetFrontChannel(Channel) { Report(); }
  void SetBackChannel(Channel) { Report(); }
  QORMappingOperator* GetFrontMappingOperator() const { return Report(), nullptr; }
  QORMappingOperator* GetBackMappingOperator() const { return Report(), nullptr; }
  void SetFrontMappingOperator(QORMappingOperator*) { Report(); }
  void SetBackMappingOperator(QORMappingOperator*) { Report(); }
  VisTexCoordSet GetFrontTexCoordSet() const { return Report(), 0; }
  VisTexCoordSet GetBackTexCoordSet() const { return Report(), 0; }
  void SetFrontTexCoordSet(VisTexCoordSet) { Report(); }
  void SetBackTexCoordSet(VisTexCoordSet) { Report(); }

  QORGraphicMaterial* Clone() const override { return Report(), nullptr; }
  QORVisMaterialIterator* CreateIterator() override { return Report(), nullptr; }
  QORVisMaterialCollection* GetChildren() override { return Report(), nullptr; }
  int GetDimTextureImage() const override { return Report(), 0; }
  QORMappingFunction GetMappingFunction() const override { return Report(), QORNoMapping; }
  int GetTexturedMaterialFlag() const override { return Report(), 0; }
  QORIShader* IsShader() const override { return Report(), nullptr; }
  void SetMaterialPropertiesActivation(int) override { Report(); }

  // Writes a default material, so that readers find the record that they expect.
  void Stream(QORStreamer& streamer, int unused) override;
  void UnStream(QORStreamer&) override { Report(); }

 protected:
  ~QORVisFrontBackMaterial() override { Report(); }

 private:
  static void Report();
  static QORGraphicMaterial& GetDefault();
};
