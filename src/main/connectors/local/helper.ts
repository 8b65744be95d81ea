import { asObject, type JsonObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { HelperRunError, type RunHelper } from '../../desktop/helper/run-result.ts'

const HELPER_TIMEOUT_MS = 20_000
/** The op "request" waits for the user's answer to a system prompt. */
const REQUEST_TIMEOUT_MS = 120_000
const MAX_OUTPUT_BYTES = 4 * 1024 * 1024

const INTERRUPTIONS = new Map<unknown, string>([
  ['ABORT_ERR', 'stopped'],
  ['ERR_CHILD_PROCESS_STDIO_MAXBUFFER', 'too much output'],
])

export interface LocalFailure {
  ok: false
  error: string
  detail?: string
}
export type LocalReply = (JsonObject & { ok: true }) | LocalFailure

/** Runs one op on the Mac's own sources, such as Calendar and Reminders. Never rejects. */
export type LocalHelper = (op: string, input: object, signal?: AbortSignal) => Promise<LocalReply>

function readReply(output: string): LocalReply {
  const reply = asObject(parseJson(output))
  if (reply?.ok === true) return { ...reply, ok: true }
  // A helper may lack these sources, which is no different from none.
  if (reply?.ok !== false || reply.error === 'unknown-command') return { ok: false, error: 'no_helper' }
  return {
    ok: false,
    error: textOr(reply.error, '') || 'failed',
    ...presentFields({ detail: textOr(reply.detail, '') }),
  }
}

export function jarnAxLocalHelper(system: string, runHelperOnce: RunHelper): LocalHelper {
  return async (op, input, signal) => {
    if (system !== 'darwin') return { ok: false, error: 'no_helper' }
    try {
      const { stdout } = await runHelperOnce(['localsource', op], {
        input: JSON.stringify(input),
        timeout: op === 'request' ? REQUEST_TIMEOUT_MS : HELPER_TIMEOUT_MS,
        maxBuffer: MAX_OUTPUT_BYTES,
        ...(signal && { signal }),
      })
      return readReply(stdout)
    } catch (error) {
      if (!(error instanceof HelperRunError)) return { ok: false, error: 'no_helper' }
      const detail = error.killed ? 'timed out' : INTERRUPTIONS.get(error.code)
      // The helper prints its reply also when it exits with an error code.
      return detail ? { ok: false, error: 'failed', detail } : readReply(error.stdout)
    }
  }
}
