import { z } from 'zod'
import type { Point } from '../../../platform/screen.ts'
import type { Frame } from '../../../shared/desktop/frame.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { place } from '../helper/ax-operations.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { noteClickReceipt } from './action-scope.ts'
import type { InputRoutes } from './input-routes.ts'
import { type ClickKind, type ScrollDirection, wheelClicks } from './pointer.ts'
import { HelperReply, helperFlag, helperNumber, helperText } from './run-reply.ts'

const ACT_TIMEOUT_MS = 4000
const SCROLL_TO_TIMEOUT_MS = 3000
const HIT_TIMEOUT_MS = 1500

/** Default errors for a helper that gives no reason. */
const FAILURES = {
  pidclick: { failed: 'pid-click-failed', unknown: 'pid-click-failed' },
  pidscroll: { failed: 'pid-scroll-failed', unknown: 'pid-scroll-unsupported' },
  scrollto: { failed: 'scroll-to-failed', unknown: 'scroll-to-unsupported' },
}

const TargetedReply = HelperReply.extend({
  /** How the event reached the process. */
  delivery: helperText(),
  pid: helperNumber,
  windowId: helperNumber,
  settleMs: helperNumber,
  decoy: helperFlag,
  /** An element has exactly the text that was asked for. */
  exact: helperFlag,
})
/** The outcome of an act that did not use the user's pointer. */
type TargetedReply = { ok: boolean } & z.output<typeof TargetedReply>

const HitReply = z.object({
  ok: z.literal(true),
  role: z.string().catch(''),
  label: z.string().catch(''),
  pid: helperNumber,
  x: helperNumber,
  y: helperNumber,
  w: helperNumber,
  h: helperNumber,
})

interface PointHit {
  role: string
  label: string
  pid?: number
  frame?: Frame
}

interface TargetedPointerDeps {
  perform: InputRoutes['perform']
  axBinaryPath(): string | null
  axControlAllowed(): boolean
  /** A one-shot run, so that a hanging application does not block other input. */
  runHelperOnce: RunHelper
}

const heldFlag = (mods: string) => {
  const names = mods.replace(/\s/g, '').toLowerCase().replaceAll('+', ',')
  return names ? [`--mods=${names}`] : []
}

/** Clicks and scrolls that go to the application under a point, not through the user's pointer. */
export function createTargetedPointer(deps: TargetedPointerDeps) {
  const { perform, axBinaryPath, axControlAllowed, runHelperOnce } = deps

  async function run(
    verb: keyof typeof FAILURES,
    args: readonly string[],
    timeout = ACT_TIMEOUT_MS,
  ): Promise<TargetedReply> {
    if (!axBinaryPath()) return { ok: false, error: 'ax-missing' }
    const { stdout } = await runHelperOnce([verb, ...args], { timeout })
    const raw: unknown = JSON.parse(stdout.trim() || '{}')
    const reply = asObject(raw) ?? {}
    const facts = TargetedReply.parse(reply)
    if (reply.ok === true) return { ...facts, ok: true }
    const { failed, unknown } = FAILURES[verb]
    // A helper that doesn't know the command prints a list.
    return { ...facts, ok: false, error: facts.error ?? (Array.isArray(raw) ? unknown : failed) }
  }

  return {
    pidClickAt(point: Point, kind: ClickKind, mods = ''): Promise<TargetedReply> {
      const args = [...place(point), kind, ...heldFlag(mods)]
      return perform('pid-click-spawn-failed', async () => {
        const reply = await run('pidclick', args)
        if (reply.ok && reply.hit) noteClickReceipt(reply.hit)
        return reply
      })
    },

    pidScrollAt(point: Point, direction: ScrollDirection, amount: number, mods = ''): Promise<TargetedReply> {
      const how = [`--dir=${direction}`, `--amount=${wheelClicks(amount)}`, ...heldFlag(mods)]
      return perform('pid-scroll-spawn-failed', () => run('pidscroll', [...place(point), ...how]))
    },

    /** Brings the element with the text into view. With `kinds`, only a control with such a tag that is called so. */
    /** `beside` is the label of a field of the same form. */
    scrollToTextIn(
      pid: number,
      text: string,
      { kinds, beside }: { kinds?: readonly string[]; beside?: string } = {},
    ): Promise<TargetedReply> {
      const wanted = text.trim()
      const flags = [
        ...(kinds ? [`--kinds=${kinds.join(',')}`] : []),
        ...(beside === undefined ? [] : [`--beside=${beside}`]),
      ]
      return perform('scroll-to-spawn-failed', async () =>
        pid > 0 && wanted
          ? run('scrollto', [String(pid), wanted, ...flags], SCROLL_TO_TIMEOUT_MS)
          : { ok: false, error: 'usage' },
      )
    },

    /** Returns the element at the point, or null when it can't be determined. */
    async hitAt(point: Point): Promise<PointHit | null> {
      if (!axControlAllowed() || !axBinaryPath()) return null
      const asked = runHelperOnce(['hittest', ...place(point)], { timeout: HIT_TIMEOUT_MS })
      const run = await asked.catch(() => null)
      const { data } = HitReply.safeParse(parseJson(run?.stdout ?? ''))
      if (!data) return null
      const { role, label, pid, x, y, w, h } = data
      const all = x !== undefined && y !== undefined && w !== undefined && h !== undefined
      return { role, label, pid, ...(all ? { frame: { x, y, w, h } } : {}) }
    },
  }
}
