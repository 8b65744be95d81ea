import { beforeAll, expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { memoryOf } from './memory.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const { ask } = memoryOf(jarn)
const { keys, tabTo, openPage } = panelKeys(jarn)

const SKILL = `# Invoices

How I bill my clients once a month, whoever they are.

- Round each day up to a quarter of an hour before anything else happens
- Travel counts half, and lunch never counts at all
- Never send one on a Friday afternoon`

/** Whether the planner was given the skill for this ask. */
async function isPlannedWithSkill(said: string): Promise<boolean> {
  const before = jarn.model.requests('plan').length
  await ask(said)
  const plans = jarn.model.requests('plan').slice(before)
  expect(plans.length).toBeGreaterThan(0)
  return plans.some(({ text }) => text.includes('Travel counts half'))
}

beforeAll(() => jarn.signIn())

it('plans an ask with a pasted skill that fits, and without it once it is switched off', async () => {
  expect(await isPlannedWithSkill('Recall the invoices of May')).toBe(false)

  await openPage('Skills', 'Teach Jarn how you work')
  await tabTo('Add a skill')
  await keys('enter')
  await soon(() => jarn.run('island.html', 'document.activeElement.ariaLabel')).toBe('Skill')
  await jarn.person.call('typeText', { text: SKILL })
  await tabTo('Save skill')
  const shown = await jarn.recordIsland()
  await keys('enter')
  await soon(shown).toContain('Skill saved.')
  await jarn.untilPlannedWith(
    ['Travel counts half'],
    (attempt) => `Recall the invoices of June, part ${attempt}`,
  )
  expect(await isPlannedWithSkill('Recall the canoe')).toBe(false)

  await openPage('Skills', 'How I bill my clients')
  await tabTo('Invoices')
  await tabTo('Invoices')
  await keys('space')
  const isOn = `document.querySelector('[role=switch][aria-label="Invoices"]').ariaChecked`
  await soon(() => jarn.run('island.html', isOn)).toBe('false')
  await soon(() => jarn.run('index.html', 'jarn.getSkills().then(([skill]) => skill.status)')).toBe('paused')
  expect(await isPlannedWithSkill('Recall the invoices of July')).toBe(false)
})
