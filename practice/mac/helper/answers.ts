import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { createRunCommand } from '../../../src/helper/program/commands/run-command.ts'
import type { Answers, Peer } from '../../../src/platform/chromium/peer.ts'
import type {
  HelperCalls,
  HelperFault,
  PointerUse,
  WatcherCalls,
} from '../../../src/platform/chromium/protocol.ts'
import type { SystemName } from '../../../src/platform/operating-system.ts'
import type { MacFacts } from '../state.ts'
import { createPracticeBack } from './back.ts'
import { createBrowserPages } from './browser-pages.ts'
import { createOutlineCommands } from './commands/outlines.ts'
import { createScreenCommands } from './commands/screen.ts'
import type { MacForHelper } from './deps.ts'
import { XCODEBUILD } from './one-shot.ts'
import { createSight } from './sight.ts'
import { runTool, systemTools } from './system-tools.ts'

/** The commands that change nothing on the screen. */
const READ_COMMANDS = new Set([
  ...['permcheck', 'permrequest', 'frontapp', 'runningapps', 'sysmodal', 'desktopstate', 'pbstate'],
  'lastinput',
  ...['frontwindow', 'windows', 'listwindows', 'windowframes', 'displays'],
  ...['screen_glance', 'screen_picture', 'ocr', 'automation'],
  ...['audiocap', 'audiovol', 'audiomute', 'meeting', 'localsource', 'filefind'],
  ...['dump', 'focused', 'hittest', 'url', 'apptabs', 'terminaltext', 'textmarkers', 'axfind'],
  ...['bounds_hold', 'bounds_element', 'bounds_window', 'bounds_text'],
])

type Watcher = Peer<WatcherCalls>

/** Generous, because a report that comes after its click's effects looks like another click. */
const REPORT_TIMEOUT_MS = 10_000

/** The system tools that `runTool` answers, by full path ("/usr/bin/open"). */
export const tools: readonly string[] = [...Object.keys(systemTools), XCODEBUILD]

/**
 * A command that runs one of them in a process of its own: the tool's path and its arguments follow.
 * It finds the Mac by JARN_PRACTICE_SOCKET and gives back the tool's output and exit code.
 */
export const toolCommand: readonly string[] = [join(import.meta.dirname, 'jarn-ax'), '--tool']

export function createHelper(mac: MacForHelper) {
  const sight = createSight(mac)
  const pages = createBrowserPages(sight, mac.screen.session)
  /** What the modes that keep running ask the Mac, by the beginning of the word. Jarn never sends these. */
  const forModes = {
    // A picture needs another permission, which the commands check themselves.
    screen_: createRunCommand({
      system: 'darwin',
      isTrusted: () => true,
      more: createScreenCommands(mac, sight),
    }),
    bounds_: createRunCommand({
      system: 'darwin',
      isTrusted: sight.isTrusted,
      more: createOutlineCommands(mac, sight),
    }),
  }
  const faults = new Map<string, HelperFault>()
  const watchers = new Set<Watcher>()

  async function tellWatchers({ frontApp, personActedAt }: Partial<MacFacts>, at: number) {
    if (personActedAt !== undefined) {
      const { lastInputKind: kind, pointer } = mac.state()
      const met = kind === 'pointer' ? (await sight.windowAt(pointer))?.app : await sight.front()
      for (const watcher of watchers)
        watcher.tell('personActed', { kind, at: personActedAt, pid: met?.pid ?? 0 })
    }
    if (frontApp !== undefined) {
      const { name, bundle, pid } = await sight.front()
      for (const watcher of watchers) watcher.tell('appCameForward', { name, bundle, pid, at })
    }
  }

  /** The last event sent. A click must be reported before the app that it brings forward. */
  let told: Promise<unknown> = Promise.resolve()
  mac.onChange((change) => {
    const at = Date.now()
    const { frontApp, personActedAt, pointer } = change
    if ([frontApp, personActedAt, pointer].some((each) => each !== undefined)) screenMayChange()
    if (watchers.size > 0) told = told.then(() => tellWatchers(change, at)).catch(() => {})
  })

  function screenMayChange(): void {
    for (const watcher of watchers) watcher.tell('screenMayChange')
  }

  return {
    /**
     * Resolves once the helpers have reported it: on a real Mac, too, that comes before what a click does. A hung
     * helper only delays it.
     */
    pointerUsed(use: PointerUse): Promise<unknown> {
      const reports = [...watchers].map((watcher) => watcher.call('pointerUsed', use))
      return Promise.race([Promise.allSettled(reports), sleep(REPORT_TIMEOUT_MS, undefined, { ref: false })])
    },

    break(fault: HelperFault) {
      if (fault.how) faults.set(fault.command, fault)
      else faults.delete(fault.command)
    },

    /** Creates the handlers for one helper or tool process. Call `close` when it has gone. */
    answer(peer: () => Watcher): { answers: Answers<HelperCalls>; close(): void } {
      const running = new Map<number, AbortController>()
      let stopSensing: (() => void) | undefined
      // Each caller has its own inspections of windows.
      const commands = {
        darwin: createRunCommand(createPracticeBack(mac, sight, 'darwin', pages)),
        win32: createRunCommand(createPracticeBack(mac, sight, 'win32')),
      }
      const runnerOf = (word: string, system: SystemName) =>
        Object.entries(forModes).find(([start]) => word.startsWith(start))?.[1] ??
        commands[system === 'win32' ? 'win32' : 'darwin']
      return {
        answers: {
          async runTool(asked) {
            const result = await runTool({ ...mac, sight }, asked)
            if (asked.tool === '/usr/bin/open') screenMayChange()
            return result
          },
          async runCommand({ id, args: [word = '', ...args], input = '', system }) {
            const { how, ms = 1000 } = faults.get(word) ?? {}
            if (how === 'die') return { reply: {}, fault: how }
            const controller = new AbortController()
            const { signal } = controller
            running.set(id, controller)
            if (how === 'hang') await new Promise((resolve) => signal.addEventListener('abort', resolve))
            if (how === 'late') await sleep(ms)
            const reply = await runnerOf(word, system)(word, { args, input, signal })
            running.delete(id)
            if (!READ_COMMANDS.has(word)) screenMayChange()
            return how === 'half' ? { reply, fault: how } : { reply }
          },
          cancelCommand: ({ id }) => running.get(id)?.abort(),
          watchMac: () => void watchers.add(peer()),
          openMicrophone: () => mac.sound.openForHelper(peer()),
          closeMicrophone: () => mac.sound.closeForHelper(peer()),
          watchSensors() {
            stopSensing ??= mac.hardware.watch((event) => peer().tell('sensed', event))
          },
        },
        close() {
          watchers.delete(peer())
          mac.sound.closeForHelper(peer())
          stopSensing?.()
          for (const controller of running.values()) controller.abort()
        },
      }
    },
  }
}

export type Helper = ReturnType<typeof createHelper>
