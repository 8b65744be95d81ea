import { createHash } from 'node:crypto'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { RunVerdict } from '../../../shared/safety/run-verdict.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { runScript } from './run-script.ts'
import { type AskedEffect, grantCovers, type ScriptEffect, type ScriptGrant } from './script-effects.ts'
import { decideScript, judgeScript, type ScriptInput } from './script-judge.ts'
import { scriptObjects, scriptTargetApp } from './script-objects.ts'
import type { ScriptLanguage } from './script-statements.ts'

/** The judges accept no longer script. */
const SCRIPT_SOURCE_MAX = 20_000
const FAILURE_MAX = 300
/** How long a yes allows its one run. */
const CONSENT_MS = 2 * 60_000
/** How long a yes also covers a rewritten script. */
const GRANT_MS = 15 * 60_000

/** Reasons complete a sentence about the command or script. */
const SCRIPT_TOO_LONG_REASON = 'it is too long to be checked'
const UNCHECKED_REASON = 'its safety could not be checked right now'
const ASK_REASON: Record<AskedEffect | 'unsure', string> = {
  delete: 'it deletes something',
  overwrite: 'it replaces something',
  send: 'it sends something to somebody',
  unsure: 'it may do more than you asked for',
}

type ScriptDecision =
  | { kind: 'run'; effect: ScriptEffect }
  | { kind: 'confirm'; reason: string; hash: string }
  | { kind: 'refuse'; reason: string }

interface PolicyDecision {
  verdict: 'allow' | 'ask' | 'refuse'
  /** Completes a sentence that begins with "it". */
  reason?: string
  /** It reaches a folder that the user has blocked, in whatever way that is written. */
  blocked?: boolean
}

export interface ScriptRequest {
  language: ScriptLanguage
  source: string
  /** What the script gets as its run arguments. They are judged together with it. */
  args?: readonly string[]
  /** What the user asked for. */
  ask: string
}

type ScriptResult =
  | { ok: true; app: string; effect: ScriptEffect; output: string }
  | {
      ok: false
      /** "aborted", "input-unavailable", "script-refused: …", "confirm-required: …", "script-failed: …" */
      error: string
      app?: string
      /** The script waits for the user's yes to it. */
      consentHash?: string
      reason?: string
    }

export interface AppScriptDeps {
  os: Pick<OperatingSystem, 'spawn' | 'homeFolder'>
  axControlAllowed(): boolean
  runVerdict: RunVerdict<unknown>
  /** Throws when the script is too long for the judges. */
  buildScriptState(input: ScriptInput): unknown
  /** The command policy on a text that may hold commands. */
  classifyText(text: string): PolicyDecision
  classifyShell(
    line: string,
    context: {
      workspace: string
      cwd?: string
      env: Record<string, string>
      guardWorkspaceSecrets: true
      written: Set<string>
    },
  ): PolicyDecision
  /** The first folder of the text that the user has blocked; empty when there is none. */
  blockedFolderInText(text: string): string
  /** Called after each script, which may have typed or clicked. */
  onScriptRun(): void
  now?(): number
}

const scriptHash = (language: ScriptLanguage, source: string) =>
  createHash('sha256').update(`${language}\0${source}`).digest('hex').slice(0, 32)

/** Builds a script that makes Terminal run the line. */
function commandAsScript(line: string): string {
  const escaped = line.replace(/["\\]/g, '\\$&').replaceAll('\n', '\\n').replaceAll('\r', '\\r')
  return `tell application "Terminal" to do script "${escaped}"`
}

export type AppScriptRunner = ReturnType<typeof createAppScriptRunner>

/** Runs scripts that control other applications, once they are judged safe or the user has approved them. */
export function createAppScriptRunner(deps: AppScriptDeps) {
  const {
    os,
    axControlAllowed,
    runVerdict,
    buildScriptState,
    classifyText,
    classifyShell,
    blockedFolderInText,
    now = Date.now,
  } = deps
  // All of these are for the current run only.
  /** The expiry of a script's single approved run. Keyed by its hash, like the maps below. */
  const consents = new Map<string, number>()
  const askedEffects = new Map<string, ScriptEffect>()
  const askedGrants = new Map<string, ScriptGrant>()
  let grants: { grant: ScriptGrant; until: number }[] = []
  /** What the run's command lines wrote. */
  const written = new Set<string>()
  const inFlight = new Set<AbortController>()

  /** Lets the caller's signal and a stop of the run end the work. */
  async function stoppable<T>(
    outer: AbortSignal | undefined,
    work: (signal: AbortSignal) => Promise<T>,
  ): Promise<T> {
    const handle = new AbortController()
    inFlight.add(handle)
    try {
      return await work(outer ? AbortSignal.any([outer, handle.signal]) : handle.signal)
    } finally {
      inFlight.delete(handle)
    }
  }

  function cancel(): number {
    const count = inFlight.size
    for (const handle of inFlight) handle.abort()
    inFlight.clear()
    if (count > 0) console.log(`[jarn-script] stopped ${count} script(s) in flight`)
    return count
  }

  function newRun(): void {
    consents.clear()
    askedEffects.clear()
    askedGrants.clear()
    grants = []
    written.clear()
  }

  /** Judges a script by its text. A blocked folder is final and can't be approved. */
  function scriptVerdict(source: string) {
    const folder = blockedFolderInText(source)
    const { verdict, reason, blocked = false } = classifyText(source)
    const refusal = folder
      ? `it names ${folder}, a folder you blocked`
      : verdict === 'refuse' && (reason || 'the command policy refuses it')
    return { policy: { verdict, reason }, refusal, isFinal: folder !== '' || blocked }
  }

  const inputFor = (ask: string, language: ScriptLanguage, source: string, app: string): ScriptInput => {
    return { observed: {}, ask, script: { app, language, source } }
  }

  function scriptStateFits(input: ScriptInput): boolean {
    try {
      buildScriptState(input)
      return true
    } catch {
      return false
    }
  }

  const hasConsent = (hash: string) => now() <= (consents.get(hash) ?? Number.NEGATIVE_INFINITY)

  /** Consumes the user's approval. Returns the effect that was approved. */
  function spendConsent(hash: string): ScriptEffect {
    consents.delete(hash)
    return askedEffects.get(hash) ?? 'modify_own'
  }

  async function judge(tag: string, input: ScriptInput, size: string, signal: AbortSignal) {
    const { probabilities, live, gated, status, ms } = await judgeScript(runVerdict, input, signal)
    const decision = decideScript(probabilities, live, gated)
    const chances = Object.entries(probabilities ?? {}).map(([effect, p]) => `${effect}:${p.toFixed(2)}`)
    console.log(
      `${tag} judged (${size}): ${decision.kind} (${decision.why}) judge=${status} live=${live} ms=${Math.round(ms)}${chances.length > 0 ? ` p=${chances.join(',')}` : ''}`,
    )
    return decision
  }

  async function judgeLine(
    command: string,
    ask: string,
    signal: AbortSignal,
    explicit: boolean,
    cwd?: string,
  ): Promise<ScriptDecision> {
    const line = command.trim()
    const size = `${command.length} chars`
    if (!line) return { kind: 'refuse', reason: 'there is no command' }
    const source = commandAsScript(line)
    if (source.length > SCRIPT_SOURCE_MAX) return { kind: 'refuse', reason: SCRIPT_TOO_LONG_REASON }

    const refuse = (reason: string): ScriptDecision => {
      console.log(`[jarn-command] REFUSED (${size}): ${reason}`)
      return { kind: 'refuse', reason }
    }
    const { policy: textPolicy, refusal, isFinal } = scriptVerdict(source)
    if (refusal && (isFinal || !explicit)) return refuse(refusal)
    const hash = scriptHash('AppleScript', source)
    const isConfirmed = hasConsent(hash)
    const context = { workspace: os.homeFolder, cwd, env: {}, guardWorkspaceSecrets: true, written } as const
    const policy: PolicyDecision = refusal ? textPolicy : classifyShell(line, context)
    if (policy.blocked) return refuse(`it ${policy.reason || 'touches a folder you blocked'}`)
    if (policy.verdict !== 'allow' && !isConfirmed) {
      const reason = policy.reason || 'needs your go-ahead'
      console.log(`[jarn-command] held for the user's yes by the command classifier (${size}): ${reason}`)
      return { kind: 'confirm', reason: `it ${reason}`, hash }
    }
    if (explicit && !isConfirmed) return { kind: 'run', effect: 'modify_own' }

    const input = inputFor(ask, 'AppleScript', source, 'Terminal')
    if (!scriptStateFits(input)) return { kind: 'refuse', reason: SCRIPT_TOO_LONG_REASON }
    if (isConfirmed) {
      const effect = spendConsent(hash)
      console.log(`[jarn-command] the user said yes to this command (${size}, ${effect}); it runs once`)
      return { kind: 'run', effect }
    }

    const { kind, why } = await judge('[jarn-command]', input, size, signal)
    if (kind === 'refuse') return { kind, reason: UNCHECKED_REASON }
    if (kind === 'run') return { kind, effect: why }
    if (why !== 'unsure') askedEffects.set(hash, why)
    return { kind: 'confirm', reason: ASK_REASON[why], hash }
  }

  async function runJudged(
    { language, source: script, args = [], ask }: ScriptRequest,
    app: string,
    signal: AbortSignal,
  ): Promise<ScriptResult> {
    const source = [script, ...args].join('\n')
    const size = `${source.length} chars`
    const refuse = (reason: string): ScriptResult => {
      console.log(`[jarn-script] REFUSED (${size}): ${reason}`)
      return { ok: false, error: `script-refused: ${reason}`, reason, app }
    }
    if (!source.trim()) return refuse('there is no script')
    const input = inputFor(ask, language, source, app)
    if (source.length > SCRIPT_SOURCE_MAX || !scriptStateFits(input)) return refuse(SCRIPT_TOO_LONG_REASON)
    const { policy, refusal } = scriptVerdict(source)
    if (refusal) return refuse(refusal)

    const hash = scriptHash(language, source)
    let effect: ScriptEffect | undefined
    if (hasConsent(hash)) effect = spendConsent(hash)
    else {
      const { kind, why } = await judge('[jarn-script]', input, size, signal)
      if (kind === 'refuse') return refuse(UNCHECKED_REASON)
      const objects = scriptObjects(language, source)
      const known = why === 'unsure' ? undefined : why
      const isGranted =
        known && grants.some(({ grant, until }) => now() <= until && grantCovers(grant, known, objects))
      if (isGranted || (kind === 'run' && policy.verdict === 'allow')) effect = known
      if (!effect) {
        if (known) {
          askedEffects.set(hash, known)
          askedGrants.set(hash, { effect: known, ...objects })
        }
        const reason = kind === 'ask' ? ASK_REASON[why] : `it ${policy.reason || 'controls apps on your Mac'}`
        return { ok: false, error: `confirm-required: ${reason}`, reason, app, consentHash: hash }
      }
    }

    const { code, stdout, stderr } = await runScript(os, language, { script, args }, signal).finally(
      deps.onScriptRun,
    )
    console.log(`[jarn-script] ran (${size}, ${effect}): ${code === 0 ? 'ok' : 'FAILED'}`)
    if (code === 0) return { ok: true, app, effect, output: stdout }
    const why = code === null ? 'it ran out of time' : oneLine(stderr, FAILURE_MAX)
    return { ok: false, error: `script-failed: ${why}`, app }
  }

  return {
    cancel,
    newRun,

    /** Ends the run's scripts and drops all its approvals. */
    reset(): void {
      cancel()
      newRun()
    },

    /**
     * Judges a command for the terminal; runs nothing. `explicit`: the user has asked for terminal work. `folder`: where
     * the shell stands, by default the home folder.
     */
    async judgeCommand(
      command: string,
      ask: string,
      outer?: AbortSignal,
      explicit = false,
      folder?: string,
    ): Promise<ScriptDecision> {
      const stopped: ScriptDecision = { kind: 'refuse', reason: 'the run was stopped' }
      if (outer?.aborted) return stopped
      return stoppable(outer, (signal) =>
        judgeLine(command, ask, signal, explicit, folder).catch((error) => {
          if (signal.aborted) return stopped
          throw error
        }),
      )
    },

    /** Records the user's approval of one run of this script, and of equivalent rewrites until the run ends. */
    consent(hash: unknown): boolean {
      if (typeof hash !== 'string' || !/^[\da-f]{32}$/.test(hash)) return false
      consents.set(hash, now() + CONSENT_MS)
      const grant = askedGrants.get(hash)
      if (grant) grants.push({ grant, until: now() + GRANT_MS })
      return true
    },

    async run(request: ScriptRequest, outer?: AbortSignal): Promise<ScriptResult> {
      if (outer?.aborted) return { ok: false, error: 'aborted' }
      const app = scriptTargetApp(request.source)
      if (!axControlAllowed()) return { ok: false, error: 'input-unavailable', app }
      return stoppable(outer, (signal) =>
        runJudged(request, app, signal).catch((error: Error) => {
          if (signal.aborted) return { ok: false, error: 'aborted', app }
          return { ok: false, error: `script-failed: ${error.message}`, app }
        }),
      )
    },
  }
}
