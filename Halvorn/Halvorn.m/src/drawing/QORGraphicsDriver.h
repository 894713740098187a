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
// loaded at the first call: "VisREBase", unless the environment asks for another. Each function calls its
// entry Driver_<Name>; without it, or without a driver, it answers null, 0, or what is said here.

// Supports that draw. The size is that of the image, or else that of the support, whose settings and
// viewpoints are taken over. The caller owns the result.
QOR_EXPORT QORSupport* createSupport(QORSupport* support, QORPixelImage* image, void* context, int flag);
QOR_EXPORT QORSupport* createSupport(QORSupport* support, QORPixelImage* image, void* context);
QOR_EXPORT QORSupport* createSupport(QORSupport* support, QORPixelImage* image);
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
QOR_EXPORT unsigned short GetTextureRectangleAbilityFlag();
QOR_EXPORT unsigned short GetShadowMappingAbilityFlag(QORVisShadowVersion version);
QOR_EXPORT unsigned IsClippingSectionsSupported();
QOR_EXPORT bool IsAlgoSupported(const char* name);
QOR_EXPORT bool IsFeatureSupported(const char* name);
QOR_EXPORT bool IsGammaCorrectionAvailable();
QOR_EXPORT unsigned short IsOpenGLExtensionPresent(const char* extension);
QOR_EXPORT int IsDepthPeelingPossible();
QOR_EXPORT unsigned short IsInitWithOSMesa();
QOR_EXPORT unsigned short IsOSMesaMode();
QOR_EXPORT void UseOSMesaMode();
QOR_EXPORT int GetLinkedGPUState();  // -1
QOR_EXPORT const char* GetVendor();
// Both leave their outputs as they are without a driver.
QOR_EXPORT void GetOpenGLVendorAndRenderer(char** vendor, char** renderer);
QOR_EXPORT void GetGraphicCardDriver(unsigned short* const name);
QOR_EXPORT double AOIGetInfoNumber(unsigned key);
QOR_EXPORT char* AOIGetInfoString(unsigned key);
QOR_EXPORT void AOISetProperty(unsigned key, unsigned size, void* value);
// Above 0 the recording may leave geometry to the storage of the graphics device.
QOR_EXPORT long long DrawMenb(int feature);
QOR_EXPORT HRESULT InitializeRenderEngine();  // E_FAIL

// Limits; zeros without a driver.
QOR_EXPORT void GetMaxPBufferSize(int& width, int& height);
QOR_EXPORT void GetMaxTextureSize(unsigned* size);
QOR_EXPORT void GetMaxViewportSize(unsigned* width, unsigned* height);
QOR_EXPORT void GetSoftMaxViewportSize(unsigned* width, unsigned* height);
QOR_EXPORT void GetRGBASize(unsigned* red, unsigned* green, unsigned* blue, unsigned* alpha);
QOR_EXPORT void GetMaxPointSize(unsigned* size);
QOR_EXPORT void GetGPUMemoryInformation(unsigned* maximum, unsigned* current);
QOR_EXPORT void GetTextPixelDimension(const QORUnicodeString& text, int font, float& width, float& height,
                                      float& ascent, float& descent, const int& option);
QOR_EXPORT void GetTextPixelDimension(const QORUnicodeString& text, int font, float& width, float& height,
                                      const unsigned char& option);

// Objects that the caller owns.
QOR_EXPORT IVisCPUBufferPool* CreateCPUBufferPool();
QOR_EXPORT VisComputeManager* CreateComputeManager();
QOR_EXPORT VisSparseManager* CreateSparseManager();
QOR_EXPORT QORIShader* CreateKVFX0Effect();
QOR_EXPORT VisGPUIDManager* CreateGPUIDManager();
QOR_EXPORT QORIPhysicalMaterial* CreatePhysicalMaterial(QORPhysicalMaterialHolder* holder);
QOR_EXPORT VisTextureFactoryImpl* CreateTextureFactory();
QOR_EXPORT QORVisuContextFactory* DriverCreateVisuContextFactory();
QOR_EXPORT vICharacterFont* GetGlobalCharacterFont();
QOR_EXPORT VisMaterialBuilder* GetVisMaterialBuilder(const VisMaterialModelVersion::TypeDesc& model);
// Held while an effect is made, as long as files are read on several threads.
QOR_EXPORT extern QORMutex s_MutexForCreateKVFX0Effect;

// Images and buffers.
QOR_EXPORT int UncompressDXTNPixelImage(const QORPixelImage* image, QORPixelImage*& result);
QOR_EXPORT int LoadShaderTexture(const char* name, void* target);
QOR_EXPORT int LoadShaderTextureFile(const char* path, void* target);
QOR_EXPORT void CreateRawBuffer(l_VisRawBuffer& buffer);
QOR_EXPORT void* MapRawBuffer(const l_VisRawBuffer& buffer);
QOR_EXPORT void UnmapRawBuffer(const l_VisRawBuffer& buffer);

// Messages to the driver: frames, and objects that are about to go.
QOR_EXPORT void PrepareNewFrame(list<QORGraphicWindow>& windows);
QOR_EXPORT void NotifyNewFrame(list<QORGraphicWindow>& windows);
QOR_EXPORT void DeleteDLTexture(int texture);
QOR_EXPORT void DeleteRenderData(void* data);
QOR_EXPORT void DeleteRenderAllData(unsigned long long* ids, unsigned count);
QOR_EXPORT void RemoveTextureImage(const QORTexturePixelImage* image);
QOR_EXPORT void RemoveVisMaterial(const VisMaterial* material);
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

// Cuts the area within closed contours into triangles (kind 4), strips (5) and fans (6). `points` holds 2
// floats a point, contour after contour; where contours cross it is replaced by a longer array. The indices
// start at 1 and lie back to back; all arrays come from malloc and go to the caller. `total` is the number of
// points plus 1. Mode 2 fills by the winding number, others by the even-odd rule. Without a driver the
// outputs stay as they are.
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

// Loads the driver before it is needed.
QOR_EXPORT void ForceLoadOpenGL();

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
