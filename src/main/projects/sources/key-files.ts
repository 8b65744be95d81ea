const KEY_FILE_MAX = 12

const SCRIPT = '(?:tsx?|jsx?)'
/** In the order of their importance, with how many of each are taken. */
const KEY_FILES: [RegExp, number][] = [
  [/^(?:src\/)?App\.[tj]sx$/, 1],
  [new RegExp(`^(?:(?:src/)?(?:app/)?)(?:routes|router|main)\\.${SCRIPT}$`, 'i'), 1],
  [/^(?:src\/)?app\/layout\.[tj]sx$/, 1],
  [new RegExp(`(?:^|/)(?:auth|login|sign-?in|sign-?up)[^/]*\\.${SCRIPT}$`, 'i'), 2],
  [/^middleware\.[tj]s$/, 1],
  [/^vercel\.json$/, 1],
  [/^netlify\.toml$/, 1],
  [/^\.github\/workflows\/.*\.ya?ml$/, 2],
  [/^(?:(?:src\/)?(?:server|index))\.(?:ts|m?js)$/, 1],
]

/** The files of a project that show best how it works, the most important first. The paths are relative. */
export function pickKeyFiles(paths: readonly string[]): string[] {
  const picked = new Set<string>()
  for (const [pattern, count] of KEY_FILES) {
    const found = paths.filter((path) => pattern.test(path) && !picked.has(path)).slice(0, count)
    for (const path of found) picked.add(path)
  }
  return [...picked].slice(0, KEY_FILE_MAX)
}
