// What the library asks of a graphics driver, by the names under which it looks for it.

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "Image/QORPixelImage.h"
#include "SoftEffect.h"
#include "SoftIdentifiers.h"
#include "SoftImageSupport.h"
#include "SoftLabelFont.h"
#include "SoftSupport.h"
#include "SoftTessellation.h"
#include "SoftTexture.h"
#include "SoftTextureFactory.h"
#include "SoftTextureSupport.h"
#include "System/QORNewOrThrow.h"
#include "System/QORSysTypes.h"
#include "materialmodels/QORSGPhysicalMaterial.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialValues.h"
#include "support/l_QORSupport.h"
#include "textures/QORVisuContextManager.h"

// Plain C names, exported even if the build hides other symbols, so that a lookup by name finds
// them.
#define DRIVER_ENTRY extern "C" __attribute__((visibility("default")))

namespace {

// An array that goes to the caller.
int* Copy(const std::vector<int>& values) {
  // Nothing is allocated for an empty list. Otherwise the memory comes from malloc, so whoever
  // receives it has to release it with free, not delete.
  if (values.empty()) return nullptr;
  int* const copy = static_cast<int*>(QOROrThrow(std::malloc(values.size() * sizeof(int))));
  std::copy(values.begin(), values.end(), copy);
  return copy;
}

}  // namespace

DRIVER_ENTRY QORSupport* Driver_CreateSupport(QORSupport* support, QORPixelImage* image, void*, int) {
  if (!support) return nullptr;
  float width, height;
  support->GetWidthAndHeight(width, height);
  int pixelWidth = static_cast<int>(width), pixelHeight = static_cast<int>(height);
  // The size of an image takes the place of the support's, whose fractions were cut off. Fitting
  // comes last, so that it applies to whichever size is used for the drawing.
  if (image) image->GetSize(pixelWidth, pixelHeight);
  SoftSupport::FitSize(pixelWidth, pixelHeight);
  SoftSupport* const drawing = image ? new SoftImageSupport(*support, *image, pixelWidth, pixelHeight)
                                     : new SoftSupport(*support, pixelWidth, pixelHeight);
  if (!drawing) return nullptr;
  // It may be the support of a window, whose view moves.
  drawing->GetLetter().CopyDynamicQuality(support->GetLetter());
  return drawing;
}

DRIVER_ENTRY QORSupport* Driver_CreateGPUSupport(QORSupport* support, IVisTexturePtr& target, unsigned layer,
                                                 void*) {
  // Without a support or a texture to draw into there is nothing to make, and the caller gets
  // null.
  return support && target ? new SoftTextureSupport(*support, target, layer) : nullptr;
}

DRIVER_ENTRY int Driver_RetargetGPUSupport(QORSupport* support, IVisTexturePtr& target, unsigned layer) {
  // The cast gives null for a null support as well as for one of another kind. Both are answered
  // with 0 and left as they are; 1 means that the target has changed.
  SoftTextureSupport* const drawing = dynamic_cast<SoftTextureSupport*>(support);
  if (!drawing || !target) return 0;
  drawing->SetTarget(target, layer);
  return 1;
}

// Asked for once; it lives as long as the process.
DRIVER_ENTRY VisTextureFactoryImpl* Driver_CreateTextureFactory() {
  return new SoftTextureFactory;
}

DRIVER_ENTRY void Driver_RemoveTextureImage(const QORTexturePixelImage* image) {
  SoftTexture::Forget(image);
}

// Textures that others share are decoded again when they are next drawn.
DRIVER_ENTRY void Driver_RemoveVisMaterial(const VisMaterial* material) {
  // The model is asked for first, so a material without one ends the loop before its parameters
  // are counted, and nothing is forgotten.
  for (int index = 0; material->GetMaterialModel() && index < material->GetNumberOfParameters(); ++index) {
    // It starts as false, so a parameter for which the call sets nothing is passed over.
    bool isTexturable = false;
    material->IsParameterTexturable(index, isTexturable);
    if (!isTexturable) continue;
    if (const IVisTexturePtr texture = VisMaterialValues::GetDrawnTexture(*material, index))
      SoftTexture::Forget(texture.Get());
  }
}

DRIVER_ENTRY QORIPhysicalMaterial* Driver_CreatePhysicalMaterial(QORPhysicalMaterialHolder* holder) {
  return new QORSGPhysicalMaterial(holder);
}

DRIVER_ENTRY QORIShader* Driver_CreateKVFX0Effect() {
  return new SoftEffect;
}

// Those by which the library decides that materials may have effects.
DRIVER_ENTRY unsigned short Driver_IsOpenGLExtensionPresent(const char* extension) {
  // A string_view can't be made from null. The empty name that replaces it matches neither
  // extension, so the answer is 0.
  const std::string_view name = extension ? extension : "";
  return name == "GL_ARB_fragment_program" || name == "GL_ARB_vertex_program";
}

DRIVER_ENTRY QORVisuContextFactory* Driver_SpecificCreateVisuContextFactory() {
  return new QORVisuContextFactory;
}

// As the texture factory.
DRIVER_ENTRY VisGPUIDManager* Driver_CreateGPUIDManager() {
  return new SoftIdentifiers;
}

DRIVER_ENTRY vICharacterFont* Driver_GetGlobalCharacterFont() {
  // This is the address of the object to which Get refers. Unlike the functions that create
  // something, it gives the caller nothing to delete.
  return &SoftCharacterFont::Get();
}

DRIVER_ENTRY HRESULT Driver_InitializeRenderEngine() {
  return S_OK;
}

DRIVER_ENTRY long long Driver_DrawMenb(int feature) {
  return SoftSupport::DrawsFeature(QORDrawFeature{feature});
}

DRIVER_ENTRY unsigned Driver_IsClippingSectionsSupported() {
  return 1;
}

// Drawing needs no screen whose size would matter.
DRIVER_ENTRY unsigned short Driver_IsInitWithOSMesa() {
  return 1;
}

DRIVER_ENTRY const char* Driver_GetOGLVendor() {
  return "Software";
}

DRIVER_ENTRY void Driver_GetMaxTextureSize(unsigned* size) {
  *size = SoftSupport::MaxSize;
}

DRIVER_ENTRY void Driver_GetMaxViewportSize(unsigned* width, unsigned* height) {
  *width = *height = SoftSupport::MaxSize;
}

DRIVER_ENTRY void Driver_GetSoftMaxViewportSize(unsigned* width, unsigned* height) {
  *width = *height = SoftSupport::MaxSize;
}

// Eight bits for each channel, which is one byte each in a pixel of 32 bits.
DRIVER_ENTRY void Driver_GetRGBASize(unsigned* red, unsigned* green, unsigned* blue, unsigned* alpha) {
  *red = *green = *blue = *alpha = 8;
}

DRIVER_ENTRY void Driver_GetMaxPointSize(unsigned* size) {
  *size = 64;
}

// The sizes come before the kinds. An array of points that contours enlarge is a new one; the old one stays
// the caller's.
DRIVER_ENTRY void Driver_Tesselation(float** points, int contourCount, const int* counts, int* primitiveCount,
                                     int** sizes, int** kinds, int** indices, long long* total, int mode) {
  // Every other mode means the even-odd rule. Where a contour runs twice around an area in the
  // same direction, the winding number is 2: this mode fills the area, even-odd leaves it open.
  constexpr int ByWindingNumber = 2;
  const SoftTessellation result(
      *points, contourCount, counts,
      mode == ByWindingNumber ? SoftTessellation::NonZero : SoftTessellation::EvenOdd);
  // Counts floats, two for each point: contours of 4 and 3 points give 14. The cast comes before
  // the product, so that it can't overflow an int.
  size_t given = 0;
  for (int i = 0; i < contourCount; ++i) given += 2 * static_cast<size_t>(counts[i]);
  const std::vector<float>& all = result.GetPoints();
  // More floats than were given mean that the tessellation has added points, and the indices may
  // refer to them. Only then does the caller's pointer change, so comparing it before and after
  // the call shows whether there is a new array to free.
  if (all.size() > given) {
    float* const enlarged = static_cast<float*>(QOROrThrow(std::malloc(all.size() * sizeof(float))));
    std::copy(all.begin(), all.end(), enlarged);
    *points = enlarged;
  }
  *primitiveCount = static_cast<int>(result.GetKinds().size());
  *sizes = Copy(result.GetLengths());
  *kinds = Copy(result.GetKinds());
  *indices = Copy(result.GetIndices());
  *total = static_cast<long long>(all.size() / 2) + 1;
}
