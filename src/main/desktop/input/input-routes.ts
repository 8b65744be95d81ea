import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { AxRpcReply } from '../../../shared/desktop/helper/daemon.ts'
import type { AxBackend } from '../helper/ax-backend.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { noteClickReceipt } from './action-scope.ts'
import type { InputCancel } from './input-cancel.ts'
import { type AxRunReply, failedAxRun, normalizeAxReply, refused } from './run-reply.ts'

const AX_TIMEOUT_MS = 4000

interface InputRoutesDeps {
  os: Pick<OperatingSystem, 'name'>
  cancel: Pick<InputCancel, 'inputSignal'>
  axBinaryPath(): string | null
  /** Whether the user lets Jarn control other applications. */
  axControlAllowed(): boolean
  runHelper: RunHelper
  macBackend(): Pick<AxBackend, 'input'>
  now?(): number
}

export type InputRoutes = ReturnType<typeof createInputRoutes>

/** The routes for input to the user's desktop, and their gate. */
export function createInputRoutes(deps: InputRoutesDeps) {
  const { os, cancel, axBinaryPath, axControlAllowed, runHelper, macBackend, now = Date.now } = deps
  let acting = 0
  let lastSynthInputAt = 0

  /** The Mac's daemon, Windows' helper, or no way to the desktop at all. */
  function inputRoute(): 'daemon' | 'helper' | undefined {
    if (!axBinaryPath()) return undefined
    if (os.name === 'darwin') return 'daemon'
    return os.name === 'win32' ? 'helper' : undefined
  }

  /** Runs an operation if input is allowed. `failure` is the error code for one that throws without a message. */
  async function perform<Reply extends AxRunReply>(
    failure: string,
    work: () => Promise<Reply>,
  ): Promise<Reply | AxRunReply> {
    const signal = cancel.inputSignal()
    if (signal.aborted) return refused('aborted')
    if (!axControlAllowed()) return refused('input-unavailable')
    acting++
    lastSynthInputAt = now()
    try {
      return await work()
    } catch (error) {
      const message = error instanceof Error ? error.message : ''
      return refused(signal.aborted ? 'aborted' : message || failure)
    } finally {
      acting--
      lastSynthInputAt = now()
    }
  }

  return {
    perform,
    inputRoute,

    /** Sends input over this system's route. `failure` is the error code for one that fails without a message. */
    async byRoute(
      failure: string,
      onMac: (input: AxBackend['input']) => Promise<AxRpcReply>,
      onWindows?: () => Promise<AxRunReply>,
    ): Promise<AxRunReply> {
      const route = inputRoute()
      if (route === 'daemon') return daemonReply(await onMac(macBackend().input), failure)
      if (route === 'helper' && onWindows) return onWindows()
      return refused('input-unavailable')
    },

    /** Whether an operation is under way. */
    synthInputHot: () => acting > 0,
    lastSynthInputAt: () => lastSynthInputAt,
    /** To be called when Jarn has sent input in another way. */
    noteSynthInput(): void {
      lastSynthInputAt = now()
    },

    /** Runs one command of the helper; the first of its words is the verb. */
    runAx: (args: readonly string[], timeoutMs = AX_TIMEOUT_MS): Promise<AxRunReply> =>
      perform('ax-spawn-failed', async () => {
        if (!axBinaryPath()) return refused('ax-missing')
        const signal = cancel.inputSignal()
        const [verb = ''] = args
        try {
          const options = { timeout: timeoutMs, signal, allowed: axControlAllowed }
          const { stdout } = await runHelper(args, options)
          return noted(normalizeAxReply(verb, JSON.parse(stdout.trim() || '{}')))
        } catch (error) {
          return signal.aborted ? refused('aborted') : failedAxRun(error, verb)
        }
      }),
  }
}

/** Converts the macOS daemon's reply to input. */
function daemonReply(reply: AxRpcReply, failure: string): AxRunReply {
  if (!reply.ok) return refused(reply.error.message || failure)
  return noted(normalizeAxReply('', { ...reply.result, ok: true }))
}

function noted(reply: AxRunReply): AxRunReply {
  if (reply.ok && reply.hit) noteClickReceipt(reply.hit)
  return reply
}
