import type { PttMode } from '../../../../shared/ipc/ptt.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, numberOr, parseJson } from '../../../../shared/util/json.ts'
import type { Input } from '../../../desktop/input/install.ts'
import { type DebugRoutes, readFields, refuse } from '../route.ts'

const SCROLL_MAX = 20
const PTT_PHASES = ['down', 'up', 'cancel'] as const

export type EmitPttEdge = (phase: (typeof PTT_PHASES)[number], mode: PttMode) => void

/** Accepts a numeric string. Null and blank strings are missing, though `Number` would make them 0. */
const coordinate = (value: unknown) => numberOr(trimmedText(value) ? Number(value) : value, undefined)

/** Synthetic clicks, scrolls, key chords and push-to-talk presses. */
export function inputRoutes(
  input: Pick<Input, 'clickAt' | 'scrollAtWithMods' | 'pressKeyCombo'>,
  emitPttEdge: EmitPttEdge,
): DebugRoutes {
  return {
    async 'POST /click'(body) {
      const fields = readFields(body)
      const [x, y] = [fields.x, fields.y].map(coordinate)
      if (x === undefined || y === undefined) return refuse(400, 'x and y required')
      const { ok, error } = await input.clickAt({ x, y })
      return { body: { ok, x, y, error } }
    },

    async 'POST /scroll'(body) {
      const failed = refuse(500, 'scroll-failed')
      const given = parseJson(body)
      if (given === undefined) return failed
      const { direction, ...fields } = asObject(given) ?? {}
      const [x, y, amount] = [fields.x, fields.y, fields.amount].map((value) => numberOr(value, undefined))
      const isVertical = direction === 'up' || direction === 'down'
      if (!isVertical || x === undefined || y === undefined || amount === undefined)
        return { status: 400, body: { ok: false } }
      try {
        return { body: await input.scrollAtWithMods({ x, y }, direction, clamp(amount, 1, SCROLL_MAX)) }
      } catch {
        return failed
      }
    },

    async 'POST /key'(body) {
      const combo = trimmedText(readFields(body).combo)
      if (!combo) return refuse(400, 'combo required')
      const { ok, error } = await input.pressKeyCombo(combo)
      return { body: { ok, combo, error } }
    },

    'POST /ptt'(body) {
      const fields = readFields(body)
      const phase = PTT_PHASES.find((known) => known === fields.phase)
      if (!phase) return refuse(400, 'phase must be down | up | cancel')
      const mode = fields.mode === 'guide' ? 'guide' : 'act'
      emitPttEdge(phase, mode)
      return { body: { ok: true, phase, mode, at: Date.now() } }
    },
  }
}
