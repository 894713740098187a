#pragma once

#include "System/QORSysTypes.h"

class QORGraphicMaterial;
class QORMappingOperator;
class QORMaterialApplicationImpl;
class QORStreamer;
class VisMaterialApplication;

// A material on geometry, as a value: every one has an implementation of its own.
//
// Of those that a rep has, the one in the lowest layer shows; in one layer that with the highest inheritance,
// and of equal ones the first. So whoever changes a material takes the former one off.
//
// That of a bag is worn by all below it that has none in the same or a lower layer; without a layer, also by
// what has one with inheritance 1. So whoever dresses a whole assembly takes a lower layer than its parts.
class QOR_EXPORT QORMaterialApplication {
 public:
  QORMaterialApplication();
  // Keeps the material alive. With inheritance 0 it isn't drawn, unless a face has it; 1 is usual. A layer of
  // 0xFFFFFFFE is none.
  QORMaterialApplication(QORGraphicMaterial* material, uint32_t inheritance, uint32_t layer);
  QORMaterialApplication(const QORMaterialApplication& source);
  QORMaterialApplication& operator=(const QORMaterialApplication& source);
  virtual ~QORMaterialApplication();

  VisMaterialApplication* GetVisuImpl() const { return _pMatAppImpl; }
  // For older applications.
  QORMaterialApplicationImpl* GetImpl() const { return nullptr; }

  QORGraphicMaterial* GetGraphicMaterial() const;
  void SetGraphicMaterial(QORGraphicMaterial* material);
  unsigned GetLayer() const;
  void SetLayer(unsigned layer);
  unsigned GetMaterialInheritance() const;
  void SetMaterialInheritance(unsigned inheritance);
  // By a lower layer, or in the same one by at least the same inheritance.
  bool IsAbove(const QORMaterialApplication& other) const;
  void GetUVRotation(float& rotation) const;
  void SetUVRotation(float rotation);
  void GetUVScale(float& scale) const;
  void SetUVScale(float scale);
  void GetUVTranslation(float& u, float& v) const;
  void SetUVTranslation(float u, float v);
  // What computes the default texture coordinates, in place of the material's operator.
  QORMappingOperator* GetMappingOperator() const;
  void SetMappingOperator(QORMappingOperator* mappingOperator);

  // The parts that the QORMatAppStreamSettings name.
  void Stream(QORStreamer& streamer, uint32_t settings) const;
  void Unstream(QORStreamer& streamer, uint32_t settings);

 protected:
  // Takes the implementation over.
  explicit QORMaterialApplication(VisMaterialApplication* implementation) : _pMatAppImpl(implementation) {}

 private:
  VisMaterialApplication* _pMatAppImpl;
};
