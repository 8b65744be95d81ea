/*
 * Checks that an ask which was stopped by a missing Accessibility permission is carried out after
 * the user allows it in Settings. Each test denies the permission, restarts the app, asks, follows
 * the button to Settings and switches Jarn on there. The text in the note then shows whether the
 * typing was done, and in which app.
 */
import { expect, it } from 'vitest'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

const settings = '[data-app=Settings]'
const settingsPage = () => jarn.onScreen(`document.querySelector('${settings} h1')?.textContent`)
const noteText = () => jarn.onScreen<string>(`document.querySelector('.notes textarea')?.value ?? ''`)

/**
 * The typing step names the opening step in "after", so no key is sent before Notes is open.
 */
const keysPlan = (text: string) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: [
      wireStep({ id: 'open', tool: 'open', target: 'Notes' }),
      wireStep({
        id: 'type',
        tool: 'computer',
        target: 'Notes',
        text: `type ${text}`,
        effect: 'change',
        after: ['open'],
        input: JSON.stringify({ do: [{ type: text }] }),
      }),
    ],
  }),
})

// Each row has its own word, so text left in the note by the first cannot satisfy the second.
it.each([
  ['has ended', 'saffron', false],
  ['still runs', 'turmeric', true],
])(
  'an ask that %s when the user goes to allow Accessibility is done once it is allowed',
  async (_, word, runs) => {
    await jarn.signIn()
    await jarn.person.call('setPermission', { permission: 'accessibility', word: 'denied' })
    // The restart lets the app begin with the permission already denied.
    await jarn.quit()
    await jarn.start()
    const said = `open Notes, then type ${word} into Notes`
    const released = Promise.withResolvers<void>()
    // Holding back the plan keeps the ask running until Settings has been opened.
    if (runs) jarn.model.queue(keysPlan(word), { holdUntil: released.promise })
    await jarn.ask(said)
    await soon(jarn.island).toContain('Jarn needs Accessibility to click and type for you.')
    if (!runs) await jarn.untilEnded(said)
    await jarn.press('Open Settings', 'island.html')
    // Changes nothing in the row whose ask has ended, since no reply waits for it there.
    released.resolve()
    await soon(settingsPage).toBe('Accessibility')
    await soon(jarn.shownWindows).toEqual([])
    await jarn.press('Jarn', settings)

    await soon(noteText).toContain(word)
    await soon(jarn.island).toContain(`typed ${word} into Notes`)
    // Two pieces mean that the word occurs exactly once, so the ask was not carried out twice.
    expect((await noteText()).split(word)).toHaveLength(2)
  },
)

it('goes on in the app in which the user was, when the ask names none', async () => {
  await jarn.person.call('setPermission', { permission: 'accessibility', word: 'denied' })
  await jarn.quit()
  await jarn.start()
  // Puts Notes in front before the ask, whose step names only "front" as its target. Settings
  // comes forward later, so the app must remember Notes.
  await jarn.press('Notes', '#dock')
  const input = JSON.stringify({ do: [{ type: 'nutmeg' }] })
  const step = wireStep({ id: 'type', tool: 'computer', target: 'front', effect: 'change', input })
  const plan = { json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps: [step] }) }
  jarn.model.queue(plan, answerWith('I can’t type yet.'))
  await jarn.ask('Add nutmeg here')
  await jarn.untilEnded('Add nutmeg here')
  jarn.model.reset()
  // The same plan is queued again for the planning after the permission is given.
  jarn.model.queue(plan)
  await jarn.press('Open Settings', 'island.html')
  await soon(settingsPage).toBe('Accessibility')
  await soon(jarn.shownWindows).toEqual([])
  await jarn.press('Jarn', settings)
  await soon(noteText).toContain('nutmeg')
})
