import { countOf } from '../../../shared/util/words.ts'

/**
 * "Moved", "a.txt", "into Documents". Without a place, what was changed begins with an article. The verb keeps
 * reports in other languages apart, whose words could not be joined in English.
 */
const REPORT_RE =
  /^([A-Z][a-z]+ed|Made|Put) (?:(.+?) ((?:back )?(?:into|onto|to|from|in|on) .+|back)|((?:the|your|an?) .+))$/
const NAMES_MAX = 3

export interface MergedReport {
  text: string
  /** How many changes the text reports. */
  count: number
}

function joinNames(names: readonly string[], shownCount: number): string {
  const shown = names.slice(0, shownCount)
  const others = names.length - shown.length
  const all = others > 0 ? [...shown, countOf(others, 'other')] : shown
  return `${all.slice(0, -1).join(', ')} and ${all.at(-1)}`
}

/** Leaves out names rather than the place, which would be cut off at the end. */
function joinedReport(verb: string, names: readonly string[], place: string, maxChars: number): string {
  for (let shown = names.length > NAMES_MAX ? NAMES_MAX - 1 : names.length; ; shown--) {
    const text = [verb, joinNames(names, shown), place].filter(Boolean).join(' ')
    if (text.length <= maxChars || shown === 1) return text
  }
}

/** "the folder Bills" after "the folder Pictures" is only "Bills". */
function withoutRepeats(names: readonly string[]): string[] {
  const lead = /^(?:[a-z]+ )+/.exec(names[0]!)?.[0]
  return names.map((name, at) => (at > 0 && lead && name.startsWith(lead) ? name.slice(lead.length) : name))
}

/**
 * Reports in one sentence the changes that did the same to several things, such as moves into one folder. A sentence
 * names fewer of the things when it would exceed `maxChars`.
 */
export function mergeReports(reports: readonly string[], maxChars: number): MergedReport[] {
  const merged = new Map<string, { verb: string; names: string[]; place: string; alone: string }>()
  for (const report of reports) {
    const text = report.replace(/[\s.…]+$/, '')
    const [, verb = '', placed, place = '', other] = text.match(REPORT_RE) ?? []
    const key = verb ? JSON.stringify([verb, place]) : text
    const group = merged.get(key) ?? { verb, names: [], place, alone: report }
    group.names.push(placed ?? other ?? text)
    merged.set(key, group)
  }
  return [...merged.values()].map(({ verb, names, place, alone }) => ({
    text:
      names.length > 1 ? joinedReport(verb, place ? names : withoutRepeats(names), place, maxChars) : alone,
    count: names.length,
  }))
}
