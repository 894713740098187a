#pragma once

#include <span>
#include <vector>

#include "materials/UVKeyPair.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialEnum.h"

class QORMappingOperator;

struct QOR_EXPORT QORMaterialStackEntry {
  // What computes the texture coordinates, or null.
  QORMappingOperator* FindMappingOperator() const;
  // The set in which those lie, or those of another slot.
  const QORUnicodeString& FindMappedSet(int32_t slot = VisMaterialEnum::eUVSlot_Default) const;

  std::span<const UVKeyPair> mappings;  // the application's
  QORGraphicMaterial* material = nullptr;
  const VisMaterialApplication* application = nullptr;
  uint32_t layer = 0xFFFFFFFF;
  uint32_t inheritance = 0;
  uint32_t applied = 1;                         // 0 until the render has told its derived class
  const VisMaterialApplication* lit = nullptr;  // whose light map shows; it lies by the mapping of that one
};

// The materials that a traversal is under. A push that the current one outweighs is refused. Below them lie
// the defaults, which show where no rep has a material; the last of those is none and stays. Nothing is
// counted: whoever pushes keeps the material until the pop.
class QOR_EXPORT QORMaterialStack {
 public:
  QORMaterialStack() : _defaults(1) {}

  // The entries are valid until the next change.
  QORMaterialStackEntry& Top() { return _materials.empty() ? _defaults.back() : _materials.back(); }
  QORMaterialStackEntry& TopDefault() { return _defaults.back(); }

  // Both answer the new entry, or null.
  QORMaterialStackEntry* Push(QORGraphicMaterial* material, uint32_t inheritance, uint32_t layer,
                              uint32_t applied);
  // Mappings and light maps of its own hold even where the application's material is refused, or where it has
  // none. The material below shows with them.
  QORMaterialStackEntry* PushMaterialApplication(const VisMaterialApplication* application, uint32_t applied);
  // These alone, where another application of the same rep covers the material. Null without any.
  QORMaterialStackEntry* PushCoveredApplication(const VisMaterialApplication& application, uint32_t applied);
  // A face's own material wins over those of reps, whatever its inheritance and layer. Null without one.
  QORMaterialStackEntry* PushMaterialOfFace(const VisMaterialApplication* application, uint32_t applied);
  void Pop();
  void PushDefault(const VisMaterialApplication* application);
  void PopDefault();

 private:
  QORMaterialStackEntry* Add(QORMaterialStackEntry entry);
  QORMaterialStackEntry* PushEntry(const QORMaterialStackEntry& entry);

  std::vector<QORMaterialStackEntry> _materials;
  std::vector<QORMaterialStackEntry> _defaults;
};
