import { beforeAll, expect, it } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ german: true })
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

const { onScreen } = jarn
const isOpen = (app: string) => onScreen<boolean>(`!!document.querySelector('.window[data-app=${app}]')`)

function plan(...steps: (Partial<WireStep> & Pick<WireStep, 'tool'>)[]): void {
  jarn.model.queue({
    json: wirePlan({
      interpretation: emptyInterpretation('do', 'result'),
      steps: steps.map((step, at) => wireStep({ id: `s${at + 1}`, ...step })),
    }),
  })
}

/** Asks, and returns the states of the steps. */
async function statesOf(said: string) {
  await jarn.ask(said)
  await jarn.untilEnded(said)
  return entriesOf(loggedAsk(jarn.userData, said), 'step').map(({ result }) => result.state)
}

it.each([
  ['Notes', 'Notizen', '.notes textarea'],
  ['Chat', 'Parley', '.chat form input'],
])(
  'opens %s, which the system calls "%s", types into it and quits it, by both names',
  async (app, shown, field) => {
    for (const name of [app, shown]) {
      expect(await statesOf(`open ${app}${name === app ? '' : ' again'}`)).toEqual(['verified'])
      expect(await onScreen(`document.querySelector('.menu-titles > :nth-child(2)').textContent`)).toBe(shown)

      plan(
        { tool: 'open', target: name },
        { tool: 'computer', target: name, input: '{"do":[{"type":"milk"}]}', effect: 'change' },
      )
      expect(await statesOf(`open ${name}, then type milk into ${name}`)).toEqual(['verified', 'verified'])
      expect(await onScreen(`document.querySelector('${field}').value`)).toContain('milk')

      plan({ tool: 'open', target: name, input: '{"close":"quit"}', effect: 'change' })
      await jarn.ask(`quit ${name}`)
      if (app === 'Notes') {
        await soon(jarn.island).toContain(`${name} has unsaved changes. Save them?`)
        await jarn.press('1 Save', 'island.html')
      }
      await soon(() => isOpen(app)).toBe(false)
      await soon(jarn.island).toContain(`Quit ${name}.`)
    }
  },
)

it('opens Notes in its place with a workspace', async () => {
  const place = () =>
    onScreen(
      `(({ x, y, width, height } = {}) => [x, y, width, height])(document.querySelector('.window[data-app=Notes]')?.getBoundingClientRect())`,
    )
  await statesOf('open Notes once more')
  await soon(() => isOpen('Notes')).toBe(true)
  const saved = await place()
  expect(await jarn.run('index.html', `jarn.workspacesSave('garden')`)).toMatchObject({ ok: true })
  await jarn.press('Notizen', '#dock')
  await jarn.person.call('pressKeys', { keys: 'cmd+q' })
  await soon(() => isOpen('Notes')).toBe(false)

  await jarn.ask('Open my garden workspace')
  await soon(jarn.island).toContain('Your garden workspace is back')
  await soon(place).toEqual(saved)
})

it('neither sends nor keeps a picture of a private window', async () => {
  let asks = 0
  async function sendsPicture() {
    const said = `How tall is the tower in the next village, part ${++asks}?`
    plan({ tool: 'answer', text: 'Forty metres.' })
    expect(await statesOf(said)).toEqual(['verified'])
    const { body } = jarn.model.requests('plan').find(({ ask }) => ask === said)!
    return JSON.stringify(body).includes('image/jpeg')
  }
  await jarn.person.call('openApp', { name: 'Browser' })
  // A picture that takes long is left out.
  await soon(sendsPicture).toBe(true)

  const keepHistory = () =>
    jarn.run<{ entries: number }>('island.html', 'jarn.screenTimeline.configure({ enabled: true })')
  await keepHistory()
  await jarn.press('Browser', '#dock')
  await jarn.person.call('pressKeys', { keys: 'cmd+shift+n' })
  await soon(() => onScreen(`!!document.querySelector('.active .private')`)).toBe(true)
  expect(await sendsPicture()).toBe(false)
  await soon(jarn.log).toContain('a private browsing window')
  expect((await keepHistory()).entries).toBe(0)
})
