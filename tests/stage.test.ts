/*
 * Goes through the first-run setup on `stage.html` as a person does: typing a name, talking while
 * the keys are held, circling a cell and asking what the demos suggest. Progress is read from the
 * scene name on the page's `main` element, from its text and from the log. The tests share one
 * Jarn, but each use case first reloads the page into its own starting scene, so it doesn't depend
 * on where the test before it stopped.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { SETTINGS_STORE } from '../src/main/storage/install.ts'
import type { Point } from '../src/platform/screen.ts'
import { USE_CASE_OPTIONS, type UseCaseId } from '../src/shared/backend/use-cases.ts'
import type { SceneId } from '../src/shared/setup/scenes.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({
  firstRun: true,
  withMotion: true,
  // The opening takes half a minute.
  prepare() {
    // This reads `jarn` while that constant is still being defined above, so it works only because
    // it is called after `jarnForTests` has returned.
    mkdirSync(jarn.userData, { recursive: true })
    writeFileSync(join(jarn.userData, `${SETTINGS_STORE}.json`), JSON.stringify({ liveSetupScene: 'setup' }))
  },
})
const onStage = <T>(script: string) => jarn.run<T>('stage.html', script)
const scene = () => onStage('document.querySelector("main").dataset.scene')
/**
 * `innerText` leaves out what the styles do not display, but it keeps the text of `inert`
 * elements. Where a hidden card would give the answer away, `shownText` is needed instead.
 */
const stageText = () => onStage<string>('document.body.innerText')

/** In a demo the island soon replaces the word "Listening" with those of the ask. */
const isListening = () =>
  jarn.run('island.html', `document.querySelector('[aria-label=Listening]:not([inert] *)') !== null`)

async function holdAndSay(text: string): Promise<void> {
  // The bar of the hold before would let the words begin too early.
  await soon(isListening).toBe(false)
  await jarn.holdKeys()
  await soon(isListening).toBe(true)
  // The bar alone is not enough: words that are spoken before the page has the microphone would be
  // missing from the hold.
  await soon(() => jarn.person.call('microphoneUsers')).toContain('stage.html')
  await jarn.say(text)
  await jarn.releaseKeys()
}

/** What the page reports of each hold once it has the words. */
const heardHolds = () => jarn.log().match(/heard a hold .* textLen=\d+/g) ?? []

/** A busy machine damages or drops the sound, and the person then asks again. */
async function askUntilHeard(text: string): Promise<void> {
  // Each attempt counts from where the log stands now. If one hold was reported before, the second
  // report ends the wait, and if that one ends in `textLen=0` the words are spoken again with a
  // count of two to pass.
  await soon.passes(async () => {
    const before = heardHolds().length
    await holdAndSay(text)
    await soon(() => heardHolds().length).toBeGreaterThan(before)
    expect(heardHolds().at(-1)).not.toMatch(/textLen=0$/)
  })
}

beforeAll(async () => {
  for (const permission of ['accessibility', 'microphone', 'input', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

it('listens to the user in the scenes, answers a question, and repairs the cell that they circle', async () => {
  await soon(stageText).toContain('What should I call you?')
  // Typed keys go to whatever has the focus, so the name would get lost if it were typed before
  // the field is ready.
  await soon(() => onStage('document.hasFocus() && document.activeElement.tagName')).toBe('INPUT')
  await jarn.person.call('typeText', { text: 'Ada' })
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await jarn.press('Continue', 'stage.html')
  await soon(scene).toBe('keys')
  await soon(jarn.keysHealth).toBe('ok')
  // Said in a single hold without a second try, because exactly one heard hold is expected below.
  await holdAndSay('hello')
  await soon(scene).toBe('character')
  await soon(heardHolds).toHaveLength(1)

  await askUntilHeard('can you read my mail')
  await soon(stageText).toContain('That needs a model')
  await jarn.press('Continue', 'stage.html')
  await jarn.press('Work Sheets, email & decks Formula fixes, inbox triage, and weekly reports', 'stage.html')
  await jarn.press('Continue', 'stage.html')

  const cell = `document.querySelector('[data-anchor="ws-cell-ref"]')`
  await soon(() => onStage(`${cell}?.textContent`)).toBe('#REF!')
  await soon(stageText).toContain('Why is total sales showing an error?')
  // The numbers of a `DOMRect` are getters on its prototype, so `toJSON` makes a plain object that
  // can leave the page with its values.
  const { x, y } = await onStage<Point>(`${cell}.getBoundingClientRect().toJSON()`)
  await jarn.person.call('movePointer', { x: x - 10, y: y - 10 })
  await jarn.holdKeys()
  // The circle is drawn only once the hold has begun. Nothing is said in this hold: the movement
  // alone has to point out the cell.
  await soon(isListening).toBe(true)
  // The offsets are relative to the cell's corner and close a rectangle around it. For a cell at
  // (300, 200) the pointer goes from (290, 190) to (450, 190), (450, 245), (290, 245) and back to
  // (290, 190).
  for (const [right, down] of [
    [150, -10],
    [150, 45],
    [-10, 45],
    [-10, -10],
  ] as const)
    await jarn.person.call('movePointer', { x: x + right, y: y + down })
  await jarn.releaseKeys()
  await soon(() => onStage(`${cell}?.textContent`)).toBe('$48,920')

  await soon(stageText).toContain('Brief me on my inbox every morning')
  await holdAndSay('brief me on my inbox every morning')
  await soon(stageText).toContain('Morning inbox briefing')
  await soon(scene).toBe('tour')
  // Looks back at the question about the mail, which was asked in the scene `character`.
  expect(jarn.log()).toContain('answering a question asked during character')
})

/**
 * One scene in which the stage suggests an ask. The ask has to match the text on the stage
 * exactly, as the test waits for it there before it speaks.
 */
interface Demo {
  scene: SceneId
  ask: string
  /** Appears only when Jarn answers. */
  answer: string
  /** A button of the answer, and what it brings about. */
  press?: string
  result?: string
}

/** The text of the stage without the cards that are still hidden. */
const shownText = () =>
  onStage<string>(`(() => {
    const page = document.body.cloneNode(true)
    for (const hidden of page.querySelectorAll('[inert]')) hidden.remove()
    return page.textContent
  })()`)

// The demos stand in the order in which the stage shows them, since the test waits for each scene
// in turn and for the tour after the last.
it.each<{ useCase: UseCaseId; demos: Demo[] }>([
  {
    useCase: 'school',
    demos: [
      {
        scene: 'demo-study-plan',
        ask: 'Turn this syllabus into a study plan',
        answer: 'Lab report: data table and outline',
      },
      {
        scene: 'demo-slides',
        ask: 'What does this mean in plain words?',
        answer: 'Stage-by-Stage ATP Yield',
      },
    ],
  },
  {
    useCase: 'everyday',
    demos: [
      {
        scene: 'demo-flights',
        ask: 'Which of these flights is the best deal?',
        answer: '$24 more saves you 3 h 35 min',
      },
      {
        scene: 'demo-bill',
        ask: 'What am I paying for here?',
        answer: 'Plain English',
        press: 'Switch off auto-renew for me',
        result: 'Auto-renew switched off',
      },
    ],
  },
  {
    useCase: 'building',
    demos: [
      { scene: 'demo-app', ask: 'Build me an app that tracks my habits', answer: 'Today: 3 of 5 done' },
      { scene: 'demo-table', ask: 'Explain this table', answer: 'What a foreign key is', press: 'Got it' },
    ],
  },
])('answers the asks of the demos for the use case $useCase', async ({ useCase, demos }) => {
  // The timeout lets the script return before the reload destroys the page that runs it. The
  // reload is needed because a new hash alone doesn't load the page again.
  await onStage(`void setTimeout(() => { location.hash = '#scene=use-case'; location.reload() })`)
  await soon(scene).toBe('use-case')
  const { label, subtitle, detail } = USE_CASE_OPTIONS.find(({ id }) => id === useCase)!
  // The button is found by its whole text, so the three parts have to be joined as the card shows
  // them.
  await jarn.press(`${label} ${subtitle} ${detail}`, 'stage.html')
  await jarn.press('Continue', 'stage.html')

  for (const demo of demos) {
    await soon(scene).toBe(demo.scene)
    await soon(stageText).toContain(demo.ask)
    // The ask is spoken as plain words: "Explain this table" becomes "explain this table", and a
    // question loses its question mark.
    await holdAndSay(demo.ask.toLowerCase().replace('?', ''))
    await soon(shownText).toContain(demo.answer)
    if (demo.press) await jarn.press(demo.press, 'stage.html')
    if (demo.result) await soon(shownText).toContain(demo.result)
  }
  await soon(scene).toBe('tour')
})
