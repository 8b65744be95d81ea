import { VALID_SEQ_OPS } from '../../../../../shared/computer-use/hands-tools.ts'
import { trimmedText } from '../../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../../../shared/util/json.ts'

export type SequenceOp = (typeof VALID_SEQ_OPS)[number]

/** The other fields are the model's and are not validated yet. */
export type SequenceStep = JsonObject & { op: SequenceOp }

/** For the short form {"type": "hello"}: the field that takes the text. */
const SHORT_FORM_FIELDS: Partial<Record<SequenceOp, string>> = {
  wait_for: 'kind',
  assert: 'kind',
  type: 'text',
  key: 'text',
  navigate_tab: 'url',
}

export function normalizeSequenceStep(raw: unknown): SequenceStep | null {
  const given = asObject(raw)
  if (!given) return null
  const explicit = VALID_SEQ_OPS.find((op) => op === (given.op ?? given.action ?? given.type))
  if (explicit) return { ...given, op: explicit }
  for (const op of VALID_SEQ_OPS) {
    const inner = asObject(given[op])
    const field = SHORT_FORM_FIELDS[op]
    if (inner) return { ...inner, op }
    if (field && typeof given[op] === 'string') return { op, [field]: given[op] }
  }
  return null
}

const titlesOf = (parts: readonly unknown[]) => parts.map((part) => trimmedText(part)).filter(Boolean)

function splitPath(text: unknown): string[] {
  const titles = titlesOf(trimmedText(text).split(/->|[→>]/))
  // A title may hold a slash: "File > Import/Export".
  return titles.length > 1 ? titles : titlesOf(titles.join().split('/'))
}

/** The titles of a menu command, outermost first. */
export function parseAxMenuPath({ path, menu, submenu, item, text }: JsonObject): string[] {
  if (Array.isArray(path)) return titlesOf(path)
  if (trimmedText(path)) return splitPath(path)
  const named = titlesOf([menu, submenu, item])
  return named.length < 2 && trimmedText(text) ? splitPath(text) : named
}
