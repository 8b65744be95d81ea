// Each fault strikes while an ask is at work. What came of it is read from the practice apps, the island and the log.
import { spawnSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import type { QueuedReply } from '../practice/model/replies.ts'
import { TURN_LONG_EDGE } from '../src/main/agent/computer-use/hands/frames.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { diskForTests } from './disk.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const disk = diskForTests()
/**
 * The user data gets a disk of its own, so a test can fill it up without filling the machine's.
 */
const jarn = jarnForTests({ environment: { JARN_USER_DATA: disk.folder }, prepare: disk.mount })
const { onScreen } = jarn
const signIn = () => jarn.run('index.html', `jarn.signInWithPassword('ada@example.com', 'a good secret')`)

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  // Keeps the set of what is pressed at the moment. Mouse events have no `code`, so they go in as
  // "button". Listening on the window in the capture phase sees an event even if the page stops it
  // further down.
  await onScreen(`{
    window.held = new Set()
    for (const [name, change] of Object.entries({ keydown: 'add', keyup: 'delete', mousedown: 'add', mouseup: 'delete' }))
      addEventListener(name, ({ code = 'button' }) => held[change](code), true)
  }`)
})

/**
 * Random, because the tests share one chat log, and a word from an earlier test must not be
 * counted for a later one.
 */
const newWord = () => `w${randomUUID().slice(0, 8)}`
const draft = () => onScreen<string>(`document.querySelector('.chat form input').value`)
const sent = () => onScreen<string>(`document.querySelector('.chat .log').innerText`)
const held = () => onScreen<string[]>('[...held]')
const endOf = (said: string) => entriesOf(loggedAsk(jarn.userData, said), 'end')[0]

/** Takes long enough to type that a fault strikes in the middle. */
const LONG_TEXT = Array.from({ length: 90 }, newWord).join(' ')

/** Each starts an ask with this word, and resolves when the ask is in the middle of that work. */
const WORK = {
  async typing(word: string) {
    jarn.model.queue({
      kind: 'hands',
      calls: [{ name: 'type', toolset: 'computer', input: { text: LONG_TEXT } }],
    })
    await jarn.ask(`Type ${word} into Chat`)
    // The first characters are there now. The whole text is 90 words of 9 characters and 89
    // spaces, 899 characters, so the typing should still be going on.
    await soon(draft).not.toBe('')
  },
  async dragging(word: string) {
    // The model gives positions in a scaled picture of the screen, so the middle of the chat log
    // is converted. If the picture were half as wide as the page, a middle at 400, 300 would
    // become 200, 150.
    const { x, y, scale } = await onScreen<Record<'x' | 'y' | 'scale', number>>(`(() => {
      const { x, y, width, height } = document.querySelector('.chat .log').getBoundingClientRect()
      return { x: x + width / 2, y: y + height / 2, scale: ${TURN_LONG_EDGE} / innerWidth }
    })()`)
    const coordinate = [Math.round(x * scale), Math.round(y * scale)]
    const call = (name: string, input = {}): QueuedReply => ({
      kind: 'hands',
      calls: [{ name, toolset: 'computer', input }],
    })
    // The third reply stalls after the button went down, so no call to release it follows and the
    // fault finds it held.
    jarn.model.queue(call('mouse_move', { coordinate }), call('left_mouse_down'), {
      ...call('wait'),
      fault: 'stall',
    })
    await jarn.ask(`Type ${word} into Chat`)
    await soon(held).toEqual(['button'])
  },
  async approval(word: string) {
    await jarn.ask(`Send ${word} in Chat`)
    await soon(jarn.island).toContain(`Should I send this to Mara Lind? "${word}"`)
  },
  async thinking(word: string) {
    jarn.model.queue({ ...answerWith('It is blue.'), fault: 'stall' })
    await jarn.ask(`What colour is ${word}?`)
    await soon(() => jarn.model.requests('plan')).toHaveLength(1)
  },
}

function killHelpers() {
  const pids = jarn.running().map(String)
  // Reads the command line of each process. One that has ended meanwhile gives no output and so is
  // left out.
  const isHelper = (pid: string) => spawnSync('ps', ['-o', 'args=', '-p', pid]).stdout.includes('jarn-ax')
  spawnSync('kill', ['-KILL', ...pids.filter(isHelper)])
}
const breakTyping = (how: 'die' | null) => jarn.person.call('breakHelper', { command: 'typeraw', how })
/** Typing goes on when the helper dies between two pieces of the text, so it also dies at the next piece. */
async function killTypingHelper() {
  // The order matters: if the kill came first, a new helper could type the next piece before it
  // was told to die.
  await breakTyping('die')
  killHelpers()
}
/**
 * This is one more than the number of rebuilds, 1 for none and 2 for one. It is only compared with
 * an earlier count, so the offset does no harm.
 */
const rebuilds = () => jarn.log().split('rebuilt after a dead renderer').length
/** Resolves once Jarn has replaced the page. */
const crashPage = (page: string) => async () => {
  // Counted before the crash, since the log may still hold rebuilds from earlier tests.
  const before = rebuilds()
  await jarn.person.call('crashPage', { page })
  await soon(rebuilds).toBeGreaterThan(before)
}
async function killJarn() {
  await jarn.kill('SIGKILL')
  // Jarn's line goes by itself, on a slow machine before all pages are up.
  await jarn.person.call('launchJarn', {})
}
/**
 * With `void` the script yields no promise, so the call does not wait for the sign-out to finish.
 */
const signOut = () => jarn.run('index.html', 'void jarn.signOut()')

/** Nothing may be typed or sent later, and Jarn must take the next ask. */
async function expectRecovery(word: string, timesSent: number) {
  jarn.model.reset()
  // A page that died is built again within a moment, and keys that were sent before the fault may still arrive.
  const typed = await soon.passes(async () => {
    // Reads the draft before and after the wait. If keys still arrived in between, the two differ
    // and the attempt is repeated.
    const before = await draft()
    await jarn.untilShown()
    expect(await draft()).toBe(before)
    return before
  })
  expect(typed).not.toBe(LONG_TEXT)
  // What is left must be the beginning of one of the two texts. An empty draft passes as well,
  // because every string starts with the empty one.
  expect([LONG_TEXT, word].some((text) => text.startsWith(typed))).toBe(true)
  const next = `Note that ${newWord()} comes next`
  await jarn.ask(next)
  await soon(() => endOf(next)).toMatchObject({ status: 'done' })
  // A broken ask that woke up again would have changed the draft by now.
  expect(await draft()).toBe(typed)
  // Splitting gives one part more than the word occurs: 1 part if it was never sent, 2 if it was
  // sent once.
  expect((await sent()).split(word)).toHaveLength(timesSent + 1)
  expect(await held()).toEqual([])
}

async function startWork(work: keyof typeof WORK) {
  await jarn.press('Chat', '#dock')
  // An earlier test may have left its draft here, and then the wait for the first typed character
  // would pass at once.
  await onScreen(`document.querySelector('.chat form input').value = ''`)
  const word = newWord()
  await WORK[work](word)
  return word
}

interface Fault {
  fault: string
  work: keyof typeof WORK
  strike(): unknown
  /**
   * Needs the `g` flag, so that `match` returns every occurrence. Without it, a line that was said
   * twice would look like one.
   */
  says: RegExp
  repair?(): unknown
}

it.for<Fault>([
  {
    fault: 'the helper dies',
    work: 'typing',
    strike: killTypingHelper,
    says: /That did not work/g,
    // Ends the breakage that the strike switched on, since the tests after this one type as well.
    repair: () => breakTyping(null),
  },
  {
    fault: 'the character’s page dies',
    work: 'dragging',
    strike: crashPage('index.html'),
    says: /your task stopped/g,
  },
  {
    fault: 'the character’s page dies',
    work: 'approval',
    strike: crashPage('index.html'),
    says: /your task stopped/g,
  },
  {
    fault: 'the service ends',
    work: 'thinking',
    strike: jarn.stopService,
    says: /can't reach my service/g,
    repair: jarn.startService,
  },
  {
    fault: 'the user signs out',
    work: 'typing',
    strike: signOut,
    says: /Your task stopped, because the account changed/g,
    repair: signIn,
  },
  {
    fault: 'the user signs out',
    work: 'approval',
    strike: signOut,
    says: /Your task stopped, because the account changed/g,
    repair: signIn,
  },
  { fault: 'Jarn is killed', work: 'typing', strike: killJarn, says: /closed in the middle/g },
  { fault: 'Jarn is killed', work: 'dragging', strike: killJarn, says: /closed in the middle/g },
])(
  'ends with one line and takes the next ask: $fault during $work',
  async ({ work, strike, says, repair }) => {
    const word = await startWork(work)
    await strike()
    // `match` gives null until the line appears, which fails the length check and makes `soon`
    // look again.
    await soon(async () => (await jarn.island()).match(says)).toHaveLength(1)
    // Comes after the check of the line, so the user is told while the fault still lasts, and
    // before the next ask, which needs the service or the account.
    await repair?.()
    await expectRecovery(word, 0)
  },
)

it.for<[string, () => unknown, (() => unknown)?]>([
  ['the island’s page dies', crashPage('island.html')],
  ['the helper dies', killHelpers],
  ['the service ends', jarn.stopService, jarn.startService],
  ['the disk is full', disk.fill, disk.makeRoom],
])('sends once what the user approves after this: %s', async ([fault, strike, repair], { skip }) => {
  // The other rows need no disk of their own, so they also run without root.
  if (fault.includes('disk') && !disk.isMounted()) skip('only root can make a disk that is soon full')
  const word = await startWork('approval')
  await strike()
  await jarn.press('1 Do it', 'island.html')
  // The send is checked before the repair: the approval has to work while the fault is still
  // there.
  await soon(sent).toContain(word)
  await soon(jarn.island).not.toContain('1 Do it')
  await repair?.()
  await expectRecovery(word, 1)
})

it('says that a timer that can’t be saved holds only until Jarn quits', async ({ skip }) => {
  if (!disk.isMounted()) skip('only root can make a disk that is soon full')
  await disk.fill()
  await jarn.ask('Set a timer for 50 minutes')
  await soon(jarn.island).toContain(
    'Timer set for 50 minutes. I could not save that, so it holds only until Jarn quits.',
  )
  // The next test quits this same instance, so the disk gets its room back first.
  disk.makeRoom()
})

// Has to stay last, since the tests above share this instance.
it('leaves no process behind when it quits after all this', () => jarn.quit())
