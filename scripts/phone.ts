// Plays the user's phone for the practice Mac that runs. Exits with 0 only when all went well.
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'
import { sitDown } from '../practice/person.ts'
import { createPracticePhone } from '../practice/phone/phone.ts'
import { wordingOf } from '../practice/phone/wording.ts'
import type { PhoneEvent } from '../src/main/phone/phone-event.ts'
import { practiceFolder } from './practice.ts'
import { giveUp } from './prepare.ts'

const USAGE = `Usage: npm run phone -- pair CODE         takes the code of "Pair your phone" in Jarn's settings
       npm run phone -- ask TEXT          runs an ask; Ctrl+C stops it
       npm run phone -- watch             shows the screen for 30 seconds
       npm run phone -- agents            lists the coding agents
       npm run phone -- reply ID TEXT     writes to one of them`
const WAIT_MS = 30_000
const POLL_MS = 50

const [command = '', ...words] = process.argv.slice(2)
if (!['pair', 'ask', 'watch', 'agents', 'reply'].includes(command)) giveUp(USAGE)
const text = words.join(' ')
if (!text && ['pair', 'ask', 'reply'].includes(command)) giveUp(USAGE)

/**
 * The running practice Mac is needed only to learn which account it signed in. The phone then
 * works on its own connection.
 */
const person = (await sitDown(practiceFolder)) ?? giveUp('No practice Mac runs: "npm start" starts it.')
const account = (await person.call('practiceAccount')) ?? giveUp('This practice Mac signed nobody in.')
person.close()

/**
 * The pairing outlives the process in this file. It is undefined until the first `pair`, and the
 * other commands stop further down without it.
 */
const kept = join(practiceFolder, 'phone.json')
const phone = await createPracticePhone({
  account,
  pairing: existsSync(kept) ? JSON.parse(readFileSync(kept, 'utf8')) : undefined,
  onEvent(event) {
    const said = wordingOf(event, resolve('pictures'))
    if (said) console.log(said)
  },
}).catch((error) => giveUp(error.message))

/** Resolves once the phone has received this, or gives up. */
async function until(type: string, reason: string, waitMs = WAIT_MS): Promise<void> {
  // Looks before it sleeps, so an event that has already come returns at once. A rejected pairing
  // ends the process with 1 and doesn't wait for the time to run out.
  for (const end = Date.now() + waitMs; !phone.last(type); await sleep(POLL_MS)) {
    if (phone.last('pair.reject')) process.exit(1)
    if (Date.now() > end) giveUp(reason)
  }
}

async function ask(): Promise<number> {
  const terminal = createInterface({ input: process.stdin, output: process.stdout })
  // Ctrl+C only asks the computer to stop. The loop below goes on until the `run.end` of this run
  // arrives.
  terminal.on('SIGINT', () => phone.send({ type: 'run.cancel' }))
  // Keeps the lines that come before the question.
  const replies = terminal[Symbol.asyncIterator]()
  // The ends of earlier runs may still arrive.
  const earlier = phone.events.length
  phone.send({ type: 'user.message', text })
  // The title need only be the start of the text: "Find my notes" matches a run called "Find my".
  // Runs begun by others are thus passed over.
  const isOwn = ({ type, title }: PhoneEvent) => type === 'run.start' && text.startsWith(String(title))
  // Searched anew at each call, because the start arrives some time after the message was sent.
  const run = () => phone.events.slice(earlier).findLast(isOwn)
  const end = () => phone.events.find(({ type, runId }) => type === 'run.end' && runId === run()?.runId)
  let answered: unknown
  while (!end()) {
    const question = phone.last('question')
    // Before the run has started both ids can be undefined and count as equal. The second test
    // then keeps a missing question from being asked, as `answered` is undefined too. Later it
    // keeps one question from being printed at every poll.
    if (question?.runId === run()?.runId && question?.id !== answered) {
      answered = question?.id
      // The user may also answer at the computer, which ends the run.
      console.log('Your answer:')
      // Not awaited, so that the loop still notices the end of the run while nobody types.
      void replies.next().then(({ value: reply = '', done: hasEnded }) => {
        if (hasEnded) {
          console.log('Nobody can answer here, so the ask is stopped.')
          return phone.send({ type: 'run.cancel' })
        }
        // A single digit counts the options from one, so "2" sends `optionId` 1. Anything else,
        // such as "12" or "yes", goes as text.
        const choice = /^\d$/.test(reply) ? { optionId: Number(reply) - 1 } : { text: reply }
        phone.send({ type: 'user.answer', questionId: question?.id, ...choice })
      })
    }
    await sleep(POLL_MS)
  }
  terminal.close()
  return end()?.status === 'done' ? 0 : 1
}

if (command === 'pair') {
  const pairing = await phone.pair(text).catch((error) => giveUp(error.message))
  // Later commands read this file. A newly created one can be read and written by its owner alone.
  writeFileSync(kept, JSON.stringify(pairing), { mode: 0o600 })
  console.log('Now choose "Allow" on the practice Mac.')
} else if (!existsSync(kept)) giveUp(`Pair the phone first.\n${USAGE}`)
phone.connect()
// Pairing waits for a person to choose "Allow", so it gets 10 × 30 seconds, which is five minutes.
// The other commands get 30 seconds.
await until('pair.ack', 'The computer does not answer.', command === 'pair' ? 10 * WAIT_MS : WAIT_MS)

let code = 0
if (command === 'ask') code = await ask()
else if (command === 'watch') {
  phone.send({ type: 'live.start', display: 'auto' })
  await sleep(WAIT_MS)
} else if (command === 'agents') {
  phone.send({ type: 'agents.watch' })
  await until('agents.list', 'No list came.')
} else if (command === 'reply') {
  // The first word is the session and the rest the message: `reply 7 try again` sends "try again"
  // to session "7".
  phone.send({ type: 'agents.reply', sessionId: words[0], text: words.slice(1).join(' ') })
  await until('agents.sent', 'No answer came.')
  if (!phone.last('agents.sent')?.ok) code = 1
}
// Awaited, because `process.exit` drops whatever is still pending.
await phone.disconnect({ goodbye: true })
process.exit(code)
