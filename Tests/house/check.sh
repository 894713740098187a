#!/usr/bin/env bash
# Every area is one folder and has a row in ARCHITECTURE.md, no header includes a higher layer, no name is lost that
# others rely on, and every source is laid out as clang-format would.   check.sh BUILD_FOLDER
set -euo pipefail
laid_out=$1/laid-out.txt  # the sums of the files that passed last time
cd "$(dirname "$0")/../.."

ls -d Platform/*/ Halvorn/*/src/*/ | awk -F/ '
  folder[$(NF - 1)]++ { print $0 ": another area has this name"; failed = 1 }
  END { exit failed }'
find Platform Halvorn -name '*.h' -o -name '*.cpp' | sort | xargs awk -F'[|`"/ ]+' '
  FILENAME == "ARCHITECTURE.md" {
    if ($0 !~ /^\| [a-z]+ \| `[A-Za-z]+` \| `/) next
    layer[$3] = ($2 in rank) ? rank[$2] : (rank[$2] = ++layers)
    module[$3] = $4
    next
  }
  FNR == 1 {
    area = path[split(FILENAME, path, "/") - 1]
    if (!index("/" FILENAME, "/" module[area] "/")) { print FILENAME ": ARCHITECTURE.md has no such area"; failed = 1 }
  }
  FILENAME ~ /\.h$/ && /^#include "/ && (area in layer) && ($2 in layer) && layer[$2] > layer[area] {
    print FILENAME ":" FNR ": includes upwards: " $0; failed = 1
  }
  END { exit failed }' ARCHITECTURE.md

# What the examples call can't grow old.
for name in $(grep -o '`[^`]*`' HOWTO.md | grep -oE '\b[A-Z][A-Za-z0-9]{3,}\b' | sort -u); do
  grep -rqw "$name" Examples || { echo "HOWTO.md: no example has $name"; exit 1; }
done

! grep -rnE --include='*.h' '^[^/]*\b(emit|foreach|forever|signals|slots)\b' Platform Halvorn ||
  { echo "Qt has macros of these names"; exit 1; }

lost=$(find Platform Halvorn -name '*.h' | xargs awk -f Tests/house/lost-names.awk)
[ -z "$lost" ] || { echo "$lost"; exit 1; }

touch "$laid_out"
find Platform Halvorn Driver Plugins Examples Benchmarks Tests Soak Fuzz -name '*.h' -o -name '*.cpp' | xargs md5sum | sort >"$laid_out.new"
[ "$laid_out" -nt .clang-format ] || : >"$laid_out"
comm -13 "$laid_out" "$laid_out.new" | cut -c35- | xargs -r -P 4 -n 50 clang-format --dry-run --Werror
mv "$laid_out.new" "$laid_out"
