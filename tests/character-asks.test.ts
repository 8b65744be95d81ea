/*
 * Drives the whole app through asks that get interrupted, redirected or handed to another user,
 * and checks what the island shows and what the planner receives. A scripted model answers from a
 * queue, so a test queues its replies before it sends the words that use them up. One signed-in
 * app serves the tests in turn, and its conversation carries over from one test to the next. The
 * last test therefore comes last: it signs the first account out and leaves another one signed in.
 * State is read from three places: the island's text, the model's recorded requests and the log of
 * each ask.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { untilPainted } from '../practice/person.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
beforeAll(() => jarn.signIn())

/**
 * Only requests of the planning kind, so `.at(-1)` gives the newest plan request whatever else has
 * called the model.
 */
const plannerRequests = () => jarn.model.requests('plan')
const islandMode = () => jarn.run('island.html', `document.querySelector('.notch')?.dataset.mode`)
/**
 * Gives undefined until the log has an end entry for these words, so a polled check can wait for
 * the ask to finish.
 */
const endOf = (said: string) => loggedAsk(jarn.userData, said).find(({ t }) => t === 'end')

async function askAndSeeAnswer(said: string, answer: string): Promise<void> {
  jarn.model.queue(answerWith(answer))
  await jarn.ask(said)
  await soon(jarn.island).toContain(answer)
  // The answer is shown a moment before the ask ends, and until then the next words would go to it.
  await jarn.untilEnded(said)
}

/** Starts an ask whose plan is held back until the returned function is called. */
async function startSlowAsk(said: string, answer: string): Promise<() => void> {
  // The promise keeps the model's reply back for as long as the test likes. The function returns
  // only after the planner has received these words and the island says it is working, so a Stop,
  // a steer or a crash that follows surely meets a running ask and not one that has yet to begin.
  const held = Promise.withResolvers<void>()
  jarn.model.queue({ ...answerWith(answer), holdUntil: held.promise })
  await jarn.ask(said)
  await soon(() => plannerRequests().at(-1)?.ask).toBe(said)
  await soon(islandMode).toBe('working')
  return held.resolve
}

it("asks the planner's question on the island, and sends the picked choice as the next ask", async () => {
  const question = { question: 'Which Springfield do you mean?', options: ['Illinois', 'Oregon'] }
  // Two replies for two asks: the first plan only asks the question, and the second reply is used
  // up by the ask that the picked choice starts.
  jarn.model.queue(
    { json: wirePlan({ interpretation: emptyInterpretation('clarify', 'answer'), ask: question }) },
    answerWith('About 62,000 people live there.'),
  )
  await jarn.ask('How many people live in Springfield?')
  await soon(jarn.island).toContain(question.question)
  // A button is labelled with its number and its option, so the second of the two options is "2
  // Oregon", while the ask it sends is plain "Oregon".
  await jarn.press('2 Oregon', 'island.html')
  await soon(jarn.island).toContain('About 62,000 people live there.')
  // "Oregon" means little by itself. The planner's text must also hold the question that it
  // answers.
  expect(plannerRequests().at(-1)).toMatchObject({
    ask: 'Oregon',
    text: expect.stringContaining(question.question),
  })
})

it('clears the island on Stop, shows nothing of that ask later, and takes the next ask', async () => {
  const said = 'Why is the sky blue?'
  const release = await startSlowAsk(said, 'Because of scattering.')
  await jarn.press('Stop', 'island.html')
  // The ask has to be logged as stopped before the reply is let go. Released earlier, the answer
  // could arrive while the ask still runs and would be shown rightly.
  await soon(() => endOf(said)).toMatchObject({ status: 'stopped' })
  release()
  await soon(islandMode).toBe('panel')
  await soon(jarn.island).not.toMatch(/sky|scattering/)
  await askAndSeeAnswer('Who wrote Emma?', 'Jane Austen wrote Emma.')
  // Looks again after a whole further ask, in case the late answer turns up beside the new one.
  expect(await jarn.island()).not.toContain('scattering')
})

it('restarts a running ask with a steer, and shows only the steered answer', async () => {
  const release = await startSlowAsk('Describe a lighthouse', 'A long description.')
  // The first reply is already taken and held, so this one goes to the restarted ask. The steered
  // answer can appear while the old one is still waiting, and only then is the old one released.
  jarn.model.queue(answerWith('A tower with a lamp.'))
  await jarn.ask('actually make it shorter', { steered: true })
  await soon(jarn.island).toContain('A tower with a lamp.')
  release()
  // The `s` flag lets the dot cross line breaks. The restarted plan has to carry the first words
  // and then the steer, in that order.
  expect(plannerRequests().at(-1)?.text).toMatch(/Describe a lighthouse.*actually make it shorter/s)
  await soon(() => endOf('Describe a lighthouse')).toMatchObject({ status: 'stopped' })
  // The first answer was being streamed, and its line may still be fading out.
  await soon(jarn.island).not.toContain('A long description.')
})

it("clears the island and takes the next ask after the character's page was killed during an ask", async () => {
  const said = 'How deep is the ocean?'
  const release = await startSlowAsk(said, 'Very deep.')
  // Kills the page of the character and not the island's page, so the island has to learn from
  // outside that its ask is over.
  await jarn.person.call('crashPage', { page: 'index.html' })
  await soon(() => endOf(said)).toMatchObject({ status: 'stopped' })
  release()
  // The killed page must be back on the screen before the next ask, which would otherwise meet a
  // page that is still loading.
  await untilPainted(jarn.person, 'index.html')
  await soon(islandMode).not.toBe('working')
  await askAndSeeAnswer('Who wrote Ulysses?', 'James Joyce wrote Ulysses.')
})

it("ends a card unanswered when the character's page is killed, and takes no later yes for it", async () => {
  const said = 'Delete the old draft'
  const draft = join(jarn.home, 'Documents/Drafts/old.txt')
  mkdirSync(dirname(draft), { recursive: true })
  writeFileSync(draft, 'Chapter one')
  // The effect "delete" on a real file is what brings up the confirmation card, so the draft is
  // written to disk beforehand.
  const trash = wireStep({ id: 'trash', tool: 'files', action: 'trash', target: draft, effect: 'delete' })
  jarn.model.queue({
    json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps: [trash] }),
  })
  await jarn.ask(said)
  await soon(jarn.island).toContain('Want me to move this to the Trash?')

  await jarn.person.call('crashPage', { page: 'index.html' })
  await soon(() => endOf(said)).toMatchObject({ status: 'stopped' })
  await untilPainted(jarn.person, 'index.html')
  await soon(jarn.island).not.toContain('Want me to move')
  // With the card gone, "Yes" is an ordinary ask that the planner answers. The file check after it
  // shows that the word did not set off the old step.
  await askAndSeeAnswer('Yes', 'Nothing is waiting for a yes.')
  expect(existsSync(draft)).toBe(true)
})

it("neither shows nor sends the first account's conversation or attachments after somebody else has signed in", async () => {
  await askAndSeeAnswer('Where is my spare key?', 'It is under the zinnia pot.')
  await jarn.untilPlannedWith(['spare key'], (attempt) => `Was it safe there ${attempt} days ago?`)

  const path = join(jarn.folder, 'zinnia.txt')
  writeFileSync(path, 'The spare key opens the shed too.')
  // Not awaited here: the call settles only after the dialog that it opens has been filled in and
  // confirmed by the next two steps.
  const picked = jarn.run('island.html', 'jarn.attachFiles()')
  await jarn.fill('Paths', '[role=alertdialog]', path)
  await jarn.press('Attach', '[role=alertdialog]')
  expect(await picked).toHaveLength(1)

  // Pasted into the page's code as the two arguments of both the sign-up and the sign-in call, so
  // the two cannot differ.
  const credentials = `'bob@example.com', 'another good secret'`
  await jarn.run('index.html', 'jarn.signOut()')
  await jarn.run('index.html', `jarn.signUpWithPassword(${credentials})`)
  // Opens the link from the sign-up mail, which comes between signing up and signing in.
  await fetch((await jarn.service.mail()).find(({ recipient }) => recipient === 'bob@example.com')!.link)
  await jarn.run('index.html', `jarn.signInWithPassword(${credentials})`)
  await jarn.summon()
  await soon(jarn.island).not.toContain('zinnia')

  await askAndSeeAnswer('What did I just ask?', 'Nothing so far.')
  // Searches the whole request body, not just its text field. Both words occur in the first
  // account's talk as well as in its attachment, so a leak of either one would match.
  expect(JSON.stringify(plannerRequests().at(-1)?.body)).not.toMatch(/spare key|zinnia/)
})
