import { beforeAll, expect, it } from 'vitest'
import { EMBEDS } from '../practice/gallery/samples/rich/embeds.ts'
import { PROGRAMS } from '../practice/gallery/samples/rich/programs.ts'
import { VISUALS } from '../practice/gallery/samples/rich/visuals.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
beforeAll(() => jarn.signIn())

const inIsland = <T>(script: string) => jarn.run<T>('island.html', script)
/** Evaluates an expression of `each` for every element that a selector finds. */
const read = <T = string>(selector: string, expression: string) =>
  inIsland<T[]>(`[...document.querySelectorAll(${JSON.stringify(selector)})].map((each) => ${expression})`)
const sectionsOf = (visuals: object[]) => visuals.map((visual) => ({ visual }))
const showOf = (ui: string) => ({ kind: 'show', ui })

async function answer(text: string, extras: object): Promise<void> {
  jarn.model.queue(answerWith(text, extras))
  await jarn.ask(`Tell me about this: ${text}`)
  await soon(() => read('[data-answer]', 'each.innerText')).toEqual([expect.stringContaining(text)])
}

it('draws every visual and mini app that the planner is taught, none of them clipped', async () => {
  const [visuals, embeds] = [Object.values(VISUALS), Object.values(EMBEDS)]
  const drawnKind = `each.offsetHeight > 30 && [each, ...each.children].every((box) => box.scrollWidth <= box.clientWidth + 1) && (each.dataset.kind ?? each.dataset.embedKind)`
  for (let round = 0; 3 * round < embeds.length; round++) {
    const given = [visuals.slice(4 * round, 4 * round + 4), embeds.slice(3 * round, 3 * round + 3)] as const
    await answer(`Round ${round}.`, { sections: sectionsOf(given[0]), embeds: given[1] })
    await soon(() => read('figure[data-kind], [data-embed-kind]', drawnKind)).toEqual(
      given.flat().map(({ kind }) => kind),
    )
    if (given[0].includes(VISUALS.math))
      await soon(() =>
        inIsland(
          `[...document.fonts].some((font) => font.family.includes('KaTeX') && font.status === 'loaded')`,
        ),
      ).toBe(true)
  }
  expect(JSON.stringify(jarn.model.requests('plan')[0])).toContain('Stepper(frames')
})

it('keeps a countdown running and an item ticked through an update of the island', async () => {
  const embeds = [{ kind: 'timer', seconds: 600, label: 'Pasta' }, EMBEDS.checklist]
  await answer('Ten minutes.', { embeds })
  await jarn.press('Water the plants', 'island.html')
  await soon(jarn.island).toMatch(/09:\d\d.*2 of 3 done/s)
  const [before] = await read('[role=timer]', 'each.innerText')

  const update = { answerTitle: 'Dinner', answerEmbeds: embeds }
  await jarn.run('index.html', `jarn.islandUpdate(${JSON.stringify(update)})`)
  await soon(jarn.island).toMatch(/Dinner.*2 of 3 done/s)
  const [after] = await read('[role=timer]', 'each.innerText')
  expect(after! <= before!).toBe(true)
  await soon(() => read('[role=timer]', 'each.innerText')).not.toEqual([after])
})

it("computes a show program's figure, keeps the text of a broken one, and draws a scene the same twice", async () => {
  const sections = [
    { visual: showOf('root = Value("Power", "2^3^2")') },
    { text: 'This text stays.', visual: showOf('root = Stack([Value("Power"') },
    ...sectionsOf([showOf(PROGRAMS.scene), showOf(PROGRAMS.catalogue)]),
  ]
  const drawings = []
  for (const text of ['The first drawing.', 'The second drawing.']) {
    await answer(text, { sections })
    await soon(() => read('[data-slot=scene]', '1')).toHaveLength(4)
    drawings.push(await read('[data-slot=scene]', 'each.innerHTML'))
  }
  await soon(jarn.island).toMatch(/512\s+Power\s+This text stays\./)
  expect(drawings[1]).toEqual(drawings[0])
})

it("shows the site's icon on a card whose picture is broken, and opens the card in the browser", async () => {
  const card = { kind: 'product', title: 'Desk lamp', url: 'https://larkspur-goods.com/' }
  await answer('One shop has it.', {
    cards: [{ ...card, imageUrl: 'https://larkspur-goods.com/missing.png' }],
  })
  await soon(() => read('[aria-label="Result links"] img', 'each.naturalWidth > 0 && each.src')).toEqual([
    `${jarn.serviceAddress}/s2/favicons?domain=larkspur-goods.com&sz=128`,
  ])
  await jarn.press('Desk lamp larkspur-goods.com View', 'island.html')
  const script = `document.querySelector('[data-app=Browser] iframe:not([hidden])')?.title`
  await soon(() => jarn.person.call('run', { script })).toContain('Larkspur')
})

it('draws the follow-up chips as glass over the desktop, and asks what the pressed one says', async () => {
  await jarn.person.call('setPermission', { permission: 'screen', word: 'granted' })
  const asks = ['How does that compare to Bogotá?', 'Why so many?']
  await answer('Ten million.', { chips: asks.map((ask) => ({ ask, effect: 'read' })) })
  await soon(() => read('.notch-glass-chip[data-glass-ready]', 'each.innerText')).toEqual(asks)
  jarn.model.queue(answerWith('Bogotá has eight million.'))
  await jarn.press(asks[0]!, 'island.html')
  await soon(jarn.island).toContain('Bogotá has eight million.')
})
