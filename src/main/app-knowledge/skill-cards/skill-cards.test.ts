/*
 * Follows skill cards from raw data through parsing, the ledger and the search to the text for the
 * planner. A small "diary" card is the base that single tests change, while the search and the
 * index run on the bundled cards. Cards are parsed with the real parseActions, so a change to the
 * action grammar can fail tests here too.
 */
import { expect, test } from 'vitest'
import { parseActions } from '../../agent/computer-use/keys/grammar/parse.ts'
import { BUNDLED_CARDS } from './bundled-cards.ts'
import { fill, fillDeep } from './fill.ts'
import { cardText, searchCards, skillIndex } from './find-cards.ts'
import { loadCards, parseCard } from './parse-card.ts'
import { createSkillLedger } from './skill-ledger.ts'

const verb = { does: 'opens it', effect: 'change', status: 'unverified' }
const link = (url: string) => ({ ...verb, rungs: [{ channel: 'link', url }] })
/**
 * The spaces around the name are there on purpose: later tests expect the trimmed "Diary".
 */
const card = { id: 'diary', app: ' Diary ', verbs: { open_day: link('https://diary.test/{day}') } }
/**
 * A change replaces whole top-level fields, so a row that gives `verbs` drops open_day. An empty
 * text means that the card was accepted.
 */
const errorOf = (change: object) => {
  const parsed = parseCard({ ...card, ...change }, parseActions)
  return parsed.ok ? '' : parsed.error
}
const rung = (given: object) => ({ verbs: { go: { ...verb, rungs: [given] } } })

test('the shipped cards are valid', () => {
  const { cards, errors } = loadCards(BUNDLED_CARDS, parseActions)
  expect(errors).toEqual([])
  // Comparing with the raw cards also catches a misspelled or unknown field, which parsing would
  // drop without an error.
  expect(cards).toEqual(BUNDLED_CARDS)
})

test.each([
  [{ id: 'Diary!' }, 'card: bad id'],
  [{ app: ' ' }, 'diary: no app'],
  [{ hazards: 'none' }, 'diary: bad hazards'],
  [{ link_schemes: ['http'] }, 'diary: bad link scheme'],
  [{ params: { day: 1 } }, 'diary: bad params'],
  [{ verbs: {} }, 'diary: no verbs'],
  [{ verbs: { 'open day': verb } }, 'diary/open day: bad verb'],
  [{ verbs: { go: { ...verb, effect: 'destroy' } } }, 'diary/go: bad effect'],
  [{ verbs: { go: { ...verb, rungs: [] } } }, 'diary/go: no rungs'],
  [{ verbs: { go: link('diary://today') } }, 'diary/go#0: undeclared scheme diary'],
  [{ verbs: { go: link('diary://today') }, link_schemes: ['diary'] }, ''],
  [rung({ channel: 'keys', do: [{ drag: 1 }] }), 'diary/go#0: unsupported_action:0:drag'],
  [rung({ channel: 'keys', do: [{ key: 'a' }], expect: { colour: 'red' } }), 'diary/go#0: bad expect'],
  [rung({ channel: 'tool', tool: 'format_disk' }), 'diary/go#0: unknown tool'],
])('a card with %j is answered with "%s"', (change, error) => {
  expect(errorOf(change)).toBe(error)
})

test('the first card of an id is kept', () => {
  // The null at the end shows that loading goes on after a duplicate, and that errors keep the
  // order of the input.
  const { cards, errors } = loadCards([card, { ...card, app: 'Other' }, null], parseActions)
  expect(cards.map(({ app }) => app)).toEqual(['Diary'])
  expect(errors).toEqual(['diary: duplicate', 'card: not an object'])
})

test('fills parameters, and nothing when one is missing', () => {
  const params = { path: 'a b/c?d', empty: '' }
  expect(fill('x://{path}', params, 'url')).toBe('x://a%20b%2Fc%3Fd')
  expect(fill('x://{+path}', params, 'url')).toBe('x://a%20b/c?d')
  expect(fill('{path}!', params, 'text')).toBe('a b/c?d!')
  // An empty value counts as missing, so the whole text is refused instead of being filled in
  // part.
  expect(fill('{path}{empty}', params, 'text')).toBeNull()
  expect(fillDeep([{ type: '{path}' }, { wait: 5 }], params)).toEqual([{ type: 'a b/c?d' }, { wait: 5 }])
  // Every object inherits a "constructor". It must count as missing, which holds because fill
  // looks at own fields only.
  expect(fillDeep([{ type: '{constructor}' }], params)).toBeNull()
})

// Two failures in a row make a verb suspect. Without that it takes three failures that outnumber
// the verified runs: "no yes no" has two and stays verified, "no yes no yes no" has three against
// two and turns suspect.
test.each([
  ['no no', 'suspect'],
  ['no yes no', 'verified'],
  ['no yes no yes no', 'suspect'],
  ['no no yes', 'verified'],
  // A success that was not read back decides nothing.
  ['unread', 'suspect'],
  ['yes unread no', 'verified'],
])('after the receipts "%s" a verb of a suspect card is %s', (receipts, status) => {
  // The spaces and capitals in the reference below must still meet the key "diary/open_day".
  const ledger = createSkillLedger()
  for (const receipt of receipts.split(' '))
    ledger.recordReceipt(' Diary/Open_Day ', { ok: receipt !== 'no', verified: receipt === 'yes' })
  // The card starts as suspect so that a verb which no receipt has decided is seen to keep the
  // card's own status.
  const suspect = loadCards(
    [{ ...card, verbs: { open_day: { ...card.verbs.open_day, status: 'suspect' } } }],
    parseActions,
  ).cards
  expect(ledger.apply(suspect)[0]!.verbs.open_day!.status).toBe(status)
  // The ledger must answer with a copy; the card that went in stays suspect even when the verdict
  // is "verified".
  expect(suspect[0]!.verbs.open_day!.status).toBe('suspect')
})

test('finds a card by its application before one that only shares a word', () => {
  const found = (query: string) => searchCards(BUNDLED_CARDS, query).map(({ id }) => id)
  expect(found('export this from Premiere')[0]).toBe('premiere')
  expect(found('run the file in matlab')[0]).toBe('matlab')
  // Each of these words has fewer than three letters, so nothing is left to search for.
  expect(found('go to it')).toEqual([])
})

test('lists the cards of running applications first, whatever the system calls them', () => {
  const ids = (name: string, bundle?: string) =>
    skillIndex(BUNDLED_CARDS, [{ name, bundle }])
      .filter(({ open }) => open)
      .map(({ id }) => id)
  expect(ids('Adobe Photoshop 2026')).toEqual(['photoshop'])
  // "Zeichnung" is the name on a German system, so here the match has to come from the bundle id,
  // with the year behind it.
  expect(ids('Zeichnung', 'com.autodesk.AutoCAD2027')).toEqual(['autocad'])
  expect(ids('Statistik', 'com.stata.stata19')).toEqual(['stata'])
  // Letters straight after a known id belong to another application.
  expect(ids('Fotos', 'com.adobe.PhotoshopOther')).toEqual([])
  expect(ids('Notes', 'com.apple.Notes')).toEqual([])
  const [first] = skillIndex(BUNDLED_CARDS, [{ name: 'AutoCAD 2027' }])
  expect(first!.verbs[0]).toBe('draw_line(from, to), change')
})

test('describes a card to the planner', () => {
  const tool = { channel: 'tool', tool: 'open', target: 'https://diary.test', text: 'today' } as const
  const parsed = loadCards(
    [
      {
        ...card,
        params: { day: 'a date' },
        verbs: { open_day: { ...verb, never: ['Delete'], requires: 'a diary', rungs: [tool] } },
        notes: ['It is slow.'],
      },
    ],
    parseActions,
  )
  expect(cardText(parsed.cards[0]!)).toBe(
    `skill card diary (Diary): use a verb as a computer step with input {"skill":"diary/<verb>","params":{...}}
params: day = a date
- open_day, change: opens it (requires: a diary) (never: Delete)
    open target https://diary.test text "today"
note: It is slow.`,
  )
})
