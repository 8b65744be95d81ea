/*
 * Sends asks through a whole running Jarn and checks them from three sides: the text in the
 * island, the requests that reach the scripted model, and the log that each ask leaves. A test
 * queues the model's reply first, then asks, then polls until the island and the log agree. One
 * signed-in Jarn serves all tests, so they depend on their order: the conversation carries over,
 * and one test looks for an answer that an earlier one received. After a failure, askAndSeeAnswer
 * also proves that the next ask works again.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import type { QueuedReply } from '../practice/model/replies.ts'
import { type EntryKind, entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { PLANNER_DEADLINE_MS } from '../src/main/agent/loop/planner/planner.ts'
import { wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { LINES } from '../src/shared/loop/wording/lines.ts'
import { answerWith, loggedAsk, traceProcesses } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
beforeAll(() => jarn.signIn())

/**
 * Reads the log anew at each call, so it can be polled. An ask is found by its words, which is why
 * the tests do not reuse a question.
 */
const logged = <Kind extends EntryKind>(said: string, kind: Kind) =>
  entriesOf(loggedAsk(jarn.userData, said), kind)
/**
 * Undefined until the ask has an end entry, so a running ask does not match any status.
 */
const statusOf = (said: string) => logged(said, 'end')[0]?.status

async function askAndSeeAnswer(said: string, answer: string): Promise<void> {
  // Clears what earlier tests left behind. Otherwise this ask could take one of the twenty bad
  // replies queued further down, in place of its own answer.
  jarn.model.reset()
  jarn.model.queue(answerWith(answer))
  await jarn.ask(said)
  await soon(jarn.island).toContain(answer)
  // The answer can be on the screen before the end entry is in the log, so each is waited for.
  await soon(() => statusOf(said)).toBe('done')
}

it('plans without the windows when their first read hangs', async () => {
  await jarn.person.call('breakHelper', { command: 'listwindows', how: 'hang' })
  // Runs also when the test fails, because the later tests use the same Jarn.
  onTestFinished(
    async () => void (await jarn.person.call('breakHelper', { command: 'listwindows', how: null })),
  )
  // The read starts with the typing, and on a busy machine it can give up before the ask is sent.
  let attempt = 0
  // Each try asks in new words, as the log of an earlier try would otherwise be found again.
  await soon.passes(async () => {
    const said = `Which river flows through Lima, part ${++attempt}?`
    await askAndSeeAnswer(said, `The Rímac flows through Lima, part ${attempt}.`)
    // The failed read is recorded as an input of the ask, which was planned and answered without
    // it.
    expect(logged(said, 'ask')[0]!.inputs).toContainEqual(
      expect.objectContaining({ part: 'inventory', ok: false, why: 'timeout' }),
    )
  })
})

it("shows the planner's answer to a typed question, and leaves a log and a trace of it", async () => {
  const said = 'What is the capital of Peru?'
  await askAndSeeAnswer(said, 'The capital of Peru is Lima.')
  const entries = loggedAsk(jarn.userData, said)
  // Spoken lines and artifacts are left out, so that only the order of the four stages counts,
  // wherever the other two fall between them.
  const stages = entries.map(({ t }) => t).filter((kind) => kind !== 'spoken' && kind !== 'artifact')
  expect(stages).toEqual(['ask', 'plan', 'step', 'end'])
  expect(logged(said, 'spoken').map(({ line }) => line.text)).toEqual(['The capital of Peru is Lima.'])

  // The file is written again when the page's spans arrive.
  await soon(() => traceProcesses(jarn.userData, entries[0]!.ask_id, 'ask', 'model.turn')).toEqual([1, 2])

  expect(jarn.log()).toMatch(/"ask\.start".*"ask":"[0-9a-f]{16}"/)
  // These lines must not hold the user's words. "Peru" is in both the question and the answer, so
  // finding it would show that either had got in.
  const diagnosticLines = jarn
    .log()
    .split('\n')
    .filter((line) => line.includes('[jarn-diag]'))
  expect(diagnosticLines.join()).not.toContain('Peru')
})

it("answers the island's calls for a receipt, the scope and a standing approval, and refuses bad arguments", async () => {
  const said = 'What is the capital of Chile?'
  await askAndSeeAnswer(said, 'The capital of Chile is Santiago.')
  // A rejected call comes back as its message, so a refusal can be compared like a result.
  const call = (expression: string) =>
    jarn.run('island.html', `jarn.loop.${expression}.catch((error) => error.message)`)
  const { ask_id } = logged(said, 'ask')[0]!
  // The blanks around the id do not matter: the receipt is still found.
  expect(await call(`receipt(' ${ask_id} ')`)).toMatchObject({
    said,
    status: 'done',
    steps: [{ tool: 'answer', checksPassed: 1 }],
  })
  // The same id, padded with blanks to 121 characters, finds nothing. The length must therefore
  // count before the blanks are trimmed.
  expect(await call(`receipt('${ask_id.padEnd(121)}')`)).toBeNull()
  expect(await call('stop(7)')).toBe(false)

  // The island may not make this call, and the scope read next shows that the refusal changed
  // nothing.
  expect(await call('toggleScreenSight()')).toContain('may not call')
  expect(await call('scope()')).toMatchObject({ screenSightPaused: false })

  expect(await call('grantStanding([])')).toContain('Choose a valid standing approval.')
  expect(await call(`grantStanding({ classId: 'pay', effect: 'money', maxRung: 1 })`)).toContain(
    'safety floor',
  )
  await call(`grantStanding({ classId: 'notes', effect: 'change', maxRung: 1 })`)
  // toMatchObject also compares the length of an array, so a stored grant from one of the two
  // refused calls would fail here.
  expect(JSON.parse(jarn.read('standing-approvals.json')).grants).toMatchObject([{ classId: 'notes' }])
})

it('gives the planner the earlier ask of the conversation', async () => {
  // The word "there" makes sense only with the answer about Santiago from the test before. The
  // number makes each attempt a new ask.
  const wonder = (attempt: number) => `How many people lived there ${attempt} years ago?`
  await jarn.untilPlannedWith(['The capital of Chile is Santiago.'], wonder)
})

it('gives the planner the attached files, with that ask only', async () => {
  const [text, image] = [join(jarn.folder, 'list.txt'), join(jarn.folder, 'shelf.png')]
  writeFileSync(text, 'Buy quinces')
  writeFileSync(image, await jarn.person.call('picture'), 'base64')
  // Not awaited yet: the call waits for the dialog, which the next lines fill in and confirm.
  const picked = jarn.run('island.html', 'jarn.attachFiles()')
  await jarn.fill('Paths', '[role=alertdialog]', `${text};${image}`)
  await jarn.press('Attach', '[role=alertdialog]')
  await picked
  // The messages of the latest planner request as one text, so one pattern can cover the file's
  // words and the image's type.
  const sent = () => JSON.stringify(jarn.model.requests('plan').at(-1)!.body.messages)

  await askAndSeeAnswer('What is on my list?', 'One kind of fruit.')
  expect(sent()).toMatch(/Buy quinces.*image\/png/)
  await askAndSeeAnswer('Who painted the first portrait?', 'That is not recorded.')
  // The messages may contain the earlier ask, but the files must not come along with it.
  expect(sent()).not.toMatch(/quinces|image\/png/)
})

it('fails with a closing line while the service is stopped, and answers again afterwards', async () => {
  const said = 'Who wrote the first dictionary?'
  await jarn.stopService()
  await jarn.ask(said)
  await soon(jarn.island).toContain(LINES.planner_down)
  await soon(() => statusOf(said)).toBe('failed')
  await jarn.startService()
  await askAndSeeAnswer('Who wrote the second one?', 'Nobody knows for certain.')
})

/**
 * The step waits for itself, an order that no run can meet. The JSON is well formed, so it is the
 * plan that gets refused and not the reply.
 */
const badPlan = wirePlan({
  steps: [wireStep({ id: 'a', tool: 'answer', text: 'Never shown.', after: ['a'] })],
})

it.each<[string, QueuedReply, string]>([
  ['a cut stream', { ...answerWith('Never shown.'), fault: 'cut' }, LINES.planner_down],
  ['a bad plan', { json: badPlan }, LINES.invalid_plan],
  ['a rate limit', { status: 429, retryAfterSeconds: 0 }, LINES.rate],
  ['a silent model', { fault: 'stall' }, LINES.planner_down],
])(
  'fails with a closing line when every call meets %s, and answers the next ask',
  async (fault, reply, line) => {
    const said = `What happens after ${fault}?`
    // Enough copies for retries and for the small calls beside the planner, so that no call falls
    // through to a good reply.
    jarn.model.queue(...Array<QueuedReply>(20).fill(reply))
    await jarn.ask(said)
    // The line closes by itself after a while.
    await soon(jarn.island, PLANNER_DEADLINE_MS).toContain(line)
    await soon(() => statusOf(said)).toBe('failed')
    // Nothing of the failed plan may have run, not even when its text had partly arrived before
    // the stream was cut.
    expect(logged(said, 'step')).toEqual([])
    await askAndSeeAnswer(`Are you back from ${fault}?`, `I am back from ${fault}.`)
  },
)

it('stops a running ask for a second one, and never shows its answer', async () => {
  const first = 'Why is the sky blue?'
  // Keeps the first answer back until the second ask has taken over, so the outcome does not
  // depend on timing.
  const held = Promise.withResolvers<void>()
  jarn.model.queue({ ...answerWith('Because of scattering.'), holdUntil: held.promise })
  await jarn.ask(first)
  // The first ask must have reached the model before the next answer is queued. Otherwise the test
  // would not stop an ask that is under way.
  await soon(() => jarn.model.requests('plan').filter(({ ask }) => ask === first)).toHaveLength(1)
  const firstRequest = jarn.model.requests('plan').at(-1)!

  jarn.model.queue(answerWith('Everest is the tallest.'))
  // The working island has no text field. The character's field sends its text in the same way.
  await jarn.run('island.html', `jarnIsland.submitAsk('What is the tallest mountain?')`)
  await soon(jarn.island).toContain('Everest is the tallest.')
  await soon(() => statusOf(first)).toBe('stopped')
  // Jarn has to drop the connection by itself. Only then is the held answer let go, when it can no
  // longer be wanted.
  await soon(() => firstRequest.abandoned).toBe(true)
  held.resolve()
  // One more complete ask gives a late first answer time to show up, before the checks that it did
  // not.
  await askAndSeeAnswer('And the deepest lake?', 'Baikal is the deepest.')
  expect(await jarn.island()).not.toContain('scattering')
  expect(logged(first, 'step')).toEqual([])
})

it('stops a running ask when the character page reloads', async () => {
  const said = 'How deep is the ocean?'
  // The model stays silent, so the ask is still running when the page reloads.
  jarn.model.queue({ fault: 'stall' })
  await jarn.ask(said)
  await soon(() => jarn.model.requests('plan').at(-1)?.ask).toBe(said)
  // The timer lets the script return before its page goes away, and void keeps the timer's id out
  // of the result.
  await jarn.run('index.html', 'void setTimeout(() => location.reload())')
  await soon(() => statusOf(said)).toBe('stopped')
})
