#pragma once

// Types of the render engine and of the application side that the library passes on without looking inside.

class IVisCPUBufferPool;
class QORFrameManager;
class QORGraphicWindow;
class QORGraphicWindowAux;
class QORIndicator;
class QORManipulator;
class QORViewer;
class QORVisuController;
class QORVizViewer;
class VisComputeManager;
class VisGPGPUProgram;
class VisMaterialBuilder;
class VisSparseManager;
struct VisSyncedCaptureDescription;

namespace OpenGLSharing {
struct SyncCallback;
}
namespace VulkanSharing {
struct MemoryObject;
struct TimelineSemaphore;
}  // namespace VulkanSharing

// Device, rendering context and window of the platform.
using HDC = struct HDC__*;
using HGLRC = struct HGLRC__*;
using HWND = struct HWND__*;

// What the layers of a streamed point cloud hold, as its files number it.
namespace oocpc::visu {
enum Layout : int { LayoutPosition = 0, LayoutColor = 1, LayoutFloat = 2, LayoutFloat2 = 3 };
// 0 and 6 are taken as they are.
enum Type : int { TypeInt8 = 1, TypeInt16 = 2, TypeInt32 = 3, TypeInt32Alternative = 5, TypeDouble = 7 };
}  // namespace oocpc::visu
