/*
 * Drives a running Jarn through a folder whose permission is still undecided, and through a
 * project whose build fails. The setup grants the other permissions, signs in and writes the shop
 * project. The helper for shop scripts the model so that one ask runs one step of the projects
 * tool, then takes that step's output from the action log. The shop test depends on its order,
 * because each step starts from the files that the one before left.
 */
import { existsSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { projectRoot } from '../scripts/prepare.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { createRepository, writeFiles } from '../src/main/desktop/toolchain/git/git.testing.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const inShop = (...path: string[]) => join(jarn.home, 'code', 'shop', ...path)
/**
 * The setup writes no src/cart.js, so this import is what breaks the build.
 */
const MAIN = `import { addToCart } from './cart.js'\naddToCart('tea')\n`

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  // Leaving this one undecided makes the first ask about diary bring up the system's question.
  await jarn.person.call('setPermission', { permission: 'documents', word: 'not-determined' })
  await jarn.signIn()
  writeFiles(inShop(), {
    'package.json': JSON.stringify({
      type: 'module',
      scripts: { build: 'vite build' },
      devDependencies: { vite: '8' },
    }),
    'index.html': '<script type="module" src="/src/main.js"></script>',
    'src/main.js': MAIN,
  })
  // The link lets the build script find vite without an installation in the shop folder.
  symlinkSync(join(projectRoot, 'node_modules'), inShop('node_modules'))
})

/** Asks with one step of the projects tool, and returns what the planner is told. A change gets a yes. */
async function ask(said: string, action: string, input: object = {}): Promise<string> {
  // The reset below would otherwise take the queued replies from an ask that is still working.
  await soon(() => jarn.run('island.html', `!document.querySelector('.notch[data-mode=working]')`)).toBe(true)
  // The search for a name ends after less than a second, so the project is named by its path.
  const step = wireStep({
    id: 'act',
    tool: 'projects',
    action,
    target: inShop(),
    input: JSON.stringify(input),
  })
  // With 'continue' the planner is asked again after the step, which is why a second reply is
  // queued below.
  const plan = wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: [step],
    next: 'continue',
  })
  jarn.model.reset()
  jarn.model.queue({ json: plan }, answerWith('That is all.'))
  await jarn.ask(said)
  // The debug action brings no card, so waiting for its button would fail.
  if (action !== 'debug') await jarn.press('1 Do it', 'island.html')
  await jarn.untilEnded(said)
  const [result] = entriesOf(loggedAsk(jarn.userData, said), 'step').map((entry) => entry.result)
  return result?.out ?? ''
}

it('asks for a guarded folder in one line, goes on without it, and reads it once it is allowed', async () => {
  const { git } = createRepository(join(jarn.home, 'Documents'), 'diary', { 'a.txt': '' })
  // This gives diary a latest message that differs from the "Start" expected of garden, so the two
  // answers cannot be confused.
  git('commit', '-q', '--allow-empty', '-m', 'Describe the trip')
  createRepository(join(jarn.home, 'code'), 'garden', { 'a.txt': '' })
  await jarn.askUntil("What's the latest commit in diary?", 'I need access to your Documents folder.')
  // The system's question is still open.
  await jarn.askUntil("What's the latest commit in garden?", '"Start"')
  await jarn.press('Allow', '.alert')
  await jarn.askUntil("What's the latest commit in diary?", '"Describe the trip"')
})

it('names the import that breaks a build, repairs it, and undoes that until the user has edited a file', async () => {
  const why = await ask("Why doesn't shop build?", 'debug', { symptom: 'build-fail' })
  expect(why).toContain('src/main.js imports ./cart.js, but that file does not exist')
  expect(why).toContain("1: import { addToCart } from './cart.js'")

  expect(await ask('Fix that', 'fix_import')).toContain('added the missing file src/cart.js')
  // The debug step left no finished build, so this file shows that the build was run again after
  // the repair and succeeded.
  expect(existsSync(inShop('dist/index.html'))).toBe(true)
  expect(await ask('Undo it', 'undo_fix')).toContain('Restored: src/cart.js')
  expect(existsSync(inShop('src/cart.js'))).toBe(false)

  await ask('Fix it again', 'fix_import')
  // The repaired file now holds the user's own text. Undoing the repair would delete it, so the
  // undo must be declined and the file must stay.
  writeFiles(inShop(), { 'src/cart.js': 'export const addToCart = () => {}\n' })
  expect(await ask('Undo that too', 'undo_fix')).toContain('has changed since')
  expect(existsSync(inShop('src/cart.js'))).toBe(true)
})
