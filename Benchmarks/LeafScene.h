#pragma once

#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "viewpoint/QOR3DViewpoint.h"

// Parts of two triangles, each moved by a matrix of its own. They lie side by side in a square at z = 0, 2
// units apart, in square groups of a hundred.
struct LeafScene {
  static constexpr int GroupSize = 100;
  static constexpr QORGraphicAttributeSet Look{0xFD040430, 255};

  static QOR3DCustomRep* MakeLeaf() {
    static const float vertices[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}, normal[] = {0, 0, 1};
    static const int triangles[] = {0, 3, 6, 0, 6, 9};
    QOR3DFaceGP* const face = new QOR3DFaceGP(vertices, 12, normal, 3, triangles, 2, nullptr, 0, nullptr,
                                              nullptr, 0, nullptr, nullptr, 0, 5, nullptr, nullptr);
    QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep(face, Look);
    rep->SetGraphicAttributeSet(Look);
    rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0.5f, 0.5f, 0), 0.71f));
    return rep;
  }

  // All are one rep when it is given.
  explicit LeafScene(int leaves, QOR3DRep* shared = nullptr) : root(QOR3DBagRep::CreateRep()) {
    constexpr int GroupSide = 10;
    while (side * side < leaves) side += GroupSide;
    const int groupsInARow = side / GroupSide;
    QOR3DBagRep* group = nullptr;
    for (int i = 0; i < leaves; ++i) {
      const int block = i / GroupSize, inBlock = i % GroupSize;
      if (inBlock == 0) {
        group = QOR3DBagRep::CreateRep();
        root->AddChildren(*group);
      }
      const int column = block % groupsInARow * GroupSide + inBlock % GroupSide;
      const int row = block / groupsInARow * GroupSide + inBlock / GroupSide;
      QOR3DBagRep* const place = QOR3DBagRep::CreateRep();
      place->AddChild(shared ? *shared : *MakeLeaf());
      place->SetMatrix(
          QOR4x4Matrix(QORMathVectorf(2 * static_cast<float>(column), 2 * static_cast<float>(row), 0)));
      group->AddChildren(*place);
      if (inBlock == GroupSize - 1) group->SetInvalid();
    }
    root->SetInvalid();
  }

  // From which all leaves are seen, 8 pixels a unit wide in a picture of 16 * side pixels. It shows the
  // scene.
  QOR3DViewpoint* MakeViewpoint() const {
    const float size = 2 * static_cast<float>(side);
    auto* const viewpoint =
        new QOR3DViewpoint(QORMathPointf(size / 2, size / 2, 4 * size), QORMathDirectionf(0, 0, -1),
                           QORMathDirectionf(0, 1, 0), size, 8 * size, QORProjectionPerspective, 4 * size);
    viewpoint->AddRep(root);
    return viewpoint;
  }

  QOR3DBagRep* root;
  int side = 0;  // leaves along a side of the square
};
