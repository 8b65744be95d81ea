import { z } from 'zod'
import type { SystemName } from '../../../platform/operating-system.ts'
import { parseJson } from '../../../shared/json.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { helperNumber, whenValid } from './run-reply.ts'

const STATE_TIMEOUT_MS = 1000
const STATE_MAX_BYTES = 16 * 1024

const PasteboardState = z.object({
  ok: z.literal(true),
  /** Counts what was copied, by whomever. */
  changeCount: z.number(),
  /** Whether the focused field holds the text that was asked for. */
  field: z.enum(['contains', 'absent', 'unreadable']).catch('unreadable'),
  occurrences: helperNumber,
  /** The system's own names for the forms of what was copied. */
  types: whenValid(z.array(z.string())),
  items: helperNumber,
})
export type PasteboardState = Omit<z.output<typeof PasteboardState>, 'ok'>

export interface PasteboardBridge {
  /** Null where the system doesn't tell. */
  state(options?: { fieldText?: string; types?: boolean }): Promise<PasteboardState | null>
}

export interface PasteboardBridgeDeps {
  os: { name: SystemName }
  /** Whether the user lets Jarn look into other applications. */
  axControlAllowed(): boolean
  runHelper: RunHelper
  runHelperOnce: RunHelper
}

/** What a Mac tells of its clipboard beyond what is on it. */
export function nativePasteboardBridge(deps: PasteboardBridgeDeps): PasteboardBridge {
  return {
    async state({ fieldText, types } = {}) {
      if (deps.os.name !== 'darwin') return null
      const field = fieldText !== undefined && deps.axControlAllowed()
      const args = ['pbstate', ...(types ? ['--types'] : []), ...(field ? ['--field'] : [])]
      const input = field ? { input: JSON.stringify({ text: fieldText }) } : {}
      const ask = async (run: RunHelper) => {
        const options = { timeout: STATE_TIMEOUT_MS, maxBuffer: STATE_MAX_BYTES, ...input }
        const reply = await run(args, options).catch(() => null)
        return PasteboardState.safeParse(parseJson(reply?.stdout ?? '')).data ?? null
      }
      return (await ask(deps.runHelper)) ?? (await ask(deps.runHelperOnce))
    },
  }
}
