import type { EdgeBridgeResult } from '../../shared/ipc/backend.ts'
import type { EdgeClientDeps } from './call-frame.ts'
import { callEdgeJson } from './calls.ts'
import { modelTierHeaderValue } from './model-tier.ts'

const MAX_REPLY_BYTES = 1_000_000

/** Never rejects. With nobody signed in it sends nothing, and the error is "signed-out". */
export type CallAsUser = (
  fn: string,
  body: Record<string, unknown>,
  options: { timeoutMs: number; signal?: AbortSignal },
) => Promise<EdgeBridgeResult & { ms: number }>

/** For the small look-ups that the main process makes on its own. */
export const createCallAsUser =
  (access: EdgeClientDeps): CallAsUser =>
  async (fn, body, { timeoutMs, signal }) => {
    if (!(await access.getAccessToken().catch(() => null)))
      return { ok: false, status: 0, body: null, error: 'signed-out', ms: 0 }
    const spec = { fn, timeoutMs, maxReplyBytes: MAX_REPLY_BYTES }
    return callEdgeJson({ body, model: modelTierHeaderValue() }, access, { signal }, spec)
  }
