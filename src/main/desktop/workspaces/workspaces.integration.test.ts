/*
 * Saves and reopens workspaces by spoken-style commands on a practice Mac, through the same layers
 * a page uses: commands, preload client, message link, registered channels and the workspace
 * operations. `beforeAll` builds this chain once, and both tests share the Mac, the store and the
 * open applications. The second test therefore needs the first to have run. What the commands say
 * is collected in `answers`, and window frames are read back from the Mac to see whether the
 * layout returned.
 */
import { beforeAll, expect, test } from 'vitest'
import { macForTests } from '../../../../practice/mac/mac.testing.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import { createClipboard } from '../../../platform/chromium/clipboard.ts'
import type { PageEndpoint } from '../../../platform/page-endpoint.ts'
import { createIpcClient } from '../../../preload/client.ts'
import { workspacesMembers } from '../../../preload/workspaces.ts'
import type { CommandHost } from '../../../renderer/character/workspaces/command-host.ts'
import { createWorkspaceCommands } from '../../../renderer/character/workspaces/workspace-commands.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { createReadHelper } from '../accessibility/helper-reads.ts'
import { createBrowserTabs } from '../apps/browser-tabs.ts'
import { createChordGuard } from '../input/chord-guard.ts'
import { inputOnMac } from '../input/input-on-mac.testing.ts'
import { createKeyPresses } from '../input/key-presses.ts'
import { nativePasteboardBridge } from '../input/pasteboard-bridge.ts'
import { createPointer } from '../input/pointer.ts'
import { createTyping } from '../input/typing.ts'
import { createDesktopWindows, type DesktopWindows } from '../windows/desktop-windows.ts'
import type { OpenTerminal } from './capture.ts'
import { createWorkspaces } from './workspaces.ts'
import { registerWorkspacesIpc } from './workspaces-ipc.ts'

const mac = macForTests()
let windows: DesktopWindows
let tabs: ReturnType<typeof createBrowserTabs>
let commands: ReturnType<typeof createWorkspaceCommands>
let keys: ReturnType<typeof createKeyPresses>
let typing: ReturnType<typeof createTyping>
/**
 * Filled by the host below. `ask` empties it before each command.
 */
const answers: string[] = []
/**
 * Stands for the terminals in use. It is changed in place, because the dependency in `beforeAll`
 * hands out this same array.
 */
const terminals: OpenTerminal[] = []

const open = (name: string) => mac.person.call('openApp', { name })
const openAddress = (address: string) => mac.person.call('openAddress', { address })

/** Forces a fresh list instead of waiting for the cache to expire. */
const lookAgain = () => windows.listWindows({ fresh: true, quiet: true })

/**
 * Carries out the commands' actions on the practice Mac. Speech and island effects do nothing.
 */
const host: CommandHost = {
  platform: 'darwin',
  // A command is never treated as overtaken by a newer one.
  stale: () => false,
  islandShow() {},
  narrate() {},
  voice() {},
  finish: (message) => answers.push(message),
  // Questions land among the answers, so an unexpected question shows up in a failed comparison
  // instead of leaving the test waiting.
  askQuestion: ({ question }) => answers.push(question),
  openApp: (name) => open(name).then(() => ({ ok: true })),
  openUrl: (url) => openAddress(url).then(() => ({ ok: true })),
  inputType: (text) => typing.pasteText(text),
  inputKey: (chord) => keys.pressKeyCombo(chord),
  frontmostApp: async () => (await mac.ask(['frontapp'])).name,
}

// The order matters: typing needs the key presses, and the workspaces are given the functions of
// both the windows and the tabs.
beforeAll(async () => {
  const input = await inputOnMac(mac)
  const { state } = await mac.person.call('join', { pid: process.pid })
  const shared = {
    ...input,
    screenCaptureAllowed: () => true,
    runningAppsDetailed: () => mac.ask(['runningapps']),
  }
  keys = createKeyPresses({
    ...input,
    guardChord: createChordGuard('darwin'),
    // Snapping is refused, so key presses can't move windows by that route.
    snapFrontWindow: async () => ({ ok: false }),
  })
  typing = createTyping({
    ...input,
    clipboard: createClipboard(mac.person),
    keys,
    bridge: nativePasteboardBridge(input),
    clickAt: createPointer({ ...input, screen: { pointer: () => ({ x: 0, y: 0 }) } }).clickAt,
    getLastUserFrontmostApp: () => null,
    isTerminalTarget: () => false,
  })
  windows = createDesktopWindows({
    ...shared,
    screen: { displays: () => state.displays, primaryDisplay: () => state.displays[0]! },
    isLiveSetupActive: () => false,
    isDeskDisplayId: () => false,
  })
  windows.installWorkspaceGeometry()

  tabs = createBrowserTabs({ ...shared, readHelper: createReadHelper(shared) })
  // Kept as JSON text, so what is read back is a separate copy and holds only what survives
  // serialization. Before the first write it is undefined, which the workspace store reads as an
  // empty list.
  let stored: string | undefined
  const workspaces = createWorkspaces({
    ...shared,
    ...windows,
    ...tabs,
    currentDisplayIdentities: windows.listDisplays,
    store: {
      get: () => stored && JSON.parse(stored),
      set(_key, value) {
        stored = JSON.stringify(value)
        return { ok: true }
      },
    },
    getActiveWorkContext: async () => ({ terminals }),
    // Decides by the path alone, so a test makes a folder vanish by naming it "Gone".
    folderExists: async (path) => !path.includes('Gone'),
    isJarnApp: () => false,
    windowGeometryAvailable: () => true,
  })
  const link = createMessageLink()
  const runWorkspacePicker = async () => ({ available: false, cancelled: false, apps: [], names: [] })
  registerWorkspacesIpc(link.messages, { ...windows, workspaces, runWorkspacePicker })
  const client = createIpcClient(link.connectPage().endpoint as PageEndpoint)
  // Where the commands would sleep, the window list is refreshed instead, so they go on with
  // current windows and without a real delay.
  commands = createWorkspaceCommands({ jarn: workspacesMembers(client), sleep: lookAgain })
})

/**
 * Gives the last answer to a command, after checking that the words were recognized as a workspace
 * command at all.
 */
async function ask(words: string): Promise<string | undefined> {
  answers.length = 0
  expect(await commands.tryWorkspaceCommand(words, host, { door: true })).toBe(true)
  return answers.at(-1)
}
/**
 * Quits through the application's own menu, as a person would. Throws when the application isn't
 * running.
 */
async function quit(name: string) {
  const running: { name: string; pid: number }[] = await mac.ask(['runningapps'])
  const { pid } = running.find((app) => app.name === name)!
  await mac.run(['menu'], { input: JSON.stringify({ op: 'press', pid, path: [name, `Quit ${name}`] }) })
}
/**
 * Leaves out window ids and pids, because an application that was quit and opened again has new
 * ones.
 */
const frames = async () =>
  (await windows.listWindowFrames()).map(({ app, x, y, w, h }) => ({ app, x, y, w, h }))

test('two windows are saved, moved, and both return', async () => {
  await open('Notes')
  await open('Files')
  const saved = await frames()
  expect(saved.length).toBe(2)
  expect(await ask('save this as my thesis workspace')).toBe(
    'Saved "thesis" with 2 apps. Window positions are in there too.',
  )

  // Puts each window somewhere else: the first goes to x 30, the second to x 70, both 420 by 300.
  for (const [at, frame] of (await windows.listWindowFrames()).entries())
    await windows.applyWindowFrame(frame, { x: 30 + 40 * at, y: 90, w: 420, h: 300 })
  // Without this check the test would pass even if the windows had never moved.
  expect(await frames()).not.toEqual(saved)
  expect(await ask('open my thesis workspace')).toBe(
    'Your thesis workspace is back: 2 apps. Windows are back where you had them.',
  )
  // The order is left open, because restoring may change which window is in front.
  expect(await frames()).toEqual(expect.arrayContaining(saved))
})

// Notes and Files are still open from the test before. With Browser and Terminal they make the 4
// applications in the first answer.
test('what was closed meanwhile is opened again: pages, and terminals in their folders', async () => {
  await openAddress('http://library.localhost/')
  await open('Terminal')
  // The second folder counts as missing, so its terminal can be saved but not reopened.
  terminals.push(
    { app: 'Terminal', cwd: `${mac.home}/Documents`, command: 'vim' },
    { app: 'Terminal', cwd: `${mac.home}/Gone`, command: 'claude' },
  )
  // The page takes a moment to appear as a tab, and saving too early would miss it.
  await soon.passes(async () => expect((await tabs.openBrowserTabs()).length).toBe(1))
  await lookAgain()
  expect(await ask('save this as a workspace called research')).toMatch(
    'Saved "research" with 4 apps, 1 tab and 2 terminals.',
  )
  const saved = await frames()
  // Files keeps running, so the restore meets both open and closed applications.
  for (const app of ['Browser', 'Terminal', 'Notes']) await quit(app)
  // The quit terminals must no longer be reported as in use.
  terminals.length = 0

  expect(await ask('open my research workspace')).toBe(
    'Your research workspace is back: 2 apps, 1 tab and 1 terminal. One terminal stayed closed, so open one yourself if you need it. Windows are back where you had them.',
  )
  expect(await frames()).toEqual(expect.arrayContaining(saved))
  // Reads the front terminal's output and what is still in its input line.
  const script = `[document.querySelector('.terminal[data-front] pre').textContent, document.querySelector('.terminal[data-front] input').value]`
  // The change of folder was entered, while "vim" is only typed and waits for the user to press
  // Return.
  await soon(() => mac.person.call('run', { script })).toEqual([
    expect.stringMatching(/% cd '.*\/robin\/Documents'\n$/),
    'vim',
  ])
})
