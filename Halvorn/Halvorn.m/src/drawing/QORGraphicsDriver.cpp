/*
 * Forwards calls to a graphics driver in a shared library that is chosen at run time. A forwarder
 * looks its entry up by name through FindEntry, which keeps the address for later calls, and falls
 * back on a neutral result such as null, zero or E_FAIL when there is no entry.
 * DriverSelectLibrary picks the library from the environment and the batch mode. A few functions
 * look their entry up anew on each call, and tessellation can turn to a library of its own. The
 * rest works without a driver: polling physical memory, the time and two replaceable release
 * functions.
 */
#include "drawing/QORGraphicsDriver.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <strings.h>
#include <type_traits>

#include "System/QORCheck.h"
#include "System/QORError.h"
#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "System/QORMutex.h"
#include "System/QORStackTrace.h"
#include "System/QORSysHost.h"
#include "System/QORSysProcess.h"
#include "System/QORThrLibraryManager.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVizBaseCodeExtension.h"
#include "drawing/VisGpuMemoryStatus.h"
#include "support/QORSupport.h"
#include "textures/IVisTexturePtr.h"

namespace {

constexpr const char* EngineLibrary = "VisREBase";
constexpr const char* NoGraphicsLibrary = "QORVisNoGraphicalAPI";

// The tests run in order of precedence: detection beats batch mode, batch mode beats
// QORDLGBOUCHON, and QORVisBaseEnv is asked when none of these decides. With QORDLGBOUCHON=OUI the
// answer is NoGraphicsLibrary, since the comparison ignores case; a value such as 1 is passed
// over.
const char* ChooseLibrary() {
  if (QORGetEnv("QORDetectGraphicNeeded")) return "QORVisDetectGraphicNeeded";
  constexpr int WithoutDisplay = 2;
  if (QORSysGetBatchMode() == WithoutDisplay) return NoGraphicsLibrary;
  const char* const stub = QORGetEnv("QORDLGBOUCHON");
  if (stub && (strcasecmp(stub, "yes") == 0 || strcasecmp(stub, "oui") == 0)) return NoGraphicsLibrary;
  return QORVisBaseEnv::IsQORVisNoGraphicalAPI() ? NoGraphicsLibrary : EngineLibrary;
}

// The static is initialised once, also when several threads arrive together, so later changes of
// the environment don't alter that choice. The headless test stands outside it and runs on each
// call, and overrides the kept choice whenever it is true.
const char* DriverSelectLibrary() {
  static const char* const library = ChooseLibrary();
  return QORVisBaseEnv::IsQORVisHeadlessAPI() ? "QORVisHeadlessAPI" : library;
}

// A line for each entry that is looked up and its callers, when somebody wants to know who needs the driver.
void DriverDumpStack(const char* entry, const char* library) {
  // Read once, at the first lookup. An unset variable, or text in which atoi finds no number,
  // gives 0 and switches the dump off.
  static const int depth = [] {
    const char* const value = QORGetEnv("DriverDumpStackDepth");
    return value ? std::atoi(value) : 0;
  }();
  if (depth == 0) return;
  std::printf(
      ">>> DriverDumpStack START ----------------------------------------- <<<  max depth stack : %d\n",
      depth);
  std::printf(" LoadMethod FctName : %s library : %s\n", entry, library);
  const QORStackTrace trace;
  char frame[16384];
  // Frames 0 to 2 are left out, and the end is cut by two as well: with 20 frames and a depth of
  // 10 the loop prints frames 3 to 8. A depth from 1 to 4 prints the frame lines of none, just the
  // heading and the closing line.
  for (int i = 3; i <= std::min(trace.GetFrameCount(), depth) - 2; ++i) {
    trace.GetFrame(i, frame, sizeof(frame));
    std::printf(" + %s\n", frame);
  }
  std::printf(">>> DriverDumpStack END ------------------------------------------- <<< \n");
  // Flushed at once, so that the dump isn't lost in the buffer if the process dies in the driver
  // call that follows.
  std::fflush(stdout);
}

// Only the engine library has a fallback: an entry that it doesn't give is taken from
// NoGraphicsLibrary. The headless and the detection library have to provide the entry themselves.
// The dump names the library chosen first, even when the fallback gave the address.
void* DriverResolveFunction(const char* name) {
  const char* const library = DriverSelectLibrary();
  void* entry = QORThrLibraryManager::GetFunctionAddress(library, name);
  if (!entry && std::strcmp(library, EngineLibrary) == 0)
    entry = QORThrLibraryManager::GetFunctionAddress(NoGraphicsLibrary, name);
  DriverDumpStack(name, library);
  return entry;
}

// What was looked up stays. Without a driver it doesn't: the process may only have been short of files.
void* FindEntry(std::atomic<void*>& known, const char* name) {
  // Its address marks an entry as absent. No function can share it, so known has three states:
  // null while nothing is settled, &missing for an absent entry, and otherwise the entry itself.
  static constinit char missing = 0;
  void* entry = known;
  if (!entry) {
    entry = DriverResolveFunction(name);
    // Absence is kept only when the library itself loads, because another lookup would then find
    // no more. If Load fails, null is stored and the next call tries again.
    if (!entry && QORThrLibraryManager::Load(DriverSelectLibrary())) entry = &missing;
    // Two threads may both get here for the same name. Each stores what it found, and the atomic
    // keeps a reader from seeing half a pointer, so no lock is needed.
    known = entry;
  }
  return entry == &missing ? nullptr : entry;
}

}  // namespace

// Constant initialised, so CreateKVFX0Effect can lock it even while other static objects are still
// being constructed.
constinit QORMutex s_MutexForCreateKVFX0Effect;

// Its type is that of the function given.
#define QORFindEntry(Type, name)                       \
  static constinit std::atomic<void*> known = nullptr; \
  const auto entry = reinterpret_cast<std::add_pointer_t<Type>>(FindEntry(known, name))
// Returns from the function that uses it. Each use has its own static address, because
// QORFindEntry is expanded in place. decltype needs a name that stands for one function, so
// overloaded functions spell out the type and use QORFindEntry directly. The block keeps known and
// entry local and makes the macro a single statement.
#define QORCallDriver(function, name, missing, ...) \
  do {                                              \
    QORFindEntry(decltype(function), name);         \
    return entry ? entry(__VA_ARGS__) : missing;    \
  } while (false)
// For functions without a result. When there is no entry, output arguments keep the values they
// had, which is why several functions below set theirs to zero first.
#define QORTellDriver(function, name, ...)  \
  do {                                      \
    QORFindEntry(decltype(function), name); \
    if (entry) entry(__VA_ARGS__);          \
  } while (false)

// The signature assumed for the entry is that of this declaration. Changing a parameter here, or
// in the other forwarders, changes how the driver is called, and the cast hides a mismatch from
// the compiler.
QORSupport* createGPUSupport(QORSupport* support, IVisTexturePtr& target, unsigned layer, void* context) {
  QORCallDriver(createGPUSupport, "Driver_CreateGPUSupport", nullptr, support, target, layer, context);
}
QORSupport* createGPUVolatilSupport(QORSupport* support, IVisTexturePtr& target, unsigned layer,
                                    void* context) {
  QORCallDriver(createGPUVolatilSupport, "Driver_CreateGPUVolatilSupport", nullptr, support, target, layer,
                context);
}
int retargetGPUSupport(QORSupport* support, IVisTexturePtr& target, unsigned layer) {
  QORCallDriver(retargetGPUSupport, "Driver_RetargetGPUSupport", 0, support, target, layer);
}
QORGraphicWindow* createSlaveGraphicWindow(int width, int height, const QORGraphicWindow* master) {
  QORCallDriver(createSlaveGraphicWindow, "Driver_CreateSlaveGraphicWindow", nullptr, width, height, master);
}
QORGraphicWindowAux* createGraphicWindowAux(const QORSupport& support, char* name, int x, int y, int width,
                                            int height) {
  QORCallDriver(createGraphicWindowAux, "Driver_CreateGraphicWindowAux", nullptr, support, name, x, y, width,
                height);
}
int attachVisuTextureToGW(QORGraphicWindow* window, QORVisuTexture* texture, unsigned option) {
  QORCallDriver(attachVisuTextureToGW, "Driver_AttachVisuTextureToGW", 0, window, texture, option);
}
// Without an entry window keeps what the caller put in, so a caller that wants to notice this has
// to set it beforehand.
void GetInnerHWND(unsigned index, void*& window) {
  QORTellDriver(GetInnerHWND, "Driver_GetInnerHWND", index, window);
}
VisSyncedCaptureDescription* enablePixelStreaming(QORSupport* support, HGLRC context,
                                                  unsigned* const textures) {
  QORCallDriver(enablePixelStreaming, "Driver_EnablePixelStreaming", nullptr, support, context, textures);
}
void disablePixelStreaming(QORSupport* support, VisSyncedCaptureDescription* description) {
  QORTellDriver(disablePixelStreaming, "Driver_DisablePixelStreaming", support, description);
}
void SparseActivation(QORSupport& support, bool on) {
  QORTellDriver(SparseActivation, "Driver_SparseActivation", support, on);
}
void LogZModeActivation(QORSupport& support, bool on) {
  QORTellDriver(LogZModeActivation, "Driver_LogZModeActivation", support, on);
}
void SetVideoMemoryUnloading(bool on) {
  QORTellDriver(SetVideoMemoryUnloading, "Driver_SetVideoMemoryUnloading", on);
}
// The fallback is a value-initialised result, not an error.
GraphicAcceleration GetGraphicAcceleration(unsigned kind) {
  QORCallDriver(GetGraphicAcceleration, "Driver_GetGraphicAcceleration", GraphicAcceleration{}, kind);
}
unsigned GetNonPowerOfTwoSupport() {
  QORCallDriver(GetNonPowerOfTwoSupport, "Driver_GetNonPowerOfTwoSupport", 0);
}
unsigned GetPBufferSupport() {
  QORCallDriver(GetPBufferSupport, "Driver_GetPBufferSupport", 0);
}
unsigned short GetTextureRectangleAbilityFlag() {
  QORCallDriver(GetTextureRectangleAbilityFlag, "Driver_GetTextureRectangleAbilityFlag", 0);
}
unsigned short GetShadowMappingAbilityFlag(QORVisShadowVersion version) {
  QORCallDriver(GetShadowMappingAbilityFlag, "Driver_GetShadowMappingAbilityFlag", 0, version);
}
unsigned IsClippingSectionsSupported() {
  QORCallDriver(IsClippingSectionsSupported, "Driver_IsClippingSectionsSupported", 0);
}
bool IsAlgoSupported(const char* name) {
  QORCallDriver(IsAlgoSupported, "Driver_IsAlgoSupported", false, name);
}
bool IsGammaCorrectionAvailable() {
  QORCallDriver(IsGammaCorrectionAvailable, "Driver_IsGammaCorrectionAvailable", false);
}
// 0 means that the extension is absent or that there is no driver to ask. IsDepthPeelingPossible
// relies on both counting as no.
unsigned short IsOpenGLExtensionPresent(const char* extension) {
  QORCallDriver(IsOpenGLExtensionPresent, "Driver_IsOpenGLExtensionPresent", 0, extension);
}
unsigned short IsInitWithOSMesa() {
  QORCallDriver(IsInitWithOSMesa, "Driver_IsInitWithOSMesa", 0);
}
unsigned short IsOSMesaMode() {
  QORCallDriver(IsOSMesaMode, "Driver_IsOSMesaMode", 0);
}
void UseOSMesaMode() {
  QORTellDriver(UseOSMesaMode, "Driver_UseOSMesaMode");
}
// A missing entry gives -1 here, not the 0 that the neighbouring queries use, so it can be told
// from a state of 0.
int GetLinkedGPUState() {
  QORCallDriver(GetLinkedGPUState, "Driver_GetLinkedGPUState", -1);
}
// Null without an entry, so the result has to be checked before it is used as a string.
const char* GetVendor() {
  QORCallDriver(GetVendor, "Driver_GetOGLVendor", nullptr);
}
double AOIGetInfoNumber(unsigned key) {
  QORCallDriver(AOIGetInfoNumber, "Driver_AOIGetInfoNumber", 0, key);
}
char* AOIGetInfoString(unsigned key) {
  QORCallDriver(AOIGetInfoString, "Driver_AOIGetInfoString", nullptr, key);
}
void AOISetProperty(unsigned key, unsigned size, void* value) {
  QORTellDriver(AOISetProperty, "Driver_AOISetProperty", key, size, value);
}
long long DrawMenb(int feature) {
  QORCallDriver(DrawMenb, "Driver_DrawMenb", 0, feature);
}
// E_FAIL lets a caller that tests with FAILED treat a missing driver like an initialisation that
// went wrong.
HRESULT InitializeRenderEngine() {
  QORCallDriver(InitializeRenderEngine, "Driver_InitializeRenderEngine", E_FAIL);
}
void GetMaxPBufferSize(int& width, int& height) {
  // The function has no result to report a missing driver with; a size of 0 by 0 does it instead.
  width = height = 0;
  QORTellDriver(GetMaxPBufferSize, "Driver_GetMaxPBufferSize", width, height);
}
// The pointer is written before the lookup, so it has to be valid even when there is no driver.
// The size queries below that take pointers ask the same of their callers, except GetMaxPointSize
// and GetGPUMemoryInformation, which check theirs first.
void GetMaxTextureSize(unsigned* size) {
  *size = 0;
  QORTellDriver(GetMaxTextureSize, "Driver_GetMaxTextureSize", size);
}
void GetMaxViewportSize(unsigned* width, unsigned* height) {
  *width = *height = 0;
  QORTellDriver(GetMaxViewportSize, "Driver_GetMaxViewportSize", width, height);
}
void GetSoftMaxViewportSize(unsigned* width, unsigned* height) {
  *width = *height = 0;
  QORTellDriver(GetSoftMaxViewportSize, "Driver_GetSoftMaxViewportSize", width, height);
}
void GetRGBASize(unsigned* red, unsigned* green, unsigned* blue, unsigned* alpha) {
  *red = *green = *blue = *alpha = 0;
  QORTellDriver(GetRGBASize, "Driver_GetRGBASize", red, green, blue, alpha);
}
IVisCPUBufferPool* CreateCPUBufferPool() {
  QORCallDriver(CreateCPUBufferPool, "Driver_CreateCPUBufferPool", nullptr);
}
VisComputeManager* CreateComputeManager() {
  QORCallDriver(CreateComputeManager, "Driver_CreateComputeManager", nullptr);
}
VisSparseManager* CreateSparseManager() {
  QORCallDriver(CreateSparseManager, "Driver_CreateSparseManager", nullptr);
}
QORIShader* CreateKVFX0Effect() {
  // Deferred, because the lock is wanted only when the multi-process extension is on. It is
  // declared outside the block of the macro and so stays held through both the lookup and the
  // driver's call, until the function returns.
  std::unique_lock lock(s_MutexForCreateKVFX0Effect, std::defer_lock);
  if (QORVizBaseCodeExtension::GetCodeExtensionUseMultiPro()) lock.lock();
  QORCallDriver(CreateKVFX0Effect, "Driver_CreateKVFX0Effect", nullptr);
}
VisGPUIDManager* CreateGPUIDManager() {
  QORCallDriver(CreateGPUIDManager, "Driver_CreateGPUIDManager", nullptr);
}
QORIPhysicalMaterial* CreatePhysicalMaterial(QORPhysicalMaterialHolder* holder) {
  QORCallDriver(CreatePhysicalMaterial, "Driver_CreatePhysicalMaterial", nullptr, holder);
}
VisTextureFactoryImpl* CreateTextureFactory() {
  QORCallDriver(CreateTextureFactory, "Driver_CreateTextureFactory", nullptr);
}
QORVisuContextFactory* DriverCreateVisuContextFactory() {
  QORCallDriver(DriverCreateVisuContextFactory, "Driver_SpecificCreateVisuContextFactory", nullptr);
}
vICharacterFont* GetGlobalCharacterFont() {
  QORCallDriver(GetGlobalCharacterFont, "Driver_GetGlobalCharacterFont", nullptr);
}
VisMaterialBuilder* GetVisMaterialBuilder(const VisMaterialModelVersion::TypeDesc& model) {
  QORCallDriver(GetVisMaterialBuilder, "Driver_GetMaterialBuilder", nullptr, model);
}
int LoadShaderTexture(const char* name, void* target) {
  QORCallDriver(LoadShaderTexture, "Driver_LoadShaderTexture", 0, name, target);
}
int LoadShaderTextureFile(const char* path, void* target) {
  QORCallDriver(LoadShaderTextureFile, "Driver_LoadShaderTextureFile", 0, path, target);
}
void CreateRawBuffer(l_VisRawBuffer& buffer) {
  QORTellDriver(CreateRawBuffer, "Driver_CreateRawBuffer", buffer);
}
// Null when there is no entry, so the result needs a test before anything is written through it.
void* MapRawBuffer(const l_VisRawBuffer& buffer) {
  QORCallDriver(MapRawBuffer, "Driver_MapBuffer", nullptr, buffer);
}
void UnmapRawBuffer(const l_VisRawBuffer& buffer) {
  QORTellDriver(UnmapRawBuffer, "Driver_UnmapBuffer", buffer);
}
void PrepareNewFrame(list<QORGraphicWindow>& windows) {
  QORTellDriver(PrepareNewFrame, "Driver_PrepareNewFrame", windows);
}
void NotifyNewFrame(list<QORGraphicWindow>& windows) {
  QORTellDriver(NotifyNewFrame, "Driver_NotifyNewFrame", windows);
}
void DeleteDLTexture(int texture) {
  QORTellDriver(DeleteDLTexture, "Driver_DeleteDLTexture", texture);
}
void DeleteRenderData(void* data) {
  QORTellDriver(DeleteRenderData, "Driver_DeleteRenderData", data);
}
void DeleteRenderAllData(unsigned long long* ids, unsigned count) {
  QORTellDriver(DeleteRenderAllData, "Driver_DeleteRenderAllData", ids, count);
}
void RemoveTextureImage(const QORTexturePixelImage* image) {
  QORTellDriver(RemoveTextureImage, "Driver_RemoveTextureImage", image);
}
void RemoveVisMaterial(const VisMaterial* material) {
  QORTellDriver(RemoveVisMaterial, "Driver_RemoveVisMaterial", material);
}
void ApiMarker(const char* text) {
  QORTellDriver(ApiMarker, "Driver_ApiMarker", text);
}
// Without a driver this and the registration give null handles, and the other calls of the group
// that return a flag give 0.
void* DXGLOpenDeviceNV(void* device) {
  QORCallDriver(DXGLOpenDeviceNV, "Driver_DXGLOpenDeviceNV", nullptr, device);
}
unsigned char DXGLCloseDeviceNV(void* device) {
  QORCallDriver(DXGLCloseDeviceNV, "Driver_DXGLCloseDeviceNV", 0, device);
}
void* DXGLRegisterObjectNV(void* device, void* resource, unsigned name, int type, int access) {
  QORCallDriver(DXGLRegisterObjectNV, "Driver_DXGLRegisterObjectNV", nullptr, device, resource, name, type,
                access);
}
unsigned char DXGLUnregisterObjectNV(void* device, void* object) {
  QORCallDriver(DXGLUnregisterObjectNV, "Driver_DXGLUnregisterObjectNV", 0, device, object);
}
unsigned char DXGLLockObjectsNV(void* device, unsigned count, void** objects) {
  QORCallDriver(DXGLLockObjectsNV, "Driver_DXGLLockObjectsNV", 0, device, count, objects);
}
unsigned char DXGLUnlockObjectsNV(void* device, unsigned count, void** objects) {
  QORCallDriver(DXGLUnlockObjectsNV, "Driver_DXGLUnlockObjectsNV", 0, device, count, objects);
}
unsigned char DXGLSetResourceShareHandleNV(void* resource, void* handle) {
  QORCallDriver(DXGLSetResourceShareHandleNV, "Driver_DXGLSetResourceShareHandleNV", 0, resource, handle);
}
unsigned DXGLGenTexture() {
  QORCallDriver(DXGLGenTexture, "Driver_DXGLGenTexture", 0);
}
unsigned DXGLGetAvailableInteropVersion() {
  QORCallDriver(DXGLGetAvailableInteropVersion, "Driver_DXGLGetAvailableInteropVersion", 0);
}

// Supports and windows, where functions of one name differ.

QORSupport* createSupport(QORSupport* support, QORPixelImage* image, void* context, int flag) {
  constexpr bool searchAgain = true;
  // The address returned here is dropped; the lookup below decides. With searchAgain set, this
  // request goes to the library manager on each call, even when the entry is already stored.
  QORThrLibraryManager::GetFunctionAddress(DriverSelectLibrary(), "Driver_CreateSupport", searchAgain);
  QORFindEntry(QORSupport * (QORSupport*, QORPixelImage*, void*, int), "Driver_CreateSupport");
  if (entry) return entry(support, image, context, flag);
  // This is where a missing driver gets reported, with the path made of the library directory,
  // /lib, the name and .so. The string is a temporary that lives until the call ends, so its c_str
  // is valid for the report.
  CheckFailure__("The graphics driver can't be loaded", __FILE__, __LINE__,
                 (QORGetLibraryDirectory() + "/lib" + DriverSelectLibrary() + ".so").c_str());
  return nullptr;
}
QORSupport* createSupport(QORSupport* support, QORPixelImage* image, void* context) {
  return createSupport(support, image, context, 1);
}
// A null support is answered here and doesn't reach the driver. The longer versions pass it on.
QORSupport* createSupport(QORSupport* support, QORPixelImage* image) {
  return support ? createSupport(support, image, nullptr, 1) : nullptr;
}
// Has an entry of its own, and a missing one gives null without the report of the version for
// pixel images.
QORSupport* createSupport(QORSupport* support, HDC device) {
  QORFindEntry(QORSupport * (QORSupport*, HDC), "Driver_CreateSupportDC");
  return entry ? entry(support, device) : nullptr;
}

QORSupport* createHardOcclusionSupport(QORSupport* support, float* box, QORViewpoint* viewpoint,
                                       void* context) {
  QORFindEntry(QORSupport * (QORSupport*, float*, QORViewpoint*, void*), "Driver_CreateHardOcclusionSupport");
  return entry ? entry(support, box, viewpoint, context) : nullptr;
}
// Checks its pointers before it goes on with a null context. The version with a context hands them
// to the driver as they are.
QORSupport* createHardOcclusionSupport(QORSupport* support, float* box, QORViewpoint* viewpoint) {
  return support && box && viewpoint ? createHardOcclusionSupport(support, box, viewpoint, nullptr) : nullptr;
}

QORGraphicWindow* createGraphicWindow(int width, int height, int option) {
  QORFindEntry(QORGraphicWindow * (int, int, int), "Driver_CreateGraphicWindow");
  return entry ? entry(width, height, option) : nullptr;
}
QORGraphicWindow* createGraphicWindow(int width, int height) {
  return createGraphicWindow(width, height, 0);
}

// Creating a support makes the driver's library load, and that is all this is for: the driver's
// support is released as soon as it exists.
void ForceLoadOpenGL() {
  constexpr int Size = 10;
  QORSupport* const support = new QORSupport(Size, Size, nullptr);
  try {
    if (QORSupport* const driverSupport = createSupport(support, nullptr, nullptr, 1))
      driverSupport->Release();
  } catch (const QORError_var&) {
    // Whoever needs the driver will hear of it.
  }
  // Stands after the handler, so the temporary support is released after a caught error as well.
  support->Release();
}

// Entries that are looked up in a way of their own: they may come with a library that is loaded later.

HRESULT GetSharedContext(HGLRC& context) {
  // Looked up on each call. FindEntry would keep an absence once the library is loaded, and an
  // entry that came later would go unnoticed.
  const auto entry = reinterpret_cast<HRESULT (*)(HGLRC&)>(
      QORThrLibraryManager::GetFunctionAddress(DriverSelectLibrary(), "Driver_GetSharedContext"));
  return entry ? entry(context) : E_FAIL;
}

// name needs room for at least four elements, since four zeros are written when there is no real
// graphics driver to describe.
void GetGraphicCardDriver(unsigned short* const name) {
  if (QORVisBaseEnv::IsQORVisNoGraphicalAPI() || QORVisBaseEnv::IsQORVisHeadlessAPI()) {
    std::fill_n(name, 4, 0);
    return;
  }
  // Asks the engine library by name instead of the one that DriverSelectLibrary would choose, so
  // the fallback of DriverResolveFunction isn't used either.
  const auto entry = reinterpret_cast<void (*)(unsigned short*)>(
      QORThrLibraryManager::GetFunctionAddress(EngineLibrary, "Driver_GetGraphicCardDriver"));
  if (entry) entry(name);
}

void GetOpenGLVendorAndRenderer(char** vendor, char** renderer) {
  // An array and not a literal, because the outputs are pointers to writable characters. Both
  // outputs point to this same static storage, which the caller must not free.
  static char headless[] = "headless";
  // Both outputs stay untouched here, so callers have to set them before the call.
  if (QORVisBaseEnv::IsQORVisNoGraphicalAPI()) return;
  if (QORVisBaseEnv::IsQORVisHeadlessAPI()) {
    *vendor = *renderer = headless;
    return;
  }
  const auto entry = reinterpret_cast<void (*)(char**, char**)>(
      QORThrLibraryManager::GetFunctionAddress(EngineLibrary, "Driver_GetOpenGLVendorAndRenderer"));
  if (entry) entry(vendor, renderer);
}

// Queries that check or convert.

bool IsFeatureSupported(const char* name) {
  // The driver's entry returns a number, not a bool, so its type is spelled out: taking the type
  // of this function would give the wrong return type.
  QORFindEntry(unsigned short(const char*), "Driver_IsFeatureSupported");
  return entry && entry(name) != 0;
}

// One absent extension is enough for 0, and so is a setting of zero transparency layers. Without a
// driver the first extension already fails.
int IsDepthPeelingPossible() {
  for (const char* const extension :
       {"GL_ARB_fragment_program_shadow", "GL_ARB_depth_texture", "GL_ARB_shadow", "GL_EXT_shadow_funcs",
        "GL_ARB_texture_rectangle", "GL_ARB_texture_compression", "GL_ARB_multitexture"})
    if (!IsOpenGLExtensionPresent(extension)) return 0;
  return QORVisBaseEnv::NumTransparencyLayers() != 0;
}

namespace {

// A pointer that isn't null ends the expression at once, so nothing is reported for it.
bool CheckOutput(const void* output, const char* name, const char* message) {
  return output || Check_Pointer_Failed__(name, __FILE__, __LINE__, message);
}

}  // namespace

void GetMaxPointSize(unsigned* size) {
  if (!CheckOutput(size, "oMaxPointSize", "oMaxPointSize must not be NULL")) return;
  *size = 0;
  QORTellDriver(GetMaxPointSize, "Driver_GetMaxPointSize", size);
}

// Both pointers are checked before either is written. The first null one is reported under its
// name, and the second check is then not reached.
void GetGPUMemoryInformation(unsigned* maximum, unsigned* current) {
  if (!CheckOutput(maximum, "oMaxMemoryAvailable", "oMaxMemoryAvailable must not be NULL") ||
      !CheckOutput(current, "oCurMemoryAvailable", "oCurMemoryAvailable must not be NULL"))
    return;
  *maximum = *current = 0;
  QORTellDriver(GetGPUMemoryInformation, "Driver_GetGPUMemoryInformation", maximum, current);
}

void GetTextPixelDimension(const QORUnicodeString& text, int font, float& width, float& height, float& ascent,
                           float& descent, const int& option) {
  // Set before the lookup, so that text measures zero when no driver can measure it.
  width = height = ascent = descent = 0;
  QORFindEntry(void(const QORUnicodeString&, int, float&, float&, float&, float&, const int&),
               "Driver_GetTextPixelDimension");
  if (entry) entry(text, font, width, height, ascent, descent, option);
}
void GetTextPixelDimension(const QORUnicodeString& text, int font, float& width, float& height,
                           const unsigned char& option) {
  float ascent, descent;
  // The driver takes the option by reference to an int. This named copy widens the byte once, and
  // ascent and descent are measured but dropped.
  const int wideOption = option;
  GetTextPixelDimension(text, font, width, height, ascent, descent, wideOption);
}

int UncompressDXTNPixelImage(const QORPixelImage* image, QORPixelImage*& result) {
  // Cleared first, so that without a driver the caller gets null along with the 0 and no stale
  // pointer.
  result = nullptr;
  QORCallDriver(UncompressDXTNPixelImage, "Driver_UncompressDXTNPixelImage", 0, image, result);
}

// A static member, so its type is that of a plain function and fits the macro. The status comes
// back by value, and a default one stands in for a missing entry.
VisGpuMemoryPerDev VisGpuMemoryPerDev::GetStatus() {
  QORCallDriver(VisGpuMemoryPerDev::GetStatus, "Driver_GetVRAMStatus", VisGpuMemoryPerDev());
}
VisGpuMemoryStatus VisGpuMemoryStatus::GetStatus(unsigned device) {
  QORCallDriver(VisGpuMemoryStatus::GetStatus, "Driver_GetVRAMStatusForDev", VisGpuMemoryStatus(), device);
}

// Tessellation. The driver takes the mode last.

namespace {

using TesselationEntry = void(float**, int, const int*, int*, int**, int**, int**, long long*, int);

// The driver's own entry comes first. If it is absent, the library QORVisTesselation is asked when
// the variable of that name is set or the tessellation mode is off; otherwise the driver's library
// is asked once more. That second lookup isn't stored and is repeated on each call.
TesselationEntry* FindTesselation() {
  constexpr const char* Name = "Driver_Tesselation";
  QORFindEntry(TesselationEntry, "Driver_Tesselation");
  if (entry) return entry;
  // Only the presence of the variable counts, not its value, and it is read once.
  static const bool isLibraryNamed = QORGetEnv("QORVisTesselation") != nullptr;
  const bool isInDriver = QORVisBaseEnv::IsTessalationMode() && !isLibraryNamed;
  return reinterpret_cast<TesselationEntry*>(QORThrLibraryManager::GetFunctionAddress(
      isInDriver ? DriverSelectLibrary() : "QORVisTesselation", Name));
}

}  // namespace

// The last two parameters change places on the way to the entry, which takes total before mode.
// Without an entry the outputs stay as the caller left them.
void TesselationOpt(float** points, int contourCount, const int* counts, int* primitiveCount, int** sizes,
                    int** kinds, int** indices, int mode, long long* total) {
  if (TesselationEntry* const entry = FindTesselation())
    entry(points, contourCount, counts, primitiveCount, sizes, kinds, indices, total, mode);
}
void TesselationOpt(float** points, int contourCount, const int* counts, int* primitiveCount, int** sizes,
                    int** kinds, int** indices, int mode) {
  // The entry is handed a valid pointer for the total even though this version has no use for the
  // number.
  long long total = 0;
  TesselationOpt(points, contourCount, counts, primitiveCount, sizes, kinds, indices, mode, &total);
}
// Uses the driver's entry alone. Unlike TesselationOpt it doesn't turn to another library, so a
// missing entry leaves the outputs untouched.
void SoftTesselation(float** points, int contourCount, const int* counts, int* primitiveCount, int** sizes,
                     int** kinds, int** indices, int mode, long long* total) {
  QORFindEntry(TesselationEntry, "Driver_Tesselation");
  if (entry) entry(points, contourCount, counts, primitiveCount, sizes, kinds, indices, total, mode);
}
// The unnamed third parameter is ignored, and the mode is fixed at 0.
void Tesselation(float** points, int contourCount, const int*, const int* counts, int* primitiveCount,
                 int** sizes, int** kinds, int** indices, long long* total) {
  TesselationOpt(points, contourCount, counts, primitiveCount, sizes, kinds, indices, 0, total);
}
void Tesselation(float** points, int contourCount, const int*, const int* counts, int* primitiveCount,
                 int** sizes, int** kinds, int** indices) {
  TesselationOpt(points, contourCount, counts, primitiveCount, sizes, kinds, indices, 0);
}

// The machine's memory, asked for less often the more there is.

namespace {

// The last reading and what CheckMem derived from it. All callers share one instance. total and
// available are as QORGetPhysicalMemory gives them, while used and peak are divided by 1024.
struct MemoryView {
  uint64_t total = 0;
  uint64_t available = 0;
  // How many calls of CheckMem may still answer from the kept level before a new reading.
  int callsLeft = 0;
  int level = 0;
  long long used = 0;
  long long peak = 0;

  // Refreshes total and available alone; level, used and peak follow only in CheckMem.
  void Read() { QORGetPhysicalMemory(total, available); }
};

constinit MemoryView memory;

}  // namespace

// Returns a level from 0, plenty, to 3, scarce, according to the share of memory that is
// available. The scarcer it is, the sooner the next reading comes, so that a quick decline is
// noticed while the usual call costs next to nothing.
int CheckMem() {
  if (memory.callsLeft > 0) {
    --memory.callsLeft;
    return memory.level;
  }
  memory.Read();
  memory.used = static_cast<long long>((memory.total - memory.available) / 1024);
  memory.peak = std::max(memory.peak, memory.used);
  // The bounds are strict, so exactly half available is level 1. With a total of 16000, 9000
  // available gives level 0 and 1000 calls without a reading, 6000 gives level 1 and 100 calls.
  if (memory.available > memory.total / 2) {
    memory.level = 0;
    memory.callsLeft = 1000;
  } else if (memory.available > memory.total / 4) {
    memory.level = 1;
    memory.callsLeft = 100;
  } else {
    // Both low levels are read again after 10 calls. With a total of 16000, 3000 available is
    // level 2, and 2000, exactly an eighth, is level 3.
    memory.level = memory.available > memory.total / 8 ? 2 : 3;
    memory.callsLeft = 10;
  }
  return memory.level;
}

long long CheckMemAvail() {
  // Doesn't touch callsLeft. While CheckMem still has calls left, the answer is its last reading;
  // once they are used up, each call here reads anew until CheckMem runs again.
  if (memory.callsLeft <= 0) memory.Read();
  return static_cast<long long>(memory.available);
}

// The memory in use on the whole machine at the last full CheckMem, divided by 1024. It is 0
// before the first one, and calling this doesn't trigger a reading.
long long GetProcSize() {
  return memory.used;
}
// The highest value of used that CheckMem has recorded. It doesn't go down, and peaks between two
// readings are missed.
long long GetMaxProcSize() {
  return memory.peak;
}

unsigned long long GetTimeInMilliseconds() {
  using namespace std::chrono;
  // Wall clock time, which jumps when the system clock is set. A difference of two results can
  // therefore come out wrong for measuring a duration.
  return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

namespace {

using FreeFunction = void (*)(void*);
// Null until HPWkst_InitFreeGP_Funcs is called; the release functions below then do nothing.
constinit FreeFunction freeEdge = nullptr;
constinit FreeFunction freeFace = nullptr;

}  // namespace

// Replaces both functions together, and a null for one turns its releases into calls without
// effect.
void HPWkst_InitFreeGP_Funcs(void (*edge)(void*), void (*face)(void*)) {
  freeEdge = edge;
  freeFace = face;
}
// Data passed in before a function is registered isn't kept for later, so registration has to come
// first.
void HPWkst_FreeGP_Edge(void* data) {
  if (freeEdge) freeEdge(data);
}
void HPWkst_FreeGP_Face(void* data) {
  if (freeFace) freeFace(data);
}
