/*
 * Runs the focus check before a task's input against a real pin, with the front application,
 * activation and waiting faked. The enforce helper makes one check, which may itself change the
 * front through activation, so tests set the front again between checks. What the pin has
 * recorded, such as refusals in a row, carries over from one check to the next within a test.
 */
import { beforeEach, expect, test } from 'vitest'
import { enforceTaskFocus, TASK_FOCUS_REFUSAL_CAP } from './enforce-task-focus.ts'
import { TaskFocusPin } from './task-focus-pin.ts'

const NOTES = { name: 'Notes', bundle: 'com.apple.Notes' }
const CHAT = { name: 'Chat', bundle: 'chat' }
const TERMINAL = { name: 'Terminal', bundle: 'com.apple.Terminal' }

let pin: TaskFocusPin
let front: typeof NOTES
let activated: string[]
let logged: string[]
beforeEach(() => {
  pin = new TaskFocusPin()
  // An unarmed pin lets all input through, so without this no test could see a refusal.
  pin.arm('write the list')
  front = NOTES
  activated = []
  logged = []
})

/** Runs the check for one input. `comes` says whether an activated app comes forward. */
const enforce = ({ textInput = false, guarded = false, userActive = false, comes = true, once = {} } = {}) =>
  enforceTaskFocus({
    pin,
    textInput,
    guarded,
    once,
    frontmost: async () => front,
    async activate(target) {
      activated.push(target.name)
      // When the app does not come forward, the second judgement still sees the old front and
      // refuses.
      if (comes) front = target
    },
    isJarn: ({ name }) => name === 'Jarn',
    wait: async () => {},
    log: (line) => logged.push(line),
    userActive: () => userActive,
  })
const refusal = (text: string) => ({ ok: false, focusChanged: true, error: expect.stringContaining(text) })

test('sends input to the task’s app, reactivating it once', async () => {
  pin.pin(NOTES, 'activate')
  expect(await enforce({ textInput: true })).toBeNull()
  front = CHAT
  expect(await enforce()).toBeNull()
  expect(activated).toEqual(['Notes'])

  front = CHAT
  expect(await enforce({ comes: false })).toEqual(
    refusal(
      'task-focus: this task is working in Notes, but Chat is in front and stayed there after one attempt',
    ),
  )
  expect(activated).toHaveLength(2)
  expect(logged).toEqual([
    '[jarn-focus] task pin: "Chat" is in front, bringing "Notes" back before the input',
    '[jarn-focus] task pin: "Chat" is in front, bringing "Notes" back before the input',
    '[jarn-focus] task pin refused {"reason":"wrong-app","front":"Chat","target":"Notes"}',
  ])
  // A record that already says reactivated stands for a later check of the same input, so the
  // activation count stays at 2.
  await enforce({ once: { reactivated: true } })
  expect(activated).toHaveLength(2)
})

test('takes the front from Jarn but not from an active user', async () => {
  pin.pin(NOTES, 'activate')
  front = CHAT
  expect(await enforce({ userActive: true })).toEqual(refusal('Chat is in front'))
  expect(activated).toEqual([])
  front = { name: 'Jarn', bundle: '' }
  // An active user does not hold the front here, because that rule is skipped when Jarn itself is
  // in front. Notes is brought back and the input passes.
  expect(await enforce({ userActive: true })).toBeNull()
})

test('refuses text for an app that the task didn’t choose, and ends the task when that repeats', async () => {
  pin.pin(NOTES, 'activate')
  front = CHAT
  // With a cap of 3, the first three refusals carry no stop line. The fourth, below, counts 4 and
  // adds it.
  for (let time = 1; time <= TASK_FOCUS_REFUSAL_CAP; time++) {
    expect(await enforce({ textInput: true, guarded: true })).toEqual(
      refusal('call activate_app Chat first; otherwise switch back to Notes.'),
    )
  }
  expect(await enforce({ textInput: true, guarded: true })).toMatchObject({
    focusStopLine:
      'Something keeps taking the front away from Notes, so I stopped. Close or hide Chat and ask me again.',
  })
  expect(activated).toEqual([])
  // The same front accepts a guarded input that writes no text.
  expect(await enforce({ guarded: true })).toBeNull()
})

test('sends neither text nor keys to a terminal that the ask did not name', async () => {
  pin.observe(TERMINAL)
  front = TERMINAL
  expect(await enforce()).toEqual(refusal('Terminal is a terminal and this task did not choose it'))
  // It would have to be brought forward first.
  front = NOTES
  expect(await enforce()).toEqual(refusal('Terminal is a terminal and this task did not choose it'))
  expect(activated).toEqual([])
  front = TERMINAL
  pin.askTargetsTerminal()
  expect(await enforce({ textInput: true })).toBeNull()
  // Arming again and pinning Notes ends the permission that askTargetsTerminal gave, so the
  // terminal is refused once more.
  pin.arm('write the list')
  pin.pin(NOTES, 'open')
  expect(await enforce({ textInput: true })).toEqual(refusal('Terminal is a terminal'))
  // Activating the terminal within the task counts as choosing it, even though the ask did not
  // name it.
  pin.pin(TERMINAL, 'activate')
  expect(await enforce({ textInput: true })).toBeNull()
})

test('allows all input outside a run', async () => {
  pin.pin(NOTES, 'activate')
  front = CHAT
  // With Chat in front of a task pinned to Notes, an armed pin would not simply pass this text.
  pin.disarm()
  expect(await enforce({ textInput: true })).toBeNull()
})
