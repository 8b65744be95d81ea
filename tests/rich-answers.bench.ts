/*
 * Measures how long the island takes to draw a rich answer, and how many kinds of heavy code it
 * loads for a plain one. `timeToDraw` sends a state from the character page and waits in the
 * island for the given elements, while `loadedMarkers` searches the built scripts that the island
 * refers to. The plain answer has to come first, because the rich ones load the very code whose
 * absence is counted.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { CARDS, EMBEDS } from '../practice/gallery/samples/rich/embeds.ts'
import { PROGRAMS } from '../practice/gallery/samples/rich/programs.ts'
import { VISUALS } from '../practice/gallery/samples/rich/visuals.ts'
import type { Person } from '../practice/person.ts'
import type { Figure } from '../scripts/figure.ts'
import { projectRoot } from '../scripts/prepare.ts'
import { normalizeAnswerSections } from '../src/shared/answers/sections.ts'
import type { IslandState } from '../src/shared/island/state.ts'
import { click } from './bench.testing.ts'
import { inBenchWorld } from './bench-world.testing.ts'

/** A text that occurs only in the code of the mini apps, the show programs, the sketches and the math. */
const MARKERS = [
  'Compare hours across time zones',
  'missing ) after arguments',
  'hachure',
  'KaTeX parse error',
]

const { table, flow, compare, timeline, chart, math } = VISUALS
const sectionsOf = (...visuals: object[]) => normalizeAnswerSections(visuals.map((visual) => ({ visual })))

/**
 * The name of the first figure gives the numbers of sections, cards and mini apps, so a change
 * here has to be made there too.
 */
const RICH: IslandState = {
  answer: 'A rich answer.',
  answerSections: sectionsOf(table, flow, compare, timeline, chart, { kind: 'show', ui: PROGRAMS.scene }),
  answerCards: [...CARDS, ...CARDS],
  answerEmbeds: [EMBEDS.weather, EMBEDS.worldclock, EMBEDS.checklist],
}

const inPage = <T>(person: Person, page: string, script: string) =>
  person.call('runInPage', { page, script }) as Promise<T>

/** Returns the time from an update to the end of the first frame that has all of these elements. */
async function timeToDraw(person: Person, state: IslandState, selectors: string[]): Promise<number> {
  // The watch is set up before the update, so the drawing cannot be missed. `void` keeps the
  // promise from being the script's value, so this call need not wait for it. The selectors must
  // not match what is already on the page, or the time would end at once.
  await inPage(
    person,
    'island.html',
    `void (window.drawnAt = new Promise((resolve) => {
      const drawn = () => ${JSON.stringify(selectors)}.every((selector) => document.querySelector(selector))
      const check = () => (drawn() ? setTimeout(() => resolve(Date.now())) : requestAnimationFrame(check))
      check()
    }))`,
  )
  // The comma makes the time the script's value. `Date.now()` is comparable between the two pages,
  // unlike `performance.now()`, which starts at zero for each page.
  const sentAt = await inPage<number>(
    person,
    'index.html',
    `jarn.islandUpdate(${JSON.stringify(state)}), Date.now()`,
  )
  return (await inPage<number>(person, 'island.html', 'drawnAt')) - sentAt
}

/** Counts the markers in the scripts that the island has loaded. */
async function loadedMarkers(person: Person): Promise<number> {
  // A link has no `src`, so the address falls back to `href`.
  const addresses = await inPage<string[]>(
    person,
    'island.html',
    `[...document.querySelectorAll('script[src], link[rel=modulepreload]')].map((each) => each.src ?? each.href)`,
  )
  const code = addresses
    .map((address) => readFileSync(join(projectRoot, 'out/renderer', new URL(address).pathname), 'utf8'))
    .join('\n')
  // Counts kinds, not occurrences, so the result lies between 0 and 4.
  return MARKERS.filter((marker) => code.includes(marker)).length
}

export default function measureRichAnswers(): Promise<Figure[]> {
  return inBenchWorld(async ({ person }) => {
    for (const selector of ['.tray button', '[role=menu] button']) await click(person, selector)
    await timeToDraw(person, { answer: 'Only text.' }, ['[data-presence=shown] [data-answer]'])
    // Must be read before `RICH` is drawn, which brings in the code for shows and mini apps.
    const forText = await loadedMarkers(person)
    const layout = await timeToDraw(person, RICH, ['[data-slot=scene]', '[data-embed-kind=checklist]'])
    // `RICH` has no formula, so the math code needs an answer of its own.
    await timeToDraw(person, { answer: 'A formula.', answerSections: sectionsOf(math) }, ['.katex'])
    // Guards the zero above: if a marker's text no longer occurred in the code, its absence from
    // the plain answer would prove nothing.
    if ((await loadedMarkers(person)) < MARKERS.length) throw new Error('A marker is not in the loaded code.')
    return [
      {
        name: 'Six sections, six cards, three mini apps and a scene, with the loading of their code',
        value: layout,
        unit: 'ms',
        limit: 300,
      },
      {
        name: 'Code of mini apps, shows, sketches or math loaded for text',
        value: forText,
        unit: 'kinds',
        limit: 0,
      },
    ]
  })
}
