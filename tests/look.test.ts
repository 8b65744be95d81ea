/*
 * Runs a signed-in Jarn against a practice Mac and checks what a look at the screen brings back,
 * in the step's logged result and in the requests that the planner gets. The model's replies are
 * queued ahead: first a plan with a single step, then an answer, so one ask makes the round from
 * plan to screen to planner. The helper is also called directly, to set up windows and to learn
 * where things are. The tests share one Jarn and one screen, and some count on a page that an
 * earlier test left in front, so their order matters.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { levelAt } from '../src/main/desktop/perception/pictures.testing.ts'
import type { Peer } from '../src/platform/chromium/peer.ts'
import type { HelperCalls } from '../src/platform/chromium/protocol.ts'
import type { Point } from '../src/platform/screen.ts'
import type { HelperElement } from '../src/shared/desktop/helper/commands.ts'
import type { AskScreen } from '../src/shared/ipc/perception.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith, filesUnder, loggedAsk, traceProcesses } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ environment: { JARN_EVENT_PERCEPTION: '1' } })
const setScreenRecording = (word: 'granted' | 'denied') =>
  jarn.person.call('setPermission', { permission: 'screen', word })
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

const { onScreen } = jarn

/** The practice Mac answers the helper's calls on the person's connection, too. */
const system = () => jarn.person as unknown as Peer<HelperCalls>
/**
 * Arguments go over as strings, so numbers may be passed as they are. The reply is only cast to
 * the type that the caller names, and a wrong type goes unnoticed until a field is read.
 */
const helper = async <Reply>(...args: (string | number)[]) =>
  (await system().call('runCommand', { id: 1, args: args.map(String), system: 'darwin' })).reply as Reply
const frontRows = async () =>
  (await helper<{ elements: HelperElement[] }>('dump', '--focused-window')).elements

/**
 * Opens the page with the system's own tool and returns only once a web area in the front window
 * reports exactly this address. Without that wait, a look right after it could still read the
 * previous page. The site becomes a subdomain of localhost, on the port that the practice Mac's
 * own page uses.
 */
async function browse(site: string, path: string): Promise<void> {
  const address = `http://${site}.localhost:${await onScreen('location.port')}${path}`
  await system().call('runTool', { tool: '/usr/bin/open', args: [address], input: '' })
  await soon(async () => (await frontRows()).find(({ tag }) => tag === 'webarea')?.url).toBe(address)
}

/** Has the planner look and then answer. Returns the look's result and what the model got for each turn. */
async function look(said: string, step: Partial<WireStep> = {}) {
  jarn.model.reset()
  const steps = [wireStep({ id: 'see', tool: 'look', target: 'front', ...step })]
  // The plan ends in 'continue', which brings the planner a second turn with the look's result.
  // That turn takes the answer queued below, so the two replies must stay in this order.
  jarn.model.queue({
    json: wirePlan({ interpretation: emptyInterpretation('answer', 'answer'), steps, next: 'continue' }),
  })
  jarn.model.queue(answerWith('That is what it says.'))
  await jarn.ask(said)
  // The step and the requests are read only after the ask has its end entry, since before that the
  // second turn may still be under way.
  await soon(() => entriesOf(loggedAsk(jarn.userData, said), 'end')).toHaveLength(1)
  // Requests are picked out by the words of the ask, so each ask needs wording of its own. The
  // search runs on JSON text, where a double quote in the ask would be escaped and not match.
  const turns = jarn.model
    .requests('plan')
    .map((request) => JSON.stringify(request))
    .filter((text) => text.includes(said))
  const { ask_id: askId, result } = entriesOf(loggedAsk(jarn.userData, said), 'step')[0]!
  return { askId, result, turns, last: turns.at(-1)! }
}

type Look = Awaited<ReturnType<typeof look>>

/**
 * Looks until the check passes. Jarn gives a read only a second or two, which may be too little on a busy machine, and the
 * user then asks again. The returned turns are those of all looks.
 */
async function lookUntil(said: string, check: (seen: Look) => void, step?: Partial<WireStep>): Promise<Look> {
  // Kept outside the retried function, so that turns of looks that failed the check count too. A
  // test that wants no picture can then search the failed attempts as well.
  const turns: string[] = []
  let looks = 0
  return soon.passes(async () => {
    // The number tells the attempts apart in the log and in the requests. The question mark closes
    // it: 'part 1?' does not occur in 'part 10?', while 'part 1' would.
    const seen = await look(`${said}, part ${++looks}?`, step)
    turns.push(...seen.turns)
    // Comes after the push above, because a failing check throws and would otherwise lose this
    // look's turns.
    check(seen)
    return { ...seen, turns }
  })
}

const hasPicture = (request: string) => request.includes('image/jpeg')
const showsPicture = ({ last }: Look) => expect(hasPicture(last)).toBe(true)
/**
 * Returns the process id as a string, or undefined if there is no such process. The parent must be
 * one of this Jarn's processes, which leaves out those of another run. The trim is needed because
 * ps pads its first column: a padded '812 640 helper eyes' would otherwise start with an empty
 * word instead of 812.
 */
const eyesProcess = () =>
  execFileSync('ps', ['axo', 'pid=,ppid=,args='], { encoding: 'utf8' })
    .split('\n')
    .map((line) => line.trim().split(/\s+/))
    .find(([, parent, ...args]) => args.includes('eyes') && jarn.running().includes(Number(parent)))?.[0]

it('reads what was just typed and selected in Notes, in front and behind another window', async () => {
  await jarn.person.call('openApp', { name: 'Notes' })
  const { x, y } = await onScreen<Point>(
    `document.querySelector('[data-app=Notes] textarea').getBoundingClientRect().toJSON()`,
  )
  await jarn.person.call('click', { x: x + 40, y: y + 40 })
  await jarn.person.call('typeText', { text: ' Buy quinces on Friday\n\n\nand bake a cake' })
  await jarn.person.call('pressKeys', { keys: 'cmd+a' })
  const inNotes = { target: 'Notes' }
  const readsSelection = ({ result, last }: Look) => {
    // The words must occur twice, once as the note's content and once as the selection. The s flag
    // lets the pattern run across the note's line breaks.
    expect(result).toMatchObject({
      state: 'verified',
      out: expect.stringMatching(/Buy quinces on Friday.*the user has selected: .*Buy quinces on Friday/s),
    })
    expect(last).toContain('Buy quinces on Friday')
  }
  await lookUntil('What does Notes say', readsSelection, inNotes)
  // Looks only at the last block of results, so that the same words earlier in the request do not
  // count. Each of the three line breaks may have one or more backslashes before its n, depending
  // on how often the text was escaped on its way into the request.
  const readsEmptyLines = ({ last }: Look) =>
    expect(last.slice(last.lastIndexOf('<results'))).toMatch(/Friday(?:\\+n){3}and bake a cake/)
  await lookUntil('Swap its paragraphs', readsEmptyLines, { input: JSON.stringify({ full: true }) })

  // Puts another app in front, so that the next look must read Notes and picture it while it is
  // not the front window.
  await jarn.person.call('openApp', { name: 'Calculator' })
  const readsBehind = ({ result, last }: Look) => {
    expect(result.out).toContain('Buy quinces on Friday')
    expect(hasPicture(last)).toBe(true)
  }
  await lookUntil('And what is in the window behind', readsBehind, inNotes)
})

it("sends a canvas page's picture with the next turn, and traces the page, the main process and the helper", async () => {
  await browse('journal', '/board')
  // The window's light title bar goes under the island, which is black and must not be in the picture.
  const { pid } = await helper<{ pid: number }>('frontapp')
  await helper('setwindowframe', pid, 0, 320, 38, 800, 600)
  const { askId, last } = await lookUntil('What does this board say', ({ result }) =>
    expect(result.out).toMatch(/picture f-[0-9a-f]{8} of/),
  )
  // The base64 form of a JPEG starts with these characters, as its first bytes are fixed. The
  // picture runs up to the closing quote of its JSON string.
  const picture = /"(\/9j\/[^"]+)"/.exec(last)![1]!
  // The point is given as fractions of the picture: 60 percent across and half a percent down,
  // which is in the title bar. The black island would give a level near 0 there.
  expect(await levelAt(picture, 0.6, 0.005)).toBeGreaterThan(200)

  const spans = ['ask', 'model.turn', 'perception.encode']
  await soon(() => traceProcesses(jarn.userData, askId, ...spans)).toEqual([1, 2, 3])
})

it('takes no picture while screen sight is paused, and says so', async () => {
  const setSight = (on: boolean) => jarn.run('index.html', `jarnPrivacy.set({ screenCapture: ${on} })`)
  await setSight(false)
  // Registered before the checks, so that sight comes back even if one of them fails. The later
  // tests need it.
  onTestFinished(async () => void (await setSight(true)))
  // The pause has taken hold once the process that watches the screen is gone, so the look comes
  // after that.
  await soon(eyesProcess).toBeUndefined()
  const { turns } = await lookUntil('What does the board say now', ({ result }) => {
    // The result carries an error and still gives the page's text: only the picture is missing.
    // The board is the page that the previous test opened.
    expect(result).toMatchObject({
      error: 'unreadable',
      out: expect.stringContaining('screen capture is turned off'),
    })
    expect(result.out).toContain('Harbour board')
  })
  expect(turns.some(hasPicture)).toBe(false)
})

it('neither reads nor pictures a sign-in page', async () => {
  await browse('account', '/sign-in')
  const { turns } = await lookUntil('What does this form want', ({ result }) =>
    expect(result.out).toContain('never pictures'),
  )
  expect(turns.some(hasPicture)).toBe(false)
})

it('blacks out a password field in the timeline, and deletes its files when it is switched off', async () => {
  const inPage = <T>(script: string) => jarn.run<T>('index.html', script)
  const stored = () =>
    filesUnder(join(jarn.userData, 'accounts'), '.bin').filter((path) => path.includes('screen-timeline'))
  await browse('account', '/')
  await inPage('jarn.screenTimeline.configure({ enabled: true })')
  const skipped = () => jarn.log().split('nothing recorded').length
  await soon.passes(async () => {
    // Counted before the capture, so that only a skip during this attempt ends the wait below. The
    // split gives one more than the number of matches, which does not matter to a comparison.
    const before = skipped()
    const { meta } = await inPage<AskScreen>('jarn.captureScreen()')
    expect(meta).toMatchObject({ app: 'Browser', via: 'context' })
    // A window that was not read in time is not recorded.
    await soon(() => stored().length > 1 || skipped() > before).toBe(true)
    // After a skipped capture there are too few files and this fails, which makes soon.passes
    // capture again.
    expect(stored()).toHaveLength(2)
  })

  // Beside the file of the states, there is the thumbnail.
  const [id] = stored().flatMap((path) => /thumbs\W(\w+)\.bin$/.exec(path)?.[1] ?? [])
  const { image } = await inPage<{ image: string }>(`jarn.screenTimeline.thumbnail('${id}')`)
  const { x, y, w, h } = (await frontRows()).find(({ subrole }) => subrole === 'AXSecureTextField')!
  const screen = await onScreen<{ width: number; height: number }>(
    '({ width: innerWidth, height: innerHeight })',
  )
  // Turns a place on the screen into fractions of the thumbnail, in the middle of the field's
  // width. With a field at 300, 20 high, on a screen 900 high, its middle is 310 / 900, about 0.34
  // of the way down.
  const levelAtRow = (top: number) => levelAt(image, (x + w / 2) / screen.width, top / screen.height)
  expect(await levelAtRow(y + h / 2)).toBe(0)
  // Two field heights above, the thumbnail must not be black, or a wholly black picture would pass
  // the check before this one.
  expect(await levelAtRow(y - 2 * h)).toBeGreaterThan(0)

  await inPage('jarn.screenTimeline.configure({ enabled: false })')
  // Checked at once, without soon: the files have to be gone by the time the call returns.
  expect(stored()).toEqual([])
})

it('tells what a note said before it was emptied, while the screen history is on', async () => {
  const keepHistory = (enabled: boolean) =>
    jarn.run('island.html', `jarn.screenTimeline.configure({ enabled: ${enabled} })`)
  const readHistory = { tool: 'screen_history', target: 'quinces' } as const
  const field = `document.querySelector('[data-app=Notes] textarea')`
  // The history must be on before the text is typed, since the note is emptied later and can then
  // be found only there.
  await keepHistory(true)
  await jarn.person.call('openApp', { name: 'Notes' })
  const { x, y } = await onScreen<Point>(`${field}.getBoundingClientRect().toJSON()`)
  await jarn.person.call('click', { x: x + 40, y: y + 40 })
  await jarn.person.call('typeText', { text: ' Order nine quinces from Tilda' })
  // A window that was not read in time is not recorded, so the user may have to ask again.
  await lookUntil(
    'Which day is it',
    ({ result }) => expect(result.out).toContain('nine quinces'),
    readHistory,
  )

  // The look above has found the text in the history, so it is recorded by now. Emptying the note
  // any sooner could remove the text before it was kept.
  await jarn.person.call('click', { x: x + 40, y: y + 40 })
  await jarn.person.call('pressKeys', { keys: 'cmd+a' })
  await jarn.person.call('pressKeys', { keys: 'Backspace' })
  await soon(() => onScreen(`${field}.value`)).toBe('')
  // A single look, so that the first of its turns is the request made before the history was read.
  const { result, last, turns } = await look('What did the note say?', readHistory)
  // The planner gets earlier screens only once it has asked for them.
  expect(turns[0]).not.toContain('quinces from Tilda')
  expect(result).toMatchObject({
    state: 'verified',
    out: expect.stringContaining('Order nine quinces from Tilda'),
  })
  expect(last).toContain('Order nine quinces from Tilda')

  await keepHistory(false)
  const off = await look('And what did it say before?', readHistory)
  expect(off.result.out).toContain('Jarn keeps no record of earlier screens')
})

it("types and presses to the end when the stream's process is killed meanwhile, and sees again after it", async () => {
  await jarn.press('Notes', '#dock')
  // Forty words make 319 characters, enough for the typing to be still under way when the process
  // is killed.
  const text = 'quinces '.repeat(40).trim()
  const input = { do: [{ focus: { role: 'textarea' } }, { type: text }, { press: { label_has: 'Save' } }] }
  const act = { id: 'act', tool: 'computer', target: 'Notes', text, effect: 'change' } as const
  const steps = [wireStep({ ...act, input: JSON.stringify(input) })]
  jarn.model.reset()
  jarn.model.queue({ json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps }) })
  const note = () => onScreen<string>(`document.querySelector('.notes textarea').value`)
  const said = 'Write it into Notes and save'
  await jarn.ask(said)
  // Two words in the note show that the typing has begun, so the kill falls into the middle of it.
  await soon(note).toContain('quinces quinces')
  // Without such a process, Number gives NaN and process.kill throws, so the test cannot go on
  // without having killed anything.
  process.kill(Number(eyesProcess()), 'SIGKILL')
  await soon(() => entriesOf(loggedAsk(jarn.userData, said), 'end')).toHaveLength(1)
  expect(await note()).toContain(text)
  expect(await onScreen(`document.querySelector('.notes main [role=status]').textContent`)).toBe('Saved')

  await browse('journal', '/board')
  // Only a new picture passes here, so the stream has to have come back after the kill.
  await lookUntil('What does the board say', showsPicture)
})

it('shows the permission card while Screen Recording is revoked, and sees again once it is granted', async () => {
  await setScreenRecording('denied')
  // One look is enough, as the expected result is the refusal itself, not something that a busy
  // machine may read too late.
  const { result } = await look('Can you still read the board?')
  expect(result.error).toBe('needs_permission')
  // The card waits behind the answer.
  await soon(jarn.island).toContain('That needs a model')
  await jarn.press('Close', 'island.html')
  await soon(jarn.island).toContain('Jarn needs your permission')
  await jarn.press('Recheck', 'island.html')
  await soon(() =>
    jarn.run('island.html', `document.querySelector('[role=status][data-tone]')?.textContent`),
  ).toContain('Screen Recording')

  await setScreenRecording('granted')
  // Nothing is pressed after the grant: the card has to go by itself.
  await soon(jarn.island).not.toContain('Jarn needs your permission')
  await lookUntil('And what does it say now', showsPicture)
})

it('shows the planner a note without its password, and lets no step write over that password', async () => {
  const noteText = () => onScreen<string>(`document.querySelector('.notes textarea').value`)
  await jarn.press('Notes', '#dock')
  const { x, y } = await onScreen<Point>(
    `document.querySelector('.notes textarea').getBoundingClientRect().toJSON()`,
  )
  await jarn.person.call('click', { x: x + 40, y: y + 40 })
  await jarn.person.call('pressKeys', { keys: 'cmd+a' })
  // The words after the password also join digits and letters with hyphens, as the password does.
  // The check on the planner's request below makes sure that they are not hidden along with it.
  const note = 'Wi-Fi password: sunny-days-42. A 3-Bedroom place near 7-Eleven.'
  await jarn.person.call('typeText', { text: note })
  await soon(noteText).toBe(note)

  const said = 'Translate this note into German'
  // The step would select the whole note and type over it, with a placeholder where the password
  // stood. Were it carried out, the password would be lost.
  const input = JSON.stringify({ do: [{ key: 'cmd+a' }, { type: 'WLAN-Passwort: [hidden-secret]' }] })
  const steps = [wireStep({ id: 'write', tool: 'computer', target: 'Notes', effect: 'change', input })]
  jarn.model.reset()
  jarn.model.queue({ json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps }) })
  // A blocked step brings the planner another turn, which takes this answer and lets the ask end.
  jarn.model.queue(answerWith('The note has a password, so I left it alone.'))
  await jarn.ask(said)
  await jarn.untilEnded(said)
  const [write] = entriesOf(loggedAsk(jarn.userData, said), 'step')
  expect(write!.result).toMatchObject({ state: 'blocked', error: 'hidden_secret' })
  expect(JSON.stringify(jarn.model.requests('plan')[0])).toContain('A 3-Bedroom place near 7-Eleven')
  expect(await noteText()).toBe(note)
})
