/*
 * These tests check the texts that tell a model how a tool is operated, what its documentation
 * says, which earlier actions failed or worked, and which links are dead. Most of them render
 * small fixtures and look for telling fragments. Where a limit matters, the budget comes from the
 * measured size of a full block, so the tests do not depend on how tokens are estimated.
 */
import { expect, test } from 'vitest'
import { command, topic } from '../known.testing.ts'
import type { ReferencePicks } from '../reference/pick-for-ask.ts'
import { BUNDLED_TOOLS } from '../tools/bundled-tools.ts'
import { renderCommandBlock } from './command-block.ts'
import { renderKnowledgeBlock } from './knowledge-block.ts'
import { renderLessonBlock, type ShownLesson } from './lesson-block.ts'
import { rejectedNotes } from './rejected-notes.ts'
import { estimateTokens } from './text.ts'

const sourceUrl = 'https://docs.test/'
/**
 * Four commands are one more than the default floor, so exactly one can go before the steps do.
 * Only "trim" is marked as a variant, in lower case, because names are lowered before they are
 * looked up.
 */
const picks: ReferencePicks = {
  variantNames: new Set(['trim']),
  commands: ['Trim', 'Join', 'Split', 'Loft'].map((name) =>
    command(name, `${name}s curves`, { menuPath: ['Edit', name], aliases: ['x'] }),
  ),
  inputs: [{ input: 'Scroll', does: 'Zooms', sourceUrl }],
  controls: [{ label: 'Snap', where: 'the status bar', sourceUrl }],
  fundamentals: [topic('Layers hold objects', { steps: ['Open the panel', 'Press +'] })],
}

test('leaves out controls, then inputs, then commands, down to the floor', () => {
  const whole = renderCommandBlock('Rhino', null, picks, { maxTokens: 1000 }).block
  // Each part stands for one kind of content. Trim and Join are not tracked, so losing them does
  // not add a state.
  const partsOf = (block: string) =>
    ['"Snap"', 'Scroll', '- Loft', '- Split', 'Press +'].filter((part) => block.includes(part))
  expect(partsOf(whole)).toHaveLength(5)
  const seen = new Set<string>()
  // Lowering the budget by one token at a time passes through every state the shortening can stop
  // in. The set keeps the order in which they first appear, so it records the order of removal.
  for (let maxTokens = estimateTokens(whole); maxTokens > 0; maxTokens--) {
    const { block } = renderCommandBlock('Rhino', null, picks, { maxTokens })
    expect(estimateTokens(block)).toBeLessThanOrEqual(maxTokens)
    seen.add(partsOf(block).join(' '))
  }
  // Loft goes while four commands exceed the floor of three, then the second step, and only then
  // Split. The empty entry covers blocks without any tracked part as well as no block at all.
  expect([...seen]).toEqual([
    '"Snap" Scroll - Loft - Split Press +',
    'Scroll - Loft - Split Press +',
    '- Loft - Split Press +',
    '- Split Press +',
    '- Split',
    '',
  ])
})

test('a compact block shows the menu only of commands that share their name', () => {
  const { block } = renderCommandBlock('Rhino', null, picks, { maxTokens: 1000, compact: true })
  // The Join line follows directly on the menu of Trim, which also shows that the alias "x" is
  // gone from both.
  expect(block).toContain('- Trim: Trims curves | menu: Edit then Trim\n- Join: Joins curves\n')
})

// A known command surface is worth a block even without a single pick. Without either, the result
// is empty.
test('shows how commands are typed although none fits', () => {
  const none = { ...picks, commands: [], inputs: [], controls: [], fundamentals: [] }
  const surface = {
    kind: 'command-line',
    focus: { how: 'Start typing', keys: 'Cmd+3' },
    grammar: ['Enter runs it'],
    cancel: 'Esc',
  } as const
  // The surface is read-only through "as const", so the grammar is passed as a fresh array.
  const { block } = renderCommandBlock('Rhino', { ...surface, grammar: ['Enter runs it'] }, none)
  expect(block).toContain(
    'Focus: Cmd+3; Start typing\nGrammar:\n- Enter runs it\nCancel a half-typed command: Esc',
  )
  expect(renderCommandBlock('Rhino', null, none).block).toBe('')
})

test('marks old documentation, and shortens the last topic first', () => {
  const now = Date.parse('2026-12-29')
  const first = {
    tool: 'Rhino',
    topic: topic('Join curves', { steps: ['One', 'Two'], fetchedAt: '2025-03-01' }),
  }
  const last = { tool: 'Rhino', topic: topic('Split a curve', { steps: ['Three', 'Four'] }) }
  const { block } = renderKnowledgeBlock([first, last], { now })
  expect(block).toContain('- Rhino: Join curves (docs from March 2025) [source: https://docs.test/page#11]')
  // One token less than the whole is enough to cost a step, and it is taken from the end of the
  // last topic.
  const shorter = renderKnowledgeBlock([first, last], { now, maxTokens: estimateTokens(block) - 1 }).block
  expect(shorter).toContain('Two')
  expect(shorter).not.toContain('Four')
})

// The first two lessons are equal and give one line. The label of 60 characters is too long for
// the budget, but the shorter lesson after it must still be written. The heading is cut off before
// comparing.
test('writes each lesson once, and skips one that does not fit', () => {
  const lesson = { app: { name: 'Notes' }, kind: 'failed', actionKind: 'left_click', route: 'pixel' }
  const lessons: ShownLesson[] = [
    { ...lesson, controlRole: 'button', label: 'Say "hi"', error: 'no-effect' },
    { ...lesson, controlRole: 'button', label: 'Say "hi"', error: 'no-effect' },
    { ...lesson, label: 'x'.repeat(60), error: 'failed' },
    { ...lesson, kind: 'worked', route: 'menu', actionKind: 'press', controlRole: 'menu item' },
  ]
  expect(renderLessonBlock(lessons, { maxTokens: 74 }).split('\n').slice(1)).toEqual([
    `- a click at a screen position on the button "Say 'hi'" failed (no-effect).`,
    '- a press by the menu on a menu item worked after another way failed.',
  ])
  expect(renderLessonBlock([])).toBe('')
})

// "setting" matches the settings in the link, while "colour" does not. The right ask is still not
// enough when the tool is not among those given.
test('warns of a dead link only when the ask leads there', () => {
  const rejected = [
    { bundleId: 'com.adobe.Photoshop', url: 'photoshop://open/settings', note: '', checkedAt: '2026-10-06' },
  ]
  const tools = BUNDLED_TOOLS.filter(({ id }) => id === 'photoshop')
  expect(rejectedNotes('change a setting', tools, rejected)).toContain(
    'photoshop://open/settings is known NOT',
  )
  expect(rejectedNotes('change the colour', tools, rejected)).toBe('')
  expect(rejectedNotes('change a setting', [], rejected)).toBe('')
})
