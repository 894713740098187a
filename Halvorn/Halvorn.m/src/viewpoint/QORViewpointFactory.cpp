/*
 * Makes the target a copy of the main viewpoint, then lets the first case that applies decide the
 * eye. A stereo viewpoint that main holds for that side initialises the target itself, a dialog
 * viewpoint or mode 0 leaves the eye where it is, and otherwise the eye moves sideways.
 */
#include "viewpoint/QORViewpointFactory.h"

#include "viewpoint/QOR3DViewpoint.h"

void QORViewpointFactory::CreateStereoViewpoint(QOR3DViewpoint& target, QOR3DViewpoint& main,
                                                QORVisEyeType eye, int mode, float separation) {
  constexpr int FourEyesMode = 13;
  target = main;
  if (main.IsMain3DViewpoint()) target.SetMain3DViewpoint(1);
  int x, y, width, height;
  main.GetGLViewport(x, y, width, height);
  target.SetGLViewport(x, y, width, height);

  // With four eyes the second pair has the numbers 3 and 4.
  const int side = eye >= 1 && eye <= (mode == FourEyesMode ? 4 : 2) ? (eye - 1) % 2 + 1 : 0;
  QOR3DViewpoint* left = nullptr;
  QOR3DViewpoint* right = nullptr;
  main.GetStereoViewpoint(left, right);
  QOR3DViewpoint* const own = side == 1 ? left : side == 2 ? right : nullptr;
  if (own) {
    own->InitializeSlaveStereoViewpoint(&target);
    return;
  }
  if (main.IsMainDialogViewpoint()) {
    target = main;
    return;
  }
  if (mode == 0) return;

  // Up cross sight points to the left, so side 1 moves left and side 2 right; indirect axes swap
  // them.
  const double sign = (side == 2) != (target.IsIndirectAxisMode() != 0) ? -1 : 1;
  const QORMathDirectionf& sight = main.GetSightDirection();
  const QORMathVector across = QORMathVector(main.GetUpDirection()) ^ QORMathVector(sight);
  // With a focus distance of 500, an even mode moves each eye by 5, so the two are 10 apart.
  if (mode % 2 == 0) {
    target.SetEyePosition(main.GetEyePosition() + across * (main.GetFocusDistance() * 0.01 * sign));
    target.SetSightDirection(sight);
  } else {
    target.SetEyePosition(main.GetEyePosition() + across * (sign * separation * 0.5));
  }
}
