import { nameWords } from '../../../../shared/ranking/words.ts'

/** A control that an application's documentation names. */
export interface PackControl {
  label: string
}

/** How well a control's label matches a documented one, from 0 to 1. */
export function labelJoin(learned: string, pack: string): number {
  const [own, documented] = [nameWords(learned), nameWords(pack)]
  if (own.length === 0 || documented.length === 0) return 0
  if (own.join(' ') === documented.join(' ')) return 1
  const hold = (words: string[], others: string[]) => others.every((word) => words.includes(word))
  if (hold(own, documented) && own.length <= documented.length + 2) return 0.8
  return own.length >= 2 && hold(documented, own) ? 0.6 : 0
}

/** Returns the label of the documented control that best matches one of the texts. */
export function joinPackControl(
  texts: readonly string[],
  controls: readonly PackControl[],
): string | undefined {
  const scored = controls.map(({ label }) => ({
    label,
    score: Math.max(0, ...texts.map((text) => labelJoin(text, label))),
  }))
  const [best] = scored.filter(({ score }) => score > 0).toSorted((one, other) => other.score - one.score)
  return best?.label
}
