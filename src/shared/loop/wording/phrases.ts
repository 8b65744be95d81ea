import { clamp } from '../../util/clamp.ts'
import { LINES } from './lines.ts'
import { PHRASES, type PhraseGroup } from './phrase-table.ts'

export type { PhraseGroup }

/** The indices of the latest picks of each group. The caller keeps it between picks. */
export type PhraseRotation = Partial<Record<PhraseGroup, number[]>>

export const NO_REPEAT = 5
const NAMES_THE_MAC = /\bMac\b/

/** Picks a line of the group, avoiding the latest picks, and records it in `rotation`. */
export function pickPhrase(
  group: PhraseGroup,
  rotation: PhraseRotation,
  random: () => number = Math.random,
  platform = 'darwin',
): string {
  const lines: readonly string[] = PHRASES[group]
  const candidates = [...lines.keys()].filter(
    (index) => platform === 'darwin' || !NAMES_THE_MAC.test(lines[index]!),
  )
  const recent = rotation[group] ?? []
  const avoidCount = Math.min(NO_REPEAT, candidates.length - 1)
  const avoided = avoidCount > 0 ? recent.slice(-avoidCount) : []
  const open = candidates.filter((index) => !avoided.includes(index))
  const picked = open[clamp(Math.floor(random() * open.length), 0, open.length - 1)]!
  rotation[group] = [...recent, picked].slice(-NO_REPEAT)
  return lines[picked]!
}

const WAIT_LINES: readonly string[] = [...PHRASES.working, LINES.service_silent, LINES.service_answers]

/** Whether the line only fills a wait, as "Still on it." does. */
export const isWorkingPhrase = (text: string): boolean => WAIT_LINES.includes(text.trim())
