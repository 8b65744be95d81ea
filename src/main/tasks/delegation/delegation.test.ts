/*
 * Checks the text rules that prepare delegated work: which folder is copied, how the goal names
 * its files, which coding agent is meant, where the result goes and whether the job must wait for
 * a yes. Most cases are tables of a user's sentence and the expected outcome, so a changed pattern
 * shows at once which wording it breaks. The folder tests work on real temporary folders, with a
 * git call that fails.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { delegateDeliver } from './delegate-delivery.ts'
import { delegateHold } from './delegate-hold.ts'
import { delegateFollowup } from './follow-up.ts'
import { goalPaths } from './goal-paths.ts'
import { namedCodingAgent } from './named-coding-agent.ts'
import { bestChild, narrowScope } from './narrow-scope.ts'

// The last row guards the end of a match: "shop-old" begins with the scope's path but is another
// folder, so it stays as written. In the third row the full stop ends the sentence and must
// survive.
it.each([
  ['Fix ~/code/shop/src/cart.ts.', 'Fix src/cart.ts.'],
  ['Look in /home/ada/code/shop/ and test it', 'Look in your project folder and test it'],
  ['Mend /home/ada/code/shop.', 'Mend your project folder.'],
  ['Find the cart in ~/code', 'Find the cart in the copied part of code'],
  ['Compare it with /home/ada/code/shop-old/a.ts', 'Compare it with /home/ada/code/shop-old/a.ts'],
])('names the files of %j as the worker sees them', (goal, expected) => {
  const places = { scope: '/home/ada/code/shop', parent: '/home/ada/code', home: '/home/ada' }
  expect(goalPaths(goal, places)).toBe(expected)
})

// The score is the share of the folder's words that were hit plus their number. For "web shop",
// "web-shop" gets 2/2 + 2 = 3 and "shop" 1/1 + 1 = 2; for "the shop" alone they get 1.5 and 2.
it.each([
  ['fix the web shop', 'web-shop'],
  ['fix the shop', 'shop'],
  ['the tax papers for Anna', 'tax'],
  ['do something else', undefined],
])('takes in "%s" the folder %j', (said, folder) => {
  expect(bestChild(['shop', 'web-shop', 'old_tax_2019', 'tax', 'Photos'], said)).toBe(folder)
})

// A refusal counts only right before the agent's name, so "not available use Codex" still chooses
// Codex. An "and" excludes an agent only after another agent's name, which tells the comparison
// from "open the repo and Codex can fix it".
it.each([
  ['fix the login with Codex', 'Codex'],
  ['use Codex for it, not Claude Code', 'Codex'],
  ["fix the login, but don't use Codex", undefined],
  ['if Claude is not available use Codex', 'Codex'],
  ['open the repo and Codex can fix it', 'Codex'],
  ['write a report that compares Claude Code and Codex', undefined],
  ['run Claude Code in the background', undefined],
])('gives the work of %j to %s', (said, agent) => {
  expect(namedCodingAgent(said)).toBe(agent)
})

/**
 * The rejection makes the git file count undefined, so the folder's files are walked against a
 * copy budget instead.
 */
const noRepository = async () => Promise.reject(new Error('not a git repository'))

it('counts no packages when it looks whether a folder can be copied', async () => {
  const folder = tempFolder()
  mkdirSync(join(folder, 'node_modules'))
  writeFileSync(join(folder, 'a.txt'), '')
  // "x" names no subfolder, so getting the folder back proves that it fitted at the first check.
  expect(await narrowScope(noRepository, folder, 'x', () => false)).toBe(folder)
})

it('takes the part that the words name of a folder with too many files for a copy', async () => {
  const folder = tempFolder()
  for (const name of ['Photos', 'tax']) mkdirSync(join(folder, name))
  // These files use up the copy budget of the parent, which forces the search one level down,
  // where the empty "tax" fits.
  for (let at = 0; at < 10_000; at++) writeFileSync(join(folder, 'Photos', `${at}`), '')
  const scopeOf = (said: string) => narrowScope(noRepository, folder, said, () => false)
  expect(await scopeOf('Summarise the tax papers')).toBe(join(folder, 'tax'))
  // No subfolder is named here, and guessing one would copy the wrong part, so the result is
  // undefined.
  expect(await scopeOf('Summarise all of it')).toBeUndefined()
})

it('asks to paste a draft only into an application', () => {
  expect(delegateFollowup({ kind: 'app', app: 'Notes', display: 'Notes' }, '/t/draft.md')).toMatch(
    /^Paste the finished draft at \/t\/draft\.md into a new page in my Notes app: /,
  )
  // For a service the worker writes the result itself with the connected tools, so nothing is left
  // to paste.
  expect(
    delegateFollowup({ kind: 'service', service: 'notion', display: 'Notion' }, '/t/draft.md'),
  ).toBeNull()
})

it.each([
  ['Dropbox', { kind: 'app', app: 'Dropbox' }],
  ['my Box', { kind: 'service', service: 'box' }],
])('delivers to %s and to no service whose name is only a part of it', (display, place) => {
  // The service is writable, so in the "my Box" row it wins although the destination's kind is
  // "app".
  const services = [{ id: 'box', name: 'Box', write: true }]
  const destination = { kind: 'app', id: display, display, from: 'user' } as const
  expect(delegateDeliver(destination, services, '')).toMatchObject(place)
})

/**
 * The policy agrees to everything, so each hold in the table below comes from the user's wording
 * alone.
 */
const allow = () => ({ verdict: 'allow', reason: '', command: '' }) as const
// Harmless phrases are cut out before the risk is judged: "order them by price" goes, "book it"
// stays. The cut is refused when others receive the mail too ("me and Ben") or when "and do it"
// follows. The last row passes because a reading mode meets "change nothing".
it.each([
  ['Find a hotel in Rome and book it', 'do', 'spends money'],
  ['Write the release notes, then publish the package', 'do', 'publishes something'],
  ['Compare three hotels, order them by price and send me the list', 'do', undefined],
  ['Fix the cart and delete the old files', 'do', undefined],
  ['Write a summary of the repo and email it to me', 'do', undefined],
  ['Write a summary and email me and Ben the result', 'do', 'sends something to others'],
  ['Write a summary and email it to me, Ben and Anna', 'do', 'sends something to others'],
  ['Find out how much we pay for hosting', 'do', undefined],
  ['Find out what I owe Ben and pay him', 'do', 'spends money'],
  ['Fix the crash when I submit the form', 'do', undefined],
  ['When we finish, email the team', 'do', 'sends something to others'],
  ['Research the best laptop to buy', 'do', undefined],
  ['Build a page to book a table', 'do', undefined],
  ['Write a script to send the newsletter and run it', 'do', 'sends something to others'],
  ['Figure out how to publish the package and do it', 'do', 'publishes something'],
  ['Read how we send invoices, but change nothing', 'research', undefined],
] as const)('holds "%s" with the mode "%s" because it %s', (said, mode, why) => {
  expect(delegateHold({ said, brief: said, mode, classifyText: allow })).toBe(why)
})

it('holds a job whose brief names a command that needs a yes', () => {
  // Both the verdict and the "command" match are needed for a hold. "Do it" carries no risk by
  // itself, so the reason must come from the brief.
  const classifyText = () =>
    ({ verdict: 'ask', reason: 'publishes a package', command: 'npm publish', matched: 'command' }) as const
  expect(delegateHold({ said: 'Do it', brief: 'Run npm publish', classifyText })).toBe('publishes a package')
})
