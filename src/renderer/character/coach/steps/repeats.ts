import { oneLine } from '../../../../shared/util/one-line.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const COACH_LOOP_WINDOW = 4
const COACH_LOOP_OVERLAP = 0.85
const COACH_NOISE_EXEMPT_MAX = 6
/** Instructions that a wizard or a long page needs several times in a row. */
const NOISE_RE = phrase`
  ^(?:scroll (?:up|down)\b|(?:click|press) (?:the )?(?:ok|enter|return)(?: button)?$|
  (?:\S+ ){0,4}(?:next|continue|weiter|fortfahren|suivant|continuer|siguiente|continuar|avanti)(?: \S+){0,4}$|
  \S{0,4} ?(?:次へ|続ける))`

const normalizeInstruction = (say: string) => oneLine(say.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, ' '))

function isNearDuplicate(one: string, other: string): boolean {
  if (!one || !other) return false
  if (one.includes(other) || other.includes(one)) return true
  const [first, second] = [new Set(one.split(' ')), new Set(other.split(' '))]
  const shared = [...first].filter((word) => second.has(word)).length
  return shared / Math.min(first.size, second.size) > COACH_LOOP_OVERLAP
}

/** Notices a walkthrough that goes round in a circle. */
export class RepeatWatch {
  #recent: string[] = []
  #exemptions = 0

  /** Records the instruction, and returns true when it is the third of its kind among the recent ones. */
  isStuckOn(say: string): boolean {
    const instruction = normalizeInstruction(say)
    if (NOISE_RE.test(instruction) && this.#exemptions++ < COACH_NOISE_EXEMPT_MAX) return false
    const isStuck = this.#recent.filter((earlier) => isNearDuplicate(earlier, instruction)).length >= 2
    this.#recent = [...this.#recent, instruction].slice(-COACH_LOOP_WINDOW)
    return isStuck
  }
}
