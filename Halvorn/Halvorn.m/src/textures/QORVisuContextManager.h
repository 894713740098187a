#pragma once

#include <memory>

#include "textures/QORVisuTexture.h"

// Makes driver textures, with one reference for the caller; null when that fails. A graphics driver supplies
// its own; this one makes textures in memory.
class QOR_EXPORT QORVisuContextFactory {
 public:
  virtual ~QORVisuContextFactory() = default;
  virtual QORVisuTexture* CreateVisuTexture(int width, int height, QORTextureFormat format, int depth);
  // Around a texture that the device has already.
  virtual QORVisuTexture* CreateVisuTextureFromTextureID(unsigned width, unsigned height,
                                                         QORTextureFormat format, int id);
};

// Asks the driver's factory; without one there are no textures.
class QOR_EXPORT QORVisuContextManager {
 public:
  QORVisuContextManager();
  virtual ~QORVisuContextManager();
  QORVisuContextManager(const QORVisuContextManager&) = delete;
  QORVisuContextManager& operator=(const QORVisuContextManager&) = delete;

  QORVisuTexture* CreateVisuTexture(int width, int height, QORTextureFormat format, int depth = 1);
  QORVisuTexture* CreateVisuTextureFromTextureID(int width, int height, QORTextureFormat format, int id);

 private:
  const std::unique_ptr<QORVisuContextFactory> m_factory;
};
