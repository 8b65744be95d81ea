/*
 * Plays whole explanations against a fake screen and a fake voice, and checks what is drawn, said
 * and left behind. `setUp` builds the dependencies around plain records of marks, spoken lines and
 * cards, which the tests read at chosen moments. All time is fake: a run moves on only while
 * `wait` advances the clock, so a run is awaited only after enough time has passed. The waits are
 * worked out from the speech and reading times below and the reveal time in `shape`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { SceneOp } from '../../../shared/overlay/scene/types.ts'
import type { CoachStepCard } from '../../../shared/overlay/step-card.ts'
import { pause } from '../../../shared/util/pause.ts'
import type { ExplanationBeat } from './beat.ts'
import { Explanations } from './explanations.ts'

const SPEECH_MS = 1000
const READING_MS = 5000
/**
 * The async variant lets promises settle between timers, which the beats need because each step
 * starts from the end of another.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

/**
 * A reveal of 660 ms is 20 frames of 33 ms, shorter than the speech, so the voice decides how long
 * a beat lasts.
 */
const shape = (id: string, more: Partial<ExplanationBeat> = {}, groupId?: string): ExplanationBeat => ({
  id,
  speech: `Line ${id}`,
  visual: { kind: 'shape', revealMs: 660, mark: { id, groupId, kind: 'line', filled: false, points: [] } },
  ...more,
})

/**
 * `displayed: false` makes every scene call report failure and adds no mark, `addMs` delays each
 * added mark, and `isHeard: false` stands for a missing voice.
 */
function setUp({ displayed = true, addMs = 0, isHeard = true } = {}) {
  const screen = {
    marks: new Map<string, { groupId?: string; progress?: number }>(),
    pointer: false,
    highlight: false,
  }
  const spoken: string[] = []
  const shown: CoachStepCard[] = []
  async function scene(op: SceneOp) {
    const { marks } = screen
    if (op.op === 'add' && displayed) {
      await pause(addMs)
      marks.set(op.mark.id, { ...op.mark })
    }
    // A mark may be gone by the time its reveal goes on, and the update is then dropped.
    if (op.op === 'update') Object.assign(marks.get(op.id) ?? {}, op.patch)
    if (op.op === 'clear') marks.delete(op.id)
    if (op.op === 'clearGroup')
      for (const [id, mark] of marks) if (mark.groupId === op.groupId) marks.delete(id)
    if (op.op === 'guide') screen.pointer = op.guide !== null
    return { displayed, markIds: [...marks.keys()] }
  }
  const explanations = new Explanations({
    scene,
    async highlight() {
      screen.highlight = true
      return { x: 0, y: 0, w: 1, h: 1 }
    },
    clearHighlight: () => Object.assign(screen, { highlight: false }),
    speak: (line) => spoken.push(line),
    speechDone: async () => {
      await pause(SPEECH_MS)
      return isHeard
    },
    async showLine(card, signal) {
      shown.push(card)
      // Cards are shown one at a time, so the last one is the one to take down. A card that was
      // read to its end stays in the list.
      signal.addEventListener('abort', () => shown.pop())
      await pause(READING_MS)
    },
    stopSpeech() {},
  })
  return { explanations, screen, spoken, shown }
}

it('plays the beats in order, leaves the marks up, and then ends the held session', async () => {
  const { explanations, screen, spoken } = setUp()
  const end = vi.fn()
  const run = explanations.presentExplanation([shape('a'), shape('b')])
  expect(explanations.holdSessionEndForExplanation(end)).toBe(true)
  // Half of the first line: the second beat must not have started, nor the session have ended.
  await wait(SPEECH_MS / 2)
  expect([spoken, screen.pointer, end.mock.calls]).toEqual([['Line a'], true, []])
  await wait(3 * SPEECH_MS)
  expect(await run).toMatchObject({ status: 'done' })
  expect([...screen.marks.values()]).toMatchObject([{ progress: 1 }, { progress: 1 }])
  expect([spoken, screen.pointer, end.mock.calls.length]).toEqual([['Line a', 'Line b'], false, 1])
})

it('removes everything on a stop, including a mark that was still being added', async () => {
  // The first mark has a group of its own, so clearing the explanation's group misses it and it
  // has to be cleared by id.
  const { explanations, screen, spoken } = setUp({ addMs: 400 })
  const highlight: ExplanationBeat = { id: 'h', visual: { kind: 'target', text: 'Save' } }
  const run = explanations.presentExplanation([shape('a', {}, 'own'), highlight, shape('b')])
  // Beat a takes 400 ms to add and 1000 ms to speak, and the highlight has no line. At 1600 ms the
  // mark of b is therefore halfway through its 400 ms, and lands only after the stop.
  await wait(400 + SPEECH_MS + 200)
  expect([screen.marks.size, screen.highlight]).toEqual([1, true])
  explanations.stopExplanation('stop')
  await wait(5000)
  expect(await run).toMatchObject({ status: 'stopped' })
  expect([screen, spoken]).toEqual([{ marks: new Map(), pointer: false, highlight: false }, ['Line a']])
})

it.each([
  ['before its line', 500, []],
  ['during its line', 0, ['Line a']],
])(
  'continues a reveal that was paused %s, and says the line once',
  async (_name, speechOffsetMs, saidSoFar) => {
    const { explanations, screen, spoken } = setUp()
    void explanations.presentExplanation([shape('a', { speechOffsetMs })])
    // Ten full frames, or 330 ms, have been drawn: half of the reveal. A line with an offset of
    // 500 ms isn't due yet.
    await wait(340)
    explanations.interruptExplanation('test')
    await wait(10_000)
    expect(spoken).toEqual(saidSoFar)
    explanations.resumeExplanation()
    await wait(40)
    // One more frame makes 363 of 660 ms, or 0.55. Had the 10 seconds of the pause counted, the
    // shape would be complete.
    expect(screen.marks.get('a')?.progress).toBeCloseTo(0.55, 1)
    await wait(5000)
    expect([spoken, explanations.explanationActive()]).toEqual([['Line a'], false])
  },
)

it('shows each line for as long as it takes to read when no voice is heard', async () => {
  const { explanations, shown } = setUp({ isHeard: false })
  const highlight: ExplanationBeat = { id: 'h', speech: 'Saves', visual: { kind: 'highlight', text: 'Save' } }
  const noted: ExplanationBeat = {
    id: 'n',
    speech: 'Opens',
    visual: { kind: 'highlight', text: 'Open', explanation: 'A file' },
  }
  void explanations.presentExplanation([shape('a'), highlight, noted])
  // Just before the first card would end, so the interruption finds it unread.
  await wait(SPEECH_MS + READING_MS - 100)
  expect(shown).toEqual([{ step: 1, total: 3, text: 'Line a', ring: false }])
  explanations.interruptExplanation('test')
  expect(shown).toEqual([])
  explanations.resumeExplanation()
  // The first card is shown again for its full 5000 ms, but its line isn't spoken again. The
  // second beat takes 6000 ms and the third speaks for 1000, so the last card comes up at about
  // 12,000 ms.
  await wait(2 * (READING_MS + SPEECH_MS) + 200)
  // The third card has no ring because the highlight already carries an explanation.
  expect(shown.map(({ text, ring }) => [text, ring])).toEqual([
    ['Line a', false],
    ['Saves', true],
    ['Opens', false],
  ])
  await wait(READING_MS)
  expect(explanations.explanationActive()).toBe(false)
})

// The first beat has a line for this case, the second is withheld because it points at something,
// and the third makes sense without a drawing.
it('never says a pointing line without its mark', async () => {
  const { explanations, spoken } = setUp({ displayed: false })
  void explanations.presentExplanation([
    shape('a', { speech: 'Look here.', speechWithoutVisual: 'It saves.' }),
    shape('b', { speech: 'This is the list.' }),
    shape('c', { speech: 'Notes sync by themselves.' }),
  ])
  await wait(5000)
  expect(spoken).toEqual(['It saves.', 'Notes sync by themselves.'])
})

it.each([
  [true, ['Line a']],
  [false, ['wrap-up']],
])('speaks either the drawing or its wrap-up (displayed: %s)', async (displayed, lines) => {
  const { explanations, spoken } = setUp({ displayed })
  void explanations.presentExplanation([shape('a')], { fromTool: true })
  // The wrap-up is handed over while the outcome is still open, and runs only if the drawing
  // doesn't appear.
  expect(explanations.drawingOwnsWrapUp(() => spoken.push('wrap-up'))).toBe(true)
  await wait(5000)
  expect(spoken).toEqual(lines)
})

it.each([
  ['resumed', false, 'Line b'],
  ['invalidated', true, "The screen has changed, so I'll leave that drawing there."],
])('is %s after a follow-up ask', async (outcome, losesMarks, lastLine) => {
  const { explanations, screen, spoken } = setUp()
  void explanations.presentExplanation([shape('a'), shape('b')])
  await wait(100)
  explanations.pauseForFollowUp()
  // Stands for a screen that changed during the follow-up and took the marks with it.
  if (losesMarks) screen.marks.clear()
  const resumed = explanations.resumeAfterFollowUp('It is four.')
  await wait(10_000)
  expect([await resumed, spoken.at(-1), explanations.explanationActive()]).toEqual([outcome, lastLine, false])
})

it('does not hold the session open for a drawing whose follow-up never got an answer', async () => {
  const { explanations, screen } = setUp()
  void explanations.presentExplanation([shape('a')])
  await wait(100)
  explanations.pauseForFollowUp()
  // The paused drawing is given up instead: its mark is already gone when the call returns.
  expect([explanations.holdSessionEndForExplanation(() => {}), screen.marks.size]).toEqual([false, 0])
})
