/*
 * Cuts a long list of screen rows down to those that a step is likely to need.
 * `narrowBatteryInput` draws a context from the input, and `narrowCandidates` scores each row by
 * words, role and state. Rows from `mustKeep` take their places first and the best scores fill the
 * rest. Row indexes tie the scores, the kept set and the final filter together, so they must be
 * unique.
 */
import { clamp } from '../../../../shared/util/clamp.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { currentLedgerStep, ledgerStepText, type ObservedRow, textsOf, type VerdictInput } from '../input.ts'
import { buildQuery, lexicalScores, type NarrowContext } from './lexical.ts'
import { MENUBAR, MULTILINE, roleFit, SINGLELINE, TEXT_ENTRY } from './roles.ts'

const NARROW_K_MIN = 5
const NARROW_K_MAX = 120
const DEFAULT_NARROW_K = 60

const comparable = (label: string) => label.trim().toLowerCase()

/** The rows that a step needs even when none of its words points at them. */
function mustKeep(
  rows: readonly ObservedRow[],
  { step }: NarrowContext,
  lex: Map<number, number>,
): Set<number> {
  // An empty target must stay falsy below, or each unlabelled row would count as named.
  const wanted = step?.target?.by === 'label' ? comparable(step.target.value) : ''
  const entries = rows.filter(
    ({ enabled, source, role }) => enabled !== false && source !== 'pixel' && TEXT_ENTRY.test(role),
  )
  // Best word match first, then the lower index, so the choice is stable when nothing matches.
  const ranked = entries.toSorted((a, b) => lex.get(b.i)! - lex.get(a.i)! || a.i - b.i)
  const multiline = ranked.find(({ role }) => MULTILINE.test(role))
  const singleLine = ranked.find(({ role }) => SINGLELINE.test(role) && !MULTILINE.test(role))
  // Keeps one field of each sort, since a message body and a subject line may both be needed.
  // `ranked[0]` covers roles that are only "editable".
  const kept = [
    ...rows.filter(({ focused, label }) => focused === true || (wanted && comparable(label) === wanted)),
    multiline ?? singleLine ?? ranked[0],
    singleLine,
    entries.find(({ label }) => /address/i.test(label)),
  ]
  // Slots that found no row vanish here, while index 0 survives because `??` tests only for null
  // and undefined.
  return new Set(kept.flatMap((row) => row?.i ?? []))
}

/** Keeps the `k` rows that the context points at, in their list order, and every row that must stay. */
export function narrowCandidates(
  rows: readonly ObservedRow[],
  context: NarrowContext,
  k = DEFAULT_NARROW_K,
): readonly ObservedRow[] {
  // A `k` of 7.9 becomes 7 and a `k` of 2 becomes 5.
  const limit = clamp(Math.floor(k), NARROW_K_MIN, NARROW_K_MAX)
  if (rows.length <= limit) return rows
  const query = buildQuery(context)
  const lex = lexicalScores(rows, query)
  const treeLabels = new Set(
    rows.filter(({ source }) => source !== 'pixel').map(({ label }) => comparable(label)),
  )
  // Counts earlier rows with the same role and label, so the scoring pass has to run in list
  // order. The first copy loses nothing, the second 0.5 and later ones 2 each.
  const seen = new Map<string, number>()

  const scored = rows.map(({ i, role, value, source, enabled, focused, ...row }) => {
    const label = comparable(row.label)
    const twin = `${role}\n${label}`
    const repeats = seen.get(twin) ?? 0
    seen.set(twin, repeats + 1)
    let score = lex.get(i)! + roleFit(role, context.step?.kind)
    if (query.typing && TEXT_ENTRY.test(role)) score += 0.5
    if (MENUBAR.test(role) && lex.get(i) === 0) score -= 0.3
    if (enabled === false) score -= 2
    // A pixel row that repeats a labelled tree row falls far behind; any other pixel row loses
    // only a little.
    if (source === 'pixel') score -= label && treeLabels.has(label) ? 10 : 0.3
    if (focused === true) score += 1
    if (context.recentlyChanged?.has(i)) score += 0.75
    if (!label && !trimmedText(value)) score -= 0.5
    if (repeats > 0) score -= repeats === 1 ? 0.5 : 2
    return { i, score }
  })

  const kept = mustKeep(rows, context, lex)
  // The set may already be over the limit, in which case nothing is added. Equal scores favour the
  // earlier row, as the sort is stable.
  for (const { i } of scored.sort((a, b) => b.score - a.score)) if (kept.size < limit) kept.add(i)
  return rows.filter(({ i }) => kept.has(i))
}

function narrowContextOf(input: VerdictInput): NarrowContext {
  const step = asObject(asObject(input.inferred)?.currentStep)
  // Without a target, both of its members become empty strings, so no row counts as named by the
  // step.
  const target = asObject(step?.target)
  return {
    ask: textOr(input.ask, ''),
    candidateText: textsOf(input.candidateText),
    ledgerStep: ledgerStepText(currentLedgerStep(input) ?? {}),
    step: {
      kind: textOr(step?.kind, undefined),
      instruction: textOr(step?.instruction, undefined),
      target: { by: String(target?.by ?? ''), value: String(target?.value ?? '') },
    },
  }
}

/**
 * Gives back the same object when no row is dropped, otherwise a copy, so the caller's input is
 * never changed.
 */
export function narrowBatteryInput(input: VerdictInput, k: number): VerdictInput {
  const rows = input.observed.elements ?? []
  const kept = narrowCandidates(rows, narrowContextOf(input), k)
  return kept.length === rows.length
    ? input
    : { ...input, observed: { ...input.observed, elements: [...kept] } }
}

/** A `k` of null turns narrowing off. */
export function parseNarrowK(raw = ''): { k: number | null; problem?: string } {
  const value = raw.trim().toLowerCase()
  // "1" means on and "0" means off, so both are handled before the range check would refuse them.
  if (['', '1', 'on', 'true'].includes(value)) return { k: DEFAULT_NARROW_K }
  if (['0', 'off', 'false'].includes(value)) return { k: null }
  const k = Number(value)
  // The digit test refuses forms such as "1e2", which `Number` would read as 100.
  if (/^\d+$/.test(value) && k >= NARROW_K_MIN && k <= NARROW_K_MAX) return { k }
  return {
    k: DEFAULT_NARROW_K,
    problem: `"${raw.slice(0, 16)}" is not 0, 1 or a K in ${NARROW_K_MIN}..${NARROW_K_MAX}`,
  }
}
