/*
 * Drives the practice Mac in a headless Chromium, acting through simulated input and judging by
 * the accessibility reading and the disk. The setup launches the browser, starts the Mac on it and
 * joins it over an in-memory connection. `find` polls the screen, `press` clicks the middle of
 * what `find` returns, and `type` sends keys to whatever has the focus. The tests share that one
 * Mac, its windows and its home folder, so each starts from what the earlier ones left. As `find`
 * looks only into the front window, a test first brings its app to the front.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { duplexPair } from 'node:stream'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { connectPeer, type Peer } from '../../../src/platform/chromium/peer.ts'
import type {
  HelperCalls,
  HostCalls,
  MacCalls,
  PersonCalls,
} from '../../../src/platform/chromium/protocol.ts'
import { soon } from '../../../tests/soon.testing.ts'
import { type Chromium, launchChromium } from '../chromium/launch.ts'
import { createScreenReader, type ScreenElement } from '../helper/accessibility.ts'
import { homeIn } from '../home/home-folder.ts'
import type { JarnLauncher } from '../jarn.ts'
import { startMac } from '../mac.ts'

/**
 * One connection carries all three sets of calls, so the tests click, open apps and run commands
 * through the same `mac`.
 */
type MacSide = PersonCalls & MacCalls & HelperCalls

// The tests operate the apps as a person does, and read them as an accessibility client does.
const folder = mkdtempSync(join(tmpdir(), 'jarn-apps-'))
/**
 * Stays undefined when the launch throws, which is why the cleanup uses `?.`.
 */
let chromium: Chromium
/**
 * Set by an event during the setup, when the first page attaches, and not by the setup's own
 * steps.
 */
let readScreen: ReturnType<typeof createScreenReader>
let mac: Peer<MacSide>
/**
 * Its calls are not cleared between tests, so an assertion on it sees those of the whole run.
 */
const openLink = vi.fn()

beforeAll(async () => {
  chromium = launchChromium({ folder, headless: true, environment: process.env })
  const { devtools } = chromium
  // Registered before `startMac`, so that the page which that call brings up cannot attach
  // unnoticed.
  devtools.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    // `??=` keeps the first page as the screen. Pages that attach later do not replace it.
    if (targetInfo.type === 'page') readScreen ??= createScreenReader({ devtools, screen: sessionId })
  })
  // Only `runs` exists on this object. The cast hides that from the compiler, so using another
  // member would fail at run time.
  const jarn = { runs: () => true } as JarnLauncher
  const { connect } = await startMac({ devtools, folder, jarn, shutDown: () => {} })
  // What is written to one end is read at the other, so the connection needs no port.
  const [ours, theirs] = duplexPair()
  connect(theirs as Socket)
  // These two handlers answer the Mac's calls to its host: links are recorded, state changes are
  // ignored.
  mac = connectPeer<Pick<HostCalls, 'openLink' | 'stateChanged'>, MacSide>(ours, {
    openLink,
    stateChanged: () => {},
  })
  await mac.call('join', { pid: process.pid })
})

afterAll(async () => {
  // The browser has to be gone before its folder is removed, as it may still write there while it
  // shuts down. `maxRetries` covers files that are released late.
  chromium?.kill()
  await chromium?.ended
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

/** Waits for an element of the front window, or of the desktop around the windows. */
function find(role: string, name: string | RegExp): Promise<ScreenElement> {
  // Each attempt reads the screen again, so an element may appear, or change its name, while this
  // waits.
  return soon.passes(async () => {
    const { windows, desktop } = await readScreen()
    // The window's elements come first, so one of them wins over a desktop element with the same
    // role and name. A string must equal the whole name, while a pattern may match a part. A
    // pattern must not have the `g` flag, because `test` would then remember its position from one
    // element to the next.
    const found = [...(windows[0]?.elements ?? []), ...desktop].find(
      (element) =>
        element.role === role && (typeof name === 'string' ? element.name === name : name.test(element.name)),
    )
    // The error is what makes `soon.passes` try again.
    if (!found) throw new Error(`there is no ${role} ${name} in front`)
    return found
  })
}

async function press(role: string, name: string | RegExp) {
  // A page may still move while it loads.
  const { x, y, width, height } = await soon.passes(async () => {
    const { bounds } = await find(role, name)
    // Two readings in a row must agree on the bounds. A difference throws, and both are taken
    // again.
    expect((await find(role, name)).bounds).toEqual(bounds)
    return bounds
  })
  // An element at x 100 that is 40 wide is clicked at x 120.
  await mac.call('click', { x: x + width / 2, y: y + height / 2 })
}

/**
 * The text goes to the focused element, so a caller presses a field first, or relies on the app to
 * have focused one.
 */
async function type(text: string, keys?: string) {
  await mac.call('typeText', { text })
  if (keys) await mac.call('pressKeys', { keys })
}

test('the dock opens every app', async () => {
  for (const app of ['Files', 'Browser', 'Notes', 'Chat', 'Calculator', 'Terminal', 'Settings']) {
    await press('button', app)
    // The click returns before the window is necessarily in front, so this polls. It also keeps
    // the next press from starting too early.
    await soon.passes(async () => expect((await readScreen()).windows[0]?.app).toBe(app))
  }
})

test('prompts before closing an unsaved note, and removes deleted ones', async () => {
  await mac.call('openApp', { name: 'Notes' })
  await press('button', 'Delete Call with Mara')
  await press('textbox', 'Note')
  await type('Honey')
  await press('button', 'Close')
  await press('button', 'Cancel')
  // "Contains" is enough here, as the note keeps the text that it had before the typing.
  expect((await find('textbox', 'Note')).value).toContain('Honey')
  await press('button', 'Close')
  await press('button', 'Save')
  await soon.passes(async () =>
    expect((await readScreen()).windows.map(({ app }) => app)).not.toContain('Notes'),
  )

  await mac.call('openApp', { name: 'Notes' })
  // Waiting for the text box first matters for the check below: a window that is still empty would
  // lack the deleted note as well.
  expect((await find('textbox', 'Note')).value).toContain('Honey')
  expect((await readScreen()).windows[0]?.elements.map(({ name }) => name)).not.toContain(
    'Delete Call with Mara',
  )
})

test('shows sites in tabs, refuses a wrong password, and passes Jarn’s links to Jarn', async () => {
  await mac.call('openAddress', { address: 'http://account.localhost/' })
  await press('textbox', 'E-mail address')
  await type('robin@example.com')
  await press('textbox', 'Password')
  await type('guess', 'enter')
  await find('text', /This password is not right/)
  // Only the password is typed again, since the answer to the wrong one carries the e-mail address
  // back into the form. An empty address would lead from the welcome page back to the sign-in.
  await press('textbox', 'Password')
  await type('lantern', 'enter')
  await find('heading', 'Welcome back')

  await press('button', 'New tab')
  await press('link', 'Open Jarn')
  await soon.passes(() => expect(openLink).toHaveBeenCalledWith({ address: 'jarn://open' }))
  // The first tab must have kept its page and its history while the other one was in front.
  await press('tab', 'Your Meadow account')
  await find('heading', 'Welcome back')
  await press('button', 'Back')
  await find('heading', 'Sign in to Meadow')
})

test('follows an outside page’s navigations', async () => {
  const server = createServer((request, response) => {
    // The redirect makes the address that was asked for differ from the one that must be shown.
    if (request.url === '/') response.writeHead(302, { location: '/door' }).end()
    else
      response
        .setHeader('content-type', 'text/html')
        .end(`<title>At ${request.url}</title><a href="/room">Go in</a>`)
  })
  // Port 0 lets the system choose a free port.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  onTestFinished(() => void server.close())
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  const shows = (title: string, path: string) =>
    soon.passes(async () => {
      await find('tab', title)
      expect((await find('textbox', 'Address')).value).toBe(host + path)
    })

  await mac.call('openAddress', { address: `http://${host}/` })
  await shows('At /door', '/door')
  await press('link', 'Go in')
  await shows('At /room', '/room')
  await press('button', 'Back')
  await shows('At /door', '/door')
  // The redirect from "/" left no history entry of its own, so nothing comes before "/door".
  await soon(() => find('button', 'Back')).toMatchObject({ enabled: false })
})

test('saves a download as a file that can be renamed and read in the terminal', async () => {
  await mac.call('openAddress', { address: 'http://library.localhost/' })
  await press('link', 'Download Tide table')
  await mac.call('openApp', { name: 'Files' })
  await press('button', 'Downloads')
  // Patterns are used for rows because a row's name may hold more than the file's name.
  await press('row', /^Tide table.csv/)
  await press('button', 'Rename')
  // The new name is typed without its ending, and the file must still come out as "Water.csv".
  await type('Water', 'enter')
  await find('row', /^Water.csv/)
  await mac.call('openApp', { name: 'Terminal' })
  await type('cat Downloads/Water.csv', 'enter')
  await find('text', /day,high water,low water/)
})

test('Files shows what another program writes to the disk, and its own changes reach the disk', async () => {
  await mac.call('openApp', { name: 'Files' })
  await press('button', 'Desktop')
  // The folder has to be on show before the file is written, so that the new row proves that Files
  // noticed the change.
  await find('row', /^To do.txt/)
  writeFileSync(join(homeIn(folder), 'Desktop', 'a.txt'), 'abc')
  await press('row', /^a.txt/)
  await press('button', 'Move to Bin')
  // The whole list is compared, so no earlier test may leave anything in the bin.
  await soon(() => readdirSync(join(homeIn(folder), '.Trash'))).toEqual(['a.txt'])
})

test('opens the settings at the pane that an address names, and applies their switches', async () => {
  await mac.call('openAddress', {
    address: 'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture',
  })
  await find('heading', 'Screen Recording')
  expect(await find('switch', 'Jarn')).toMatchObject({ checked: false })
  await press('switch', 'Jarn')
  const asked = { id: 1, args: ['permcheck'], system: 'darwin' as const }
  // Reads the permission by a second route, a command, to show that the switch changed the Mac and
  // not just its own look.
  await soon.passes(async () =>
    expect((await mac.call('runCommand', asked)).reply).toMatchObject({ screen: 'granted' }),
  )
  await soon(() => find('switch', 'Jarn')).toMatchObject({ checked: true })
})

test('a message is sent and answered', async () => {
  await mac.call('openApp', { name: 'Chat' })
  await press('option', /^Tomas/)
  await press('textbox', 'Message')
  await type('On its way')
  await press('button', 'Send')
  await find('text', 'On its way')
  await find('text', 'Thanks, got it.')
})

test('the space bar plays and pauses the music, also after a click on another button', async () => {
  await mac.call('openApp', { name: 'Music' })
  await find('heading', 'Low Tide')
  await mac.call('pressKeys', { keys: 'space' })
  await find('button', 'Pause')
  // The click leaves the focus on "Next", where a space would normally press that button again.
  // The heading that is still "Paper Boats" at the end shows that it did not.
  await press('button', 'Next')
  await find('heading', 'Paper Boats')
  await mac.call('pressKeys', { keys: 'space' })
  await find('button', 'Play')
  await find('heading', 'Paper Boats')
})
