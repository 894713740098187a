#pragma once

#include <cstdint>

#include "System/QORExport.h"

// Reporters of conditions that should hold but need not stop the process. They report, answer false and
// return: the caller goes on as it sees fit. All texts are data, never formats.
[[gnu::cold]] QOR_EXPORT bool Check_TRUE_Failed__(const char* expression, const char* sourceFile,
                                                  int32_t line, const char* message = nullptr);
[[gnu::cold]] QOR_EXPORT bool Check_Pointer_Failed__(const char* name, const char* sourceFile, int32_t line,
                                                     const char* message = nullptr);
[[gnu::cold]] QOR_EXPORT bool CheckFailure__(const char* text, const char* sourceFile, int32_t line,
                                             const char* detail = nullptr);
// Takes a ready message: "ExpressionCheck:" and the expression.
[[gnu::cold]] QOR_EXPORT bool QORSysCheckFailure(const char* message, const char* sourceFile, int32_t line);

// Both yield whether the condition holds and evaluate it once; a message may follow:
//   if (!QORCheckPointer(material)) return E_INVALIDARG;
#define QORCheckTrue(expression, ...) \
  (static_cast<bool>(expression) ||   \
   Check_TRUE_Failed__(#expression, __FILE__, __LINE__ __VA_OPT__(, ) __VA_ARGS__))
#define QORCheckPointer(pointer, ...) \
  ((pointer) != nullptr || Check_Pointer_Failed__(#pointer, __FILE__, __LINE__ __VA_OPT__(, ) __VA_ARGS__))
