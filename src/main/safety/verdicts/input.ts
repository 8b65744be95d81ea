import { z } from 'zod'
import type { Battery } from '../../../shared/safety/run-verdict.ts'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'

const OPTIONS_MAX = 254

export interface ObservedRow {
  i: number
  role: string
  label: string
  value?: unknown
  id?: unknown
  /** "pixel" for a row that was read from the screen's pixels. */
  source?: unknown
  enabled?: unknown
  focused?: unknown
  container?: unknown
}

export interface VerdictOption {
  id: string
  text: string
}

/** What a battery is asked about. Only the typed members are validated. */
export interface VerdictInput extends JsonObject {
  observed: JsonObject & { observationSeq?: number; elements?: ObservedRow[] }
  dispatch?: { ask: string; front?: string; options?: VerdictOption[]; openHandles?: VerdictOption[] }
  lane?: { ask: string; front?: string; options: VerdictOption[] }
  script?: { source: string; language: string; app?: string }
}

/** The texts of a list; empty for anything else. */
export const textsOf = (list: unknown): string[] =>
  Array.isArray(list) ? list.filter((item) => typeof item === 'string') : []

export function ledgerSteps({ ledger }: VerdictInput): JsonObject[] {
  const steps = asObject(ledger)?.steps
  return Array.isArray(steps) ? steps.map(asObject).filter((step) => step !== null) : []
}

export const ledgerStepText = ({ step, title }: JsonObject): string => textsOf([step, title])[0] ?? ''

/** The running step of the ledger, else the first pending one. */
export function currentLedgerStep(input: VerdictInput): JsonObject | undefined {
  const steps = ledgerSteps(input)
  return steps.find(({ status }) => status === 'running') ?? steps.find(({ status }) => status === 'pending')
}

const text = z.string()
const filled = text.regex(/\S/)
const count = z.int().min(0)
const absent = z.undefined().optional()
const present = z.unknown().refine((value) => value !== undefined)
const options = (id: RegExp) => z.array(z.object({ id: text.regex(id), text: filled })).max(OPTIONS_MAX)
const dispatchOptions = options(/^(?!none$)[a-z][a-z\d_]{0,31}$/).optional()
const turnTexts = z.array(text).max(512)

const EveryInput = z.object({
  observed: z.object({
    observationSeq: count.optional(),
    elements: z
      .array(z.object({ i: count, role: text, label: text }))
      .refine((rows) => new Set(rows.map(({ i }) => i)).size === rows.length)
      .optional(),
  }),
})

/** The batteries about a screen need its sequence number, so that a late answer is known to be stale. */
const BATTERY_INPUTS: Record<Battery, z.ZodType> = {
  'ax-step': z.object({
    observed: z
      .looseObject({ observationSeq: count })
      .refine(({ partial }) => !partial)
      .refine(({ elements, installedApps }) =>
        [elements, installedApps].some((list) => Array.isArray(list) && list.length > 0),
      ),
  }),
  verify: z.object({
    observed: z.object({ observationSeq: count, observationId: present }),
    lastAction: present,
    diff: present,
    ledger: present,
  }),
  progress: z.object({
    ask: filled,
    turn: z.object({
      actions: turnTexts,
      appeared: turnTexts,
      disappeared: turnTexts,
      ledgerSummary: text.max(20_000).optional(),
    }),
    ledger: z.object({ steps: z.array(z.object({})) }).optional(),
  }),
  script: z.object({
    ask: text,
    script: z.object({
      source: filled.max(20_000),
      language: z.enum(['AppleScript', 'JavaScript']),
      app: text.optional(),
    }),
  }),
  control: z.object({
    control: z
      .object({ subrole: text, key: text, host: text, app: text, planEffect: text })
      .partial()
      .extend({ role: filled, label: text, act: text }),
  }),
  lane: z.object({
    lane: z.object({ ask: filled, front: text.optional(), options: options(/^o\d{1,3}$/).min(1) }),
  }),
  // A new ask is routed by its words alone, so an input that carries the screen or the memory is a mistake.
  dispatch: z.object({
    observed: z.object({ elements: absent, terminalText: absent, selection: absent }),
    memory: absent,
    transcript: absent,
    lastSpoken: absent,
    dispatch: z.object({
      ask: filled.max(2000),
      front: text.optional(),
      options: dispatchOptions,
      openHandles: dispatchOptions,
    }),
  }),
}

export const validateVerdictInput = (battery: Battery, input: unknown): input is VerdictInput =>
  EveryInput.safeParse(input).success && BATTERY_INPUTS[battery].safeParse(input).success
