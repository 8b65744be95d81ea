import type { GuideStop } from '../loop/events.ts'
import { stripEmphasis } from '../speech/markdown.ts'
import { clipAtSentence } from '../speech/spoken-budget.ts'
import { trimmedText } from '../util/cut-text.ts'
import { asObject } from '../util/json.ts'
import { oneLine } from '../util/one-line.ts'
import { cleanArea } from './highlight/rects.ts'

export const MAX_GUIDE_STOPS = 12

/** A name in a stop as one line without markup; empty when it is not a string. */
export const stopText = (value: unknown, max: number): string =>
  trimmedText(oneLine(stripEmphasis(trimmedText(value))), max)

/** What a stop says. A text that is too long ends at a sentence or a word. */
export const stopLine = (value: unknown, max: number): string =>
  clipAtSentence(stopText(value, Number.POSITIVE_INFINITY), max)

/** Cleans the stops that a model wrote. Incomplete stops, and repeats of a target in the same area, are dropped. */
export function normalizeGuideStops(raw: unknown): GuideStop[] {
  const stops = new Map<string, GuideStop>()
  for (const item of Array.isArray(raw) ? raw : []) {
    const given = asObject(item) ?? {}
    const target = stopText(given.target ?? given.text ?? given.label, 80)
    const speech = stopLine(given.speech ?? given.say, 320)
    const explanation = stopLine(given.explanation ?? given.description ?? given.body, 280) || speech
    const [title, role, area] = [stopText(given.title, 64), stopText(given.role, 32), cleanArea(given.area)]
    const key = `${target.toLowerCase()}|${area ?? ''}`
    if (!target || !explanation || stops.has(key)) continue
    stops.set(key, {
      target,
      ...(title && title.toLowerCase() !== target.toLowerCase() && { title }),
      explanation,
      ...(speech && speech !== explanation && { speech }),
      ...(role && { role: role.toLowerCase() }),
      ...(area && { area }),
    })
    if (stops.size === MAX_GUIDE_STOPS) break
  }
  return [...stops.values()]
}
