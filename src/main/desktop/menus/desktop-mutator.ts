/*
 * Reads and changes one window of another process by sending requests to a helper, on macOS only.
 * Every request goes through `ask`, which checks the gate and tells a reply apart from a request
 * that may still be running. A mutation is validated first and then runs under a lease on its
 * process: blocked chords are refused, shortcuts are looked up in the menus, the change is sent,
 * and a save can be read back. An `ok` result also covers changes whose arrival is unknown, so
 * callers have to look at `delivery`.
 */
import type { SystemName } from '../../../platform/operating-system.ts'
import { comboIsBlocked } from '../../../shared/desktop/blocked-combos.ts'
import type { HelperElement } from '../../../shared/desktop/helper/commands.ts'
import type { ControlRequest } from '../../../shared/desktop/helper/streams.ts'
import { asObject, type JsonObject, textOr } from '../../../shared/util/json.ts'
import { isId } from '../helper/system-id.ts'
import { type ClickReceipt, clickReceiptFrom } from '../input/click-receipt.ts'
import type { ControlHelper, ControlReply } from './control-helper.ts'
import { isPath, menuKeysAreQuit, menuPathRefusal } from './menu-path.ts'
import {
  chordsOf,
  hasCommand,
  isSaveChord,
  type MutationRequest,
  validateMutationRequest,
} from './mutation-request.ts'
import { withPidLease } from './process-lease.ts'
import { awaitSave, type DocumentState, type SaveVerdict } from './save-readback.ts'

const INSPECT_TIMEOUT_MS = 4000
const MENU_SHORTCUT_TIMEOUT_MS = 4000
const MUTATE_TIMEOUT_MS = 6000
const WATCH_TIMEOUT_MS = 2000
const PROBE_TIMEOUT_MS = 3000
const WATCHED_MAX = 32

/**
 * Goes into the `note` of the receipts that `unconfirmed` builds, next to `retryable: false`.
 */
export const SENT_UNCONFIRMED_NOTE =
  'The change was sent, but nobody saw whether it arrived. Look at the window again before anything else; doing it again may do it twice.'

/** The helper's own reasons for refusing a change. */
const HELPER_REFUSALS = [
  'window-not-found',
  'stale-sequence',
  'target-gone',
  'target-disabled',
  'secure-field',
  'not-settable',
  'unsupported-key',
  'invalid-request',
] as const

/**
 * The helper's words are taken from the list above, so a word added there is valid here and
 * recognised by `refusalOf` at once. The others are produced on this side.
 */
type MutationRefusal =
  | (typeof HELPER_REFUSALS)[number]
  /** Background changes are switched off. */
  | 'disabled'
  | 'unsupported-platform'
  | 'accessibility-denied'
  | 'timeout'
  | 'helper-unavailable'
  | 'combo-blocked'
  /** Only the user may do it. */
  | 'needs-user'
  | 'not-delivered'

interface MutationReceipt {
  /** How certain the delivery is: "exact", "posted-unverified", "sent-unconfirmed" … */
  delivery: string
  /** The user's cursor or front application changed. */
  focusDisturbed?: boolean
  settleMs?: number
  settledBy?: string
  target?: ClickReceipt
  /**
   * Set only by `unconfirmed`. There is no `true`, so a missing value says nothing about whether a
   * repeat is harmless.
   */
  retryable?: false
  note?: string
  /** The result of checking the document that was to be saved. */
  readback?: SaveVerdict
}

interface Refused {
  ok: false
  refusal: MutationRefusal
  /**
   * Comes only with `not-delivered`, when the helper sent a receipt but its status was neither
   * `ok` nor `refused`.
   */
  receipt?: MutationReceipt
}

type MutationResult = { ok: true; receipt: MutationReceipt } | Refused

export type Inspection =
  | {
      ok: true
      pid: number
      windowId: number
      sequence: number
      partial: boolean
      rows: (HelperElement & { index: number })[]
    }
  | Refused

interface WindowOfProcess {
  pid: number
  windowId: number
}

export interface DesktopMutatorDeps {
  os: { name: SystemName }
  helperTransport: ControlHelper['helperTransport']
  backgroundMutationEnabled(): boolean
  axControlAllowed(): boolean
  /**
   * Without this function a save is sent like any other chord and its receipt has no `readback`.
   */
  documentState?(pid: number, windowId: number): Promise<DocumentState | null>
  sleep?(ms: number): Promise<unknown>
  now?(): number
}

const refuse = (refusal: MutationRefusal): Refused => ({ ok: false, refusal })

/** Renamed, because the helper's code for a disabled control equals the one for background work being off. */
function refusalOf(reason: unknown): MutationRefusal {
  if (reason === 'not-trusted') return 'accessibility-denied'
  const word = reason === 'disabled' ? 'target-disabled' : reason
  // A word that is not in the list, or none at all, ends as `invalid-request`. Using `find`
  // returns the value with the list's own type, so no cast is needed.
  return HELPER_REFUSALS.find((known) => known === word) ?? 'invalid-request'
}

/** Keeps only the receipt's recordable fields, without the window's content. */
function redactSecureReceipt(raw: JsonObject): MutationReceipt {
  // The reply is untyped JSON, so a field of the wrong type is left out instead of being passed
  // on. Only `delivery` is required, and falls back to an empty string.
  const { delivery, focusDisturbed, settleMs, settledBy } = raw
  const target = clickReceiptFrom(raw.target)
  return {
    delivery: textOr(delivery, ''),
    ...(typeof focusDisturbed === 'boolean' && { focusDisturbed }),
    ...(typeof settleMs === 'number' && { settleMs }),
    ...(typeof settledBy === 'string' && { settledBy }),
    ...(target && { target }),
  }
}

/**
 * The fixed fields follow the spread and so replace the helper's own `delivery`, while its focus
 * and settling data stay. `ok: true` means here that the change was sent, not that it happened.
 */
const unconfirmed = (receipt?: MutationReceipt): MutationResult => ({
  ok: true,
  receipt: { ...receipt, delivery: 'sent-unconfirmed', retryable: false, note: SENT_UNCONFIRMED_NOTE },
})

/** Reads and changes single windows in the background, without moving the user's cursor or front application. */
export function createDesktopMutator(deps: DesktopMutatorDeps) {
  const { os, helperTransport, backgroundMutationEnabled, axControlAllowed } = deps
  const { documentState, sleep, now = Date.now } = deps

  // Reads the settings afresh on each call, so switching them off also stops a mutation between
  // its menu lookup and its change. The order decides which reason is reported: with the feature
  // off on Windows it is `disabled`, not `unsupported-platform`.
  function gate(): MutationRefusal | null {
    if (!backgroundMutationEnabled()) return 'disabled'
    if (os.name !== 'darwin') return 'unsupported-platform'
    return axControlAllowed() ? null : 'accessibility-denied'
  }

  /**
   * Returns the reply, or why there is none. `sent` means that the helper has the request and may still
   * perform it.
   */
  async function ask<Request extends ControlRequest>(request: Request, timeoutMs: number) {
    type Reply = ControlReply<Request['kind']>
    const none = (refusal: MutationRefusal, sent = false) => ({
      reply: undefined as Reply | undefined,
      refusal,
      sent,
    })
    // `inspect` and `mutate` have checked this already, but a mutation may have waited since then.
    // For `watch` and the first request of `probe` it is the only check.
    const closed = gate()
    if (closed) return none(closed)
    const answer = await helperTransport(request, timeoutMs)
    if (answer === 'timeout') return none('timeout', true)
    if (answer === 'ended') return none('helper-unavailable', true)
    // A null answer leaves `reply` undefined and `sent` false, so `change` refuses instead of
    // reporting an unconfirmed delivery. When there is a reply, the `refusal` beside it has no
    // meaning.
    return { ...none('helper-unavailable'), reply: (answer as Reply | null) ?? undefined }
  }

  async function inspect({ pid, windowId }: WindowOfProcess): Promise<Inspection> {
    const closed = gate()
    if (closed) return refuse(closed)
    if (!isId(pid) || !isId(windowId)) return refuse('invalid-request')
    const { reply, refusal } = await ask({ kind: 'window-inspect', pid, windowId }, INSPECT_TIMEOUT_MS)
    if (!reply) return refuse(refusal)
    if (reply.status !== 'ok') return refuse(refusalOf(reply.reason))
    // A reply without a list of rows counts as an empty window, not as a refusal. `probe` turns
    // that case into `nothing-to-inspect`.
    const rows = Array.isArray(reply.rows) ? reply.rows : []
    const partial = reply.partial === true
    // The log line gets counts and timings but no rows, because those hold the window's content.
    const { nodes = '', axCalls = '', ms = '' } = reply.stats ?? {}
    console.log(
      `[jarn-mutate] inspect pid=${pid} window=${windowId} rows=${rows.length} nodes=${nodes} axCalls=${axCalls} ms=${ms} partial=${partial}`,
    )
    return { ok: true, pid, windowId, sequence: Number(reply.sequence), partial, rows }
  }

  /** Looks up the chords in the menus, to find the names of their commands. */
  async function menuCommands(
    { pid, windowId, keys = [] }: MutationRequest,
    log: (text: string) => void,
  ): Promise<{ refusal: MutationRefusal } | { menuPaths: Record<string, string[]> }> {
    const request = { kind: 'menu-shortcut', pid, windowId, keys } as const
    const { reply, refusal } = await ask(request, MENU_SHORTCUT_TIMEOUT_MS)
    if (!reply) return { refusal }
    if (reply.status !== 'ok') return { refusal: refusalOf(reply.reason) }
    const items = Array.isArray(reply.items) ? reply.items.map((item) => asObject(item) ?? {}) : []
    // A search that was cut short may have missed that a chord belongs to a quit command. One such
    // item therefore refuses the whole request, before any change is sent.
    if (items.some(({ timedOut }) => timedOut)) {
      log('walk deadline: refused')
      return { refusal: 'timeout' }
    }
    const menuPaths: Record<string, string[]> = {}
    for (const { path, combo, keys: shown } of items) {
      // A chord whose item is skipped here gets no entry in `menuPaths`, and the change is sent
      // without a path for it.
      if (!isPath(path) || typeof combo !== 'string') continue
      // Judges a chord by the menu item behind it, using the keys that the menu shows and the
      // requested chord only if there are none. One refused item stops the request even if the
      // other chords are harmless.
      if (menuPathRefusal(path) || menuKeysAreQuit(textOr(shown, '') || combo, os.name)) {
        log(`combo=${combo} refused needs-user`)
        return { refusal: 'needs-user' }
      }
      // If two items have the same chord, the later path replaces the earlier one.
      menuPaths[combo] = path
    }
    return { menuPaths }
  }

  // Runs inside the lease that `mutate` takes. A refusal before the `mutate` request leaves the
  // window unchanged; after it, the checks have to separate a failed change from one with an
  // unknown outcome.
  async function change(request: MutationRequest): Promise<MutationResult> {
    const { pid, windowId, action } = request
    const about = `pid=${pid} window=${windowId}`
    // Exists only for a save chord. A rejected read becomes null, so trouble with reading the
    // document cannot make the mutation itself fail.
    const readDocument =
      documentState && isSaveChord(request) ? () => documentState(pid, windowId).catch(() => null) : undefined
    // Has to be read before the chord is sent, because `awaitSave` takes it as the state to start
    // from.
    const before = await readDocument?.()

    // One blocked chord refuses the whole request, so no part of a sequence is sent. This needs no
    // helper and therefore comes before the menu search.
    const blocked = chordsOf(request).find((chord) => comboIsBlocked(chord, os.name))
    if (blocked) {
      console.log(`[jarn-mutate] action=keys ${about} combo=${blocked} refused combo-blocked`)
      return refuse('combo-blocked')
    }
    let menuPaths: Record<string, string[]> = {}
    if (hasCommand(request)) {
      const commands = await menuCommands(request, (text) =>
        console.log(`[jarn-mutate] menu-shortcut ${about} ${text}`),
      )
      if ('refusal' in commands) return refuse(commands.refusal)
      menuPaths = commands.menuPaths
    }

    const startedAt = now()
    const { reply, refusal, sent } = await ask(
      { kind: 'mutate', ...request, ...(Object.keys(menuPaths).length > 0 && { menuPaths }) },
      MUTATE_TIMEOUT_MS,
    )
    // Without a reply the refusal stands in as the status, so that the log line below still tells
    // what happened.
    const { status = '', reason = '' } = reply ?? { status: refusal }
    const raw = asObject(reply?.receipt)
    const receipt = raw && redactSecureReceipt(raw)
    const { delivery = '', focusDisturbed = '', settleMs = '', settledBy = '' } = receipt ?? {}
    console.log(
      `[jarn-mutate] action=${action} ${about} status=${status} reason=${reason} delivery=${delivery} focusDisturbed=${focusDisturbed} settle=${settleMs}/${settledBy} ms=${Math.round(now() - startedAt)}`,
    )
    // The order of these checks matters. A timeout has `sent` true and gives `ok` with
    // `sent-unconfirmed`, whereas a gate that closed in the meantime gives a plain `disabled`. The
    // helper's own `sent-unconfirmed` is tested before the status, so it counts as unconfirmed
    // even when the status is not `ok`.
    if (!reply) return sent ? unconfirmed() : refuse(refusal)
    if (status === 'refused') return refuse(refusalOf(reason))
    if (!receipt) return refuse('helper-unavailable')
    if (delivery === 'sent-unconfirmed') return unconfirmed(receipt)
    if (status !== 'ok') return { ...refuse('not-delivered'), receipt }
    if (!readDocument) return { ok: true, receipt }

    const readback = await awaitSave(before, readDocument, sleep)
    console.log(`[jarn-mutate] save readback ${about}: ${readback}`)
    // What the document shows outranks the helper's word. A `posted-unverified` delivery rises to
    // `exact` once the save is seen, and an `exact` one drops to `posted-unverified` if it is not.
    // The other two verdicts prove nothing and keep the helper's value.
    const seen = { saved: 'exact', 'not-saved': 'posted-unverified', clean: delivery, unverified: delivery }
    return { ok: true, receipt: { ...receipt, delivery: seen[readback], readback } }
  }

  async function mutate(input: unknown): Promise<MutationResult> {
    const closed = gate()
    if (closed) return refuse(closed)
    const request = validateMutationRequest(input)
    // The lease goes by process, not by window, and spans the menu search, the change and the
    // readback. Validation comes first because the process id is taken from the validated request.
    return request ? withPidLease(request.pid, () => change(request)) : refuse('invalid-request')
  }

  /** Makes the helper report when the user's own input reaches one of the processes. */
  async function watch(pids: readonly number[]) {
    // Invalid and repeated ids are removed before the cut, so they use up none of the 32 places.
    // Of 40 different ids the last 8 are dropped without notice.
    const watched = [...new Set(pids.filter(isId))].slice(0, WATCHED_MAX)
    const { reply } = await ask({ kind: 'control-watch', pids: watched }, WATCH_TIMEOUT_MS)
    // Without a reply all three are false, so a closed gate looks the same to the caller as a
    // helper that could not start watching.
    return {
      ok: reply?.status === 'ok',
      tap: reply?.tap === true,
      syntheticFocus: reply?.syntheticFocus === true,
    }
  }

  /** Whether a window can be controlled in the background. */
  async function probe({
    pid,
    windowId,
  }: WindowOfProcess): Promise<{ ok: true } | { ok: false; reason: string }> {
    const { reply, refusal } = await ask({ kind: 'background-probe', pid, windowId }, PROBE_TIMEOUT_MS)
    if (!reply) return { ok: false, reason: refusal }
    // The helper's reason is passed on as it stands, not mapped by `refusalOf` as in `inspect`.
    if (reply.status !== 'ok') return { ok: false, reason: reply.reason || 'probe-refused' }
    const about = `[jarn-mutate] probe pid=${pid} window=${windowId}`
    const missing = whatIsMissing(reply)
    if (missing) {
      console.log(`${about} refused ${missing}`)
      return { ok: false, reason: missing }
    }
    // The capabilities alone don't show that this window yields any elements, so it is inspected
    // once for real. That request passes the gate again and can fail for its own reasons.
    const inspection = await inspect({ pid, windowId })
    if (!inspection.ok) return { ok: false, reason: inspection.refusal }
    if (inspection.rows.length === 0) return { ok: false, reason: 'nothing-to-inspect' }
    console.log(`${about} ok rows=${inspection.rows.length}`)
    return { ok: true }
  }

  return { inspect, mutate, watch, probe }
}

/** Returns the permission that the helper lacks. */
function whatIsMissing(probe: ControlReply<'background-probe'>): string | undefined {
  // Reports the first problem found: input monitoring, then the private functions, then the
  // window. Comparing with `true` makes a field that the reply lacks count as not working.
  // `window` holds either `ok` or a reason, which is returned unchanged.
  const { listen, records, getWindow, postToPid, window } = probe
  if (listen !== true) return 'input-monitoring-off'
  if (![records, getWindow, postToPid].every((works) => works === true)) return 'private-api-unavailable'
  return window === 'ok' ? undefined : window || 'window-unresolved'
}
