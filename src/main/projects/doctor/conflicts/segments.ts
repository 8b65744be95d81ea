export interface ConflictHunk {
  ours: string[]
  /** Null when the markers have no section for it. */
  base: string[] | null
  theirs: string[]
}

/** Git's usual markers have seven characters. */
export const MARKER_SIZE = 7

const withoutReturn = (line: string) => line.replace(/\r$/, '')

/**
 * Splits a text at its conflicts. The list alternates between lines outside of them and hunks, and begins and ends with
 * lines. Returns null when a conflict has no end, or no clear sides because one of them has a line like the separator.
 */
export function parseConflictSegments(text: string, size = MARKER_SIZE): (string[] | ConflictHunk)[] | null {
  const isMarker = (line: string, character: string) => {
    const marker = character.repeat(size)
    return line === marker || line.startsWith(`${marker} `)
  }
  const segments: (string[] | ConflictHunk)[] = []
  let plain: string[] = []
  let hunk: ConflictHunk | null = null
  let part: string[] = plain
  for (const line of text.split('\n')) {
    const bare = withoutReturn(line)
    if (!hunk) {
      if (isMarker(bare, '<')) {
        segments.push(plain)
        hunk = { ours: [], base: null, theirs: [] }
        part = hunk.ours
      } else part.push(line)
    } else if (part === hunk.ours && isMarker(bare, '|')) {
      hunk.base = []
      part = hunk.base
    } else if (bare === '='.repeat(size)) {
      if (part === hunk.theirs) return null
      part = hunk.theirs
    } else if (part === hunk.theirs && isMarker(bare, '>')) {
      segments.push(hunk)
      hunk = null
      plain = []
      part = plain
    } else part.push(line)
  }
  return hunk ? null : [...segments, plain]
}

/** Cuts the marker lines down to their markers, since git names the sides differently in each situation. */
export const withoutLabels = (text: string): string => text.replace(/^([<|>])\1{6} .*?(\r?)$/gm, '$1$2')
