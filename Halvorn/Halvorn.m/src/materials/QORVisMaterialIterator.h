#pragma once

#include <memory>

#include "System/QORExport.h"

class QORGraphicMaterial;

// Walks the materials of a material; a plain one has only itself. The material must outlive the walk.
class QOR_EXPORT QORVisMaterialIterator {
 public:
  explicit QORVisMaterialIterator(QORGraphicMaterial* material) : m_material(material) {}
  virtual ~QORVisMaterialIterator() = default;

  virtual void First() { m_position = -1; }
  // Null at the end.
  virtual QORGraphicMaterial* Next() { return m_position == -1 ? ++m_position, m_material : nullptr; }

 private:
  QORGraphicMaterial* const m_material;
  int m_position = -1;
};

using QORVisMaterialIteratorPtr = std::unique_ptr<QORVisMaterialIterator>;
