import type { SystemName } from '../../../platform/operating-system.ts'
import type { Point } from '../../../platform/screen.ts'
import { asObject, type JsonObject, parseJson } from '../../../shared/json.ts'
import type { AxRpcReply } from '../helper/daemon-protocol.ts'
import { isHelperMissing, type ReadHelper } from './helper-reads.ts'

const HITTEST_TIMEOUT_MS = 1200

/** The element under a point. */
interface HitTestReply {
  ok: boolean
  label?: string
  title?: string
  value?: string
  role?: string
  tag?: string
  pid?: number
  error?: string
}

interface SemanticOutcome {
  /** False when the caller should try another way. */
  handled: boolean
  result: JsonObject
}

interface PointQueryDeps {
  os: { name: SystemName }
  readHelper: ReadHelper
  /** The operation of the Mac's helper that stays. */
  axSemantic(point: Point, operation: string, argument?: string): Promise<AxRpcReply>
}

/** The helper has said no. */
const DEFINITE = ['permission_denied', 'invalid_params', 'stale_target', 'aborted']
/** It went silent after it was asked, and may have acted. */
const UNCONFIRMED = ['timeout', 'child_exit']

const rounded = ({ x, y }: Point) => ({ x: Math.round(x), y: Math.round(y) })

export function createPointQueries({ os, readHelper, axSemantic }: PointQueryDeps) {
  return {
    /** Has the element at a point do something by itself, without pointer or keyboard. */
    async runAxSemanticDaemon(point: Point, operation: string, argument?: string): Promise<SemanticOutcome> {
      const notHandled = { handled: false, result: {} }
      if (os.name !== 'darwin') return notHandled
      const reply = await axSemantic(rounded(point), operation, argument).catch(() => undefined)
      if (!reply) return notHandled
      if (reply.ok) return { handled: true, result: { ok: true, ...reply.result } }
      const { reason, message } = reply.error
      // Done again by another road, a press would count twice.
      if (UNCONFIRMED.includes(reason))
        return { handled: true, result: { ok: false, error: 'sent-unconfirmed' } }
      return DEFINITE.includes(reason)
        ? { handled: true, result: { ok: false, error: message || reason } }
        : notHandled
    },

    async runHitTestDaemon(point: Point): Promise<HitTestReply> {
      const { x, y } = rounded(point)
      try {
        const args = ['hittest', String(x), String(y)]
        const reply = asObject(parseJson(await readHelper(args, { timeout: HITTEST_TIMEOUT_MS })))
        return reply ? { ...reply, ok: reply.ok !== false } : { ok: false, error: 'hittest-failed' }
      } catch (error) {
        return { ok: false, error: isHelperMissing(error) ? 'ax-missing' : 'hittest-failed' }
      }
    },
  }
}
