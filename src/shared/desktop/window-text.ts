import { cutCharsSafe } from '../util/cut-text.ts'
import { AX_TEXT_TAGS, type GuideElement } from './guide-element.ts'

type Labelled = Pick<GuideElement, 'label' | 'tag' | 'value'>

/** An editor's document is the value of its text area. */
function pageLineOf({ tag, label, value = '' }: Labelled): string {
  if (AX_TEXT_TAGS.has(tag)) return label.trim()
  return tag === 'textarea' ? value.trim() : ''
}

export const pageLinesOf = (elements: readonly Labelled[]): string[] =>
  elements.map(pageLineOf).filter(Boolean)

/** The window's page text, followed by the labels of its controls. */
export function windowTextOf(elements: readonly Labelled[], limit: number): string {
  const page = pageLinesOf(elements)
  const inPage = new Set(page)
  const controls = elements
    .filter(({ tag }) => tag !== 'menubar')
    .map(({ label }) => label.trim())
    .filter((label) => label && !inPage.has(label))
  return cutCharsSafe([...page, ...controls].join('\n'), limit)
}
