interface SemVer {
  core: [number, number, number]
  /** The identifiers after the hyphen. */
  pre: (string | number)[]
}

const IDENTIFIERS = '[0-9A-Za-z-]+(?:\\.[0-9A-Za-z-]+)*'
const SEMVER = new RegExp(`^v?(\\d+)\\.(\\d+)\\.(\\d+)(?:-(${IDENTIFIERS}))?(?:\\+${IDENTIFIERS})?$`)

export function parseSemVer(value: unknown): SemVer | null {
  const [match, major, minor, patch, pre] = SEMVER.exec(String(value ?? '').trim()) ?? []
  if (match === undefined) return null
  return {
    core: [Number(major), Number(minor), Number(patch)],
    pre: pre?.split('.').map((part) => (/^\d+$/.test(part) ? Number(part) : part)) ?? [],
  }
}

/** Negative when a comes first. */
function comparePre(a: SemVer['pre'], b: SemVer['pre']): number {
  // A release comes after all that led to it.
  if (a.length === 0 || b.length === 0) return b.length - a.length
  for (const [index, mine] of a.entries()) {
    const other = b[index]
    if (other === undefined) return 1
    if (mine === other) continue
    if (typeof mine === typeof other) return mine < other ? -1 : 1
    return typeof mine === 'number' ? -1 : 1
  }
  return a.length - b.length
}

/** Whether `a` comes after `b`; false when either is no version. */
export function isNewerVersion(a: unknown, b: unknown): boolean {
  const [mine, other] = [parseSemVer(a), parseSemVer(b)]
  if (!mine || !other) return false
  const index = mine.core.findIndex((part, at) => part !== other.core[at])
  return index < 0 ? comparePre(mine.pre, other.pre) > 0 : mine.core[index]! > other.core[index]!
}
