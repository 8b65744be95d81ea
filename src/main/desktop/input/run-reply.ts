import { z } from 'zod'
import type { InputReply } from '../../../shared/desktop/helper/commands.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { HelperRunError } from '../helper/run-result.ts'
import { clickReceiptFrom } from './click-receipt.ts'
import type { PasteReceipt } from './paste-receipt.ts'

const VIA_MAX = 20
const EFFECT_MAX = 40

/** How the element at a point can differ from the one that was asked for. */
const AX_GATE_MISMATCH = ['role', 'label'] as const satisfies InputReply['mismatch'][]

/** An optional field that is dropped when it is invalid. */
export const whenValid = <Type extends z.ZodType>(type: Type) => type.optional().catch(undefined)
export const helperText = (max = Number.POSITIVE_INFINITY) =>
  whenValid(
    z
      .string()
      .min(1)
      .transform((text) => text.slice(0, max)),
  )
export const helperFlag = whenValid(z.boolean())
export const helperNumber = whenValid(z.number())
const helperHit = z.unknown().transform(clickReceiptFrom).optional()

/** The helper's reply to input. */
export const HelperReply = z.object({
  error: helperText(),
  /** How it was done: "focus-keystrokes". */
  method: helperText(),
  /** A sentence about what was seen. */
  evidence: helperText(),
  /** "input" for the real pointer or keyboard, without the help of the element. */
  via: helperText(VIA_MAX),
  hit: helperHit,
  /** What lies under the point. */
  underlying: helperHit,
  effect: helperText(EFFECT_MAX),
  changed: helperFlag,
  verifiable: helperFlag,
  verified: helperFlag,
  atEdge: helperFlag,
  cursorMoved: helperFlag,
  menu: helperFlag,
  scroll: whenValid(z.object({ axis: z.enum(['v', 'h']), before: z.number(), after: z.number() })),
  mismatch: whenValid(z.enum(AX_GATE_MISMATCH)),
  covered: whenValid(z.literal(true)),
})

/** The outcome of an operation on the user's desktop. Failures are returned, never thrown. */
export interface AxRunReply extends z.output<typeof HelperReply> {
  ok: boolean
  /** Whether a text field had the keyboard. */
  fieldFocused?: boolean
  insertion?: PasteReceipt
}

export const refused = (error: string): AxRunReply => ({ ok: false, error })

/** The typing commands for which the helper verifies that the text arrived. */
const VERIFIED_VERBS = new Set(['typeat', 'typefocus'])

export function normalizeAxReply(verb: string, raw: unknown): AxRunReply {
  const reply = asObject(raw) ?? {}
  const { error, ...facts } = HelperReply.parse(reply)
  if (typeof reply.focused === 'boolean') Object.assign(facts, { fieldFocused: reply.focused })
  if (reply.ok !== true) return { ...facts, ok: false, error: error ?? 'ax-failed' }
  if (facts.verified !== false || !VERIFIED_VERBS.has(verb)) return { ...facts, ok: true }
  return {
    ...facts,
    ok: false,
    error: error ?? 'text-not-applied',
    evidence: facts.evidence ?? 'keystrokes were sent but the target document text did not change',
  }
}

function axRunError(error: unknown, verb: string): string {
  const { killed, code }: Partial<HelperRunError> = error instanceof HelperRunError ? error : {}
  const name = `ax ${/^[a-z-]{1,20}$/.test(verb) ? verb : 'command'}`
  if (killed) return `${name} timed out`
  if (typeof code === 'number') return `${name} exited ${code}`
  return code && /^[A-Z_]{1,40}$/.test(code) ? `${name} failed (${code})` : 'ax-spawn-failed'
}

/** A failing helper may still print a reason. */
export function failedAxRun(error: unknown, verb: string): AxRunReply {
  if (error instanceof HelperRunError && !error.killed && error.code !== 'ABORT_ERR') {
    const said = asObject(parseJson(error.stdout))
    if (said?.error && typeof said.error === 'string') return normalizeAxReply(verb, { ...said, ok: false })
  }
  return refused(axRunError(error, verb))
}
