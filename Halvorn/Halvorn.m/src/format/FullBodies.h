#pragma once

#include <memory>
#include <unordered_map>

class BodySource;
class QORRep;
class QORVizSurfacicRepProxy;

// While a scene is saved: the bodies that its proxies stand for, which the file gets in their places.
class FullBodies {
 public:
  FullBodies() = default;
  FullBodies(const FullBodies&) = delete;
  FullBodies& operator=(const FullBodies&) = delete;
  ~FullBodies();

  // Null for a proxy that has no file, or whose file can't be read any more; then `isLost` is set.
  QORRep* Find(const QORVizSurfacicRepProxy& proxy, bool& isLost);

 private:
  struct File {
    QORRep* root = nullptr;
    std::unordered_map<const QORRep*, QORRep*> bodies;
  };

  std::unordered_map<std::shared_ptr<BodySource>, File> _files;
};
