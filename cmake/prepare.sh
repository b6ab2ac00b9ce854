# Sourced by ./run and ./test: installs what is missing and configures a build.

root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# One dpkg-query for all packages takes a few milliseconds; a stamp would miss a package that somebody removed.
install_missing_packages() {
  local wanted missing
  mapfile -t wanted < <(grep -v '^#' "$root/packages.txt")
  mapfile -t missing < <(comm -23 <(printf '%s\n' "${wanted[@]}" | sort) \
    <(dpkg-query -W -f '${db:Status-Status} ${Package}\n' "${wanted[@]}" 2>/dev/null | sed -n 's/^installed //p' | sort -u))
  [ ${#missing[@]} -gt 0 ] || return 0
  echo "Installing ${missing[*]}" >&2
  local as_root=()
  if [ "$(id -u)" != 0 ]; then
    if ! command -v sudo >/dev/null; then
      echo "There is no sudo here to install them. Run this as root (su -), then start again:" >&2
      echo "  apt-get update && apt-get install --no-install-recommends ${missing[*]}" >&2
      return 1
    fi
    as_root=(sudo)
  fi
  # The package lists of a fresh machine are empty or old: refresh them only when the first try fails.
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends "${missing[@]}" >&2 ||
    { "${as_root[@]}" apt-get update >&2 &&
      "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends "${missing[@]}" >&2; }
}

# build PRESET [TARGET...]: says nothing when it goes well.
build() {
  local preset=$1 log; shift
  log=$(mktemp)
  if [ ! "$root/build/$preset/build.ninja" -nt "$root/CMakePresets.json" ]; then
    (cd "$root" && cmake --preset "$preset") >"$log" 2>&1 || { cat "$log" >&2; rm -f "$log"; return 1; }
  fi
  local targets=()
  [ $# = 0 ] || targets=(--target "$@")
  cmake --build "$root/build/$preset" "${targets[@]}" >"$log" 2>&1 || { cat "$log" >&2; rm -f "$log"; return 1; }
  rm -f "$log"
}
