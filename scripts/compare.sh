#!/usr/bin/env bash
# Show what a change does to pictures: random scenes in many looks, and the demo, as a commit drew them and as the
# files here do.   compare.sh [COMMIT] [SCENES] [FIRST NUMBER]
# Without a commit, it shows what isn't committed yet. build/compare/differences.png has what differs most: before,
# after, and where, with odd pixels in black, which have none like them beside their place. Look at all of it:
# whatever differs must be what the change is for. HALVORN_JOBS and HALVORN_SOAK_... work as for soak.sh.
set -euo pipefail
cd "$(dirname "$0")/.."
commit=$(git rev-parse -q --verify "${1:-HEAD}^{commit}") || { echo "No commit: $1" >&2; exit 1; }
first=${3:-$(date +%s)}
last=$((first + ${2:-1000} - 1))
work=$PWD/build/compare
old=$work/commit
mkdir -p "$work"
./scripts/setup.sh tests
[ -d "$old" ] || git clone -q --shared --no-checkout . "$old"
git -C "$old" checkout -qf "$commit"
git -C "$old" clean -qfd Soak

# Both draw the same scenes: those of today or, where that library lacks what these are made of, those of its time.
cp -r Soak "$old"
list() { "$old/scripts/soak.sh" --list "$first-$last" >"$work/scenes.txt"; }
if ! list; then
  git -C "$old" checkout -qf "$commit" && git -C "$old" clean -qfd Soak
  cp Soak/main.cpp Soak/Pictures.* "$old/Soak"
  cp Soak/questions/Looks.cpp "$old/Soak/questions"
  list || { cat "$work/scenes.txt"; exit 1; }
fi

draw() {  # FOLDER STATE
  "$1/scripts/soak.sh" --pictures "$work/$2" <"$work/scenes.txt"
  rm -rf "$1/build/demo"
  "$1/scripts/demo.sh" >"$work/demo-$2.log" 2>&1 || echo "The demo fails $2: see build/compare/demo-$2.log"
  for picture in "$1"/build/demo/*.png; do  # in pieces of the size of a scene
    [ -f "$picture" ] || continue
    convert "$picture" -crop 200x150 +repage -extent 200x150 \
      "PNG24:$work/$2/demo-$(basename "$picture" .png)-%d.png"
  done
}
rm -rf "$work"/{before,after,where,differences.png}
mkdir "$work"/{before,after,where}
draw "$old" before
draw "$PWD" after

cd "$work"
"$OLDPWD/scripts/soak.sh" --compare "$work" | sort -k1,1nr -k2,2nr >differences.txt
echo "$(ls after | wc -l) pictures, $(wc -l <differences.txt) differ, $(grep -vc '^0 ' differences.txt) have odd pixels"
comm -3 <(ls before) <(ls after) | sed -n '1,10s/^\t*/Only one state draws /p'
# Of each scene the worst look, and of each look a few scenes, as one change often shows in hundreds.
worst() {
  awk '{ scene = look = $3; sub(/-.*/, "", scene); sub(/^[^-]*-/, "", look); sub(/(-[0-9]+)?\.png/, "", look) }
       looks[look] < 6 && !scenes[scene == "demo" ? look : scene]++ && ++looks[look]' differences.txt
}
cells=()
while read -r odd differing name; do
  name=${name%.png} scene=${name%%-*}
  cells+=(-label "$name" "before/$name.png" -label "$odd odd of $differing" "after/$name.png" -label '' "where/$name.png")
  [ "$scene" = demo ] || echo "$name: ./scripts/soak.sh --scene '$(sed -n "${scene}p" scenes.txt)' looks"
done < <(worst | sed 30q)
[ ${#cells[@]} = 0 ] && exit
montage "${cells[@]}" -tile 9x -geometry +3+3 differences.png
echo "Look at build/compare/differences.png: before, after, and where"
