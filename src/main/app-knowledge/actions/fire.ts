/*
 * Turns a stored entry and its parameter values into one action on the desktop, then watches for a
 * trace of it. The order is fixed: prepare fills the template first, so a bad value stops the run
 * before any window moves; then the application comes to the front if its kind needs that, a
 * snapshot is taken, the action is driven, and the screen is polled against the snapshot. prepare
 * returns either a refusal or a function that drives the action. Entries that turn out not to work
 * are marked suspect in the shared store.
 */
import type { AtlasEntry, AtlasInvoke } from '../../../shared/atlas/document.ts'
import { awakeTime } from '../../../shared/util/awake-time.ts'
import type { AppScriptRunner } from '../../desktop/guards/app-script-runner.ts'
import type { CommandPolicy } from '../../safety/commands/policy.ts'
import type { AtlasStore } from '../atlas/store.ts'
import { normalizeAtlasKeys } from './chords.ts'
import { atlasCliGate } from './command-gate.ts'
import type { ActionDesktop } from './desktop.ts'
import { atlasEntryId } from './entry-id.ts'
import { type Evidence, landedEvidence, type Reading, snapshotBefore } from './evidence.ts'
import { fillAtlasCommand, fillAtlasScript, fillAtlasUrl, type ParamValues } from './templates.ts'

const POLL_MS = 100
const FRONT_WAIT_MS = 3000
/**
 * An action that leaves no evidence holds the caller for at least this long, unless the signal
 * aborts.
 */
const LANDED_WAIT_MS = 4000

export interface FireDeps {
  desktop: ActionDesktop
  store: Pick<AtlasStore, 'lookup' | 'markSuspect'>
  scripts: Pick<AppScriptRunner, 'run' | 'consent'>
  policy: Pick<CommandPolicy, 'classifyCommand'>
  home: string
  sleep(ms: number): Promise<unknown>
  /**
   * Must count in milliseconds, as the limits above and the logged duration do.
   */
  now(): number
}

export interface FireRequest {
  params: ParamValues
  /** What the user asked for. */
  ask: string
  /** Asks the user about a command or script. Resolves to true only for a yes. */
  confirm(question: string): Promise<boolean>
  /**
   * Stops the action only until it is driven; after that, an abort merely ends the wait for
   * evidence.
   */
  signal: AbortSignal
}

/**
 * fired means that the channel accepted the action, not that it worked. Without evidence and with
 * failed false, the outcome could not be read.
 */
export type FireResult =
  | { fired: true; evidence?: Evidence; failed: boolean }
  | {
      fired: false
      reason:
        | 'bad-param'
        | 'missing-param'
        | 'no-target'
        | 'refused'
        | 'declined'
        | 'not-in-front'
        | 'no-answer'
      param?: string
    }

type Refusal = Extract<FireResult, { fired: false }>
/** Drives the channel of the entry's kind. Returns undefined when it accepted the action. */
type Drive = (request: FireRequest) => Promise<Refusal['reason'] | undefined>

/** Kinds that act on whatever is in front. */
const NEEDS_FRONT: readonly string[] = ['shortcut', 'menu']

export type AppActions = ReturnType<typeof createAppActions>

/** Runs commands of applications as the stored entries describe them, and checks that something happened. */
export function createAppActions({ desktop, store, scripts, policy, home, sleep, now }: FireDeps) {
  async function bringForward(bundleId: string): Promise<boolean> {
    if ((await desktop.frontBundle()) === bundleId) return true
    if (!(await desktop.activate(bundleId))) return false
    // A successful activate is not enough: keys would go to the old application until the new one
    // is really in front.
    for (const spentMs = awakeTime(now); spentMs() < FRONT_WAIT_MS; await sleep(POLL_MS))
      if ((await desktop.frontBundle()) === bundleId) return true
    return false
  }

  // Runs the script at most twice. A failure that carries a consentHash leads to a question, and a
  // yes is recorded under that hash before the same request runs again.
  async function runScript(source: string, args: string[], { ask, confirm, signal }: FireRequest) {
    const request = { language: 'AppleScript', source, args, ask } as const
    let result = await scripts.run(request, signal)
    if (!result.ok && result.consentHash) {
      if (!(await confirm(`May I run this script? ${result.reason ?? ''}`.trim()))) return 'declined'
      scripts.consent(result.consentHash)
      result = await scripts.run(request, signal)
    }
    if (result.ok) return undefined
    return result.error.startsWith('script-refused') ? 'refused' : 'no-answer'
  }

  async function runCommand([bin = '', ...args]: readonly string[], { confirm }: FireRequest) {
    const verdict = atlasCliGate(bin, args, { policy, home })
    if (verdict === 'refuse') return 'refused'
    // The joined text serves only the question; the program gets its arguments apart, so a value
    // with spaces stays one argument.
    if (verdict === 'confirm' && !(await confirm(`May I run "${[bin, ...args].join(' ')}"?`)))
      return 'declined'
    return (await desktop.run(bin, args)) ? undefined : 'no-answer'
  }

  // Fits the desktop's true or false to Drive, where undefined means success.
  const answered = async (accepted: Promise<boolean>) => ((await accepted) ? undefined : 'no-answer')

  /** Fills the entry's template. */
  function prepare(
    { app, kind, invoke, params: declared }: AtlasEntry,
    params: ParamValues,
  ): Drive | Refusal {
    const { url = '', keys = '', command = '', menuPath = [] }: AtlasInvoke = invoke
    const refuse = (reason: Refusal['reason'], param?: string): Refusal => ({ fired: false, reason, param })
    switch (kind) {
      case 'deeplink':
      case 'webroute': {
        const link = fillAtlasUrl(url, params, declared)
        if (!link.ok) return refuse(link.reason, link.param)
        // A full link ignores the origin, while a path such as /new is joined to it. URL.parse
        // gives null instead of throwing, which becomes no-target.
        const address = URL.parse(link.value, app.origin)?.href
        return address ? () => answered(desktop.openUrl(address)) : refuse('no-target')
      }
      case 'shortcut':
        return () => answered(desktop.pressKeys(normalizeAtlasKeys(keys)))
      case 'menu':
        // The process is looked up when the drive runs, after bringForward, not while the entry is
        // prepared.
        return async () => answered(desktop.pressMenu(await desktop.findPid(app.bundleId), menuPath))
      case 'cli': {
        const filled = fillAtlasCommand(command, params, declared)
        return filled.ok ? (request) => runCommand(filled.argv, request) : refuse(filled.reason, filled.param)
      }
      case 'applescript': {
        // The values travel as run arguments and never become part of the script's source.
        const filled = fillAtlasScript(params, declared)
        return filled.ok
          ? (request) => runScript(command, filled.args, request)
          : refuse(filled.reason, filled.param)
      }
      default:
        return refuse('no-target')
    }
  }

  async function fire(entry: AtlasEntry, request: FireRequest): Promise<FireResult> {
    const { app, kind, params: declared, sideEffect, landedCheck: check } = entry
    const drive = prepare(entry, request.params)
    if (typeof drive !== 'function') return drive
    if (NEEDS_FRONT.includes(kind) && !(await bringForward(app.bundleId)))
      return { fired: false, reason: 'not-in-front' }

    // Blank and absent values drop out: title " Milk " and body " " give ["Milk"].
    const given = declared.flatMap(({ name }) => request.params[name]?.trim() || [])
    // Only some of them land in the focused field: a message does, but not the name of its recipient.
    const prefills = sideEffect === 'prefill' ? given : []
    // Must come after bringForward and before the drive, so that the change of window does not
    // count as an effect.
    const before = await snapshotBefore(entry, prefills, desktop)
    // Last chance to cancel. It throws, so the caller gets a rejection and no FireResult.
    request.signal.throwIfAborted()
    const reason = await drive(request)
    // For a deeplink only no-answer can arrive here, as prepare has already refused bad values.
    // Other kinds may also have been declined by the user, which says nothing against the entry.
    if (reason) {
      // No application opens such links, or none of this name.
      if (kind === 'deeplink') store.markSuspect(entry)
      return { fired: false, reason }
    }
    let reading: Reading = { conclusive: false }
    for (const spentMs = awakeTime(now); spentMs() < LANDED_WAIT_MS; await sleep(POLL_MS)) {
      reading = await landedEvidence(before, { prefills, check }, desktop)
      if (reading.evidence || request.signal.aborted) break
    }
    // Only a conclusive last reading counts as failure; an unreadable screen or an abort leaves
    // the entry in good standing.
    const failed = !reading.evidence && reading.conclusive && !request.signal.aborted
    if (failed) store.markSuspect(entry)
    return { fired: true, evidence: reading.evidence, failed }
  }

  return {
    /** The stored entry with this id. Those that failed recently are not found. */
    find(id: string): AtlasEntry | undefined {
      // Cuts the kind and the hash off the end, as a bundle id may itself hold a colon:
      // "cli:gh:learnedPath:811c9dc5" gives "cli:gh".
      const { exact, otherVersions } = store.lookup(id.split(':').slice(0, -2).join(':'))
      return [...exact, ...otherVersions].find((entry) => atlasEntryId(entry) === id)
    },

    async fire(entry: AtlasEntry, request: FireRequest): Promise<FireResult> {
      const began = now()
      const result = await fire(entry, request)
      const [landed, reason] = result.fired
        ? [Boolean(result.evidence), result.evidence ?? (result.failed ? 'failed' : 'unread')]
        : [false, result.reason]
      // Logs the id and the outcome but no parameter values. A run that throws leaves no line.
      console.log(
        `[jarn-atlas] fire ${atlasEntryId(entry)} fired=${result.fired} landed=${landed} reason=${reason} ms=${Math.round(now() - began)}`,
      )
      return result
    },
  }
}
