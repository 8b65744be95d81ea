/*
 * Gives the model prepared answers, asks a question and checks what the island then draws and how
 * it reacts to clicks and keys. Most tests go through `answer`, which queues the reply, asks and
 * waits for its text; `card`, `mode` and `read` then look into the island's page. All tests share
 * one signed-in `jarn`, so an answer may still be open when the next test begins. The checks are
 * polled where drawing, loading or focus takes time.
 */
import { beforeAll, expect, it } from 'vitest'
import { EMBEDS } from '../practice/gallery/samples/rich/embeds.ts'
import { PROGRAMS } from '../practice/gallery/samples/rich/programs.ts'
import { VISUALS } from '../practice/gallery/samples/rich/visuals.ts'
import { screenSize } from '../practice/mac/chromium/launch.ts'
import { emptyInterpretation, wirePlan } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
beforeAll(() => jarn.signIn())

const inIsland = <T>(script: string) => jarn.run<T>('island.html', script)
const mode = () => inIsland(`document.querySelector('.notch').dataset.mode`)
const press = (keys: string) => jarn.person.call('pressKeys', { keys })
/**
 * The card fits when its sides lie inside the window and its lower edge is less than one pixel
 * from the window's. It scrolls only if the content is more than one pixel taller than its box, so
 * 501 in 500 does not count.
 */
const card = () =>
  inIsland(`(() => {
    const body = document.querySelector('[data-view=answer] [data-scroller]')
    const { left, right, bottom } = body.closest('section').getBoundingClientRect()
    const fitsWindow = left >= 0 && right <= innerWidth && Math.abs(bottom - innerHeight) < 1
    return { fitsWindow, scrolls: body.scrollHeight > body.clientHeight + 1 }
  })()`)
/** Evaluates an expression of `each` for every element that a selector finds. */
const read = <T = string>(selector: string, expression: string) =>
  inIsland<T[]>(`[...document.querySelectorAll(${JSON.stringify(selector)})].map((each) => ${expression})`)
const sectionsOf = (visuals: object[]) => visuals.map((visual) => ({ visual }))
/**
 * A show visual carries its program as text in `ui`.
 */
const showOf = (ui: string) => ({ kind: 'show', ui })

/**
 * The list must hold exactly one answer with this text, so the wait also lasts until an earlier
 * answer has left the page. Successive answers therefore need different texts.
 */
async function answer(text: string, extras: object): Promise<void> {
  jarn.model.queue(answerWith(text, extras))
  await jarn.ask(`Tell me about this: ${text}`)
  await soon(() => read('[data-answer]', 'each.innerText')).toEqual([expect.stringContaining(text)])
}

it('shows the working strip, then a card that fits its window, whose inline code is copied by a click', async () => {
  // Holds back the planner's reply until the working strip has been seen; a quick reply could
  // replace the strip between two polls.
  const planning = Promise.withResolvers<void>()
  jarn.model.queue({
    ...answerWith('Run `git status` to see **what changed**.'),
    holdUntil: planning.promise,
  })
  await jarn.ask('Which command lists my changes?')
  await soon(mode).toBe('working')
  planning.resolve()
  await soon(mode).toBe('answer')
  await soon(card).toEqual({ fitsWindow: true, scrolls: false })

  await jarn.press('git status', 'island.html')
  await soon(() => jarn.person.call('run', { script: 'navigator.clipboard.readText()' })).toBe('git status')
})

it('stops a very long answer at 62% of the screen and scrolls it', async () => {
  // The facts are numbered from 0 to 39, so number 39 on the island shows that the whole answer
  // has arrived.
  const facts = Array.from({ length: 40 }, (_, index) => `Fact number ${index} is about the tides.`)
  jarn.model.queue(answerWith(facts.join('\n\n')))
  await jarn.ask('What causes the tides?')
  await soon(jarn.island).toContain('Fact number 39')
  await soon(card).toEqual({ fitsWindow: true, scrolls: true })
  const bottom = `document.querySelector('iframe[title="Jarn island"]').getBoundingClientRect().bottom`
  // The height is rounded down: a screen of 901 pixels would give 558.62 and so 558.
  await soon(() => jarn.person.call('run', { script: bottom })).toBe(Math.floor(screenSize.height * 0.62))
})

it('answers a question once with the key 2, and closes the answer with Escape', async () => {
  const ask = { question: 'Which city do you mean?', options: ['Lima, Peru', 'Lima, Ohio', 'Lima, Sweden'] }
  // The replies are used in this order: first a plan that asks back, then the answer to the chosen
  // option.
  jarn.model.queue(
    { json: wirePlan({ interpretation: emptyInterpretation('answer', 'answer'), ask }) },
    answerWith('About 35,000 people.'),
  )
  await jarn.ask('How many people live in Lima?')
  // Gives false until the island's page has the keyboard; keys pressed earlier would go elsewhere.
  await soon(() => inIsland(`document.hasFocus() && document.activeElement.ariaLabel`)).toBe('Your answer')
  await press('2')
  // The second press must not answer again. Two plans in all, one for the question and one for the
  // choice, show that it did not.
  await press('2')
  await soon(jarn.island).toContain('About 35,000 people.')
  const plans = jarn.model.requests('plan')
  expect(plans).toHaveLength(2)
  expect(plans[1]!.ask).toContain('Lima, Ohio')

  await jarn.summon()
  await press('escape')
  await soon(jarn.island).not.toContain('About 35,000 people.')
})

it('draws every visual and mini app that the planner is taught, none of them clipped', async () => {
  const [visuals, embeds] = [Object.values(VISUALS), Object.values(EMBEDS)]
  // Gives the kind only if the element is taller than 30 pixels and neither it nor a direct child
  // has content wider than its box, with one pixel of tolerance. Otherwise it gives false, which
  // then stands in the list where the kind is expected.
  const drawnKind = `each.offsetHeight > 30 && [each, ...each.children].every((box) => box.scrollWidth <= box.clientWidth + 1) && (each.dataset.kind ?? each.dataset.embedKind)`
  // Each round draws up to four visuals and three mini apps. The number of mini apps alone decides
  // how many rounds there are: ten would give four rounds, with room for sixteen visuals. More
  // visuals than that would go undrawn.
  for (let round = 0; 3 * round < embeds.length; round++) {
    const given = [visuals.slice(4 * round, 4 * round + 4), embeds.slice(3 * round, 3 * round + 3)] as const
    await answer(`Round ${round}.`, { sections: sectionsOf(given[0]), embeds: given[1] })
    await soon(() => read('figure[data-kind], [data-embed-kind]', drawnKind)).toEqual(
      given.flat().map(({ kind }) => kind),
    )
    // A browser loads a font only when text uses it, so this is checked in the round that contains
    // the formula.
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
  // The same list goes into the answer and into the later update, so the update gives no reason to
  // start the mini apps afresh.
  const embeds = [{ kind: 'timer', seconds: 600, label: 'Pasta' }, EMBEDS.checklist]
  await answer('Ten minutes.', { embeds })
  await jarn.press('Water the plants', 'island.html')
  // Ten minutes start as 10:00, which this pattern does not match, so a match means that the
  // countdown has moved. The `s` flag lets the dot cross line breaks.
  await soon(jarn.island).toMatch(/0\d:\d\d.*2 of 3 done/s)
  const [before] = await read('[role=timer]', 'each.innerText')

  const update = { answerTitle: 'Dinner', answerEmbeds: embeds }
  await jarn.run('index.html', `jarn.islandUpdate(${JSON.stringify(update)})`)
  await soon(jarn.island).toMatch(/Dinner.*2 of 3 done/s)
  const [after] = await read('[role=timer]', 'each.innerText')
  // Both texts have two digits on each side of the colon, so comparing them as strings compares
  // the times. A countdown that had restarted at 10:00 would be greater than 09:58 and fail.
  expect(after! <= before!).toBe(true)
  // A countdown that had stopped at the update would pass the check above, but not this one.
  await soon(() => read('[role=timer]', 'each.innerText')).not.toEqual([after])
})

it("computes a show program's figure, keeps the text of a broken one, and draws a scene the same twice", async () => {
  // Powers group from the right: 3^2 is 9 and 2^9 is 512, while grouping from the left would give
  // 64. The second program breaks off before its brackets close, so only its text can be shown.
  const sections = [
    { visual: showOf('root = Value("Power", "2^3^2")') },
    { text: 'This text stays.', visual: showOf('root = Stack([Value("Power"') },
    ...sectionsOf([showOf(PROGRAMS.scene), showOf(PROGRAMS.catalogue)]),
  ]
  const drawings = []
  for (const text of ['The first drawing.', 'The second drawing.']) {
    await answer(text, { sections })
    // Only the number of scenes matters here, so the expression is a constant.
    await soon(() => read('[data-slot=scene]', '1')).toHaveLength(4)
    drawings.push(await read('[data-slot=scene]', 'each.innerHTML'))
  }
  await soon(jarn.island).toMatch(/512\s+Power\s+This text stays\./)
  // The markup must be equal to the last character, so a scene may not depend on chance or on the
  // time of drawing.
  expect(drawings[1]).toEqual(drawings[0])
})

it('shows every row of a computed table, and a total that is written like the amounts above it', async () => {
  // 1450 × 12 is 17400, expected as '17.400' because the amount beside it writes its thousands
  // with a dot. This table adds one row to the other's fourteen.
  const rents = 'root = Table(["Flat", "Month", "Year"], [["Garden", "1.450 €", "=1450*12"]])'
  await answer('Your expenses.', { sections: sectionsOf([showOf(PROGRAMS.total), showOf(rents)]) })
  await soon(() => read('[data-slot=data-table] tbody tr', 'each.innerText.trim()')).toHaveLength(15)
  const amounts = await read('[data-slot=data-table] td:last-child', 'each.innerText')
  // `\s` also accepts a no-break space before the euro sign.
  expect(amounts[0]).toMatch(/^1\.240,50\s€$/)
  expect(amounts.slice(-2)).toEqual(['3.604,23', '17.400'])
})

it("shows the site's icon on a card whose picture is broken, and opens the card in the browser", async () => {
  const card = { kind: 'product', title: 'Desk lamp', url: 'https://larkspur-goods.com/' }
  await answer('One shop has it.', {
    cards: [{ ...card, imageUrl: 'https://larkspur-goods.com/missing.png' }],
  })
  // `naturalWidth` is 0 until a picture has loaded, so a broken one gives false and cannot pass
  // for the icon.
  await soon(() => read('[aria-label="Result links"] img', 'each.naturalWidth > 0 && each.src')).toEqual([
    `${jarn.serviceAddress}/s2/favicons?domain=larkspur-goods.com&sz=128`,
  ])
  await jarn.press('Desk lamp larkspur-goods.com View', 'island.html')
  // Looks only at the browser's visible frame, as a hidden one would not show that the card has
  // opened.
  const script = `document.querySelector('[data-app=Browser] iframe:not([hidden])')?.title`
  await soon(() => jarn.person.call('run', { script })).toContain('Larkspur')
})

it('draws the follow-up chips as glass over the desktop, and asks what the pressed one says', async () => {
  // What Jarn has read just before the grant must not count after it.
  await jarn.run('island.html', 'jarnIsland.recheckPermissions()')
  await jarn.person.call('setPermission', { permission: 'screen', word: 'granted' })
  const asks = ['How does that compare to Bogotá?', 'Why so many?']
  await answer('Ten million.', { chips: asks.map((ask) => ({ ask, effect: 'read' })) })
  // Chips count only once they carry `data-glass-ready`, and their order must be that of the
  // answer.
  await soon(() => read('.notch-glass-chip[data-glass-ready]', 'each.innerText')).toEqual(asks)
  // Pressing a chip asks at once, so the next answer has to be queued before it.
  jarn.model.queue(answerWith('Bogotá has eight million.'))
  await jarn.press(asks[0]!, 'island.html')
  await soon(jarn.island).toContain('Bogotá has eight million.')
})

it('shows advice below an answer on software and in the plan of the project, until it is dismissed', async () => {
  const insight = 'Give every table a tenant column with a policy, and test one tenant against another.'
  const text = 'Row level security in Postgres keeps the tenants apart in the database itself.'
  jarn.model.queue(answerWith(text, { advice: { kind: 'best-practice', insight } }))
  await jarn.ask('How should I keep the tenants of my app apart in Postgres?')
  await soon(jarn.island).toContain(insight)
  expect(await jarn.island()).toContain('Best practice')
  await jarn.press('Dismiss note', 'island.html')
  await soon(jarn.island).not.toContain(insight)
  // Dismissing the note must leave the answer itself on the island.
  expect(await jarn.island()).toContain(text)
})

it('offers to show the steps that it explains, and a yes asks for that in the words of the question', async () => {
  jarn.model.queue(answerWith('Choose "Archive" in the menu of the note.', { demo: true }))
  await jarn.ask('How do I archive a note in Notes?')
  await soon(jarn.island).toContain('Want me to show you?')
  jarn.model.queue(answerWith('Here it is.'))
  await jarn.ask('yes')
  await soon(() => jarn.model.requests('plan').at(-1)?.ask).toContain(
    'Show me how to archive a note in Notes',
  )
})
