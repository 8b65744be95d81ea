import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ROUTINE_PRESETS } from '../../../shared/daily/routine-presets.ts'
import { openJobs } from '../jobs/jobs.testing.ts'
import { createRoutines } from './routines.ts'

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2027, 2, 5, 7) })
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

function setUp() {
  const jobs = openJobs()
  const startBackgroundAsk = vi.fn(async () => ({ id: 'own' }))
  return { ...jobs, startBackgroundAsk, routines: createRoutines({ jobs, startBackgroundAsk }) }
}

const MORNING = 'morning_brief'

it('turns a routine on as a job with a trial run, and off and on again without a second job', async () => {
  const { routines, store, end } = setUp()
  expect(routines.list().map(({ job, enabled }) => [job, enabled])).toEqual(
    ROUTINE_PRESETS.map(() => [null, false]),
  )
  expect(await routines.toggle(MORNING, false)).toMatchObject({ ok: true, view: { job: null } })

  expect(await routines.toggle(MORNING)).toMatchObject({ ok: true, view: { enabled: true, running: true } })
  end()
  for (const enabled of [false, true, true])
    expect(await routines.toggle(MORNING, enabled)).toMatchObject({ ok: true, view: { enabled } })
  expect(store.list()).toHaveLength(1)
  expect(routines.list()[0]!.running).toBe(false)
})

it('keeps a routine whose time was changed, and runs it at the new time', async () => {
  const { routines, store, end } = setUp()
  expect(routines.setTime(MORNING, '07:45')).toMatchObject({ ok: false })
  await routines.toggle(MORNING)
  end()
  await store.goLive(store.own()[0]!)
  expect(routines.setTime(MORNING, '7')).toMatchObject({ ok: false })
  expect(routines.setTime(MORNING, '07:45')).toMatchObject({
    ok: true,
    view: { enabled: true, job: { nextRun: new Date(2027, 2, 5, 7, 45).toISOString() } },
  })
})

it('says why a routine was not turned on', async () => {
  const { routines } = setUp()
  expect(await routines.toggle('downloads_tidy')).toEqual({
    ok: false,
    error: "I couldn't find a folder called Downloads. Tell me its full path.",
  })
  expect(await routines.toggle('nonsense')).toEqual({ ok: false, error: 'unknown-preset' })
})

it('runs a routine at once without touching its job', async () => {
  const { routines, store, startBackgroundAsk } = setUp()
  expect(await routines.run(MORNING)).toEqual({ ok: true, taskId: 'own' })
  expect(startBackgroundAsk).toHaveBeenCalledWith(ROUTINE_PRESETS[0]!.ask)
  expect(store.list()).toEqual([])
  startBackgroundAsk.mockRejectedValue(new Error('No room for another task.'))
  expect(await routines.run(MORNING)).toEqual({ ok: false, error: 'No room for another task.' })
})

it('shows and runs a routine that has another task as its own job', async () => {
  const { routines, store, ask, inputs, end, startBackgroundAsk } = setUp()
  await routines.toggle(MORNING)
  end()
  await ask('every weekday at 8am, tell me the news', { isPlanned: true, changes: store.own()[0]!.id })
  end()
  expect(routines.list()[0]).toMatchObject({ enabled: true, job: { ask: 'tell me the news' } })
  expect(await routines.run(MORNING)).toEqual({ ok: true, taskId: 'task-3' })
  expect([inputs[2]!.title, startBackgroundAsk.mock.calls]).toEqual(['Tell me the news', []])
})
