/*
 * Keeps one reference per entry of a path: adding and copying take them, assignment and
 * destruction give them back.
 */
#include "Engine/QORPathElement.h"

#include <utility>

QORImplementClass(QORPathElement, QORBaseUnknown);

QORPathElement::QORPathElement(const QORPathElement& other)
    : QORBaseUnknown(other), Flag(other.Flag), m_elements(other.m_elements), m_next(other.m_next) {
  for (QORBaseUnknown* element : m_elements) element->AddRef();
}

QORPathElement& QORPathElement::operator=(const QORPathElement& other) {
  // The new references come before the old ones go, so an element in both paths, or a path
  // assigned to itself, isn't destroyed in between.
  for (QORBaseUnknown* element : other.m_elements) element->AddRef();
  const std::vector<QORBaseUnknown*> old = std::exchange(m_elements, other.m_elements);
  Flag = other.Flag;
  m_next = other.m_next;
  for (QORBaseUnknown* element : old) element->Release();
  return *this;
}

QORPathElement::~QORPathElement() {
  for (QORBaseUnknown* element : m_elements) element->Release();
}

void QORPathElement::AddChildElement(QORBaseUnknown* element) {
  if (!element) return;
  element->AddRef();
  m_elements.push_back(element);
}
