// What the sanitizers read by themselves; TestSupport has every program link it.

// Fontconfig and the reference rasteriser keep parts of their configuration for good.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\nleak:libOSMesa\n";
}
// The search for leaks may misread where a library that was loaded at run time keeps its thread-local data,
// and crash. Without this reading it still finds them, as memory of the dynamic linker.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_options() {
  return "print_suppressions=0:intercept_tls_get_addr=0";
}

// The check for data races sees nothing of how libraries that are built without it order their threads: the
// reference rasteriser, Embree with its oneTBB, whose allocator also hands memory from one thread to another,
// GLib, which writes compound files, and the C library's time zones.
extern "C" __attribute__((visibility("default"))) const char* __tsan_default_suppressions() {
  return "race:libOSMesa\nrace:libembree\nrace:libtbb\nrace:ets_base\nrace:libglib\nrace:tzset_internal\n";
}
