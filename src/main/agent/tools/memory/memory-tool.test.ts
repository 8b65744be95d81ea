/*
 * Tests saving, forgetting and ranking of memory against a test store for the account "ada". Most
 * tests send a step through the write tool and then read the store back, because a receipt can be
 * ok although nothing was removed. Facts that need a certain kind, key or project are put into the
 * store directly, past the tool. The ranking tests mostly skip the store and give items straight
 * to memoryRows.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import { memoryItem } from '../../../../shared/memory/item.testing.ts'
import { testMachine } from '../../../memory/machine.testing.ts'
import { createLoopMemory } from '../../host/live/loop-memory.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { factOfRow, memoryRows } from './memory-rows.ts'
import { createMainMemoryWriter } from './memory-writer.ts'

function setUp() {
  const mac = testMachine({}, 'ada')
  // The access and AI tools are empty stubs, so a test that needs them has to build its own loop
  // memory, as the last one does.
  const loop = createLoopMemory({ memory: mac, access: {} as never, aiTools: {} as never, emit() {} })
  // A forget step needs the effect "delete" to go through, so that is its default here. A case
  // passes "change" to see the refusal.
  const run = (
    action: string,
    text: string,
    effect = action === 'forget' ? 'delete' : 'change',
    input = {},
  ) => loop.writeTool.run({ ask_id: 'a', step: { action, text, effect, input } } as ToolRunContext)
  const found = async (query: string) => (await loop.search(query, 12))?.map(({ text }) => text)
  return { mac, loop, run, found }
}

it('saves a fact once, without the command in front, and the step check finds it', async () => {
  const { mac, loop, run } = setUp()
  await run('save', 'i prefer dark mode')
  const receipt = await run('save', 'Remember that  I prefer dark mode')
  expect(receipt).toMatchObject({ ok: true, out: 'saved: I prefer dark mode' })
  // toMatchObject also compares the length of an array, so this proves that the second save added
  // no second item. The id must be the one that the second receipt names.
  expect((await mac.snapshot()).items).toMatchObject([
    { id: receipt.data?.id, kind: 'preference', source: 'explicit' },
  ])
  // memoryHas takes the id from a receipt as well as a text to look for.
  expect([await loop.memoryHas(String(receipt.data?.id)), await loop.memoryHas('light mode')]).toEqual([
    true,
    false,
  ])
})

it('leaves the answer style to the ask, which brings the one in force', async () => {
  const { mac, loop } = setUp()
  const style = memoryItem('Keep answers brief.', { kind: 'preference', claimKey: 'style:brevity' })
  await mac.write({ items: [style, memoryItem('I am vegan')] })
  // The rows are empty because the style item was taken out beforehand. Ranking would not have
  // dropped it: memoryRows orders items and cuts at the limit, but keeps those that match nothing.
  expect(await loop.forSituation('answers', 12)).toEqual({ always: ['I am vegan'], rows: [] })
})

it('replaces the home city that the user had set, but not by what is no home', async () => {
  const { mac, run } = setUp()
  await mac.write({ items: [memoryItem('Your home city is Paris, France.', { claimKey: 'home-city' })] })
  // "lives in" alone must not count as a new home city, or the flat would replace Paris.
  await run('save', 'The user lives in a small flat')
  expect(await mac.texts()).toHaveLength(2)
  await run('save', 'The user lives in Lyon')
  // A replaced value can stay in the store with an end date in validTo, so the current ones have
  // to be picked out.
  const current = (await mac.snapshot()).items.filter(({ validTo }) => validTo === undefined)
  expect(current.map(({ text }) => text).sort()).toEqual([
    'The user lives in Lyon',
    'The user lives in a small flat',
  ])
})

it('saves the date that "tomorrow" means', async () => {
  // Months count from 0, so this is 28 February 2026, and the next day falls in March. Only Date
  // is faked, which leaves real timers running for asynchronous code.
  vi.useFakeTimers({ now: new Date(2026, 1, 28), toFake: ['Date'] })
  // Registered before the first expectation, so the real clock comes back even if the test fails.
  onTestFinished(() => void vi.useRealTimers())
  const { mac, run } = setUp()
  await run('save', 'My flight is tomorrow at 9')
  expect(await mac.texts()).toEqual(['My flight is tomorrow (2026-03-01) at 9'])
})

it('finds only the new value after a correction', async () => {
  const { run, found } = setUp()
  await run('save', 'I prefer pnpm')
  await run('save', 'I now use yarn')
  // The query names both tools, so the old value would show up here if search still returned it.
  expect(await found('pnpm or yarn')).toEqual(['I now use yarn'])
  // Two sisters can both exist, so the second name must not replace the first. Only the explicit
  // replaces below ends one of them.
  for (const name of ['Ines', 'Mara']) await run('save', `My sister is called ${name}`)
  await run('save', 'My sister is called Inez', 'change', { replaces: 'My sister is called Ines' })
  expect((await found('my sister'))!.sort().slice(1)).toEqual([
    'My sister is called Inez',
    'My sister is called Mara',
  ])
})

// The order of the checks shows in the two cases for "tea": both match six facts, but without the
// effect "delete" the missing confirmation is reported before the number of matches.
it.each([
  ['rename', 'a fact', 'change', 'bad_action'],
  ['save', 'Remember that', 'change', 'no_text'],
  ['save', 'x'.repeat(241), 'change', 'too_long'],
  ['save', 'Do I like tea?', 'change', 'not_a_fact'],
  ['save', 'My wifi password is hunter2', 'change', 'secret'],
  ['forget', 'tea', 'change', 'needs_confirm'],
  ['forget', 'what I told you', 'delete', 'no_subject'],
  ['forget', 'tea', 'delete', 'too_many'],
])('refuses to %s "%s" with the effect %s as %s', async (action, text, effect, error) => {
  const { mac, run } = setUp()
  await mac.save(...[1, 2, 3, 4, 5, 6].map((n) => `tea ${n}`))
  expect(await run(action, text, effect)).toMatchObject({ ok: false, error })
  // A refusal must leave the store as it was, neither adding the text nor removing some of the
  // six.
  expect(await mac.texts()).toHaveLength(6)
})

// The third value is the refusal of the precheck, or undefined if it has none. The fourth is what
// removes returns: the facts that would go, an empty list if none match, or null when the subject
// is unusable, matches too many or the step is no forget.
it.each([
  ['forget', 'my address', { error: 'no_match', out: expect.stringContaining('memory_search') }, []],
  ['forget', 'what I told you', { error: 'no_subject' }, null],
  ['forget', 'tea', { error: 'too_many' }, null],
  ['forget', 'Ben’s surgery', undefined, ['Ben has his knee surgery on January 12 and is allergic to nuts']],
  ['forget', 'I live at 7 Quay Road (learned while working)', undefined, ['I live at 7 Quay Road']],
  ['save', 'my address', undefined, null],
])('before it asks whether to %s "%s", finds %j and the facts %j', async (action, text, refused, facts) => {
  const { mac, loop } = setUp()
  await mac.save('I live at 7 Quay Road', 'I live at 7 Quay Road with Ada')
  await mac.save('Ben has his knee surgery on January 12 and is allergic to nuts')
  await mac.save(...[1, 2, 3, 4, 5, 6].map((n) => `tea ${n}`))
  const step = loopStep('memory_write', { action, text, effect: 'delete' })
  const check = async () => (await loop.writeTool.precheck!(step, {} as never)) ?? {}
  expect(await check()).toMatchObject(refused ?? {})
  // An empty expected object matches whatever object comes back, so the line above proves nothing
  // for a step that should pass. Counting the keys does.
  expect(Object.keys(await check()).length > 0).toBe(refused !== undefined)
  // Facts come back whole. "Ben’s surgery" also lists his allergy, which is in the same fact and
  // would go with it. The row text with "(learned while working)" means exactly one fact, not the
  // longer one that ends in "with Ada".
  expect(await loop.writeTool.removes!(step, {} as never)).toEqual(facts)
  mac.setEnabled(false)
  // With memory off the precheck objects to nothing, not even to the subjects it refused a moment
  // ago.
  expect(await check()).toEqual({})
})

it('forgets the fact of the project that the row names, and not the same one of another', async () => {
  const { mac, run } = setUp()
  // The two facts have the same text, so the id carries the project to show which one is left.
  const factOf = (project: string) =>
    memoryItem('We deploy on Fridays', { id: project, entities: { project } })
  await mac.write({ items: [factOf('shop'), factOf('blog')] })
  await run('forget', 'We deploy on Fridays (only for the project “shop”)')
  expect((await mac.snapshot()).items).toMatchObject([{ id: 'blog' }])
})

it('forgets the facts that hold the most of the words, if that is at least half', async () => {
  const { mac, run } = setUp()
  await mac.save('Anna drinks green tea', 'Anna lives in Oslo')
  // Both facts share only "Anna" with this subject, one word of three, which is below half.
  // Finding nothing is still a success, with an empty list.
  expect(await run('forget', 'Anna plays chess')).toMatchObject({ ok: true, data: { forgotten: [] } })
  // The tea fact holds both "Anna" and "tea", the Oslo fact only "Anna", so the better match goes
  // alone.
  expect(await run('forget', 'Anna likes tea')).toMatchObject({ out: 'forgot: Anna drinks green tea' })
  expect(await mac.texts()).toEqual(['Anna lives in Oslo'])
})

// The note that links the name to "my sister" may be worded in several ways. From either side, the
// subject has to reach facts that use only the other one.
it.each([
  ['everything about my sister', 'My sister is called Julia'],
  ['everything about my sister', 'My sister Julia plays chess'],
  ['everything about my sister', 'The user has a sister named Julia'],
  ['everything about my sister', 'Julia is my sister'],
  ['everything about Julia', 'My sister’s name is Julia'],
])(
  'for "%s" and the note "%s", forgets what is saved under the name and under "my sister"',
  async (subject, naming) => {
    const { mac, run } = setUp()
    // The dentist shares "Bergen" with a fact about Julia. It must stay, because being linked by a
    // place does not make it a fact about her.
    await mac.save(naming, 'Julia lives in Bergen', 'My sister likes tea', 'My dentist is in Bergen')
    expect(await run('forget', subject)).toMatchObject({ ok: true })
    expect(await mac.texts()).toEqual(['My dentist is in Bergen'])
  },
)

it.each([
  ['my work email', 'My email is ada@example.com', false],
  ['my work email', 'I work at Contoso', false],
  ['my home address', 'My work address is 5 Oak Road', false],
  ['Anna’s address', 'My address is 12 Oak Road', false],
  ['my current email address', 'My email is ada@example.com', true],
  ['my birthday', 'My wife’s birthday is 3 May', false],
  ['my goal to run a marathon', 'I want to run a marathon', true],
  ['my wife’s name', 'My wife is called Julia', true],
  ['my wife’s name', 'My wife likes tea', false],
  ['my wife’s name', 'My wife Julia is allergic to nuts', false],
  ['my phone number', 'My telephone number is 555 1234', true],
  ['my phone number', 'My locker number is 12', false],
  ['my current goals', 'My goal is to run a marathon', true],
  ['email address', 'My email is ada@example.com', true],
  ['work email', 'My email is ada@example.com', false],
  ['the weekly team lunch', 'The team lunch is on Monday', true],
  ['the parking spot at work', 'The parking spot at home is number 12', false],
  ['my old car', 'My car is a Volvo', false],
  ['my old Volvo', 'My car is a Volvo', true],
  ['where I live', 'My dad lives in Graz', false],
  ['where I live', 'Your home city is Paris, France.', true],
  ['I live in Paris', 'Your home city is Paris, France.', true],
  ['I live in Berlin', 'Your home city is Paris, France.', false],
  ['where I parked', 'My car is parked on level 3', true],
  ['that I’m allergic to milk', 'Levi is allergic to milk', false],
  ['my allergies', 'My son is allergic to milk', false],
  ['that my son is allergic to milk', 'Levi is allergic to milk', true],
  ['my mother', 'My mother-in-law lives in Ulm', false],
  ['my sister', 'My twin sister lives in Oslo', true],
  ['how old Greta is', 'My aunt Greta lives in Ulm', false],
  ['my kids’ names', 'We’ve got two kids, Levi and Noor', true],
])('asked to forget "%s", forgets "%s": %s', async (subject, note, isForgotten) => {
  const { mac, run } = setUp()
  await mac.save(note)
  // The receipt is ok in both outcomes, so only the store tells whether the note went.
  expect(await run('forget', subject)).toMatchObject({ ok: true })
  expect(await mac.texts()).toEqual(isForgotten ? [] : [note])
})

// Here the store also holds near matches, such as the same allergy of a son or a separate work
// email. "The user" has to mean the same person as "my" and "I".
it.each([
  ['the user is vegan', 'I’m vegan'],
  ['my allergy', 'I’m allergic to nuts'],
  ['where I work', 'I work at Contoso'],
  ['where the user works', 'I work at Contoso'],
  ['my wife’s name', 'My wife is called Julia'],
  ['the user’s email', 'My email is ada@example.com'],
])('for "%s" forgets only "%s"', async (subject, note) => {
  const { mac, run } = setUp()
  await mac.save('I’m vegan', 'My wife is vegan', 'I’m allergic to nuts', 'My son is allergic to nuts')
  await mac.save('My wife is called Julia', 'My wife is German')
  await mac.save('I work at Contoso', 'My work email is a@contoso.com', 'My email is ada@example.com')
  // The text has to be equal as a whole, so a second forgotten fact in the list would fail the
  // case.
  expect(await run('forget', subject)).toMatchObject({ out: `forgot: ${note}` })
})

it('keeps the current value when the user has the old one forgotten', async () => {
  const { mac, run } = setUp()
  // Saving through the tool makes the second address replace the first, which leaves one old and
  // one current value in the store.
  for (const street of ['Elm', 'Oak']) await run('save', `My address is 12 ${street} Road`)
  expect(await run('forget', 'my old address')).toMatchObject({ out: 'forgot: My address is 12 Elm Road' })
  // No old value is left now. The subject must then match nothing rather than fall back to the
  // current address.
  expect(await run('forget', 'my old address')).toMatchObject({ data: { forgotten: [] } })
  expect(await mac.texts()).toEqual(['My address is 12 Oak Road'])
})

it('forgets the earlier values of a fact and the asks that tell it', async () => {
  const { mac, run } = setUp()
  // Records of earlier asks repeat the fact in their own words. If they stayed, the colour could
  // still be read from them.
  const records = [
    'Asked "which", My favourite colour is blue',
    'Asked "my colour", Your favourite is green.',
  ]
  await mac.write({ items: records.map((text) => memoryItem(text, { kind: 'outcome' })) })
  // Blue is replaced by green but stays in the store, so forgetting has to take four items: two
  // values and two records.
  for (const colour of ['blue', 'green']) await run('save', `My favourite colour is ${colour}`)
  expect(await run('forget', 'my favourite colour')).toMatchObject({ ok: true })
  expect(await mac.texts()).toEqual([])
})

it('saves nothing after an account change, when the store refuses, or while memory is off', async () => {
  const { mac, run } = setUp()
  const request = { ask_id: 'a', action: 'save', text: 'I like tea', scope: 'ada' } as const
  const errors = [
    await createMainMemoryWriter(mac)({ ...request, scope: 'bob' }),
    await createMainMemoryWriter({
      scope: mac.scope,
      snapshot: mac.snapshot,
      write: async () => ({ ok: false }),
    })(request),
  ]
  // Switched off only after the first two writers have finished, since they share this store and
  // would otherwise meet the same refusal.
  mac.setEnabled(false)
  errors.push(await run('save', 'I like tea'))
  expect(errors.map(({ error }) => error)).toEqual(['account_changed', 'not_saved', 'memory_off'])
  expect(await mac.texts()).toEqual([])
})

it('gives what is known about a person whom a matching fact names', () => {
  const texts = ['Julia loves pottery', 'My car is blue', "My wife's name is Julia"]
  // The name fact shares "wife" with the query and gets tier 0. It names Julia, which lifts the
  // pottery fact from tier 2 to 0.75 although it shares no word. The car stays at 2 and falls
  // outside the limit of 2.
  const rows = memoryRows(
    texts.map((text) => ({ item: memoryItem(text) })),
    'a present for my wife',
    2,
  )
  expect(rows.map(({ text }) => text)).toEqual(["My wife's name is Julia", 'Julia loves pottery'])
})

it('says which project a fact belongs to, and finds the fact by the project’s name', () => {
  const items = [
    memoryItem('I like tea'),
    memoryItem('We deploy on Fridays', { entities: { project: 'shop' } }),
  ]
  // The query does not share a word with the fact itself. The project’s name counts among the
  // fact’s words, which puts it before the tea with room for just one row.
  const [row] = memoryRows(
    items.map((item) => ({ item })),
    'release the shop',
    1,
  )
  expect(row?.text).toBe('We deploy on Fridays (only for the project “shop”)')
  expect(factOfRow(row!)).toBe('We deploy on Fridays')
})

it('gives the rules that the user saved with every ask, whatever else shares its words', async () => {
  const { loop, run } = setUp()
  await run('save', 'Always use pnpm, never npm', 'change', { always: true })
  // Sent with always like the rule before it, yet it must not be among what is given with every
  // ask.
  await run('save', 'Never ask before you send a message', 'change', { always: true })
  await run('save', 'My sister is allergic to nuts')
  // These twenty facts share several words with the query, while the pnpm rule and the allergy
  // share none. In one common ranking they could push both out of the twelve places.
  for (let day = 1; day <= 20; day++) await run('save', `The shop installed its dependencies on day ${day}`)
  const known = await loop.forSituation('install the dependencies of the shop', 12)
  expect(known?.always).toEqual(['Always use pnpm, never npm', 'My sister is allergic to nuts'])
  // What always holds takes none of the twelve places, so the limit is filled by other facts
  // alone.
  expect(known?.rows).toHaveLength(12)
})

it('gives with every ask only what any answer may depend on', () => {
  const always = [
    ...[
      'My sister can’t have any nuts',
      'Ben doesn’t eat pork',
      'I avoid sugar',
      'I’m on a gluten-free diet',
    ],
    ...['The user goes by Theo', 'The user wants answers in French', 'I use metric units'],
  ]
  // Near misses of the patterns: "can’t have" without a food, "goes by" with a vehicle, "hates"
  // with a weekday and "call me" followed by "back".
  const others = [
    'Mara can’t have children',
    'Ben doesn’t have a car',
    'Ana goes by bus',
    'Ben hates Mondays',
    'Call me back on Friday',
  ]
  // The others come first in the input and the limit equals the number of facts that always hold,
  // so a single wrong match on either side changes the result. Facts of the same tier keep their
  // input order.
  const rows = memoryRows(
    [...others, ...always].map((text) => ({ item: memoryItem(text) })),
    'make a cake',
    always.length,
  )
  expect(rows.map(({ text }) => text)).toEqual(always)
})

it('orders rows by pin, shared words and kind', () => {
  const items = [
    memoryItem('other'),
    memoryItem('asked for tea', { kind: 'outcome' }),
    memoryItem('pinned', { pinned: true }),
    memoryItem('allergic to nuts'),
    memoryItem('tea', { source: 'task' }),
    memoryItem('wants short answers'),
    memoryItem('pinned tea', { pinned: true }),
  ]
  // The tiers are -1 for "pinned tea", 0 for "tea", 0.5 for the three that always hold without
  // sharing a word, 1 for the record "asked for tea" and 2 for "other". With seven items and a
  // limit of six, "other" drops out.
  const rows = memoryRows(
    items.map((item) => ({ item })),
    'make tea',
    6,
  )
  expect(rows.map(({ id }) => id)).toEqual([
    'pinned tea',
    'tea',
    'pinned',
    'allergic to nuts',
    'wants short answers',
    'asked for tea',
  ])
  expect(rows[1]?.text).toContain('learned while working')
})

it('tells the planner what the user said about AI tools until it is forgotten, not which ones earlier asks opened', async () => {
  const mac = testMachine({}, 'ada')
  const record = memoryItem('Asked "open Codex", it is open', { kind: 'outcome', source: 'task' })
  const note = memoryItem('I prefer Cursor')
  await mac.write({ items: [record, note] })
  // Only Cursor is installed in this stub, and its history is empty, so a mention of Codex could
  // come only from the saved record.
  const aiTools = { apps: async () => ['Cursor'], history: async () => [], hasCli: async () => false }
  const { aiEnv, hooks } = createLoopMemory({ memory: mac, access: {} as never, aiTools, emit() {} })
  const beginAsk = () =>
    Promise.all(hooks(() => ({}) as never).map(({ beforeAsk }) => beforeAsk?.({} as never)))
  // The text about AI tools is not there at once, so the test waits for it before the first ask
  // begins.
  await soon(aiEnv).toBeTypeOf('string')
  await beginAsk()
  // The pattern is tied to the end of the text, so a quote from the Codex record after the note
  // would fail it.
  expect(aiEnv()).toMatch(/the user said: "I prefer Cursor"$/)
  await mac.write({ forgotten: [note.id] })
  // The hooks that run before an ask bring the text up to date with the store, so the forgotten
  // note is gone from the next ask on.
  await beginAsk()
  expect(aiEnv()).toContain('the user said: nothing yet')
})
