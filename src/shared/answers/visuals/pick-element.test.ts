/*
 * Pins down which element a visual is drawn with and what data that element receives. One table
 * feeds well-formed visuals straight to pickElement; another sends loosely written ones through
 * writtenVisual first, as their field names and shapes vary. Malformed fields must lead to no
 * element instead of an error. The remaining tests call the flow layout, the comparison and the
 * title check directly, where exact places and values matter.
 */
import { expect, test } from 'vitest'
import { comparisonOf } from './comparison.ts'
import { flowLayoutOf } from './graph.ts'
import { pickElement, visualTitleFor } from './pick-element.ts'
import { SPEC_VALUE_MAX } from './tables.ts'
import { writtenVisual } from './written-visual.ts'

/**
 * The nodes have no labels, so nodesOf falls back to their ids and keeps them.
 */
const nodes = ['a', 'b', 'c'].map((id) => ({ id }))
/**
 * A pair is a text of two letters that is taken apart by character: "ab" is an edge from a to b.
 */
const edges = (...pairs: string[]) => pairs.map(([from, to]) => ({ from, to }))
/**
 * Two short columns and two rows make a spec sheet by default; the cases change one part at a time
 * to move the table to another element.
 */
const table = (secured?: object, value: unknown = 2) => ({
  kind: 'table',
  columns: ['Owner', 'Total'],
  rows: [
    ['ann', 1],
    ['bob', value],
  ],
  secured,
})
/**
 * The viewer matches the row of "ann" alone, so one row, that of "bob", counts as hidden.
 */
const rule = { column: 'Owner', viewer: 'ann', rule: 'own rows only' }

// Several expected values sit right at a limit. Of 105 titled records 100 are kept, and the 5 cut
// ones plus 3.5 rounded down make 8 more. A step title of 140 characters stays whole, while a
// detail of 500 is cut to 399 and an ellipsis. "1. Open it" loses its number because it comes
// first; "3. Close it" comes second and keeps its own. The edges ab and bc touch all nodes, but no
// node starts or ends both, so that hub is drawn as a flow.
test.each<[string, object, object]>([
  [
    '105 records',
    { kind: 'records', more: 3.5, items: [{ title: ' ' }, ...Array(105).fill({ title: 'x' })] },
    { element: 'record-list', records: { items: Array(100).fill({ title: 'x' }), more: 8 } },
  ],
  ['a chart titled with a sum', { kind: 'chart', title: '12 x 4 = 48' }, { element: 'math-block' }],
  ['a chart titled with years', { kind: 'chart', title: '2020-2024' }, { element: 'chart' }],
  ['two short columns', table(), { element: 'spec-sheet' }],
  ['a unit in a header', { ...table(), columns: ['Owner', 'Total (€)'] }, { element: 'data-table' }],
  [
    'a row with an empty cell',
    {
      ...table(),
      rows: [
        ['Ann', '01 23'],
        ['Ben', ''],
        ['Cleo', '04 56'],
      ],
    },
    { element: 'data-table' },
  ],
  [
    'an empty row',
    {
      ...table(),
      rows: [
        ['Ann', '01 23'],
        ['', ''],
        ['Cleo', '04 56'],
      ],
    },
    { element: 'spec-sheet' },
  ],
  ['a long value', table(undefined, 'x'.repeat(SPEC_VALUE_MAX + 1)), { element: 'data-table' }],
  [
    'three columns with a blank first header',
    { kind: 'table', columns: ['', 'A', 'B'], rows: Array(2).fill(['Price', 1, 2]) },
    { element: 'data-table' },
  ],
  ['seven rows of two columns', { ...table(), rows: Array(7).fill(['a', 1]) }, { element: 'data-table' }],
  [
    'one property',
    { kind: 'spec', rows: [{ label: 'Price', value: '$5' }] },
    { element: 'spec-sheet', spec: { rows: [{ value: '$5' }] } },
  ],
  [
    'ten long steps',
    { kind: 'steps', items: Array(10).fill({ label: 'x'.repeat(140) }) },
    { events: Array(10).fill({ title: 'x'.repeat(140) }) },
  ],
  ['a row rule', table(rule), { element: 'secure-table', secure: { hidden: 1 } }],
  ['a row rule on an unknown column', table({ ...rule, column: 'Team' }), { element: 'spec-sheet' }],
  ['a row rule that hides every row', table({ ...rule, viewer: 'cy' }), { element: 'spec-sheet' }],
  [
    'events, one without a time',
    { kind: 'timeline', events: [{ title: 'A' }, { title: 'B', time: 1990 }, { title: 'C', time: 'now' }] },
    { events: [{ title: 'A', time: '' }, { time: '1990' }, { time: 'now' }] },
  ],
  [
    'events with whole dates',
    { kind: 'timeline', events: Array(7).fill({ title: 'A', time: 'September 2014' }) },
    { events: Array(7).fill({ time: 'September 2014' }) },
  ],
  [
    'steps that bring their numbers',
    { kind: 'steps', items: [{ label: '1. Open it' }, { label: '3. Close it' }] },
    { events: [{ title: 'Open it' }, { title: '3. Close it' }] },
  ],
  [
    'a long path in a diff',
    { kind: 'diff', filename: `src/${'folder/'.repeat(8)}totals.ts`, lines: [{ type: 'add', text: 'x' }] },
    { diff: { filename: expect.stringMatching(/^src.*….*totals\.ts$/) } },
  ],
  ['one step', { kind: 'steps', items: [{ label: 'A' }] }, { element: 'timeline', events: [{ title: 'A' }] }],
  [
    'a diff',
    { kind: 'diff', lines: [{ type: 'add', text: ' x' }, { type: 'hunk' }] },
    { diff: { filename: 'change', additions: 1, deletions: 0, lines: [{ kind: 'added', text: ' x' }] } },
  ],
  [
    'a long step, with a mark where it is cut',
    { kind: 'steps', items: [{ label: 'A', sub: 'x'.repeat(500) }, { label: 'B' }] },
    { events: [{ detail: `${'x'.repeat(399)}…` }, { title: 'B' }] },
  ],
  ['a star', { kind: 'hub', nodes, edges: edges('ab', 'ac') }, { element: 'hub' }],
  ['a hub of two hops', { kind: 'hub', nodes, edges: edges('ab', 'bc') }, { element: 'flow-graph' }],
  ['an unknown kind', { kind: 'pie' }, { element: 'none', why: 'unknown kind pie' }],
])('chooses the element for %s', (_, visual, choice) => {
  // Only the listed properties are compared, but arrays must have the same length. An empty object
  // in an expected array thus says that an entry exists, without checking it.
  expect(pickElement({ visual })).toMatchObject(choice)
})

test.each('records math show code diff sources steps timeline spec compare hub flow'.split(' '))(
  'a %s visual with malformed fields gets no element',
  (kind) => {
    // The junk covers a missing value, an object where a list or text belongs, and a list whose
    // entries are null, a number, a list and an object with an object as its label.
    for (const junk of [null, {}, [null, 7, [], { label: {} }]]) {
      // All field names get the same junk at once, so one visual serves each kind whichever fields
      // it reads.
      const fields = 'title items expr ui code lines events rows nodes edges'
        .split(' ')
        .map((name) => [name, junk])
      expect(pickElement({ visual: { ...Object.fromEntries(fields), kind } }).element).toBe('none')
    }
  },
)

// These shapes reach pickElement only after writtenVisual has mapped them. Amounts such as "$1.2M"
// have no plain number, so those bars become rows of a spec sheet with their text intact; one null
// among usable bars leaves the chart in place. Eight nodes exceed the graph's maximum of six: a
// flow has an order and turns into events, a hub has none and turns into an outline. An unknown
// kind is drawn if it has a single list with labels, but not if it has several lists.
test.each<[string, object, object]>([
  [
    'a steps list of texts',
    { kind: 'steps', steps: ['Open it', 'Save'] },
    { events: [{ title: 'Open it' }, {}] },
  ],
  [
    'dates in place of times',
    { kind: 'timeline', items: [{ date: 1969, name: 'Moon' }, [1981, 'Shuttle']] },
    {
      events: [
        { time: '1969', title: 'Moon' },
        { time: '1981', title: 'Shuttle' },
      ],
    },
  ],
  [
    'the days of a plan, one without a title of its own',
    {
      kind: 'timeline',
      events: [
        { day: 'Day 1', title: 'Oslo' },
        { day: 'Day 2', detail: 'Bergen' },
      ],
    },
    {
      events: [
        { time: 'Day 1', title: 'Oslo' },
        { time: '', title: 'Day 2', detail: 'Bergen' },
      ],
    },
  ],
  [
    'three options',
    { kind: 'compare', options: ['Train', 'Bus', 'Car'] },
    { element: 'outline', why: 'compare of three options' },
  ],
  [
    'table rows that name their cells',
    {
      type: 'table',
      headers: ['A', 'Free'],
      rows: [
        { A: 'x', Free: true },
        { A: 'y', Free: false },
      ],
    },
    {
      spec: {
        rows: [
          { label: 'x', value: '✓' },
          { label: 'y', value: '✗' },
        ],
      },
    },
  ],
  ['a bar chart', { kind: 'bars', data: [{ name: 'Rent', value: 900 }] }, { element: 'chart' }],
  [
    'amounts that are no plain numbers',
    {
      kind: 'chart',
      bars: [
        { label: 'A', value: '$1.2M' },
        { label: 'B', value: '$800k' },
      ],
    },
    { spec: { rows: [{ value: '$1.2M' }, { value: '$800k' }] } },
  ],
  [
    'a bar without an amount',
    {
      kind: 'chart',
      bars: [
        { label: '2024', value: 3 },
        { label: '2025', value: null },
        { label: '2026', value: '.5' },
      ],
    },
    { element: 'chart' },
  ],
  [
    'edges between labels',
    { kind: 'flow', nodes: ['Ask', 'Plan'], edges: [{ source: 'Ask', target: 'Plan' }] },
    { graph: { edges: [{ from: 'n0', to: 'n1' }] } },
  ],
  [
    'eight nodes',
    { kind: 'flow', nodes: Array(8).fill('Step') },
    { events: Array(8).fill({ title: 'Step' }) },
  ],
  ['eight nodes in no order', { kind: 'hub', nodes: Array(8).fill('Client') }, { element: 'outline' }],
  [
    'fenced code',
    { kind: 'code', lang: 'js', code: '```js\nlet a\n```' },
    { code: { language: 'js', code: 'let a' } },
  ],
  [
    "a diff's own signs",
    { kind: 'diff', lines: ['+new', '-old', { type: 'remove', text: 'older' }, 'same'] },
    { diff: { additions: 1, deletions: 2, lines: [{}, {}, {}, { text: 'same' }] } },
  ],
  ['a kind that does not exist', { kind: 'list', items: ['a', 'b'] }, { element: 'outline' }],
  ['several lists of an unknown kind', { kind: 'pie', labels: ['a'], values: [1] }, { element: 'none' }],
  ['a list without labels', { kind: 'gallery', images: [{ url: 'https://a.test' }] }, { element: 'none' }],
])('draws a written visual with %s', (_, visual, choice) => {
  expect(pickElement({ visual: writtenVisual({ ...visual }) })).toMatchObject(choice)
})

// Columns follow the order in which the rows first name them: the first row gives A and C, the
// second adds B, so B comes last and is undefined in the first row. Options become columns and
// their lists become rows, where several entries get bullets, a single one stays bare and a
// missing list leaves an empty cell.
test.each<[string, object, object]>([
  [
    'rows that leave out cells',
    {
      kind: 'table',
      rows: [
        { A: 1, C: 3 },
        { A: 1, B: 2, C: 3 },
      ],
    },
    {
      columns: ['A', 'C', 'B'],
      rows: [
        [1, 3, undefined],
        [1, 3, 2],
      ],
    },
  ],
  [
    'options that list their own traits',
    {
      kind: 'comparison',
      options: [
        { name: 'Mac', pros: ['quiet', 'light'], cons: ['expensive'] },
        { name: 'PC', pros: ['cheap'] },
        { name: 'Tablet', cons: ['small'] },
      ],
    },
    {
      columns: ['', 'Mac', 'PC', 'Tablet'],
      rows: [
        ['Pros', '• quiet\n• light', 'cheap', ''],
        ['Cons', 'expensive', '', 'small'],
      ],
    },
  ],
])('keeps each cell in its column in a table of %s', (_, visual, table) => {
  expect(writtenVisual({ ...visual })).toMatchObject({ kind: 'table', ...table })
})

// Places are written as column and row. Without edges the nodes stand side by side in their own
// order. The edge ax names no node and bb is a loop, so both are dropped, and b and c share column
// 1. In the third case ca would close a cycle and does not count for the depth. In the last one b
// is visited before c, so bc is kept and cb is the edge left out, although cb is listed first.
test.each([
  [[], ['0,0', '1,0', '2,0']],
  [
    ['ab', 'ac', 'ax', 'bb'],
    ['0,0', '1,0', '1,1'],
  ],
  [
    ['ab', 'bc', 'ca'],
    ['0,0', '1,0', '2,0'],
  ],
  [
    ['ab', 'cb', 'bc'],
    ['0,0', '1,0', '2,0'],
  ],
])('lays out a flow with the edges %j', (pairs, places) => {
  expect(
    flowLayoutOf({ nodes, edges: edges(...pairs) })?.nodes.map(({ column, row }) => `${column},${row}`),
  ).toEqual(places)
})

// The first two nodes name the options and the rest alternate: A1 and B1 fill the first row, A2
// the second. Its partner would be at index 5 of a list of five, so the second option gets false
// there. The ids fall back to "a" and "b" as the nodes bring none.
test('a comparison marks the trait that one option lacks', () => {
  expect(comparisonOf(['A', 'B', 'A1', 'B1', 'A2'].map((label) => ({ label })))).toEqual({
    traitLabels: ['A1', 'A2'],
    options: [
      { id: 'a', name: 'A', headline: '', traits: [{ text: 'A1' }, { text: 'A2' }] },
      { id: 'b', name: 'B', headline: '', traits: [{ text: 'B1' }, false] },
    ],
  })
})

test("hides a visual's title that only repeats the card's", () => {
  // Case, extra blanks and a final full stop make no difference.
  expect(visualTitleFor('Cats and dogs', ' cats  AND dogs.')).toBe('')
  // A comma inside the title does, and the title comes back unchanged.
  expect(visualTitleFor('Cats and dogs', 'Cats, and dogs')).toBe('Cats, and dogs')
})
