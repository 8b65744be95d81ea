/*
 * Checks how an answer is cut into blocks, sentences and groups of sentences, and how reading
 * along is timed and scrolled. Times, scroll positions and the motion setting are passed in as
 * plain values, so the expected numbers can be worked out by hand and no timer has to run. The
 * block cases pair a Markdown text with the exact blocks it must give, including texts that only
 * look like a table, a quote or a formula and must stay paragraphs.
 */
import { expect, it, vi } from 'vitest'
import { chunkSentences, isWideRealtimeAnswer, shownNumbers, type WideBlock, wideBlocks } from './blocks.ts'
import {
  createReadAlongFollower,
  followReadAlong,
  readAlongClock,
  readAlongPlan,
  readAlongSentences,
} from './read-along.ts'

const paragraph = (text: string): WideBlock => ({ kind: 'paragraph', text })
/**
 * Spreading an undefined number adds no key, so a bullet is built without one. A 0 would be
 * dropped in the same way.
 */
const item = (text: string, depth = 0, number?: number) => ({ text, depth, ...(number && { number }) })

it.each<[string, WideBlock[]]>([
  [
    'a | b\r\n--- | ---\r\n| 1 | 2 | 3 |\nEnd',
    [{ kind: 'table', header: ['a', 'b'], rows: [['1', '2', '3']] }, paragraph('End')],
  ],
  [
    'Or | Means\n---|---\n`a \\| b` | \\| pipes\n`a || b` |',
    [{ kind: 'table', header: ['Or', 'Means'], rows: [['`a | b`', '| pipes'], ['`a || b`']] }],
  ],
  ['a | b\n- | -', [paragraph('a | b'), { kind: 'list', items: [item('| -')] }]],
  ['a | b\n-|-', [paragraph('a | b\n-|-')]],
  ['Intro\na | b\n--', [paragraph('Intro'), paragraph('a | b\n--')]],
  [
    'Do:\n1. One\n   - small\n\n   more\n\n2) Two\n## Next',
    [
      paragraph('Do:'),
      { kind: 'list', items: [item('One', 0, 1), item('small\nmore', 1), item('Two', 0, 2)] },
      { kind: 'heading', text: 'Next' },
    ],
  ],
  [
    '3. Then\n\n- [x] paid\n- [ ] sent',
    [{ kind: 'list', items: [item('Then', 0, 3), item('☑ paid'), item('☐ sent')] }],
  ],
  ['a | b\n:-:|-:\n1 | 2', [{ kind: 'table', header: ['a', 'b'], rows: [['1', '2']] }]],
  ['|a|b|\n|-|-|\n|1|2|', [{ kind: 'table', header: ['a', 'b'], rows: [['1', '2']] }]],
  ['> 50% agree\n>= 5', [paragraph('> 50% agree\n>= 5')]],
  ['> 5 came\n> and left', [{ kind: 'quote', blocks: [paragraph('5 came\nand left')] }]],
  ['Signed:\n______', [paragraph('Signed:\n______')]],
  ['Soft rain  \non the roof\n\n---\nOther', [paragraph('Soft rain\non the roof'), paragraph('Other')]],
  [
    'He said:\n> - no\n>\n> So.',
    [
      paragraph('He said:'),
      { kind: 'quote', blocks: [{ kind: 'list', items: [item('no')] }, paragraph('So.')] },
    ],
  ],
  [
    'So\n$$\nx = 1\n$$\n\\[y\\]',
    [paragraph('So'), { kind: 'math', text: '$$\nx = 1\n$$' }, { kind: 'math', text: '\\[y\\]' }],
  ],
  ['$$x$$ is one\n$$ never closed', [paragraph('$$x$$ is one'), paragraph('$$ never closed')]],
])('reads the blocks of %j', (text, blocks) => {
  expect(wideBlocks(text)).toEqual(blocks)
})

it.each([
  ['dates as they are written', [5, 5, 6], [5, 5, 6]],
  ['a list that says only 1, over bullets without a number', [1, undefined, 1, 1], [1, undefined, 2, 3]],
])('numbers %s', (_name, written, shown) => {
  // Every item has depth 0, since shownNumbers is given the items of one level, as List does with
  // the heads of its groups.
  expect(shownNumbers(written.map((number) => ({ text: 'a', depth: 0, number })))).toEqual(shown)
})

// The cases sit close to the limits: three short sentences are not wide but four are, and 261
// characters are wide even as a single word.
it.each([
  [' \n ', false],
  ['One. Two. Three.', false],
  ['One. Two. Three. Four.', true],
  ['x'.repeat(261), true],
  ['a |b| c', true],
])('decides whether answer %# is wide', (text, wide) => {
  expect(isWideRealtimeAnswer(text)).toBe(wide)
})

it('groups sentences and leaves out nothing', () => {
  expect(chunkSentences('One. Two. Three. Four. Five.', 2)).toEqual(['One. Two.', 'Three. Four.', 'Five.'])
  expect(chunkSentences('  ', 2)).toEqual([])
})

// The point in "3.50" is no end because no blank follows it, and the two leading blanks belong to
// no sentence, so the first one starts at 2.
it('cuts sentences at their ends and at line breaks, but not after an abbreviation or a list number', () => {
  const text = '  Ask Dr. Hale. It costs 3.50!\n1. A list item\nDone'
  const sentences = readAlongSentences(text).map(({ start, end }) => text.slice(start, end))
  expect(sentences).toEqual(['Ask Dr. Hale.', 'It costs 3.50!', '1. A list item', 'Done'])
})

it.each([
  [0, 700],
  [1, 500],
  [900, 1100],
])('stretches the timetable to %i spoken characters, within bounds', (spokenChars, secondStartMs) => {
  // "One." is 4 characters, which at 10 a second takes 400 ms, and the line break adds 300. With 0
  // spoken characters the scale is 1, giving 700. For 1 the ratio 1/9 is raised to 0.5, giving 200
  // + 300, and for 900 the ratio 100 is lowered to 2, giving 800 + 300. The pause is not scaled.
  expect(readAlongPlan('One.\nTwo.', spokenChars, 10).startsMs).toEqual([0, secondStartMs])
})

it('tells which sentence is read and when that changes', () => {
  const at = (now: number) =>
    readAlongClock(readAlongPlan('One. Two.', 0, 10), { startedAt: 1000, chars: 0 }, now)
  // The sentences start at 0 and 400 ms after 1000. At 900 speech is still 100 ms away, at 1100
  // the second sentence is 300 ms off, and at 9000 nothing follows the last one.
  expect([at(900), at(1100), at(9000)]).toEqual([
    { index: -1, changesInMs: 100 },
    { index: 0, changesInMs: 300 },
    { index: 1, changesInMs: undefined },
  ])
})

const scroller = () => ({ scrollTop: 0, clientHeight: 300, scrollTo: vi.fn() })

// The view is 300 high. A box at 400 is placed a third of that, 100, below the top, so the scroll
// goes to 300. A box of height 250 exceeds 0.66 of the view, gets no lead and goes to 400.
it.each([
  [{ top: 0, height: 20 }, undefined],
  [{ top: 400, height: 20 }, 300],
  [{ top: 400, height: 250 }, 400],
])('scrolls to %j only when it is out of view', (box, top) => {
  expect(followReadAlong(scroller(), box, false)).toBe(top)
})

it('stops following after a manual scroll until the next answer', () => {
  const follower = createReadAlongFollower(() => true)
  const follow = () => follower.follow(scroller(), { top: 400, height: 20 })
  follower.show('first')
  follower.manual()
  // Showing the same answer again must not undo the manual scroll; only a different text turns
  // following back on.
  follower.show('first')
  expect(follow()).toBeUndefined()
  follower.show('second')
  expect(follow()).toBe(300)
})
