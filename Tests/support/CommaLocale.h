#pragma once

#include <locale.h>

// While it lives, this thread writes and reads numbers with a decimal comma, as many users' locales do.
// Needs no locale to be installed.
class CommaLocale {
 public:
  CommaLocale();
  ~CommaLocale();
  CommaLocale(const CommaLocale&) = delete;
  CommaLocale& operator=(const CommaLocale&) = delete;

 private:
  locale_t _former;
  locale_t _comma;
};
