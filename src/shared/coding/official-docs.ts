import { asObject, textOr } from '../util/json.ts'
import officialDocs from './official-docs.json' with { type: 'json' }

/** How an app builder is set up, as its official page says. */
export interface OfficialDocEntry {
  builderId: string
  title: string
  url: string
  steps: string[]
  /** 0 for the steps that ship with Jarn. */
  fetchedAt: number
}

export interface OfficialSeed extends OfficialDocEntry {
  /** Phrases that every version of the steps contains. Without any, the steps are never replaced. */
  anchors: string[]
}

/** Writes a step without dashes and arrows, since it is also spoken. */
export const plainStep = (text: string): string =>
  text
    .replace(/\s*[—–]\s*/g, ', ')
    .replace(/\s*[→›»]\s*/g, ', then ')
    .replace(/\s+/g, ' ')
    .trim()

const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((item) => typeof item === 'string' && item.trim() !== '') : []

/** Reads the list of builders. Entries without an id, an https address or steps are left out. */
export function parseOfficialSeed(raw: unknown): OfficialSeed[] {
  const entries = asObject(raw)?.entries
  const seeds = new Map<string, OfficialSeed>()
  for (const item of Array.isArray(entries) ? entries : []) {
    const entry = asObject(item)
    const builderId = textOr(entry?.builderId, '')
    const url = textOr(entry?.url, '')
    const steps = textsOf(entry?.steps).map(plainStep)
    if (!builderId || !url.startsWith('https://') || steps.length === 0 || seeds.has(builderId)) continue
    const title = textOr(entry?.title, '') || builderId
    seeds.set(builderId, { builderId, title, url, steps, fetchedAt: 0, anchors: textsOf(entry?.anchors) })
  }
  return [...seeds.values()]
}

/** The builders whose steps ship with Jarn, in `official-docs.json`. */
export const officialDocSeeds: readonly OfficialSeed[] = parseOfficialSeed(officialDocs)
