import { objectsOf, presentFields } from '../../util/present.ts'
import { cellText, labelText } from './fields.ts'

export interface ComparisonOption {
  id: string
  name: string
  headline: string
  /** One entry for each trait row; false where this option has none. */
  traits: ({ text: string; sub?: string } | false)[]
}

export interface ComparisonView {
  traitLabels: string[]
  options: [ComparisonOption, ComparisonOption]
}

/** The nodes alternate between the two options. The first node of each names it; the rest are its traits. */
export function comparisonOf(nodes: unknown): ComparisonView | null {
  const clean = objectsOf(nodes)
    .map(({ id, label, sub }) => ({ id: cellText(id), label: labelText(label), sub: labelText(sub) }))
    .filter(({ label }) => label)
  if (clean.length < 2) return null
  const traitLabels = clean.filter((_, index) => index >= 2 && index % 2 === 0).map(({ label }) => label)
  function optionOf(side: 0 | 1, fallbackId: string): ComparisonOption {
    const head = clean[side]!
    const traits = traitLabels.map((_, row) => {
      const trait = clean[2 * (row + 1) + side]
      return !!trait && { text: trait.label, ...presentFields({ sub: trait.sub }) }
    })
    return { id: head.id || fallbackId, name: head.label, headline: head.sub, traits }
  }
  return { traitLabels, options: [optionOf(0, 'a'), optionOf(1, 'b')] }
}
