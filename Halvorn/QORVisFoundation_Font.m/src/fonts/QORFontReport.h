#pragma once

class QORError;

// Writes both texts of an error on standard error.
void PrintFontError(const char* className, const QORError& error);
