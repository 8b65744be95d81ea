/*
 * Checks the pure functions that turn crews and tasks into what the island shows: titles, tones,
 * worker rows, cards and the list of loose tasks. Nothing is rendered. Sample crews are overridden
 * field by field and the returned models are compared, often only in part, so that a case names
 * just what it is about. The cases of the card share one ended crew that has all it takes to get a
 * card.
 */
import { expect, it } from 'vitest'
import { CREW_UNAPPLIED_KEEP_MS, type CrewRun } from '../../../shared/crews/crew.ts'
import { sampleTask } from '../tasks/task.testing.ts'
import { sampleCrew, sampleWorker } from './crew.testing.ts'
import { crewChangesLine, crewDoneCard, crewRowsModel, crewTitle, workerRow } from './crew-model.ts'

const asking = (label: string) => sampleWorker(label, { state: 'waiting_for_input' })
/**
 * An ask without `answered` is still open. The two paused cases below differ in nothing else, and
 * that alone turns the tone from "waiting" to "paused".
 */
const budgetAsk = { at: '2026-03-02T11:58:00.000Z' }

// Each case holds the fields, the title and the tone. The two need not agree: in the fourth case
// the crew itself still runs, so the title says that two are on it, while the tone already follows
// the one worker that asks.
it.each<[Partial<CrewRun>, string, string]>([
  [{ workers: [], status: 'planning' }, 'Planning the Jarns', 'working'],
  [{ status: 'waiting_for_input', workers: [asking('Build')] }, 'Build has a question for you', 'waiting'],
  [
    { status: 'waiting_for_input', workers: ['A', 'B', 'C'].map(asking) },
    '3 Jarns have questions for you',
    'waiting',
  ],
  [{ workers: [sampleWorker('Docs'), asking('Build')] }, '2 Jarns are on it', 'waiting'],
  [{ status: 'paused', budgetAsk }, '2 Jarns are paused', 'waiting'],
  [{ status: 'paused', budgetAsk: { ...budgetAsk, answered: 'continue' } }, '2 Jarns are paused', 'paused'],
])('shows the crew %j as "%s" (%s)', (fields, title, tone) => {
  const [row] = crewRowsModel([sampleCrew(fields)], []).rows
  expect(row).toMatchObject({ title, tone })
})

it('says that a crew could not start, and counts a single worker', () => {
  expect(crewTitle(sampleCrew({ status: 'failed', workers: [] }))).toBe('The Jarns could not start')
  // The worker still asks, yet the title goes by the status of the crew, which has ended.
  expect(crewTitle(sampleCrew({ status: 'completed', workers: [asking('Build')] }))).toBe('1 Jarn finished')
})

it('shows the question of a worker, and offers only the controls that its state allows', () => {
  const task = sampleTask({ question: 'Which port?' })
  // The question stands in the task and not in the worker, so the row needs both. A worker that
  // asks can be answered, but not told something or paused.
  expect(workerRow(asking('Build'), task)).toMatchObject({
    progress: 'Which port?',
    canAnswer: true,
    canTell: false,
    canPause: false,
  })
  // Without a task there is nothing to pause, but the wait itself can be stopped.
  const waiting = sampleWorker('Docs', { state: 'waiting', taskId: undefined })
  expect(workerRow(waiting)).toMatchObject({ canStop: true, canPause: false })
  const blocked = sampleWorker('Docs', { state: 'blocked', blockedReason: 'Research failed' })
  expect(workerRow(blocked)).toMatchObject({ canStop: false, notes: ['Blocked: Research failed'] })
  // The same worker gives one note about its hidden browser, and none once the third argument says
  // that the whole crew is unshown.
  const hidden = sampleWorker('Web', { browserMode: 'headless', fallbackReason: 'js-off' })
  expect([workerRow(hidden).notes.length, workerRow(hidden, undefined, true).notes]).toEqual([1, []])
})

/**
 * `sampleCrew` sets `updatedAt` to the present, so this crew is well within the time for which a
 * card is kept.
 */
const ENDED = sampleCrew({
  status: 'completed',
  changes: { files: 2, state: 'unapplied' },
  writerId: 'build',
  doneCard: true,
})

// A null stands for no card. The last case has a time that parses to NaN, and as no comparison
// with NaN holds, such a crew does not count as too old.
it.each<[string, Partial<CrewRun>, object | null]>([
  ['with changes', {}, { canApply: true, canUndo: false }],
  ['with applied changes', { changes: { files: 2, state: 'applied' } }, { canApply: false, canUndo: true }],
  [
    'cut off in an apply',
    { changes: { files: 2, state: 'unapplied', pending: 'apply' } },
    { canApply: true, canUndo: true, changesLine: '' },
  ],
  ['without a writer', { writerId: undefined }, { hasChanges: true, canApply: false, canUndo: false }],
  ['that left nothing', { doneCard: undefined }, null],
  ['that was dismissed', { dismissedAt: ENDED.updatedAt }, null],
  ['of long ago', { updatedAt: new Date(Date.now() - CREW_UNAPPLIED_KEEP_MS - 1000).toISOString() }, null],
  ['without a readable time', { updatedAt: 'soon' }, { canApply: true }],
])('gives an ended crew %s its card', (_name, fields, card) => {
  const made = crewDoneCard({ ...ENDED, ...fields })
  if (card) expect(made).toMatchObject(card)
  else expect(made).toBeNull()
})

it('words the changes by their number, and names at most three files of a worker', () => {
  const undone = (files: number) => crewChangesLine({ ...ENDED, changes: { files, state: 'undone' } })
  expect([undone(1), undone(2)]).toEqual([
    '1 file taken out of shop again. Apply puts it back.',
    '2 files taken out of shop again. Apply puts them back.',
  ])
  // Five files with three shown leave 5 - 3 = 2 for the end of the line.
  const workers = [sampleWorker('Docs', { state: 'completed', artifacts: ['a', 'b', 'c', 'd', 'e'] })]
  expect(crewDoneCard({ ...ENDED, workers })?.notes).toEqual(['Docs left a, b, c and 2 more'])
})

it('leaves a task out of the list only while its crew is shown', () => {
  // The `crewId` is the id that `sampleCrew` gives by default, which ties the second task to the
  // crew.
  const crew = { crewId: 'crew', workerId: 'build', label: 'Build', role: 'build' as const, surfaces: [] }
  const tasks = [sampleTask({ id: 'own' }), sampleTask({ id: 'worker', crew })]
  expect(crewRowsModel([sampleCrew()], tasks).standalone.map(({ id }) => id)).toEqual(['own'])
  expect(crewRowsModel([], tasks).standalone).toHaveLength(2)
})
