#pragma once

#include "Engine/VisEngineForward.h"
#include "System/QORSysTypes.h"

class IVisTexturePtr;
class QORGraphicMaterial;
class QORIPhysicalMaterial;
class QORIShader;
class QORMutex;
class QORPhysicalMaterialHolder;
class QORPixelImage;
class QORSupport;
class QORTexturePixelImage;
class QORUnicodeString;
class QORViewpoint;
class QORVisuContextFactory;
class QORVisuTexture;
class VisGPUIDManager;
class VisMaterial;
class VisTextureFactoryImpl;
class l_VisRawBuffer;
class vICharacterFont;
template <class T>
class list;
enum GraphicAcceleration : int;
enum QORVisShadowVersion : int;
namespace VisMaterialModelVersion {
class TypeDesc;
}

// The library reaches the graphics driver through these functions. The driver is a library of its own that is
// loaded at the first call: "VisREBase", or one that draws nothing where there is no display. Each function
// calls its entry Driver_<Name>, such as Driver_CreateSupport; without it, or without a driver, it answers
// null, 0, or what is said here.
//
// A host can be its own driver, see Examples/vectors: it gives its entries to
// QORRegisterEntryPoint("VisREBase", ...) at its very start, as what was once looked up stays for the whole
// process. Entries that it doesn't give come from the library "VisREBase", where that is installed.
//
// A driver needs the first entry to draw. The next groups each stand for a feature, which is missing without
// them. Behind these stands what only hosts ask for, and what needs no driver.

// To draw at all. The size is that of the image, or else that of the support, whose settings and viewpoints
// are taken over, but for the render engine, picks by identifiers and ray tracing, which are set on the
// result. The caller owns it.
QOR_EXPORT QORSupport* createSupport(QORSupport* support, QORPixelImage* image, void* context, int flag);
QOR_EXPORT QORSupport* createSupport(QORSupport* support, QORPixelImage* image, void* context);
QOR_EXPORT QORSupport* createSupport(QORSupport* support, QORPixelImage* image);

// Fills: areas and texts on sheets, refined faces with holes, and faces of city models. Without it they stay
// empty, unless a library "QORVisTesselation" has the entry. It cuts the area within closed contours into
// triangles (kind 4), strips (5) and fans (6). `points` holds 2 floats a point, contour after contour; where
// contours cross it is replaced by a longer array. The indices start at 1 and lie back to back; all arrays
// come from malloc and go to the caller. `total` is the number of points plus 1. Mode 2 fills by the winding
// number, others by the even-odd rule.
QOR_EXPORT void TesselationOpt(float** points, int contourCount, const int* counts, int* primitiveCount,
                               int** sizes, int** kinds, int** indices, int mode, long long* total);
QOR_EXPORT void TesselationOpt(float** points, int contourCount, const int* counts, int* primitiveCount,
                               int** sizes, int** kinds, int** indices, int mode);
QOR_EXPORT void SoftTesselation(float** points, int contourCount, const int* counts, int* primitiveCount,
                                int** sizes, int** kinds, int** indices, int mode, long long* total);
// The fourth argument holds the counts; the third is not used.
QOR_EXPORT void Tesselation(float** points, int contourCount, const int* unused, const int* counts,
                            int* primitiveCount, int** sizes, int** kinds, int** indices, long long* total);
QOR_EXPORT void Tesselation(float** points, int contourCount, const int* unused, const int* counts,
                            int* primitiveCount, int** sizes, int** kinds, int** indices);

// Textures: those of physically based materials and environments, and those that hosts make for themselves.
// Without the first entry they are made in memory, so that files keep them.
QOR_EXPORT VisTextureFactoryImpl* CreateTextureFactory();
// Its entry is Driver_SpecificCreateVisuContextFactory.
QOR_EXPORT QORVisuContextFactory* DriverCreateVisuContextFactory();
// What the driver has kept of them is to go.
QOR_EXPORT void RemoveTextureImage(const QORTexturePixelImage* image);
QOR_EXPORT void RemoveVisMaterial(const VisMaterial* material);

// Effects of materials. There are none unless the extensions "GL_ARB_fragment_program" and
// "GL_ARB_vertex_program" are present.
QOR_EXPORT unsigned short IsOpenGLExtensionPresent(const char* extension);
QOR_EXPORT QORIShader* CreateKVFX0Effect();
// Held while an effect is made, as long as files are read on several threads.
QOR_EXPORT extern QORMutex s_MutexForCreateKVFX0Effect;
// The material behind a QORPhysicalMaterialHolder.
QOR_EXPORT QORIPhysicalMaterial* CreatePhysicalMaterial(QORPhysicalMaterialHolder* holder);

// Picks by a picture of identifiers.
QOR_EXPORT VisGPUIDManager* CreateGPUIDManager();

// Labels in draw information, for supports that draw it (QORSupport::HasDrawFeature).
QOR_EXPORT vICharacterFont* GetGlobalCharacterFont();
// What a driver's QORVisGPUStorageManager has given up.
QOR_EXPORT void DeleteRenderData(void* data);
QOR_EXPORT void DeleteRenderAllData(unsigned long long* ids, unsigned count);

// Sprites, shadows, and corrected colours.
QOR_EXPORT unsigned short GetTextureRectangleAbilityFlag();
QOR_EXPORT unsigned short GetShadowMappingAbilityFlag(QORVisShadowVersion version);
QOR_EXPORT bool IsGammaCorrectionAvailable();

// Whether there is room to denoise ray-traced pictures; zeros without a driver.
QOR_EXPORT void GetGPUMemoryInformation(unsigned* maximum, unsigned* current);

// Only hosts ask for all that follows; the library works the same without.

// Supports that draw somewhere else.
QOR_EXPORT QORSupport* createSupport(QORSupport* support, HDC device);
// Each of its frames goes into a layer of the texture, whose size it takes on. Another texture can take its
// place, which answers 1.
QOR_EXPORT QORSupport* createGPUSupport(QORSupport* support, IVisTexturePtr& target, unsigned layer,
                                        void* context);
QOR_EXPORT int retargetGPUSupport(QORSupport* support, IVisTexturePtr& target, unsigned layer);
QOR_EXPORT QORSupport* createGPUVolatilSupport(QORSupport* support, IVisTexturePtr& target, unsigned layer,
                                               void* context);
QOR_EXPORT QORSupport* createHardOcclusionSupport(QORSupport* support, float* box, QORViewpoint* viewpoint,
                                                  void* context);
QOR_EXPORT QORSupport* createHardOcclusionSupport(QORSupport* support, float* box, QORViewpoint* viewpoint);

// Windows.
QOR_EXPORT QORGraphicWindow* createGraphicWindow(int width, int height, int option);
QOR_EXPORT QORGraphicWindow* createGraphicWindow(int width, int height);
QOR_EXPORT QORGraphicWindow* createSlaveGraphicWindow(int width, int height, const QORGraphicWindow* master);
QOR_EXPORT QORGraphicWindowAux* createGraphicWindowAux(const QORSupport& support, char* name, int x, int y,
                                                       int width, int height);
QOR_EXPORT int attachVisuTextureToGW(QORGraphicWindow* window, QORVisuTexture* texture, unsigned option);
// Leaves the output as it is without a driver.
QOR_EXPORT void GetInnerHWND(unsigned index, void*& window);
QOR_EXPORT VisSyncedCaptureDescription* enablePixelStreaming(QORSupport* support, HGLRC context,
                                                             unsigned* const textures);
QOR_EXPORT void disablePixelStreaming(QORSupport* support, VisSyncedCaptureDescription* description);
QOR_EXPORT void SparseActivation(QORSupport& support, bool on);
QOR_EXPORT void LogZModeActivation(QORSupport& support, bool on);
QOR_EXPORT void SetVideoMemoryUnloading(bool on);
QOR_EXPORT HRESULT GetSharedContext(HGLRC& context);  // E_FAIL

// What the driver can do.
QOR_EXPORT GraphicAcceleration GetGraphicAcceleration(unsigned kind);
QOR_EXPORT unsigned GetNonPowerOfTwoSupport();
QOR_EXPORT unsigned GetPBufferSupport();
QOR_EXPORT unsigned IsClippingSectionsSupported();
QOR_EXPORT bool IsAlgoSupported(const char* name);
QOR_EXPORT bool IsFeatureSupported(const char* name);
QOR_EXPORT long long DrawMenb(int feature);  // reps ask their support, see QORSupport::HasDrawFeature
QOR_EXPORT int IsDepthPeelingPossible();
QOR_EXPORT unsigned short IsInitWithOSMesa();
QOR_EXPORT unsigned short IsOSMesaMode();
QOR_EXPORT void UseOSMesaMode();
QOR_EXPORT int GetLinkedGPUState();  // -1
QOR_EXPORT const char* GetVendor();  // its entry is Driver_GetOGLVendor
// Both leave their outputs as they are without a driver.
QOR_EXPORT void GetOpenGLVendorAndRenderer(char** vendor, char** renderer);
QOR_EXPORT void GetGraphicCardDriver(unsigned short* const name);
QOR_EXPORT double AOIGetInfoNumber(unsigned key);
QOR_EXPORT char* AOIGetInfoString(unsigned key);
QOR_EXPORT void AOISetProperty(unsigned key, unsigned size, void* value);
QOR_EXPORT HRESULT InitializeRenderEngine();  // E_FAIL
// Loads the driver before it is needed.
QOR_EXPORT void ForceLoadOpenGL();

// Limits; zeros without a driver.
QOR_EXPORT void GetMaxPBufferSize(int& width, int& height);
QOR_EXPORT void GetMaxTextureSize(unsigned* size);
QOR_EXPORT void GetMaxViewportSize(unsigned* width, unsigned* height);
QOR_EXPORT void GetSoftMaxViewportSize(unsigned* width, unsigned* height);
QOR_EXPORT void GetRGBASize(unsigned* red, unsigned* green, unsigned* blue, unsigned* alpha);
QOR_EXPORT void GetMaxPointSize(unsigned* size);
QOR_EXPORT void GetTextPixelDimension(const QORUnicodeString& text, int font, float& width, float& height,
                                      float& ascent, float& descent, const int& option);
QOR_EXPORT void GetTextPixelDimension(const QORUnicodeString& text, int font, float& width, float& height,
                                      const unsigned char& option);

// Objects, images and buffers.
QOR_EXPORT IVisCPUBufferPool* CreateCPUBufferPool();
QOR_EXPORT VisComputeManager* CreateComputeManager();
QOR_EXPORT VisSparseManager* CreateSparseManager();
QOR_EXPORT int UncompressDXTNPixelImage(const QORPixelImage* image, QORPixelImage*& result);
QOR_EXPORT int LoadShaderTexture(const char* name, void* target);
QOR_EXPORT int LoadShaderTextureFile(const char* path, void* target);
QOR_EXPORT void CreateRawBuffer(l_VisRawBuffer& buffer);
// Its entry is Driver_GetMaterialBuilder.
QOR_EXPORT VisMaterialBuilder* GetVisMaterialBuilder(const VisMaterialModelVersion::TypeDesc& model);
// Their entries are Driver_MapBuffer and Driver_UnmapBuffer.
QOR_EXPORT void* MapRawBuffer(const l_VisRawBuffer& buffer);
QOR_EXPORT void UnmapRawBuffer(const l_VisRawBuffer& buffer);

// Messages to the driver.
QOR_EXPORT void PrepareNewFrame(list<QORGraphicWindow>& windows);
QOR_EXPORT void NotifyNewFrame(list<QORGraphicWindow>& windows);
QOR_EXPORT void DeleteDLTexture(int texture);
QOR_EXPORT void ApiMarker(const char* text);

// Objects shared with another graphics interface.
QOR_EXPORT void* DXGLOpenDeviceNV(void* device);
QOR_EXPORT unsigned char DXGLCloseDeviceNV(void* device);
QOR_EXPORT void* DXGLRegisterObjectNV(void* device, void* resource, unsigned name, int type, int access);
QOR_EXPORT unsigned char DXGLUnregisterObjectNV(void* device, void* object);
QOR_EXPORT unsigned char DXGLLockObjectsNV(void* device, unsigned count, void** objects);
QOR_EXPORT unsigned char DXGLUnlockObjectsNV(void* device, unsigned count, void** objects);
QOR_EXPORT unsigned char DXGLSetResourceShareHandleNV(void* resource, void* handle);
QOR_EXPORT unsigned DXGLGenTexture();
QOR_EXPORT unsigned DXGLGetAvailableInteropVersion();

// None of these goes to the driver.

// Pressure on the physical memory, from 0 (more than half is free) to 3 (less than an eighth), and the free
// bytes. Meant for the drawing thread.
QOR_EXPORT int CheckMem();
QOR_EXPORT long long CheckMemAvail();
// What was in use at the last check that looked, and the most ever seen, in KiB.
QOR_EXPORT long long GetProcSize();
QOR_EXPORT long long GetMaxProcSize();
QOR_EXPORT unsigned long long GetTimeInMilliseconds();

// The host's functions that free what it attached to edges and faces.
QOR_EXPORT void HPWkst_InitFreeGP_Funcs(void (*edge)(void*), void (*face)(void*));
QOR_EXPORT void HPWkst_FreeGP_Edge(void* data);
QOR_EXPORT void HPWkst_FreeGP_Face(void* data);
