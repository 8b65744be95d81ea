/*
 * Checks what Jarn gathers about the user's world and passes on to the planner. The model's
 * replies are queued by the tests, so the checks read the requests that it received. The tests run
 * in order on one Jarn: the first fills the home folder before signing in, the second teaches an
 * alias and a path and looks for them from another account, and the third returns to the first
 * account and wipes its memory.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { visitInChromium } from '../src/main/world/history/real-history.testing.ts'
import { makeRepo, writeTranscript } from '../src/main/world/world.testing.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { memoryOf } from './memory.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const memory = memoryOf(jarn)
const REPO = 'repo:acme/teashop'
const PAGE = 'http://wiki.example.com/regatta'

const worldNames = () => jarn.run<string[]>('index.html', 'jarn.worldNames()')

/** Resolves to the text of the planner's first request for the ask. */
async function plannerSees(said: string, ...replies: { json: object }[]): Promise<string> {
  // An ask that takes several rounds needs one reply for each, in order. Without any, a plain
  // answer ends the ask in one round.
  jarn.model.queue(...(replies.length > 0 ? replies : [answerWith('Noted.')]))
  await memory.ask(said)
  // The first match is the request from before any search result came back. Each ask needs wording
  // of its own, or an earlier request would be found.
  return jarn.model.requests().find(({ kind, ask }) => kind === 'plan' && ask === said)!.text
}

/**
 * With "continue", the planner is called again after the search, so another reply must be queued
 * behind this one.
 */
const searchFor = (text: string) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('answer', 'answer'),
    steps: [wireStep({ id: 'find', tool: 'world_search', text })],
    next: 'continue',
  }),
})

async function switchTo(email: string): Promise<void> {
  await jarn.run(
    'index.html',
    `jarn.signOut().then(() => jarn.signInWithPassword('${email}', 'a good secret'))`,
  )
  // The repository lies in the home folder, which both accounts share, so this wait works for
  // either.
  await soon(worldNames).toContain('teashop')
}

it("gives the planner a repository, its work thread and a visited page from the user's home folder", async () => {
  // The plan has one ticked and one open item, which the planner should see as "1 open of 2".
  const folder = makeRepo(
    join(jarn.home, 'code/teashop'),
    'git@github.com:acme/teashop.git',
    'Add the basket page',
    {
      'README.md': '# Oolong by mail\n',
      'PLAN.md': '- [x] Basket\n- [ ] Gift cards\n',
    },
  )
  // Belongs to the same folder, so its title and last prompt are expected on one line with the
  // commit message.
  writeTranscript(jarn.home, folder, 's1', [{ aiTitle: 'Checkout flow', lastPrompt: 'now round the totals' }])
  const profiles = join(jarn.home, 'Library/Application Support/Browser')
  mkdirSync(profiles, { recursive: true })
  await visitInChromium(profiles, {
    [PAGE]: 'Regatta timetable',
    'http://wiki.example.com/reset/8f3kq92m': 'Regatta timetable access',
    ...Object.fromEntries(['a', 'b', 'c'].map((name) => [`${PAGE}?day=${name}`, ''])),
  })
  await jarn.signIn()
  await soon(worldNames).toEqual(expect.arrayContaining(['teashop', 'Example']))

  await plannerSees('Find my oolong project', searchFor('oolong'), answerWith('It is the tea shop.'))
  // The search result arrives with the second request, so the last one is read here and not the
  // one that plannerSees returns.
  expect(jarn.model.requests().findLast(({ kind }) => kind === 'plan')?.text).toContain(
    'title=Oolong by mail',
  )

  const request = await jarn.untilPlannedWith(
    [
      `[${REPO}] name=teashop, path=${folder}`,
      `"url":"${PAGE}","title":"Regatta timetable"`,
      'Example wiki.example.com/regatta',
      /Checkout flow .*Add the basket page.*1 open of 2.*now round the totals/,
    ],
    (attempt) => `Compare the regatta timetable with my checkout work, part ${attempt}`,
  )
  // This page was visited too, and its title also fits the ask, but the last part of its address
  // must not reach the planner.
  expect(request).not.toContain('8f3kq92m')
})

it('learns an alias and a working path, and hides them from a second account', async () => {
  await plannerSees('Tell me about my little kettle')
  const { json } = answerWith('It is the tea shop.')
  // Ties the phrase from the ask before to the repository, which is how the alias is learned.
  const referents = [{ phrase: 'little kettle', id: REPO, from: 'thread', confidence: 'sure' }]
  await plannerSees('I mean the teashop one', {
    json: { ...json, interpretation: { ...json.interpretation, referents } },
  })
  // This one verified run is what "verified 1x" counts below.
  expect(await memory.ask('open Notes')).toMatchObject({ state: 'verified' })
  await jarn.untilPlannedWith(
    ['aliases=little kettle', 'PRIOR WORKING PATH (Notes, verified 1x): open Notes'],
    (attempt) => `Describe how to open Notes, part ${attempt}`,
  )

  await jarn.run(
    'index.html',
    `jarn.signOut().then(() => jarn.signUpWithPassword('bob@example.com', 'a good secret'))`,
  )
  for (const { link } of await jarn.service.mail()) await fetch(link)
  await switchTo('bob@example.com')
  // Waiting for bob's own line shows that the request describes his account, which gives the
  // absences below their meaning.
  const other = await jarn.untilPlannedWith(
    ['[self:me] email=bob@example.com'],
    (attempt) => `Explain how to open Notes, part ${attempt}`,
  )
  expect(other).not.toMatch(/aliases=|PRIOR WORKING PATH|ada@example.com/)
})

it('keeps them for the first account until its memory is wiped', async () => {
  await switchTo('ada@example.com')
  // The s flag lets the two stand on different lines. Both must be back first, or their absence
  // after the wipe would prove nothing.
  await jarn.untilPlannedWith(
    [/aliases=little kettle.*PRIOR WORKING PATH/s],
    (attempt) => `Show how to open Notes, part ${attempt}`,
  )
  expect(await memory.write({ purge: true })).toBe(true)
  // The repository is read from disk and not learned, so it is still expected after the wipe.
  const request = await jarn.untilPlannedWith(
    [`[${REPO}]`],
    (attempt) => `Say how to open Notes, part ${attempt}`,
  )
  expect(request).not.toMatch(/aliases=|PRIOR WORKING PATH/)
})
