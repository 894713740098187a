/*
 * Draws a picture of constant pixel size at a model point, and writes and reads it as a record.
 * ImmediateDraw first offers the job to ImmediateDrawPrint and falls back on the render's ordinary
 * pixel drawing when that answers false, so false has to mean that nothing was printed. The
 * picture is counted by reference: a constructor given an image keeps a duplicate, copies of the
 * primitive share it, and the print path alters only a further duplicate. Stream and UnStream
 * depend on the same order of fields.
 */
#include "primitives/QOR3DImagePixelGP.h"

#include <utility>

#include "Image/QORPixelImage.h"
#include "System/QORNewOrThrow.h"
#include "System/QORSysLogAbend.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/QORViewport.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QOR3DImagePixelGP, QORDynamicGP);

namespace {

constexpr unsigned char ImagePixelTag = 160;
constexpr unsigned char NoPrimitiveTag = 255;
constexpr int ImageVersion = 1101720;
// The first versions of one branch of the format don't know images.
constexpr int BranchVersion = 2100000, BranchVersionsWithoutImage = 60;

// Images are known from 1101720 on, except from 2100000 up to but not including 2100060: 2100059
// answers false, 2100060 true again.
bool IsInStream(int version) {
  return version >= ImageVersion &&
         !(version >= BranchVersion && version < BranchVersion + BranchVersionsWithoutImage);
}

// Looks through a viewpoint of the render, in pixels of its drawing.
class PixelView {
 public:
  // Size, scale and ratio are taken from the render once and the viewpoint is only referred to, so
  // a view fits this one pair and must not outlive the viewpoint.
  PixelView(const QORRender& render, QOR3DViewpoint& viewpoint)
      : _viewpoint(viewpoint), _pixelsPerMM(render.GetMMInSupportUnit()), _ratio(render.GetPixelRatioWH()) {
    render.GetWidthAndHeight(_width, _height);
  }

  QORMathPoint2Df GetPixel(const QORMathPointf& point) const {
    QORMathPoint2Df pixel;
    _viewpoint.ComputePixelFromModel(point, pixel, _width, _height, _pixelsPerMM, _ratio);
    return pixel;
  }
  // A pixel stands for a whole line of sight. The near end is used, so distances between results
  // are measured on the near plane.
  QORMathPointf GetPoint(float x, float y) const {
    QORMathPointf nearPoint, farPoint;
    _viewpoint.ComputeModelFromPixel(x, y, nearPoint, farPoint, _width, _height, _pixelsPerMM, _ratio);
    return nearPoint;
  }

 private:
  QOR3DViewpoint& _viewpoint;
  float _width = 0, _height = 0;
  float _pixelsPerMM, _ratio;
};

}  // namespace

QOR3DImagePixelGP::QOR3DImagePixelGP(const QORMathPointf& anchor, const QORPixelImage* image, int offsetX,
                                     int offsetY)
    : _offsetX(offsetX), _offsetY(offsetY), _anchor(anchor), _image(image ? image->Duplicate() : nullptr) {
  // A bilevel picture becomes RGBA by way of L; other formats stay as they are. The caller's image
  // is not touched, as this works on the duplicate.
  if (!_image || _image->GetFormat() != BILEVEL) return;
  _image->ChangeFormat(L);
  _image->ChangeFormat(RGBA);
}

QOR3DImagePixelGP::QOR3DImagePixelGP(const QOR3DImagePixelGP& source)
    : QORDynamicGP(source),
      _alphaMode(source._alphaMode),
      _offsetX(source._offsetX),
      _offsetY(source._offsetY),
      _anchor(source._anchor),
      _image(source._image) {
  // The pointer was copied bare, and the destructor of every sharer releases once.
  if (_image) _image->AddRef();
}

QOR3DImagePixelGP::~QOR3DImagePixelGP() {
  if (_image) _image->Release();
}

void QOR3DImagePixelGP::Get(const float** anchor, QORPixelImage** image, int* offsetX, int* offsetY) const {
  *anchor = &_anchor.x;
  *image = _image;
  *offsetX = _offsetX;
  *offsetY = _offsetY;
}

void QOR3DImagePixelGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport* viewport) {
  // The print path relies on this test, as it uses _image without looking.
  if (!_image || ImmediateDrawPrint(render, viewport)) return;
  render.ImmediateDraw3DImagePixel(&_anchor.x, _image, _offsetX, _offsetY, _alphaMode);
}

// Paper knows no pixels of a fixed size: the picture is told how large its pixels are in the model.
bool QOR3DImagePixelGP::ImmediateDrawPrint(QORRender& render, const QORViewport* viewport) const {
  if (!viewport || !render.IsAKindOf("QORPrintRender")) return false;
  if (!viewport->Is3D()) {
    QORSysLogAbend("QOR3DImagePixelGP not in 3DViewpoint.");
    return false;
  }
  QOR3DViewpoint* const viewpoint = render.Get3DViewpoint();
  if (!viewpoint) return false;

  float perspective = 1;
  if (viewpoint->GetProjectionType() == QORProjectionPerspective) {
    const PixelView view(render, *viewpoint);
    const QORMathPoint2Df pixel = view.GetPixel(_anchor);
    const QORMathPointf onNearPlane = view.GetPoint(pixel.x, pixel.y), eye = viewpoint->GetOrigin();
    // A pixel covers more of the model the farther it is from the eye: with the near point at 10
    // and the anchor at 50 the factor is 5.
    const float distance = eye.DistanceTo(onNearPlane);
    // A near point level with the eye gives no usable ratio, and the factor stays 1.
    if ((onNearPlane - eye) * viewpoint->GetSightDirection() != 0 && distance != 0)
      perspective = eye.DistanceTo(_anchor) / distance;
  }
  QOR4x4Matrix atAnchor = viewpoint->GetMatrix();
  // Only the translation is replaced. The pushed frame keeps the rest of the viewpoint matrix and
  // has its origin at the anchor, which is why the picture is drawn at the origin below.
  atAnchor.SetTranslation(QORMathVector(_anchor - QORMathPointf()));
  QORRender* const pushed = render.PushMatrix(atAnchor);
  if (!pushed) return false;
  QOR3DViewpoint* const local = pushed->Get3DViewpoint();
  if (local) {
    int width, height;
    _image->GetSize(width, height);
    const float w = static_cast<float>(width), h = static_cast<float>(height);
    const PixelView view(*pushed, *local);
    const QORMathPointf origin;
    const QORMathPoint2Df pixel = view.GetPixel(origin);
    const QORMathPointf corner = view.GetPoint(pixel.x, pixel.y);
    // The picture may be shared with copies of this primitive, so its pixel size is set on a
    // duplicate.
    QORPixelImage* const image = _image->Duplicate();
    // The span of the whole width divided by its pixels gives the mean size of one: 64 pixels over
    // 16 units make 0.25, and a perspective factor of 5 turns that into 1.25.
    image->SetXPixelSize(corner.DistanceTo(view.GetPoint(pixel.x + w, pixel.y)) / w * perspective);
    image->SetYPixelSize(corner.DistanceTo(view.GetPoint(pixel.x, pixel.y - h)) / h * perspective);
    pushed->ImmediateDraw3DImagePixel(&origin.x, image, _offsetX, _offsetY, _alphaMode);
    image->Release();
  }
  // The matrix is popped even if the pushed render had no viewpoint, so that the ordinary drawing,
  // which then follows, finds the old one.
  render.PopMatrix(pushed);
  return local != nullptr;
}

void QOR3DImagePixelGP::Stream(QORStreamer& streamer, int writeTag) {
  const bool isInStream = IsInStream(streamer.GetCurrentVersion());
  if (writeTag) streamer.WriteUChar(isInStream ? ImagePixelTag : NoPrimitiveTag);
  // For a version without images the whole record is the one tag byte.
  if (writeTag && !isInStream) return;
  QORDynamicGP::Stream(streamer, 0);
  if (!isInStream) return;
  // This byte decides whether more follows: without a picture the anchor, offsets and alpha mode
  // are not written either.
  streamer.WriteUChar(_image != nullptr);
  if (!_image) return;
  if (FAILED(_image->Stream(streamer, 0, QORStreamRaw))) return streamer.SetCorrupted();
  streamer.WriteFloat(&_anchor.x, 3);
  for (const int value : {_offsetX, _offsetY, _alphaMode}) streamer.WriteInt(value);
}

void QOR3DImagePixelGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  unsigned char hasImage;
  streamer.ReadUChar(hasImage);
  // Corruption is tested first, as a failed read may leave hasImage unset. Without a picture all
  // members keep their values.
  if (streamer.IsCorrupted() || !hasImage) return;
  // The member is cleared before the allocation, which can throw; otherwise the destructor would
  // release the old picture a second time.
  if (_image) std::exchange(_image, nullptr)->Release();
  _image = QORNewOrThrow<QORPixelImage>();
  _image->UnStream(streamer);
  streamer.ReadFloat(&_anchor.x, 3);
  for (int* const value : {&_offsetX, &_offsetY, &_alphaMode}) streamer.ReadInt(*value);
}
