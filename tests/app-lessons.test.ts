/*
 * Checks that what Jarn learns about an app during one ask reaches the planner in later asks, also
 * after a restart. The first test follows documentation that is read after a question, the second
 * a way of acting that failed and another that worked. Both use the same Jarn, and each ends by
 * restarting it and asking again in new words, so the knowledge has to outlive the process.
 */
import { readFileSync } from 'node:fs'
import { request } from 'node:https'
import { beforeAll, it } from 'vitest'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

/**
 * Drops what the process held in memory. What the planner still gets afterwards must have been
 * stored.
 */
async function restart() {
  await jarn.quit()
  await jarn.start()
}

it('reads the documentation of a tool after the first question about it, and cites it from then on', async () => {
  const source = 'https://linear.app/docs/archive-issues'
  await jarn.ask('How do I archive an issue in Linear?')
  await soon(jarn.log).toContain('docs on the fly for Linear: 3 topics')
  await jarn.askUntil(
    'How can I archive an issue in Linear?',
    /Choose More > Archive issue\.[\s\S]*linear\.app/,
  )

  // With the site down and the process new, the source cannot come from a second reading.
  await stopDocumentation()
  await restart()
  await jarn.untilPlannedWith([source], (attempt) => `How do I archive issue ${attempt} in Linear?`)
})

/** Makes the practice documentation site fail. */
function stopDocumentation(): Promise<void> {
  // Linux shows the environment of a running process here, with NUL bytes between the entries, so
  // the digits end where the entry ends.
  const environment = readFileSync(`/proc/${jarn.running()[0]}/environ`, 'utf8')
  const port = /JARN_PRACTICE_HTTPS_PORT=(\d+)/.exec(environment)?.[1]
  const options = { port, path: '/control?down', method: 'POST', rejectUnauthorized: false }
  return new Promise((resolve, reject) => {
    // The connection goes to this machine, while the host header names the site. Without resume()
    // nobody would read the reply, 'end' would not come, and the promise would stay open.
    const call = request({ ...options, host: '127.0.0.1', headers: { host: 'linear.app' } }, (reply) =>
      reply.resume().on('end', resolve),
    )
    call.on('error', reject).end()
  })
}

it('tells the next asks in an app which way failed there and which one worked', async () => {
  await jarn.press('Notes', '#dock')
  // The text area gives up the focus as soon as it gets it, which makes the first way fail with
  // focus-lost.
  await jarn.onScreen(
    `document.querySelector('.notes textarea').addEventListener('focus', ({ target }) => target.blur())`,
  )
  const said = 'Press Note in Notes'
  const step = wireStep({ id: 'act', tool: 'computer', target: 'Notes', text: said, effect: 'change' })
  jarn.model.queue(
    { json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps: [step] }) },
    // The script's own reply, which presses the field.
    { kind: 'hands' },
    { kind: 'hands', calls: [{ name: 'ax_menu', input: { path: ['File', 'New Note'] } }] },
    { kind: 'hands', calls: [{ name: 'finish', input: { wrap_up: 'A new note is open.' } }] },
  )
  await jarn.ask(said)
  await jarn.untilEnded(said)
  const lessons = [
    'LESSONS FROM EARLIER RUNS IN Notes',
    'through accessibility on a text area failed (focus-lost).',
    'by the menu on the menu item \\"New Note\\" worked after another way failed.',
  ]
  // Waits for the file, since an ask or a restart before this could come too early for the lesson.
  await soon(() => jarn.read('app-lessons.json')).toContain('"worked"')
  await jarn.untilPlannedWith(lessons, (attempt) => `Recall canoe ${attempt} in Notes`)
  await restart()
  await jarn.untilPlannedWith(lessons, (attempt) => `Recall boat ${attempt} in Notes`)
})
