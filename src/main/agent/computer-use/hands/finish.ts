/** Tests the model's claim that it is done against the screen's rows before and after the run. */
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { comparableText, labelMatch } from '../../../../shared/desktop/label-match.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { stripLedgerMarkers } from './ledger-markers.ts'
import { plainRole } from './targets.ts'

const CHECKS_MAX = 3

export interface FinishCheck {
  label: string
  state: 'appears' | 'gone'
  role?: string
}

export interface FinishInput {
  wrapUp: string
  checks: FinishCheck[]
  script?: { source: string; expect: string; language?: string }
}

type Rows = readonly Pick<GuideElement, 'tag' | 'role' | 'label' | 'value' | 'ax'>[]

export function parseFinishInput(input: JsonObject): FinishInput {
  const checks = objectsOf(input.checks)
    .slice(0, CHECKS_MAX)
    .flatMap(({ label: given, state, role }): FinishCheck[] => {
      const label = trimmedText(given, 160)
      if (!label || (state !== 'appears' && state !== 'gone')) return []
      return [{ label, state, ...presentFields({ role: trimmedText(role, 40) }) }]
    })
  const { source, expect, language } = asObject(input.script) ?? {}
  const script = trimmedText(source) && typeof expect === 'string' && { source: String(source), expect }
  return {
    wrapUp: stripLedgerMarkers(trimmedText(input.wrap_up) || textOr(input.summary, '')),
    checks,
    ...(script && { script: { ...script, ...presentFields({ language: textOr(language, '') }) } }),
  }
}

export function countRowsCarrying(elements: Rows, label: string, role?: string): number {
  const wantedRole = plainRole(role)
  const wanted = comparableText(label)
  if (!wanted) return 0
  return elements.filter((row) => {
    const own = plainRole(row.tag || row.role)
    const roleFits = own.includes(wantedRole) || (own !== '' && wantedRole.includes(own))
    // Jarn's own windows may already say that it is done.
    if (!roleFits || row.ax?.elsewhere === 'jarn') return false
    return labelMatch(row.label, label) > 0 || comparableText(row.value ?? '').includes(wanted)
  }).length
}

const withoutValues = (rows: Rows): Rows => rows.map(({ value: _, ...row }) => row)

/** `before` are the rows at the start of the run and those before its last act, which may have been in another window. */
export function evaluateFinishChecks(checks: readonly FinishCheck[], before: readonly Rows[], after: Rows) {
  const results = checks.map(({ label, state, role }) => {
    const is = countRowsCarrying(after, label, role)
    const counts = before.map((rows) => countRowsCarrying(rows, label, role))
    const was = state === 'appears' ? Math.min(...counts) : Math.max(...counts)
    // A text that stood in a field as a draft counts as new once it stands beside the field, as a sent message does.
    const isSent = () =>
      countRowsCarrying(withoutValues(after), label, role) >
      Math.min(...before.map((rows) => countRowsCarrying(withoutValues(rows), label, role)))
    const held = state === 'appears' ? is > was || isSent() : was > 0 && is === 0
    const name = `"${label}"${role ? ` (${role})` : ''}`
    return { held, line: `${name} ${state}: ${was} before, ${is} after, ${held ? 'held' : 'did not hold'}` }
  })
  return {
    ok: results.length > 0 && results.every(({ held }) => held),
    read: results.map(({ line }) => line).join('; '),
  }
}
