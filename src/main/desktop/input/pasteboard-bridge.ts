import { z } from 'zod'
import type { SystemName } from '../../../platform/operating-system.ts'
import { parseJson } from '../../../shared/util/json.ts'
import type { AxBackend } from '../helper/ax-backend.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { helperNumber, whenValid } from './run-reply.ts'

const STATE_TIMEOUT_MS = 1000
const STATE_MAX_BYTES = 16 * 1024

const PasteboardState = z.object({
  ok: z.literal(true),
  /** Incremented by every copy, from any application. */
  changeCount: z.number(),
  /** Whether the focused field holds the text that was asked for. */
  field: z.enum(['contains', 'absent', 'unreadable']).catch('unreadable'),
  occurrences: helperNumber,
  /** The system's names of the clipboard's formats. */
  types: whenValid(z.array(z.string())),
  items: helperNumber,
})
export type PasteboardState = Omit<z.output<typeof PasteboardState>, 'ok'>

export interface PasteboardBridge {
  /** Returns null where the system does not report it. */
  state(options?: { fieldText?: string; types?: boolean }): Promise<PasteboardState | null>
}

interface PasteboardBridgeDeps {
  os: { name: SystemName }
  /** Whether the user lets Jarn look into other applications. */
  axControlAllowed(): boolean
  macBackend(): { app: Pick<AxBackend['app'], 'pbState'> }
  runHelperOnce: RunHelper
}

/** Reads the macOS clipboard's metadata. */
export function nativePasteboardBridge(deps: PasteboardBridgeDeps): PasteboardBridge {
  const { os, axControlAllowed, macBackend, runHelperOnce } = deps

  return {
    async state({ fieldText, types = false } = {}) {
      if (os.name !== 'darwin') return null
      const field = fieldText !== undefined && axControlAllowed() ? { fieldText } : undefined
      const reply = await macBackend().app.pbState({ types, ...field })
      const { data } = PasteboardState.safeParse(reply.ok && reply.result)
      if (data) return data

      const args = ['pbstate', ...(types ? ['--types'] : []), ...(field ? ['--field'] : [])]
      const run = await runHelperOnce(args, {
        timeout: STATE_TIMEOUT_MS,
        maxBuffer: STATE_MAX_BYTES,
        ...(field && { input: JSON.stringify({ text: fieldText }) }),
      }).catch(() => null)
      return PasteboardState.safeParse(parseJson(run?.stdout ?? '')).data ?? null
    },
  }
}
