/*
 * Holds three independent numbers that start at 0 and are stored as given, without a check of
 * their range. The getters return references into the object, which follow later changes and end
 * with it.
 */
#pragma once

#include "base/QORVizBaseIUnknown.h"

// How a material is applied: on which side, in which channel, with which set of texture coordinates.
class QOR_EXPORT QORVisMaterialApplication : public QORVizBaseIUnknown {
  QORDeclareClass;

  using Channel = uint32_t;
  using VisTexCoordSet = uint32_t;
  using QORVisMaterialSide = uint32_t;

  QORVisMaterialApplication() = default;
  // All three types are the same integer, so the compiler doesn't notice arguments in the wrong
  // order.
  QORVisMaterialApplication(Channel channel, VisTexCoordSet texCoordSet, const QORVisMaterialSide& side)
      : m_side(side), m_channel(channel), m_texCoordSet(texCoordSet) {}

  const Channel& GetChannel() const { return m_channel; }
  void SetChannel(const Channel& channel) { m_channel = channel; }
  const VisTexCoordSet& GetTexCoordSet() const { return m_texCoordSet; }
  void SetTexCoordSet(const VisTexCoordSet& set) { m_texCoordSet = set; }
  const QORVisMaterialSide& GetSide() const { return m_side; }
  void SetSide(const QORVisMaterialSide& side) { m_side = side; }

 private:
  QORVisMaterialSide m_side = 0;
  Channel m_channel = 0;
  VisTexCoordSet m_texCoordSet = 0;
};
