#pragma once

#include <vector>

#include "System/QORBaseUnknown.h"

// A path of application objects from the top down; it holds a reference on each. The place of a walk is part
// of the path: whoever shares it with another thread walks a copy.
class QOR_EXPORT QORPathElement : public QORBaseUnknown {
  QORDeclareClass;

  QORPathElement() = default;
  QORPathElement(const QORPathElement& other);
  QORPathElement& operator=(const QORPathElement& other);
  ~QORPathElement() override;
  // A copy with one reference.
  QORPathElement* Clone() const { return new QORPathElement(*this); }

  // Null is no element.
  void AddChildElement(QORBaseUnknown* element);

  // The element that the next step gives is the top one.
  void InitToTopElement() const { m_next = 0; }
  // Without a reference for the caller; null behind the last one.
  QORBaseUnknown* NextChildElement() const {
    return m_next < m_elements.size() ? m_elements[m_next++] : nullptr;
  }

  // Whether both go through the same elements.
  bool operator==(const QORPathElement& other) const { return m_elements == other.m_elements; }

  // Set by filters while they walk the path; copied with it.
  unsigned char Flag = 0;

 private:
  std::vector<QORBaseUnknown*> m_elements;
  mutable size_t m_next = 0;
};
