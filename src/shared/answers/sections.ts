/*
 * Brings a list of loosely shaped entries into answer sections, each with a text, a visual or
 * both. An entry's heading is worked out first, because it goes into the text and also serves as a
 * title for the visual. The visual comes from the entry's own one, its steps or its code, in that
 * order. Entries that yield neither part are dropped before the list is cut to its maximum.
 */
import { stripMarkdown } from '../speech/markdown.ts'
import { cutCharsSafe, ellipsize, trimmedText } from '../util/cut-text.ts'
import { asObject, type JsonObject, textOr } from '../util/json.ts'
import { listOf, presentFields } from '../util/present.ts'
import type { AnswerSection, AnswerVisual } from './records.ts'
import { cellText, labelText } from './visuals/fields.ts'
import { ITEMS_MAX } from './visuals/lists.ts'
import { writtenVisual } from './visuals/written-visual.ts'

/** The title of a visual that was given none. */
export const UNTITLED_VISUAL = 'Visual'

/** More than the planner is asked for, since an answer that ends early would mislead. */
const SECTIONS_MAX = 12
const TEXT_MAX = 20_000
const HEADING_MAX = 120
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the characters to remove
const CONTROL_CHARACTERS = /[\u0000-\u0008\u000b\u000c\u000e-\u001f]/g

function textOf(entry: JsonObject, heading: string): string {
  // `content` is read only when `text` is null or absent.
  const direct = textOr(entry.text ?? entry.content, '')
    .replace(CONTROL_CHARACTERS, ' ')
    .trim()
  const parts = [heading, entry.body, ...listOf(entry.tips)].map((part) => trimmedText(part))
  // The text is compared without its Markdown marks, so that a heading it already begins with is
  // not put there twice.
  const needsHeading = direct && heading && !stripMarkdown(direct).startsWith(heading)
  const headed = needsHeading ? `## ${heading}\n${direct}` : direct
  // Without a direct text, the heading, the body and the tips take a line each.
  return ellipsize(headed || parts.filter(Boolean).join('\n'), TEXT_MAX)
}

function givenVisual(visual: JsonObject, heading: string): AnswerVisual | undefined {
  const written = writtenVisual(visual)
  if (!written.kind) return undefined
  // The title comes after the spread and so replaces one that `written` may hold.
  return { ...written, title: labelText(visual.title, HEADING_MAX) || labelText(heading) || UNTITLED_VISUAL }
}

function stepsVisual(steps: unknown[], heading: string): AnswerVisual | undefined {
  // A step may be an object or just its label. Those without a label go before the cut, so they
  // take no place from others.
  const items = steps
    .map((step) => asObject(step) ?? { label: step })
    .map(({ label, sub }) => ({
      label: cellText(label, 140),
      ...presentFields({ sub: cellText(sub, 400) }),
    }))
    .filter(({ label }) => label)
    .slice(0, ITEMS_MAX)
  return items.length > 0 ? { title: heading || 'Steps', kind: 'steps', items } : undefined
}

function visualOf(entry: JsonObject, heading: string): AnswerVisual | undefined {
  const visual = asObject(entry.visual)
  // A given visual settles the matter: if it has no kind, steps and code are not tried.
  if (visual) return givenVisual(visual, heading)
  const steps = listOf(entry.steps)
  if (steps.length > 0) return stepsVisual(steps, heading)
  const code = textOr(entry.code, '')
  // Blank code makes no visual, but the spaces around other code are kept.
  if (!code.trim()) return undefined
  return {
    title: heading || 'Code',
    kind: 'code',
    language: trimmedText(entry.language, 32) || 'text',
    code: cutCharsSafe(code, TEXT_MAX),
  }
}

export function normalizeAnswerSections(raw: unknown): AnswerSection[] {
  return listOf(raw)
    .map((entry) => asObject(entry) ?? { text: entry })
    .map((entry: JsonObject) => {
      // An empty `heading` also gives way to `title`.
      const heading = trimmedText(entry.heading || entry.title, HEADING_MAX)
      return { text: textOf(entry, heading), ...presentFields({ visual: visualOf(entry, heading) }) }
    })
    .filter(({ text, visual }) => text || visual)
    .slice(0, SECTIONS_MAX)
}
