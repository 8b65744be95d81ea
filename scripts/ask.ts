// Types an ask into Jarn on the practice Mac and prints what the island shows. Exits with 0 for "done" and "answered".
import { once } from 'node:events'
import { mkdirSync, openSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'
import { parseArgs } from 'node:util'
import { loggedAsk } from '../practice/action-log.ts'
import { controlJarn, retry } from '../practice/jarn-controls.ts'
import { type Person, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import { type ActionLogEntry, entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import type { Lacks } from '../src/shared/loop/plan/lacks.ts'
import { jarnCommand, practiceFolder, sitDownWithJarn } from './practice.ts'
import { build, ensureChromium, ensureProgram, giveUp } from './prepare.ts'

const USAGE = 'Usage: npm run ask -- [--yes | --no] [--picture FILE] "ASK"'
const POLL_MS = 100
/** After an ask the island shows its last line, and for two seconds the focus guard would take the keyboard from the next one. */
const SETTLE_MS = 2500
/** An ask that Jarn answers without a plan, such as arithmetic, never reaches the action log. */
const LOG_WAIT_MS = 5000
const GIVE_UP_MS = 60_000
/** What an ask is without, although it ended as done. */
const LACKING: Record<Lacks, string> = {
  facts: 'something was not found',
  means: 'Jarn could not do all of it',
  sign_in: 'you have to sign in first',
}
const SHOWS_ANSWER = `document.querySelector('.notch[data-mode=answer]') !== null`

function readOptions() {
  const options = { yes: { type: 'boolean' }, no: { type: 'boolean' }, picture: { type: 'string' } } as const
  try {
    const { values, positionals } = parseArgs({ allowPositionals: true, options })
    // Words given without quotes are joined, and runs of white space shrink to one blank. The same
    // text is typed into Jarn and later used to find the ask in the log.
    const said = positionals.join(' ').replace(/\s+/g, ' ').trim()
    return said && !(values.yes && values.no) ? { ...values, said } : giveUp(USAGE)
  } catch {
    return giveUp(USAGE)
  }
}

const { said, yes, no, picture } = readOptions()

/** The end of the input counts as no. */
async function agrees(): Promise<boolean> {
  // With either option nothing is read from the input: `--yes` gives true and `--no` gives false.
  if (yes || no) return yes === true
  console.log('Do it? [y/N]')
  for await (const line of createInterface({ input: process.stdin })) return /^y/i.test(line.trim())
  return false
}

async function startWorld() {
  ensureChromium()
  ensureProgram('tesseract', { debianPackage: 'tesseract-ocr' })
  build()
  mkdirSync(practiceFolder, { recursive: true, mode: 0o700 })
  const printed = join(practiceFolder, 'printed.txt')
  const output = openSync(printed, 'w')
  const world = startPractice({
    folder: practiceFolder,
    jarn: jarnCommand,
    headless: true,
    ready: true,
    output,
  })
  // Listening starts here rather than in `end()`, because an exit that came before the call would
  // be missed and the wait would never finish.
  const ended = once(world, 'exit')
  const person = await sitDownWhenReady(practiceFolder, world).catch(() =>
    giveUp(readFileSync(printed, 'utf8').trim()),
  )
  return {
    person,
    async end() {
      world.kill()
      await ended
    },
  }
}

/**
 * Returns undefined while the log has no end entry. The last plan counts, as there can be several.
 * An ask that ended as "done" with a plan that lacks "facts" gives "unfinished: something was not
 * found", which leads to exit code 1.
 */
function endOf(entries: ActionLogEntry[]): string | undefined {
  const status = entriesOf(entries, 'end')[0]?.status
  const lacks = entriesOf(entries, 'plan').at(-1)?.plan?.interpretation?.lacks
  return status === 'done' && lacks ? `unfinished: ${LACKING[lacks as Lacks]}` : status
}

/** Returns how the ask ended. */
async function follow(person: Person): Promise<string> {
  const jarn = controlJarn(() => person)
  const userData = process.env.JARN_USER_DATA ?? join(practiceFolder, 'jarn', 'user-data')
  let shown = new Set<string>()
  const readLines = async () => new Set((await jarn.island()).split('\n').map((line) => line.trim()))

  async function printNewLines() {
    const before = shown
    shown = await readLines()
    // Only lines missing from the previous reading are printed: one that stays is printed once,
    // and one that vanishes and returns is printed again.
    for (const line of shown) if (line && !before.has(line)) console.log(line)
  }

  /** Returns false without a card. */
  async function answerCard(): Promise<boolean> {
    const buttons = await jarn.cardButtons()
    if (!buttons) return false
    await printNewLines()
    const agreed = await agrees()
    // The first button agrees and the second declines. The card's text was printed before the
    // question, so that the person knows what they answer.
    await jarn.press(buttons[agreed ? 0 : 1], 'island.html')
    console.log(agreed ? '> yes' : '> no')
    return true
  }

  for (const page of ['index.html', 'island.html']) await untilPainted(person, page)
  await retry(async () => {
    if (!(await jarn.run('index.html', 'jarn.getSession().then(Boolean)')))
      throw new Error('Nobody is signed in on this practice Mac.')
  })
  // Taken before anything is typed, so that log entries of an earlier ask with the same words are
  // left out.
  const askedAt = Date.now()
  await jarn.summon()
  // What the island shows before the ask becomes the baseline, and is not printed as news.
  shown = await readLines()
  await person.call('typeText', { text: said })
  await person.call('pressKeys', { keys: 'enter' })
  const sentAt = Date.now()
  let workedAt = sentAt
  for (;;) {
    await sleep(POLL_MS)
    await printNewLines()
    const entries = loggedAsk(userData, said).filter(({ at }) => at >= askedAt)
    const status = endOf(entries)
    if (status) {
      // After a sign-in, an earlier ask goes on, and can bring up a card.
      for (let quietAt = Date.now(); Date.now() - quietAt < SETTLE_MS; await sleep(POLL_MS)) {
        await printNewLines()
        // Each answered card starts the quiet time again, so the loop ends only after 2500 ms
        // without one.
        if (await answerCard()) quietAt = Date.now()
      }
      return status
    }
    if (entries.length === 0) {
      // While no answer shows, `workedAt` keeps up with the clock and only the limit of 60 seconds
      // can end the wait. If an answer appears after 10 seconds and stays, the ask counts as
      // answered at about 15. Once the log has an entry, neither limit applies, and the loop waits
      // for the end entry.
      if (!(await jarn.run('island.html', SHOWS_ANSWER))) workedAt = Date.now()
      if (Date.now() - workedAt > LOG_WAIT_MS) return 'answered'
      if (Date.now() - sentAt > GIVE_UP_MS) return 'no answer'
    }
    await answerCard()
  }
}

const running = await sitDownWithJarn()
/**
 * A practice Mac that already runs is used and left running, since its `end` does nothing. One
 * that is started here is also ended here.
 */
const { person, end } = running ? { person: running, end: async () => {} } : await startWorld()
try {
  const status = await follow(person)
  console.log(`[${status}]`)
  process.exitCode = ['done', 'answered'].includes(status) ? 0 : 1
  if (picture) {
    mkdirSync(dirname(resolve(picture)), { recursive: true })
    writeFileSync(picture, await person.call('picture'), 'base64')
  }
} catch (error) {
  console.error((error as Error).message)
  process.exitCode = 1
}
person.close()
await end()
// Called without a code, this exits with the `process.exitCode` set above. It also ends the
// process if something, such as the input being read, would keep it alive.
process.exit()
