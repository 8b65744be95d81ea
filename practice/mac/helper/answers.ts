import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Back } from '../../../src/helper/program/back.ts'
import { createRunCommand } from '../../../src/helper/program/commands/run-command.ts'
import type { Answers, Peer } from '../../../src/platform/chromium/peer.ts'
import type {
  HelperCalls,
  HelperFault,
  PointerUse,
  WatcherCalls,
} from '../../../src/platform/chromium/protocol.ts'
import type { MacFacts } from '../state.ts'
import { createClipboardBack } from './back/clipboard.ts'
import { createElementBack } from './back/elements.ts'
import { createInputBack } from './back/input.ts'
import { createPermissionBack } from './back/permissions.ts'
import { createSystemDialogBack } from './back/system-dialogs.ts'
import { createWindowBack } from './back/windows.ts'
import { createAudioCommands } from './commands/audio.ts'
import { createBrowserCommands } from './commands/browsers.ts'
import { createControl } from './commands/control.ts'
import { createDialogCommands } from './commands/dialogs.ts'
import { createElementCommands } from './commands/elements.ts'
import { createEyesCommands } from './commands/eyes.ts'
import { createLocalSourceCommands } from './commands/local-sources.ts'
import { createMenuCommands } from './commands/menus.ts'
import { createOutlineCommands } from './commands/outlines.ts'
import { createPictureCommands } from './commands/pictures.ts'
import { createTextCommands } from './commands/texts.ts'
import { createUiMapCommands } from './commands/ui-map.ts'
import type { MacForHelper } from './deps.ts'
import { XCODEBUILD } from './one-shot.ts'
import { createSight } from './sight.ts'
import { runTool, systemTools } from './system-tools.ts'

/** The commands that change nothing on the screen. */
const READ_COMMANDS = new Set([
  ...['permcheck', 'permrequest', 'frontapp', 'runningapps', 'sysmodal', 'desktopstate', 'pbstate'],
  ...['frontwindow', 'windows', 'listwindows', 'windowframes', 'displays'],
  ...['capture_frame', 'capture_region', 'capture_status', 'eyes_glance', 'eyes_picture'],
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
  const createBack = (system: Back['system']): Back => ({
    system,
    isTrusted: sight.isTrusted,
    permissions: createPermissionBack(mac),
    ...createWindowBack(mac, sight, system),
    ...createElementBack(mac.devtools, sight),
    ...createInputBack(mac, system),
    clipboard: createClipboardBack(mac),
    systemDialogs: createSystemDialogBack(sight),
    more: {
      ...createElementCommands(mac, sight),
      ...createTextCommands(mac, sight),
      ...createBrowserCommands(mac, sight),
      ...createMenuCommands(mac, sight, system),
      ...createDialogCommands(mac, sight),
      ...createUiMapCommands(mac, sight),
      ...createPictureCommands(mac, sight),
      ...createOutlineCommands(mac, sight),
      ...createAudioCommands(mac, sight),
      ...createLocalSourceCommands(mac),
    },
  })
  const backs = { darwin: createBack('darwin'), win32: createBack('win32') }
  /** These check the permissions themselves. */
  const eyes = createRunCommand({
    system: 'darwin',
    isTrusted: () => true,
    more: createEyesCommands(mac, sight),
  })
  const faults = new Map<string, HelperFault>()
  const watchers = new Set<Watcher>()

  async function tellWatchers({ frontApp, lastInputAt }: Partial<MacFacts>, at: number) {
    if (lastInputAt !== undefined) {
      const { lastInputKind: kind, pointer } = mac.state()
      const met = kind === 'pointer' ? (await sight.windowAt(pointer))?.app : await sight.front()
      for (const watcher of watchers)
        watcher.tell('personActed', { kind, at: lastInputAt, pid: met?.pid ?? 0 })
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
    if (watchers.size > 0) told = told.then(() => tellWatchers(change, at)).catch(() => {})
  })

  function jarnActed(): void {
    for (const watcher of watchers) watcher.tell('jarnActed')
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
      // Each caller has its own inspections.
      const control = createControl(mac, sight)
      const commands = Object.fromEntries(
        Object.entries(backs).map(([system, back]) => [
          system,
          createRunCommand({ ...back, more: { ...back.more, control } }),
        ]),
      )
      return {
        answers: {
          async runTool(asked) {
            const result = await runTool({ ...mac, sight }, asked)
            if (asked.tool === '/usr/bin/open') jarnActed()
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
            const run = word.startsWith('eyes_') ? eyes : commands[system]!
            const reply = await run(word, { args, input, signal })
            running.delete(id)
            if (!READ_COMMANDS.has(word)) jarnActed()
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
