#pragma once

#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "geometry/QOR3DViewport.h"
#include "graph/QORRep.h"
#include "render/QORRepRender.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

// What a render told its derived class, one word a call.
class Log {
 public:
  template <class... Args>
  void Add(const char* call, Args... args) {
    std::string entry = call;
    ((entry += ' ' + std::to_string(args)), ...);
    entries.push_back(entry);
  }
  std::vector<std::string> Take() { return std::exchange(entries, {}); }

  std::vector<std::string> entries;
};

// Writes the hooks of attributes down.
template <class Render>
class Recorder : public Render {
 public:
  using Render::Render;

  void SetForeground(const int& index) override { log.Add("index", index); }
  void SetForegroundRGBA(int rgba) override { log.Add("rgba", static_cast<unsigned>(rgba)); }
  void SetLineAttributes(const int& thickness, const int& type) override { log.Add("line", thickness, type); }

  Log log;
};

// A drawing of 200 x 100 pixels and a viewpoint that looks from (0, 0, 100) down on the origin. At the
// distance d from it one sees d / 2 to both sides and d / 4 up and down; without perspective 50 and 25.
class RenderTest : public testing::Test {
 protected:
  RenderTest() : support(*new QORSupport(200, 100, nullptr)), viewpoint(*new QOR3DViewpoint) {
    support.SetCullingPrecisionf(2);
    viewpoint.Set(QORMathPoint(0, 0, 100), QORMathDirectionf(0, 0, -1), QORMathDirectionf(0, 1, 0));
    viewpoint.SetMain3DViewpoint(1);
    SetProjection(QORProjectionPerspective);
  }
  ~RenderTest() override {
    viewpoint.Release();
    support.Release();
  }

  void SetProjection(QORProjectionType projection) {
    viewpoint.SetProjectionType(projection);
    const bool perspective = projection == QORProjectionPerspective;
    const float side = perspective ? 0.5f : 0, top = perspective ? 0.25f : 0;
    const QORMathPoint left(perspective ? 0 : -50, perspective ? 0 : -25, 100), right(-left.x, -left.y, 100);
    const QORMathPoint points[] = {
        QORMathPoint(0, 0, 99), QORMathPoint(0, 0, -900), left, right, left, right};
    const QORMathDirectionf normals[] = {QORMathDirectionf(0, 0, 1),     QORMathDirectionf(0, 0, -1),
                                         QORMathDirectionf(-1, 0, side), QORMathDirectionf(1, 0, side),
                                         QORMathDirectionf(0, -1, top),  QORMathDirectionf(0, 1, top)};
    if (QORViewport* const old = viewpoint.GetViewport()) old->Release();
    viewpoint.SetViewport(new QOR3DViewport(6, points, normals));
  }

  QORSupport& support;
  QOR3DViewpoint& viewpoint;
};
