#pragma once

// Marks a class or function that other libraries may use; every other symbol stays inside its library.
#define QOR_EXPORT __attribute__((visibility("default")))
