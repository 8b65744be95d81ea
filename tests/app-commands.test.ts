import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { loggedAsks } from '../practice/action-log.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { atlasEntryId } from '../src/main/app-knowledge/actions/entry-id.ts'
import type { AtlasEntry } from '../src/shared/atlas/document.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const { tabTo, openPage, keys } = panelKeys(jarn)

const link = (url: string, goal: string): AtlasEntry => ({
  app: { bundleId: 'practice.notes', version: '*', surface: 'native' },
  kind: 'deeplink',
  goal: [goal],
  invoke: { url },
  params: [{ name: 'text', required: true }],
  sideEffect: 'prefill',
  landedCheck: null,
  verified: true,
  source: { type: 'manual' },
})
const NEW_NOTE = link('practice-notes://new?text={text}', 'write a new note')
/** Notes ignores it. */
const DEAD: AtlasEntry = {
  ...link('practice-notes://append?text={text}', 'add a line to the note'),
  landedCheck: { role: 'button', label: 'Line added' },
}

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  await jarn.service.publishAtlas({ entries: [NEW_NOTE, DEAD] })
  await jarn.press('Notes', '#dock')
})

const asksEnded = () => entriesOf(loggedAsks(jarn.userData), 'end').length

/** Asks, and returns what the planner was told. The same words may be asked again. */
async function plannedWith(said: string): Promise<string> {
  const before = asksEnded()
  await jarn.ask(said)
  await soon(asksEnded).toBeGreaterThan(before)
  return jarn.model.requests('plan').at(-1)!.text
}

/** Has the planner run a command for the ask, and returns the step's result. */
async function run(said: string, entry: AtlasEntry, text: string) {
  const input = JSON.stringify({ command: atlasEntryId(entry), params: { text } })
  const step = wireStep({ id: 'act', tool: 'computer', target: 'Notes', input, effect: 'change' })
  jarn.model.queue({ json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps: [step] }) })
  await jarn.ask(said)
  await jarn.untilEnded(said)
  return soon.passes(() => {
    const steps = entriesOf(loggedAsk(jarn.userData, said), 'step').map(({ result }) => result)
    return steps.find(({ tool }) => tool === 'computer') ?? expect.fail('The step is not in the log yet.')
  })
}

/**
 * Has the planner run a command until the step ends like this, and returns the text that it gave the command. Jarn gives
 * the app a second to say what its field holds, which may be too little on a busy machine.
 */
async function runUntil(said: string, entry: AtlasEntry, text: string, ending: object) {
  let attempt = 0
  return soon.passes(async () => {
    const own = `${text} ${++attempt}`
    expect(await run(`${said} ${attempt}`, entry, own)).toMatchObject(ending)
    return own
  })
}

it("fills in a note through the app's own link, and no longer offers a link that did nothing", async () => {
  // An ask in an app makes Jarn fetch what is known of it, once the app in front is read in time.
  await soon.passes(async () => {
    await plannedWith('Could you open a note?')
    expect(await jarn.log()).toContain('synced 2 entries')
  })
  await soon(() => plannedWith('Could you write a new note?')).toContain(atlasEntryId(NEW_NOTE))
  const written = await runUntil('Write a new note about milk', NEW_NOTE, 'Buy milk & eggs', {
    state: 'verified',
    out: expect.stringContaining('holds the text'),
  })
  expect(await jarn.onScreen(`document.querySelector('.notes textarea').value`)).toBe(written)

  const add = 'Could you add a line to the note?'
  await soon(() => plannedWith(add)).toContain(atlasEntryId(DEAD))
  await runUntil('Add a line to the note', DEAD, 'Bread', { state: 'failed' })
  expect(await plannedWith(`${add} Please`)).not.toContain(atlasEntryId(DEAD))
})

it('tells the planner what the shipped documentation of a named application says', async () => {
  const background = 'How do I remove the background in Photoshop?'
  await soon(() => plannedWith(background)).toContain('Contextual Task Bar')
})

const readDocumentation = async () => {
  await plannedWith('How do I archive an issue in Linear?')
  await soon(jarn.log).toContain('docs on the fly for Linear: ')
}

/** Waits for the stored setting, which the page reads when it opens, and then changes it. */
async function toggleSharing({ isOn }: { isOn: boolean }): Promise<void> {
  const title = 'Share what Jarn learns about apps'
  const isChecked = `document.querySelector('[role=switch][aria-label="${title}"]')?.ariaChecked`
  await openPage('Profile', 'What Jarn sees and keeps')
  await soon(() => jarn.run('island.html', isChecked)).toBe(String(isOn))
  await tabTo(title)
  await keys('space')
}

it('shares what it reads in documentation only while the user allows it', async () => {
  await toggleSharing({ isOn: true })
  await readDocumentation()
  await soon(jarn.log).toContain('pack upload https://linear.app: sharing_off')
  expect(await jarn.service.atlasUploads()).toEqual([])

  await jarn.quit()
  rmSync(join(jarn.userData, 'atlas', 'packs'), { recursive: true })
  await jarn.start()
  await toggleSharing({ isOn: false })
  await readDocumentation()
  await soon(() => jarn.service.atlasUploads()).toMatchObject([{ list: 'packs' }])
})
