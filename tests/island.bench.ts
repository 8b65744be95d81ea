/*
 * Builds the app, runs it in a headless practice world in a temporary folder, and returns three
 * figures with their limits: the time to summon the island, the time to draw a new mode, and the
 * processor share at rest. Both timings start a watcher inside a page, cause the change, and
 * subtract two `Date.now()` readings. These may come from different pages, since all run on one
 * machine's clock.
 */
import { once } from 'node:events'
import { mkdtempSync, openSync, readFileSync, rmSync } from 'node:fs'
import { devNull, tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { type Person, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import type { Figure } from '../scripts/figure.ts'
import { build, projectRoot } from '../scripts/prepare.ts'
import type { IslandState } from '../src/shared/island/state.ts'
import { click } from './bench.testing.ts'

const ROUNDS = 7
const SETTLE_MS = 1000
/** The permission check and the first uploads that follow a launch are over by then. */
const START_UP_MS = 30_000
/**
 * One tick is a hundredth of a second, so over ten seconds the figure moves in steps of 0.1
 * percent, fine enough for a limit of 2.
 */
const REST_MS = 10_000

/** Resolves to the time at which a text field of the page has the keyboard. */
const TAKES_KEYS_AT = `new Promise((resolve) => {
  const check = () => document.hasFocus() && document.activeElement.matches('input, textarea') && resolve(Date.now())
  addEventListener('focus', check, true)
})`

/** Resolves to the time of the first frame of the screen with the island's window on it. */
const SHOWN_AT = `new Promise((resolve) => {
  const box = document.querySelector('iframe[title="Jarn island"]').parentElement
  const check = () => box.inert || requestAnimationFrame(() => resolve(Date.now()))
  new MutationObserver(check).observe(box, { attributeFilter: ['inert'] })
})`

/** Resolves to the time of the first frame after the island's mode has changed. */
const NEW_MODE_DRAWN_AT = `new Promise((resolve) => {
  const drawn = () => requestAnimationFrame(() => setTimeout(() => resolve(Date.now())))
  new MutationObserver(drawn).observe(document.querySelector('.notch'), { attributeFilter: ['data-mode'] })
})`

/**
 * Each state has to make the page write its mode anew, or the observer never fires and the round
 * hangs. Seven rounds use the states 0, 1, 2, 3, 0, 1, 2.
 */
const MODES: IslandState[] = [
  { active: true, thinking: true, task: 'Tidy up' },
  { question: 'Which folder?', choices: ['Desktop', 'Documents'] },
  { question: '', active: false, thinking: false, answer: 'The Desktop is tidy.' },
  { answer: '' },
]

const inPage = <T>(person: Person, page: string, script: string) =>
  person.call('runInPage', { page, script }) as Promise<T>

async function median(measure: (round: number) => Promise<number>): Promise<number> {
  const values: number[] = []
  for (let round = 0; round < ROUNDS; round++) values.push(await measure(round))
  // The comparison function is needed because the default sort compares numbers as text. With
  // seven rounds, `7 >> 1` is 3, the fourth value, so one slow round does not shift the result. An
  // odd count keeps a true middle.
  return values.sort((a, b) => a - b)[ROUNDS >> 1]!
}

async function measureSummons(person: Person): Promise<number> {
  await inPage(person, 'index.html', 'jarn.islandHide()')
  await sleep(SETTLE_MS)
  await click(person, '.tray button')
  // Both watchers are started before the menu item is clicked and awaited only afterwards, as they
  // react to changes and would miss one that had already happened.
  const takesKeysAt = inPage<number>(person, 'island.html', TAKES_KEYS_AT)
  const shownAt = person.call('run', { script: SHOWN_AT }) as Promise<number>
  // Listening in the capture phase notes the time before the menu's own handlers run, so their
  // work counts towards the result.
  await person.call('run', {
    script: `addEventListener('pointerup', () => { window.chosenAt = Date.now() }, { capture: true, once: true })`,
  })
  await click(person, '[role=menu] button')
  // The island is ready only when it is both visible and taking keys, so the later time counts:
  // chosen at 1000, shown at 1090 and focused at 1120 gives 120 ms.
  const readyAt = Math.max(await takesKeysAt, await shownAt)
  return readyAt - ((await person.call('run', { script: 'chosenAt' })) as number)
}

async function measureModeChange(person: Person, state: IslandState): Promise<number> {
  const drawnAt = inPage<number>(person, 'island.html', NEW_MODE_DRAWN_AT)
  // Gives the observer time to be in place and the previous round's change time to finish.
  await sleep(SETTLE_MS)
  // The comma returns the time straight after the call is made, without waiting for the update's
  // promise, so delivery is part of the measured time.
  const sentAt = await inPage<number>(
    person,
    'index.html',
    `jarn.islandUpdate(${JSON.stringify(state)}), Date.now()`,
  )
  return (await drawnAt) - sentAt
}

/** Returns the process's share of one core in percent. The system counts in hundredths of a second. */
async function measureRest(pid: number): Promise<number> {
  function ticks(): number {
    // The process name stands in brackets and may itself contain spaces or brackets, so the fields
    // are counted from behind the last one. There, 11 and 12 are the user and system time.
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ').at(-1)!.split(' ')
    return Number(fields[11]) + Number(fields[12])
  }
  const before = ticks()
  await sleep(REST_MS)
  // At a hundred ticks a second, ticks per second equal percent of a core: 15 ticks in 10 seconds
  // give 1.5.
  return (ticks() - before) / (REST_MS / 1000)
}

export default async function measureIsland(): Promise<Figure[]> {
  build()
  const folder = mkdtempSync(join(tmpdir(), 'jarn-island-'))
  const pidFile = join(folder, 'pid')
  // The shell writes down its own process id and then `exec` puts Node in its place under the same
  // id, so the file names the main process itself.
  const world = startPractice({
    folder,
    jarn: `sh -c 'echo $$ > "${pidFile}"; exec "${process.execPath}" "${join(projectRoot, 'out/main/chromium.js')}"'`,
    headless: true,
    ready: true,
    servicePort: 0,
    output: openSync(devNull, 'w'),
  })
  // Listens from the start, because an exit that came before the listener would leave the wait in
  // `finally` hanging.
  const ended = once(world, 'exit')
  try {
    const person = await sitDownWhenReady(folder, world)
    for (const page of ['index.html', 'island.html']) await untilPainted(person, page)
    await sleep(START_UP_MS)
    // The island is on screen, so all of its polls run.
    const rest = await measureRest(Number(readFileSync(pidFile, 'utf8')))
    // Comes after the measurement at rest because its rounds hide the island. Each round ends with
    // the island on screen again, ready for the mode changes.
    const summons = await median(() => measureSummons(person))
    const mode = await median((round) => measureModeChange(person, MODES[round % MODES.length]!))
    return [
      { name: 'From the tray to an ask field that takes keys', value: summons, unit: 'ms', limit: 150 },
      { name: "From an update to its mode's first frame", value: mode, unit: 'ms', limit: 100 },
      { name: 'The main process at rest', value: rest, unit: '% of a core', limit: 2 },
    ]
  } finally {
    // The folder is deleted only once the world has exited, since a process still running could be
    // writing to it.
    world.kill()
    await ended
    rmSync(folder, { recursive: true, force: true })
  }
}
