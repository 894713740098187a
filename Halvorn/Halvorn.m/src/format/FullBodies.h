#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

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

  // Null for a proxy that has no file, or whose file doesn't hold the body any more; then `isLost` is set.
  QORRep* Find(const QORVizSurfacicRepProxy& proxy, bool& isLost);
  // The file has this rep, or what stands for it, as a body.
  void AddWritten(QORRep& rep) { _written.push_back(&rep); }
  // The scene now lies in this file, from which its proxies may have come.
  void TellSources(QORRep& root, const char* path);

 private:
  struct File {
    QORRep* root = nullptr;
    std::unordered_map<const QORRep*, QORRep*> bodies;
  };

  std::unordered_map<std::shared_ptr<BodySource>, File> _files;
  std::vector<QORRep*> _written;
};
