import type { ChildProcess } from 'node:child_process'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { laneForAxCommand } from '../../../shared/desktop/helper/lanes.ts'
import { type AxPolicy, createAxBackend } from './ax-backend.ts'
import type { HelperChildren } from './helper-children.ts'
import { createAxDaemonMacClient } from './mac-daemon-client.ts'
import { createDaemonMacTransport } from './mac-daemon-transport.ts'
import { runHelperProcess } from './run-once.ts'
import { type AxCliResult, type AxRunOptions, HelperRunError, type RunHelper } from './run-result.ts'
import { READY_TIMEOUT_MS } from './server-limits.ts'
import { type AxServe, createAxServe } from './windows-server.ts'

interface ServedHelperDeps extends Pick<HelperChildren, 'trackHelperChild' | 'helperShutdownBegun'> {
  os: Pick<OperatingSystem, 'name' | 'run' | 'spawn'>
  axBinaryPath(): string | null
  policy: AxPolicy
  /** False runs a process for each command line (JARN_AX_SERVE is "0"). */
  serves: boolean
  /** Multiplies the time limits of a persistent helper, for a simulated system that is slower than a real one. */
  patience?: number
  /** Wraps the one-shot runs, so that a command that the helper lacks starts it only once. */
  refuseUnknown?(run: RunHelper): RunHelper
}

/** Null means that the caller must run a one-shot helper. */
type AxServed = (
  helperPath: string,
  args: readonly string[],
  options?: AxRunOptions,
) => Promise<AxCliResult> | null

export type ServedHelper = ReturnType<typeof createServedHelper>

/** All transports to the native helper: the macOS daemon, the Windows server, and a one-shot process. */
export function createServedHelper(deps: ServedHelperDeps) {
  const { os, axBinaryPath, policy, serves, patience = 1, trackHelperChild } = deps
  const { helperShutdownBegun: shuttingDown } = deps

  const spawn =
    (label: string) =>
    (helperPath: string, args: string[]): ChildProcess =>
      trackHelperChild(
        os.spawn(helperPath, args, { stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true }),
        label,
      )

  const client = createAxDaemonMacClient({ spawnDaemon: spawn('ax-daemon-mac'), shuttingDown, patience })
  const transport = createDaemonMacTransport(client)
  const stack = { client, transport, backend: createAxBackend({ client, axBinaryPath, policy }) }
  const server = createAxServe({
    spawn: spawn('ax-serve'),
    runOnce: (helperPath, args, options) => runHelperProcess(os, helperPath, args, options),
    shuttingDown,
    readyTimeoutMs: READY_TIMEOUT_MS * patience,
  })
  const runOnWindows: AxServe['run'] = (helperPath, args, options = {}) =>
    server.run(helperPath, args, { ...options, timeout: (options.timeout ?? 0) * patience })

  const axServed: AxServed = (helperPath, args, options) => {
    const { [os.name]: run } = { darwin: transport.run, win32: runOnWindows, linux: null }
    const isServed = serves && laneForAxCommand(args[0] ?? '') !== undefined
    return isServed && run ? run(helperPath, args, options) : null
  }

  function helperOrNone(): string {
    const helperPath = axBinaryPath()
    if (!helperPath) throw new HelperRunError('helper-missing', { code: 'ENOENT' })
    return helperPath
  }

  const runOnce: RunHelper = async (args, options) => runHelperProcess(os, helperOrNone(), args, options)
  const runHelperOnce = deps.refuseUnknown?.(runOnce) ?? runOnce

  /**
   * Uses whichever transport is available. A failed served run is final: it may have acted and must not be
   * repeated.
   */
  const runHelper: RunHelper = async (args, options = {}) => {
    const served = options.input === undefined ? axServed(helperOrNone(), args, options) : null
    return served ?? runHelperOnce(args, options)
  }

  /** Drops the input queued for the Windows helper. */
  const cancelQueuedAxInput = (reason: string): void => void server.cancelQueuedInput(reason)

  return {
    /** The daemon of the Mac's helper, by typed operations and by command lines. */
    getMacDaemonStack: () => stack,
    axServed,

    /** Starts the helper before its first request. */
    startAxServe(): void {
      const helperPath = axBinaryPath()
      if (!serves || !helperPath) return
      if (os.name === 'darwin') void client.ensureStarted(helperPath)
      else if (os.name === 'win32') server.prewarm(helperPath)
    },

    cancelQueuedAxInput,

    /** For a stop: drops all queued input, including that in the macOS daemon. */
    cancelQueuedInput(reason: string): void {
      if (os.name === 'darwin') void client.cancelQueuedLane1()
      else cancelQueuedAxInput(reason)
    },

    runHelper,
    runHelperOnce,
  }
}
