import type { ChildProcess } from 'node:child_process'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { type AxPolicy, createAxBackend } from './ax-backend.ts'
import { laneForAxCommand } from './command-lanes.ts'
import type { HelperChildren } from './helper-children.ts'
import { createMacDaemonClient, DAEMON_UNAVAILABLE } from './mac-daemon-client.ts'
import { createMacDaemonTransport } from './mac-daemon-transport.ts'
import { runHelperProcess } from './run-once.ts'
import { type AxCliResult, type AxRunOptions, HelperRunError, type RunHelper } from './run-result.ts'
import { createWindowsServer } from './windows-server.ts'

interface ServedHelperDeps extends Pick<HelperChildren, 'trackHelperChild' | 'helperShutdownBegun'> {
  os: Pick<OperatingSystem, 'name' | 'run' | 'spawn'>
  axBinaryPath(): string | null
  policy: AxPolicy
  /** False runs a process for each command line (JARN_AX_SERVE is "0"). */
  serves: boolean
}

/** Null: run the helper once yourself. */
export type AxServed = (
  helperPath: string,
  args: readonly string[],
  options?: AxRunOptions,
) => Promise<AxCliResult> | null

export type ServedHelper = ReturnType<typeof createServedHelper>

/** All roads to the native helper: the Mac's daemon, Windows' server, and a process for one command. */
export function createServedHelper(deps: ServedHelperDeps) {
  const { os, axBinaryPath, policy, serves, trackHelperChild, helperShutdownBegun: shuttingDown } = deps

  const spawn =
    (label: string) =>
    (helperPath: string, args: string[]): ChildProcess =>
      trackHelperChild(
        os.spawn(helperPath, args, { stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true }),
        label,
      )

  const client = createMacDaemonClient({ spawnDaemon: spawn('ax-daemon-mac'), shuttingDown })
  const transport = createMacDaemonTransport(client)
  const stack = { client, transport, backend: createAxBackend({ client, axBinaryPath, policy }) }
  const server = createWindowsServer({
    spawn: spawn('ax-serve'),
    runOnce: (helperPath, args, options) => runHelperProcess(os, helperPath, args, options),
    shuttingDown,
  })

  const axServed: AxServed = (helperPath, args, options) => {
    const { [os.name]: road } = { darwin: transport, win32: server, linux: null }
    const isServed = serves && laneForAxCommand(args[0] ?? '') !== undefined
    return isServed && road ? road.run(helperPath, args, options) : null
  }

  function helperOrNone(): string {
    const helperPath = axBinaryPath()
    if (!helperPath) throw new HelperRunError('helper-missing', { code: 'ENOENT' })
    return helperPath
  }

  const runHelperOnce: RunHelper = async (args, options) =>
    runHelperProcess(os, helperOrNone(), args, options)

  /** By whichever road is there. */
  const runHelper: RunHelper = async (args, options = {}) => {
    const helperPath = helperOrNone()
    const startedAt = performance.now()
    try {
      const served = options.input === undefined ? axServed(helperPath, args, options) : null
      if (served) return await served
    } catch (error) {
      // Only what nobody was asked yet: anything else may have been done, and must not be done twice.
      if ((error as Error).message !== DAEMON_UNAVAILABLE || shuttingDown()) throw error
    }
    const left = options.timeout && Math.max(1, Math.round(options.timeout - (performance.now() - startedAt)))
    return runHelperProcess(os, helperPath, args, { ...options, ...(left ? { timeout: left } : {}) })
  }

  return {
    /** The daemon of the Mac's helper, by typed operations and by command lines. */
    getMacDaemonStack: () => stack,
    axServed,

    /** Has the helper running before it is first asked. */
    startAxServe(): void {
      const helperPath = axBinaryPath()
      if (!serves || !helperPath) return
      if (os.name === 'darwin') void client.ensureStarted(helperPath)
      else if (os.name === 'win32') server.prewarm(helperPath)
    },

    /** Drops the input that waits in or before the helper. */
    cancelQueuedInput(reason: string): void {
      if (os.name === 'darwin') void client.cancelQueuedLane1()
      else server.cancelQueuedInput(reason)
    },

    runHelper,
    runHelperOnce,
  }
}
