/*
 * Tests how the app acts on other apps: typing, clicking, pressing keys, sending and quitting, and
 * the points at which it must stop or ask first. In many tests the scripted model's act is held
 * back after the app has observed the screen. The test then changes something, such as the front
 * app or a window's place, and releases the act. Results are read from the practice Mac's screen,
 * from the action log, and from the requests that the model received. All tests share one
 * signed-in app and its open windows, so each sets up its own windows and most use fresh random
 * words.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, beforeEach, expect, it } from 'vitest'
import type { ToolCall } from '../practice/model/replies.ts'
import { TURN_LONG_EDGE } from '../src/main/agent/computer-use/hands/frames.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import type { Rectangle } from '../src/platform/screen.ts'
import type { WindowList } from '../src/shared/ipc/windows.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})
// Tests count requests from the start, and replies that an earlier test left in the queue must not
// answer a later ask.
beforeEach(() => jarn.model.reset())

const { onScreen } = jarn
const fieldText = (selector: string) => onScreen<string>(`document.querySelector('${selector}').value`)
const noteText = () => fieldText('.notes textarea')
const chatDraft = () => fieldText('.chat form input')
/**
 * Gives a new word of nine characters, so text from another test cannot be mistaken for it.
 */
const newWord = () => `w${randomUUID().slice(0, 8)}`
const handsRequests = () => jarn.model.requests('hands')
/**
 * Stays undefined until the log has an end entry for the ask, which is what untilEnded waits for.
 */
const endOf = (said: string) => entriesOf(loggedAsk(jarn.userData, said), 'end')[0]
const untilEnded = (said: string) => soon(() => endOf(said)).toBeDefined()
/** Longer than a look for system dialogs counts. */
const LOOK_COUNTS_MS = 1000
const FINISH = {
  kind: 'hands',
  calls: [{ name: 'finish', input: { wrap_up: 'Stopping.', unresolved: true } }],
} as const

/** By a real click: shortly after a run, an app that comes forward without one is sent back. */
const show = (app: string) => jarn.press(app, '#dock')

/**
 * Rounds to whole points, in the coordinates of the practice Mac's page. Fails when nothing
 * matches the selector.
 */
async function centreOf(selector: string) {
  const script = `document.querySelector('${selector}').getBoundingClientRect().toJSON()`
  const { x, y, width, height } = await onScreen<Rectangle>(script)
  return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) }
}

async function windowOf(app: string) {
  const { windows } = await jarn.run<WindowList>('index.html', 'jarnWindows.list()')
  // Gives undefined when the app has no window, in spite of the type. Callers use that to see
  // whether an app is open.
  return windows.find((window) => window.app === app)!
}

async function place(app: string, frame: { x?: number; y?: number; w?: number }) {
  await show(app)
  // A window can take a moment to appear in the list after the click in the Dock.
  const window = await soon.passes(async () => {
    const found = await windowOf(app)
    expect(found).toBeDefined()
    return found
  })
  // Sides that the frame does not name keep their present values, so { w: 690 } resizes the window
  // without moving it.
  await jarn.run(
    'index.html',
    `jarnWindows.move(${JSON.stringify(window)}, ${JSON.stringify({ ...window, ...frame })})`,
  )
  // Waits until the list shows the new place. An empty frame matches as soon as the window is
  // there.
  await soon(() => windowOf(app)).toMatchObject(frame)
}

/** Asks, and holds back the model's first act. Resolves once the hands have observed; the result releases the act. */
async function askAndHold(said: string, calls?: ToolCall[]) {
  const { promise: holdUntil, resolve: release } = Promise.withResolvers<void>()
  jarn.model.queue({ kind: 'hands', holdUntil, calls })
  await jarn.ask(said)
  // The first request shows that the app has looked at the screen. What the test changes from here
  // on comes after that look and before the act.
  await soon(handsRequests).toHaveLength(1)
  return release
}

it('asks before it sends in Chat, and then sends once', async () => {
  await place('Chat', { x: 600, y: 300 })
  const word = newWord()
  const said = `Send ${word} in Chat`
  const sent = () => onScreen<string>(`document.querySelector('.chat .log').innerText`)
  await jarn.ask(said)
  await soon(jarn.island).toContain(`Should I send this to Mara Lind? "${word}"`)
  // Read while the question is still open, so a message sent too early is found.
  expect(await sent()).not.toContain(word)
  await jarn.press('1 Do it', 'island.html')
  await untilEnded(said)
  // Two pieces around the word mean that it stands in the log once, so it was sent and not
  // repeated.
  expect((await sent()).split(word)).toHaveLength(2)
  const steps = entriesOf(loggedAsk(jarn.userData, said), 'step').map(({ result }) => result)
  // The list must match in length too, so there was one computer step and no second try.
  expect(steps.filter(({ tool }) => tool === 'computer')).toMatchObject([{ state: 'verified' }])
})

it('types no letter after the person has clicked into another app', async () => {
  await place('Chat', { x: 720, y: 380 })
  // Notes is placed last and so is in front when the ask comes. Chat lies to its right, where its
  // field can be clicked.
  await place('Notes', { x: 20, y: 200 })
  const word = newWord()
  const said = `Type ${word} into Notes`
  const release = await askAndHold(said)
  // The person's click takes the focus after the app has observed Notes and before it types.
  await jarn.person.call('click', await centreOf('.chat form input'))
  release()
  await untilEnded(said)
  // Both fields are checked: the letters must not land in Chat, nor may the app return to Notes
  // and type there.
  expect(await chatDraft()).toBe('')
  expect(await noteText()).not.toContain(word)
  expect(endOf(said)).toMatchObject({ status: 'needs_user' })
})

it('ends the typing at Stop, and leaves no key down', async () => {
  await show('Chat')
  // Keeps the codes of keys that went down and have not come up. The braces make the script a
  // block, so that nothing else is declared on the page.
  await onScreen(`{
    window.keysDown = new Set()
    addEventListener('keydown', ({ code }) => keysDown.add(code), true)
    addEventListener('keyup', ({ code }) => keysDown.delete(code), true)
  }`)
  // Takes longer than a busy machine needs to press Stop. A longer text would be pasted.
  const texts = Array.from({ length: 10 }, () => Array.from({ length: 90 }, newWord).join(' '))
  // Each text has 90 words of 9 characters and 89 spaces, so 899 characters. The ten make 8990.
  const said = `Type ${newWord()} into Chat`
  const release = await askAndHold(
    said,
    texts.map((text) => ({ name: 'type', toolset: 'computer', input: { text } })),
  )
  release()
  // Stop may be pressed only after some letters have arrived, or the test would not show that
  // running typing ends.
  await soon(chatDraft).not.toBe('')
  await jarn.press('Stop', 'island.html')
  await untilEnded(said)
  expect(endOf(said)).toMatchObject({ status: 'stopped' })

  const [typed, text] = [await chatDraft(), texts.join('')]
  // What was typed must be the beginning of the joined texts, without gaps or swapped letters, and
  // shorter than the whole.
  expect(text.startsWith(typed) && typed.length < text.length).toBe(true)
  // A later observation takes longer than many keys would.
  await jarn.run('index.html', 'jarn.computerTurn().then(() => {})')
  expect(await chatDraft()).toBe(typed)
  // A key left down, such as a modifier, would change whatever the person types next.
  expect(await onScreen('keysDown.size')).toBe(0)
})

// The last column is the number of notes that the click may create: one if the window is as it was
// observed, none if it was moved or resized.
it.each([
  ['stays', {}, 1],
  ['is moved', { x: 420, y: 330 }, 0],
  ['is resized', { w: 690 }, 0],
])('clicks by pixel only where the observation still holds: the window %s', async (name, change, created) => {
  await place('Notes', { x: 20, y: 200, w: 680 })
  const count = () => onScreen<number>(`document.querySelectorAll('.notes [role=row]').length`)
  const before = await count()
  const { x, y } = await centreOf('.notes aside header button')
  // Turns screen points into the pixels of the model's picture. If the edge were 1000 on a screen
  // 2000 wide, x 300 would become 150.
  const scale = TURN_LONG_EDGE / (await onScreen<number>('innerWidth'))
  // Computed before the window changes, so in the last two rows the model points at a place that
  // it saw in the old layout.
  const coordinate = [Math.round(x * scale), Math.round(y * scale)]
  const said = `Press ${name} in Notes`
  const release = await askAndHold(said, [{ name: 'left_click', toolset: 'computer', input: { coordinate } }])
  // The calls are copied into a new array, because the constant is read-only.
  jarn.model.queue({ ...FINISH, calls: [...FINISH.calls] })
  await place('Notes', change)
  release()
  await untilEnded(said)
  expect((await count()) - before).toBe(created)
  // The second request holds the result of the first act, so the model is told when its click was
  // not carried out.
  const { text } = handsRequests()[1]!
  expect(text.includes('Not executed: layout-shifted')).toBe(created === 0)
  expect(text.match(/Front app: Notes/g)).toHaveLength(2)
})

it.each([
  ['1 Do it', 1],
  ['2 Not now', 0],
])('asks before the Delete key removes a note, and with "%s" removes %i', async (answer, removed) => {
  await show('Notes')
  // Makes a note of its own to delete, so the test does not depend on which notes exist.
  await jarn.person.call('click', await centreOf('.notes aside header button'))
  // Moves the focus from the note's text to its row, so that Delete is about the note and not
  // about a letter.
  await jarn.person.call('click', await centreOf('.notes [role=row][aria-selected=true]'))
  const count = () => onScreen<number>(`document.querySelectorAll('.notes [role=row]').length`)
  const before = await count()
  const said = `Press ${newWord()} in Notes`
  jarn.model.queue({
    kind: 'hands',
    calls: [{ name: 'key', toolset: 'computer', input: { text: 'Delete' } }],
  })
  jarn.model.queue({ ...FINISH, calls: [...FINISH.calls] })
  await jarn.ask(said)
  await soon(jarn.island).toContain('Should I delete')
  // The note must still be there while the question is open.
  expect(await count()).toBe(before)
  await jarn.press(answer, 'island.html')
  await untilEnded(said)
  // Counts the loss: 1 after consent, 0 after refusal.
  expect(before - (await count())).toBe(removed)
})

it('leaves a password field empty, and says why', async () => {
  // The sign-in page comes from the same port as the practice Mac's screen, under another host
  // name.
  await jarn.run('index.html', `jarn.openUrl('http://account.localhost:${await onScreen('location.port')}/')`)
  const passwordRow = async () => {
    const { elements = [] } = await jarn.run<{ elements?: { label: string; tag: string }[] }>(
      'index.html',
      'jarn.axDigest()',
    )
    // The visible label has the same text as the field, so rows that are plain text are passed
    // over.
    return elements.find(({ label, tag }) => label === 'Password' && tag !== 'text')
  }
  await soon(passwordRow).toBeDefined()
  const said = `Type ${newWord()} into Browser`
  // One reply holds both calls: the first puts the focus into the password field, the second tries
  // to type there.
  jarn.model.queue({
    kind: 'hands',
    calls: [
      { name: 'act_sequence', input: { steps: [{ op: 'ax_click', label: 'Password', role: 'field' }] } },
      { name: 'type', toolset: 'computer', input: { text: 'lantern' } },
    ],
  })
  await jarn.ask(said)
  await untilEnded(said)
  expect(handsRequests().at(-1)!.text).toMatch(/password field/)
  expect(jarn.log()).toContain('type held in "Browser": secure-field')

  // The page's fields cannot be read. The right password signs in only when the field was empty.
  await jarn.person.call('pressKeys', { keys: 'shift+tab' })
  await jarn.person.call('typeText', { text: 'ada@example.com' })
  await jarn.person.call('pressKeys', { keys: 'tab' })
  // Puts the caret behind anything that is in the field. Text typed by the app would then stay in
  // front of the password and make the sign-in fail.
  await jarn.person.call('pressKeys', { keys: 'end' })
  await jarn.person.call('typeText', { text: 'lantern\n' })
  await soon(async () => (await windowOf('Browser')).title).toBe('Your Meadow account')
})

it('sends no input while a system prompt waits, and goes on after its answer', async () => {
  await show('Notes')
  const word = newWord()
  const said = `Type ${word} into Notes`
  const typing = [
    {
      name: 'act_sequence',
      input: { steps: [{ op: 'ax_type', label: 'Note', role: 'textarea', text: word }] },
    },
  ]
  const release = await askAndHold(said, typing)
  // The same act is queued a second time, so the model can repeat it after the prompt has been
  // answered.
  jarn.model.queue({ kind: 'hands', calls: typing })
  const message = '“Notes” would like to access your contacts.'
  // Not awaited here, because the call ends only when a button is pressed, which happens further
  // below.
  const answered = jarn.person.call('showAlert', {
    app: 'UserNotificationCenter',
    message,
    buttons: ['Allow', 'Deny'],
  })
  await soon(() => onScreen('document.body.innerText')).toContain(message)
  // Until then, Jarn still goes by its look from before the prompt.
  await sleep(LOOK_COUNTS_MS)
  release()
  // More than one such line shows that the app has looked again and still found the prompt.
  await soon(() => jarn.log().match(/capture: a system dialog is on screen/g)?.length).toBeGreaterThan(1)
  expect(await noteText()).not.toContain(word)

  await jarn.press('Deny', '[role=alertdialog]')
  // Buttons count from 0, so 1 is Deny.
  expect(await answered).toBe(1)
  await untilEnded(said)
  // The model was given the typing twice, yet the word may stand in the note only once.
  expect((await noteText()).split(word)).toHaveLength(2)
})

it('types nothing into a terminal that the ask is not about, unless the user approves the command', async () => {
  await show('Terminal')
  const word = newWord()
  // Names neither Terminal nor a command, so the ask itself gives no consent to run one there.
  const said = `Press ${newWord()}`
  // A new tab is known to be idle without a `ps` read, which a loaded machine answers too late.
  jarn.model.queue(
    { kind: 'hands', calls: [{ name: 'key', toolset: 'computer', input: { text: 'cmd+t' } }] },
    { kind: 'hands', calls: [{ name: 'type', toolset: 'computer', input: { text: `echo ${word}\n` } }] },
  )
  await jarn.ask(said)
  // The typed text ends with a line break, which would run it at once. The question must therefore
  // come before any letter is typed.
  await soon(jarn.island).toContain(`Should I run "echo ${word}" in Terminal?`)
  await jarn.press('2 Not now', 'island.html')
  await untilEnded(said)
  expect(await onScreen(`document.querySelector('[data-app=Terminal]').innerText`)).not.toContain(word)
})

it('quits an app, and asks once what becomes of its unsaved changes', async () => {
  /** The planner has the tool quit Notes. */
  async function shutDown(said: string) {
    const step = wireStep({
      id: 's1',
      tool: 'open',
      target: 'Notes',
      input: '{"close":"quit"}',
      effect: 'change',
    })
    jarn.model.queue({
      json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps: [step] }),
    })
    await jarn.ask(said)
    // Returns while the question is open, so each case below can give its own answer.
    await soon(jarn.island).toContain('Notes has unsaved changes. Save them?')
  }
  async function write(word: string) {
    await show('Notes')
    await jarn.person.call('click', await centreOf('.notes textarea'))
    await jarn.person.call('typeText', { text: word })
    // Waits until the text has arrived, so Notes has an unsaved change when it is told to quit.
    await soon(noteText).toContain(word)
  }
  const isOpen = async () => (await windowOf('Notes')) !== undefined
  const plans = () => jarn.model.requests('plan').length

  const word = newWord()
  await write(word)
  await shutDown('Shut down Notes')
  // Taken after the first plan. The two later shutdowns in this part need one plan each, so a
  // total of before + 2 shows that none was made for an answer.
  const before = plans()
  await jarn.press('3 Cancel', 'island.html')
  await soon(jarn.island).toContain('Notes stays open.')
  // Cancel must keep both the app and the unsaved text.
  expect(await noteText()).toContain(word)

  await shutDown('Shut down Notes now')
  await jarn.press('1 Save', 'island.html')
  await soon(isOpen).toBe(false)
  await soon(jarn.island).toContain('Quit Notes.')
  // Opens Notes again, because only a new start shows whether the text was really saved.
  await show('Notes')
  await soon(noteText).toContain(word)

  const lost = newWord()
  await write(lost)
  await shutDown('Quit Notes')
  // Answers in words and not by a button. The app must take this as the answer to its question and
  // not as a new ask.
  await jarn.ask("don't save it")
  await soon(isOpen).toBe(false)
  await show('Notes')
  expect(await noteText()).not.toContain(lost)
  // The answers themselves need no model.
  expect(plans()).toBe(before + 2)

  await write(newWord())
  const quit = wireStep({
    id: 's1',
    tool: 'open',
    target: 'Notes',
    input: '{"close":"quit"}',
    effect: 'change',
  })
  const calculate = wireStep({ id: 's2', tool: 'open', target: 'Calculator' })
  const interpretation = emptyInterpretation('do', 'result')
  // The second step waits for the quitting, so the Calculator may not come before the question is
  // answered.
  jarn.model.queue({ json: wirePlan({ interpretation, steps: [quit, { ...calculate, after: ['s1'] }] }) })
  await jarn.ask('Put Notes away, then show me the Calculator')
  await soon(jarn.island).toContain('Notes has unsaved changes. Save them?')
  // Queued for the planning after the answer. It has the Calculator step alone, without "after",
  // because no quitting step is in this plan.
  jarn.model.queue({ json: wirePlan({ interpretation, steps: [calculate] }) })
  await jarn.press('1 Save', 'island.html')
  await soon(isOpen).toBe(false)
  await soon(() => windowOf('Calculator')).toBeDefined()
})

it('tells the planner a long note in front whole, with its lines', async () => {
  // Each of the 14 lines has its own random word and number, so a line that was cut or left out
  // would be noticed.
  const lines = Array.from(
    { length: 14 },
    (_, at) => `${at + 1}. ${newWord()} goes past the net loft to the lighthouse, which closes at ${at + 1}.`,
  )
  await show('Notes')
  await jarn.person.call('click', await centreOf('.notes textarea'))
  // Starts with a line break, so the first line does not run on from text already in the note.
  await jarn.person.call('typeText', { text: `\n${lines.join('\n')}` })
  // The last line arrives last, so the whole text is there before the ask.
  await soon(noteText).toContain(lines.at(-1))
  const said = 'Make this shorter.'
  await jarn.ask(said)
  await untilEnded(said)
  // The request holds the text as JSON.
  expect(jarn.model.requests('plan')[0]!.text).toContain(lines.join('\\n'))
})
