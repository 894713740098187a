// What many tests need; see the headers beside this file.
