// Draws a saved scene as vectors, by a graphics driver of its own:   vectors gears.qmv gears.svg
#include <cstdio>

#include "SvgDriver.h"
#include "drawing/QORGraphicsDriver.h"
#include "format/QORReadWriteQmv.h"
#include "reps/QOR3DRep.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

int Fail(const char* what, const char* path) {
  std::fprintf(stderr, "vectors: %s %s\n", what, path);
  return 1;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 3) return Fail("usage:", "vectors SCENE.qmv PICTURE.svg");
  SvgSupport::Register();
  QORRep* const scene = QORReadQmv(argv[1], QORSettingQmv(), QORQMVCompoundStorage);
  // Only a 3D scene goes on, as it is cast to QOR3DRep below.
  if (!scene || !scene->IsA3DRep()) return Fail("can't read", argv[1]);

  constexpr int Width = 1000, Height = 750;
  auto* const description = new QORSupport(Width, Height, nullptr);
  // The cast holds because Register ran before: createSupport now answers with what CreateSupport
  // makes.
  auto* const support = static_cast<SvgSupport*>(createSupport(description, nullptr, nullptr));
  description->Release();
  auto* const viewpoint =
      new QOR3DViewpoint({}, {0.5f, 0.7f, -0.5f}, {0, 0, 1}, 0.1f, 1000, QORProjectionPerspective, 1);
  viewpoint->SetMain3DViewpoint(1);
  // The scene is added before Reframe, so that the view is fitted with it inside.
  viewpoint->AddRep(static_cast<QOR3DRep*>(scene));
  viewpoint->Reframe(Width, Height, support->GetMMInSupportUnit(), support->GetRatioWH());
  support->AddViewpoint(viewpoint, QORSupport::AfterEquals);
  // Fills the list of shapes that Write reads, so it must come first.
  support->Draw();
  // Kept in a variable, so that the support is released whether or not the file was written.
  const bool isWritten = support->Write(argv[2]);
  support->Release();
  return isWritten ? 0 : Fail("can't write", argv[2]);
}
