/*
 * Tests two followers of pushed lists: one picks the current project from agent sessions, the
 * other saves finished reports to memory. Neither needs its real source, because each test takes
 * the callback out of the mocked subscription and calls it with lists of its own.
 */
import { expect, it, vi } from 'vitest'
import { sampleSession } from '../../../../../shared/coding/session.testing.ts'
import { openWindow } from '../../app.testing.ts'
import { followAgentSessions } from './agent-sessions.ts'
import { feedReportMemory } from './report-memory.ts'

it('follows the freshest agent session, and learns the tool of each project once', async () => {
  const { controller } = (await openWindow()).app
  const onAgentSessions = vi.fn().mockReturnValue(() => {})
  const learnTool = vi.fn()
  followAgentSessions({ controller, onAgentSessions, learnTool, setCurrentProject() {}, learnStack() {} })
  const push = onAgentSessions.mock.calls[0]?.[0]
  const session = (projectName: string, minutesAgo: number) =>
    sampleSession({ projectName, agent: 'codex', updatedAt: Date.now() - minutesAgo * 60_000 })

  push([session('blog', 30), session('shop', 5)])
  // The lead changes from shop (5 minutes old) to blog (4 minutes old), and the next push gives it
  // back to shop (1 minute old). Shop leads twice but is learned once.
  push([session('blog', 4), session('shop', 5)])
  push([session('blog', 4), session('shop', 1)])
  expect(controller.sessions.sessionProject).toMatchObject({ name: 'shop' })
  expect(learnTool.mock.calls).toEqual([
    ['shop', 'Codex'],
    ['blog', 'Codex'],
  ])
  // The only session in this list is 45 minutes old, so no project counts as current any more.
  push([session('shop', 45)])
  expect(controller.sessions.sessionProject).toBeNull()
})

it('saves a finished report once while its save is pending', () => {
  // This promise never settles, so the first save is still pending when the task arrives again.
  const rememberDurably = vi.fn().mockReturnValue(new Promise(() => {}))
  const onBackgroundTasksUpdate = vi.fn()
  feedReportMemory({
    memory: { readMemory: () => [], rememberDurably },
    // With an empty first list, whatever is saved comes from the pushes below.
    getBackgroundTasks: async () => [],
    onBackgroundTasksUpdate,
  })
  const push = onBackgroundTasksUpdate.mock.calls[0]?.[0]
  const task = {
    id: 't1',
    status: 'completed',
    title: 'Background agent',
    goal: 'Audit the checkout Plan: read it',
    summary: 'Two forms lack labels. More below.',
    projectPath: '/code/shop/',
    reportPath: '/reports/a.md',
  }
  // The running task gives no draft, so only `t1` reaches the memory.
  push([task, { ...task, id: 't2', status: 'running' }])
  push([task])
  // The heading is the goal up to " Plan:", since the title is a placeholder, and the project is
  // the last folder of the path despite its closing slash.
  expect(rememberDurably.mock.calls).toMatchObject([
    [
      {
        claimKey: 'report:t1',
        entities: { project: 'shop' },
        text: expect.stringMatching(
          /^Audit the checkout report \([\d-]{10}\): Two forms lack labels\. Full report: \/reports\/a\.md$/,
        ),
      },
    ],
  ])
})
