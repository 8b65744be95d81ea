import type { RoleAndLabel } from '../../../../shared/atlas/document.ts'
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { hasPersonalShape } from './personal-shapes.ts'
import { CONTROL_ROLES, GENERIC_CONTROL_WORDS } from './words.ts'

const ANY_APP = '*'
const LABEL_MAX = 40
const SOURCE_LISTS = ['strings', 'labels', 'menus', 'menuTitles', 'ariaLabels', 'titles']

/** The texts of an application's own interface, by bundle id. "*" holds those of every application. */
export type LabelAllowlist = ReadonlyMap<string, ReadonlySet<string>>

/** How many users have seen a label in an application, or a host if the first argument is "host". */
export type CrowdCount = (bundleId: string, label: string) => number

export interface LabelRules {
  allowlist: LabelAllowlist
  bundleId: string
  crowd?: CrowdCount
  minUsers: number
}

type LabelDecision =
  | { keep: true; why: 'bundle-strings' | 'crowd' | 'generic-control' }
  | { keep: false; why: 'empty' | 'personal-shape' | 'too-long' | 'not-structural' }

const listsOf = (record: JsonObject): unknown[] =>
  SOURCE_LISTS.flatMap((name) => (Array.isArray(record[name]) ? (record[name] as unknown[]) : []))

/**
 * Each source is a list of texts for every application, a record with a `bundleId` and lists of its texts, or a record of
 * such lists by bundle id.
 */
export function buildAllowlist(...sources: readonly unknown[]): LabelAllowlist {
  const allowlist = new Map<string, Set<string>>()
  function add(bundleId: string, items: readonly unknown[]): void {
    const labels = allowlist.get(bundleId) ?? new Set()
    allowlist.set(bundleId, labels)
    for (const item of items) {
      const { label, title, text } = asObject(item) ?? { label: item }
      const form = normText(String(label ?? title ?? text ?? ''))
      if (form) labels.add(form)
    }
  }
  function visit(source: unknown): void {
    if (Array.isArray(source)) {
      if (source.every((item) => typeof item === 'string')) add(ANY_APP, source)
      else source.forEach(visit)
      return
    }
    const record = asObject(source) ?? {}
    if (typeof record.bundleId === 'string') {
      add(record.bundleId, listsOf(record))
      return
    }
    for (const [bundleId, texts] of Object.entries(record)) {
      if (Array.isArray(texts)) add(bundleId, texts)
      else if (asObject(texts)) add(bundleId, listsOf(asObject(texts)!))
    }
  }
  sources.forEach(visit)
  return allowlist
}

/** Whether an application's own interface has this text. */
export const isOwnText = (allowlist: LabelAllowlist, bundleId: string, form: string): boolean =>
  [bundleId, ANY_APP].some((key) => allowlist.get(key)?.has(form))

/** A label may leave this computer only when it belongs to the application, not to the user's content. */
export function decideLabel(label: string, role: string, rules: LabelRules): LabelDecision {
  if (!label.trim()) return { keep: false, why: 'empty' }
  if (hasPersonalShape(label)) return { keep: false, why: 'personal-shape' }
  if (label.length >= LABEL_MAX) return { keep: false, why: 'too-long' }
  const form = normText(label)
  if (!form) return { keep: false, why: 'empty' }
  const { allowlist, bundleId, crowd, minUsers } = rules
  if (isOwnText(allowlist, bundleId, form)) return { keep: true, why: 'bundle-strings' }
  if (crowd && crowd(bundleId, form) >= minUsers) return { keep: true, why: 'crowd' }
  if (CONTROL_ROLES.has(role.toLowerCase()) && GENERIC_CONTROL_WORDS.has(form))
    return { keep: true, why: 'generic-control' }
  return { keep: false, why: 'not-structural' }
}

/** Returns null when the label of the check may be the user's content. */
export const scrubLanded = (
  check: RoleAndLabel | null | undefined,
  rules: LabelRules,
): RoleAndLabel | null =>
  check && decideLabel(check.label, check.role, rules).keep ? { role: check.role, label: check.label } : null
