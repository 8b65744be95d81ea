/*
 * Runs the sample makers at one fixed time, so that each expected date and count can be worked out
 * by hand.
 */
import { expect, it } from 'vitest'
import { tourDemoBackgroundTasks } from './background-tasks.ts'
import { tourDemoHistory } from './history.ts'
import { tourDemoSessions } from './sessions.ts'
import { tourDemoUsage } from './usage.ts'
import { tourDemoWorkspaces } from './workspaces.ts'

// A Wednesday.
const NOW = Date.UTC(2026, 11, 30, 12)

it('counts the use of each day, less at first and on weekends', () => {
  const days = tourDemoUsage(NOW)
  expect(days).toHaveLength(60)
  expect(days[0]).toMatchObject({ date: '2026-11-01', completed: 0 })
  // A Monday 30 days back, where growth first reaches 1: 6 + (30 * 7) % 5 gives 6, split into 3, 1
  // and the 2 left over.
  expect(days[29]).toMatchObject({ date: '2026-11-30', completed: 6, action: 3, explain: 1, plan: 2 })
  expect(days.at(-4)).toMatchObject({ date: '2026-12-27', completed: 2, action: 1, explain: 0, plan: 1 })
})

it('tells one story on every page, with times that are always recent', () => {
  const later = NOW + 5000
  expect(tourDemoSessions(later)[2]!.updatedAt - tourDemoSessions(NOW)[2]!.updatedAt).toBe(5000)
  expect(tourDemoBackgroundTasks(NOW)[0]).toMatchObject({
    createdAt: '2026-12-30T11:56:00.000Z',
    updatedAt: '2026-12-30T11:59:40.000Z',
  })
  const [workspace] = tourDemoWorkspaces(NOW)
  const [newest] = tourDemoHistory(NOW)
  // The newest history entry names the first workspace and opens its first tab, so the two samples
  // have to change together.
  expect(newest!.title).toBe(`open my ${workspace!.name} workspace`)
  expect(newest!.urls[0]!.url).toBe(workspace!.tabs[0]!.url)
})
