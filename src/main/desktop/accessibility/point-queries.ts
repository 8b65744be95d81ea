import type { SystemName } from '../../../platform/operating-system.ts'
import type { Point } from '../../../platform/screen.ts'
import type { AxRpcReply } from '../../../shared/desktop/helper/daemon.ts'
import { asObject, type JsonObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { isHelperMissing } from './helper-reads.ts'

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
  /** In square points. */
  area?: number
  /** The elements around it, the innermost first. */
  around?: { tag: string; label: string }[]
  error?: string
}

interface SemanticOutcome {
  /** False when the caller should try another way. */
  handled: boolean
  result: JsonObject
}

interface PointQueryDeps {
  os: { name: SystemName }
  runHelperOnce: RunHelper
  axControlAllowed(): boolean
  /** The operations of the macOS helper daemon. */
  hitTest(point: Point): Promise<AxRpcReply>
  axSemantic(point: Point, operation: string, argument?: string): Promise<AxRpcReply>
}

/** The helper refused. */
const DEFINITE = ['permission_denied', 'invalid_params', 'stale_target', 'aborted']
/** The helper stopped responding after the request, and may have acted. */
const UNCONFIRMED = ['timeout', 'child_exit']

/** The helper gave no answer, so a read can be retried. */
const UNANSWERED = ['unavailable', ...UNCONFIRMED]

const rounded = ({ x, y }: Point) => ({ x: Math.round(x), y: Math.round(y) })

function hitOf(reply: JsonObject): HitTestReply {
  const hit: HitTestReply = { ok: reply.ok !== false }
  for (const field of ['label', 'title', 'value', 'role', 'tag', 'error'] as const) {
    const text = reply[field]
    if (typeof text === 'string') hit[field] = text
  }
  if (typeof reply.pid === 'number') hit.pid = reply.pid
  if (typeof reply.w === 'number' && typeof reply.h === 'number') hit.area = reply.w * reply.h
  const around = objectsOf(reply.around).map(({ tag, label }) => ({
    tag: textOr(tag, ''),
    label: textOr(label, ''),
  }))
  if (around.length > 0) hit.around = around
  return hit
}

export function createPointQueries(deps: PointQueryDeps) {
  const { os, runHelperOnce, axControlAllowed: allowed, hitTest, axSemantic } = deps
  return {
    /** Performs an accessibility action on the element at a point, without pointer or keyboard. */
    async runAxSemanticDaemon(point: Point, operation: string, argument?: string): Promise<SemanticOutcome> {
      const notHandled = { handled: false, result: {} }
      if (os.name !== 'darwin') return notHandled
      const reply = await axSemantic(rounded(point), operation, argument).catch(() => undefined)
      if (!reply) return notHandled
      if (reply.ok) return { handled: true, result: { ok: true, ...reply.result } }
      const { reason, message } = reply.error
      // Retrying through another transport could press twice.
      if (UNCONFIRMED.includes(reason))
        return { handled: true, result: { ok: false, error: 'sent-unconfirmed' } }
      return DEFINITE.includes(reason)
        ? { handled: true, result: { ok: false, error: message || reason } }
        : notHandled
    },

    async runHitTestDaemon(point: Point): Promise<HitTestReply> {
      const at = rounded(point)
      const served = os.name === 'darwin' ? await hitTest(at).catch(() => undefined) : undefined
      if (served?.ok) return hitOf(served.result)
      if (served && !UNANSWERED.includes(served.error.reason))
        return { ok: false, error: served.error.message || served.error.reason }
      try {
        const args = ['hittest', String(at.x), String(at.y)]
        const { stdout } = await runHelperOnce(args, { timeout: HITTEST_TIMEOUT_MS, allowed })
        const reply = asObject(parseJson(stdout))
        return reply ? { ...hitOf(reply), ok: reply.ok === true } : { ok: false, error: 'hittest-failed' }
      } catch (error) {
        return { ok: false, error: isHelperMissing(error) ? 'ax-missing' : 'hittest-failed' }
      }
    },
  }
}
