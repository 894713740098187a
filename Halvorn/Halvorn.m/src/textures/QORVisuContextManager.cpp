/*
 * Creates driver textures by passing each request on to a factory, which the manager gets from the
 * graphics driver once, when it is constructed, and then owns. If the driver gave none, requests
 * answer null. The base factory makes plain QORVisuTexture objects, which drivers replace by
 * overriding its methods.
 */
#include "textures/QORVisuContextManager.h"

#include "drawing/QORGraphicsDriver.h"

QORVisuTexture* QORVisuContextFactory::CreateVisuTexture(int width, int height, QORTextureFormat format,
                                                         int depth) {
  return new QORVisuTexture(width, height, format, depth);
}

QORVisuTexture* QORVisuContextFactory::CreateVisuTextureFromTextureID(unsigned width, unsigned height,
                                                                      QORTextureFormat format, int id) {
  auto* const texture = new QORVisuTexture(static_cast<int>(width), static_cast<int>(height), format, 1);
  // Only the identifier in the info record is set, the one GetID returns; the storage ID keeps its
  // initial 0.
  texture->SetID(id);
  return texture;
}

QORVisuContextManager::QORVisuContextManager() : m_factory(DriverCreateVisuContextFactory()) {}

QORVisuContextManager::~QORVisuContextManager() = default;

QORVisuTexture* QORVisuContextManager::CreateVisuTexture(int width, int height, QORTextureFormat format,
                                                         int depth) {
  return m_factory ? m_factory->CreateVisuTexture(width, height, format, depth) : nullptr;
}

QORVisuTexture* QORVisuContextManager::CreateVisuTextureFromTextureID(int width, int height,
                                                                      QORTextureFormat format, int id) {
  return m_factory ? m_factory->CreateVisuTextureFromTextureID(width, height, format, id) : nullptr;
}
