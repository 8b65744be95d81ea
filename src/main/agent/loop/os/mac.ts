import type { OperatingSystem, ToolOptions } from '../../../../platform/operating-system.ts'
import { toolOutput, toolSucceeds } from '../../../../platform/tool-output.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import type { Input } from '../../../desktop/input/install.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import type { LoopOs } from './loop-os.ts'

const OSASCRIPT = '/usr/bin/osascript'
const OPEN = '/usr/bin/open'
const OSA_MAX_BYTES = 256_000
const FRONT_READS = 8
const FRONT_POLL_MS = 120

export const FRONT_PID_JXA =
  'ObjC.import("AppKit"); $.NSWorkspace.sharedWorkspace.frontmostApplication.processIdentifier'

export interface MacLoopOsDeps {
  os: Pick<OperatingSystem, 'run'>
  windows: Pick<Windows, 'listWindows' | 'raiseWindow'>
  input: Pick<Input, 'pressKeyComboOpen'>
  sleep(ms: number): Promise<unknown>
}

const bundleNameOf = (command: string): string =>
  /([^/]+)\.app(?:\/|$)/.exec(command)?.[1] ?? command.split('/').at(-1)!

export function macLoopOs({ os, windows, input, sleep }: MacLoopOsDeps): LoopOs {
  const outputOrNull = (tool: string, args: readonly string[], options: ToolOptions) =>
    os.run(tool, args, options).then(
      ({ code, stdout }) => (code === 0 ? stdout : null),
      () => null,
    )

  async function frontPid(): Promise<number | null> {
    const pid = Number(
      await toolOutput(os, OSASCRIPT, ['-l', 'JavaScript', '-e', FRONT_PID_JXA], { timeoutMs: 2000 }),
    )
    return pid > 0 ? pid : null
  }

  async function comesToFront(pid: number, tool: string, args: string[]): Promise<boolean> {
    const error = await os
      .run(tool, args, { timeoutMs: 4000 })
      .then(({ code, stderr }) => (code === 0 ? '' : stderr.trim() || `exit code ${code}`), messageOf)
    if (error) console.warn(`[jarn-loop] activate pid ${pid} via ${tool} FAILED: ${error.slice(0, 200)}`)
    for (let read = 1; ; read++) {
      if ((await frontPid()) === pid) return true
      if (read === FRONT_READS) return false
      await sleep(FRONT_POLL_MS)
    }
  }

  async function activate(pid: number, app?: string): Promise<boolean> {
    if ((await frontPid()) === pid) return true
    const script = `tell application "System Events" to set frontmost of (first process whose unix id is ${Math.trunc(pid)}) to true`
    if (await comesToFront(pid, OSASCRIPT, ['-e', script])) return true
    const command =
      app || (await toolOutput(os, '/bin/ps', ['-o', 'comm=', '-p', `${pid}`], { timeoutMs: 2000 }))
    const name = bundleNameOf(command.trim())
    const inFront = name !== '' && (await comesToFront(pid, OPEN, ['-a', name]))
    const outcome = inFront ? 'front' : `NOT front (front pid ${await frontPid()})`
    console.log(`[jarn-loop] activate pid ${pid} (${name || '?'}) → ${outcome}`)
    return inFront
  }

  async function raiseListed(pid: number, windowId: number, fresh: boolean) {
    const list = await windows.listWindows({ quiet: true, fresh })
    const window = list.windows.find((row) => row.pid === pid && row.id === windowId)
    return window ? windows.raiseWindow(window) : { ok: false as const, error: 'window-not-found' }
  }

  return {
    platform: 'darwin',
    frontPid,
    activate,
    osa: (lines, args, timeoutMs, maxBytes = OSA_MAX_BYTES) =>
      outputOrNull(OSASCRIPT, [...lines.flatMap((line) => ['-e', line]), ...args], { timeoutMs, maxBytes }),
    ps: (args) => outputOrNull('/bin/ps', args, { timeoutMs: 1500 }),
    // lsof exits with 1 when one of the processes is gone, and still lists the others.
    lsof: (args) =>
      os.run('/usr/sbin/lsof', args, { timeoutMs: 1500 }).then(
        ({ stdout }) => stdout,
        () => '',
      ),
    async indexSearch(args) {
      const printed = await toolOutput(os, '/usr/bin/mdfind', args, { timeoutMs: 5000, maxBytes: 1_000_000 })
      return printed.split('\n').flatMap((line) => line.trim() || [])
    },
    async raiseWindow(pid, windowId) {
      const first = await raiseListed(pid, windowId, false)
      return first.ok ? first : raiseListed(pid, windowId, true)
    },
    openWith: (app, path) => toolSucceeds(os, OPEN, ['-a', app, path], { timeoutMs: 5000 }),
    openLink: (address) => toolSucceeds(os, OPEN, [address], { timeoutMs: 5000 }),
    closeTab: async () => (await input.pressKeyComboOpen('cmd+w').catch(() => null))?.ok === true,
  }
}
