/*
 * Runs the inherited culling pass over a 2D sheet, during which the Draw2D overrides append lines,
 * circles and ellipses to _records and raise _count. Draw writes the buffer out after the pass,
 * when it is complete, and then copies the font.
 */
#include "culling/Vis2DLineTypeCaptureRender.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <vector>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVizDisplayContext.h"
#include "support/QORSupport.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DLineGP.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

QORUnicodeString InFolder(const QORUnicodeString& folder, const QORUnicodeString& name) {
  QORUnicodeString path;
  QORMakePath(folder, name, path);
  return path;
}

void CopyFont(const QORVizDisplayContext& context, const QORUnicodeString& folder) {
  QORUnicodeString name, directory;
  context.GetLineTypeFontName(name, directory);
  std::vector<char> font;
  // Without a font name, or when reading returns anything but 0, no font is written.
  if (name.GetLengthInByte() > 0 && QORReadFile(InFolder(directory, name), font) == 0)
    QORReplaceFile(InFolder(folder, "Vis2DLineTypeServices_LINE.font"), font.data(), font.size());
}

}  // namespace

void Vis2DLineTypeCaptureRender::CaptureOnce(QORSupport& support) {
  QORVizViewer* viewer = nullptr;
  if (!HalvornToVisuFConnectTool::QORVizViewer_GetCurrentViewer(viewer) || !viewer) return;
  static std::atomic<bool> isDone;
  // The exchange lets a single caller through, even among threads. It comes after the viewer test,
  // so a call made too early does not use up the one attempt.
  if (isDone.exchange(true)) return;
  QOR2DViewpoint* sheet = nullptr;
  HalvornToVisuFConnectTool::GetMain2DViewpoint(viewer, sheet);
  list<QORViewpoint> viewpoints;
  if (sheet) viewpoints.Append(sheet);
  Vis2DLineTypeCaptureRender(support).Draw(viewpoints, 0, 0);
  support.ResetDL(viewpoints);
}

void Vis2DLineTypeCaptureRender::Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) {
  QORCullingRender::Draw(viewpoints, stereoMode, stereoValue);
  const char* const folder = QORGetEnv("QORTemp");
  if (!folder) return;
  const auto length = static_cast<int32_t>(_records.GetLength());
  // Two 32-bit words in the machine's byte order, count and byte length, precede the records: 3
  // records of 120 bytes in all make 128 bytes, with the records starting at 8.
  std::vector<char> content(2 * sizeof(int32_t) + _records.GetLength());
  std::memcpy(content.data(), &_count, sizeof _count);
  std::memcpy(&content[sizeof _count], &length, sizeof length);
  std::copy_n(_records.GetBuffer(), length, &content[2 * sizeof(int32_t)]);
  QORReplaceFile(InFolder(folder, "Vis2DLineTypeServices_Input"), content.data(), content.size());
  if (const QORVizDisplayContext* const context = GetSupport()->GetDisplayContext())
    CopyFont(*context, folder);
}

void Vis2DLineTypeCaptureRender::Capture(Kind kind, auto& gp) {
  const char16_t symbol = GetLineSymbol();
  // Leaves before the count goes up, so _count stays equal to the number of records written.
  if (!symbol) return;
  ++_count;
  _records.WriteInt(kind);
  // Decided at compile time by the type of the primitive, so a reader must know from the kind
  // whether this number is there.
  if constexpr (requires { gp.GetTessStatus(); }) _records.WriteInt(gp.GetTessStatus());
  gp.Stream(_records, 0);
  _records.WriteUShort(symbol);
  _records.WriteFloat(GetLineSymbolHeight());
}

void Vis2DLineTypeCaptureRender::Draw2DLine(QOR2DLineGP& gp) {
  Capture(Line, gp);
}
void Vis2DLineTypeCaptureRender::Draw2DArcCircle(QOR2DArcCircleGP& gp) {
  Capture(Circle, gp);
}
void Vis2DLineTypeCaptureRender::Draw2DArcEllipse(QOR2DArcEllipseGP& gp) {
  Capture(Ellipse, gp);
}
