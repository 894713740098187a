/*
 * Registers each absent component's class as a code extension of the component name it stands for,
 * and gives them one common CreateInstance.
 */
#include "startup/QORAbsentComponents.h"

QORImplementClass(Xo_Model_CommentPageCodeExt, QORBaseUnknown, QORMetaClass::CodeExtension,
                  "Xo_Model_CommentPage");
QORImplementClass(Xo_Model_LnFCodeExt, QORBaseUnknown, QORMetaClass::CodeExtension, "Xo_Model_LnF");
QORImplementClass(Xu_KwoCodeExt, QORBaseUnknown, QORMetaClass::CodeExtension, "Xu_Kwo");
QORImplementClass(XoXu_LmvCodeExt, QORBaseUnknown, QORMetaClass::CodeExtension, "XoXu_Lmv");
QORImplementClass(VoxelsCodeExt, QORBaseUnknown, QORMetaClass::CodeExtension, "Voxels");

// The result is set to null although the call fails, so that the caller isn't left with an old
// pointer.
HRESULT QORAbsentComponentExt::CreateInstance(void** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  return E_NOTIMPL;
}
