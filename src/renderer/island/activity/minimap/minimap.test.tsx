/*
 * Tests the order and the wording of the columns on plain data, then the drawn map in a real
 * browser. The island's styles are loaded because the last test measures the height of the map and
 * hovers over it.
 */
import '../../island.css'
import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { sampleTask } from '../../tasks/task.testing.ts'
import { AgentMinimapView } from './agent-minimap.tsx'
import { stripColumns } from './columns.ts'

/**
 * The minute must be a single digit, since a zero is written before it.
 */
const at = (minute: number) => `2026-03-02T11:0${minute}:00.000Z`
const worker = (id: string, minute: number, crewId: string) =>
  sampleTask({
    id,
    createdAt: at(minute),
    crew: { crewId, workerId: id, label: id, role: 'build', surfaces: [] },
  })

// By its own start a2 would come last, after the lone task. The completed task, the one of another
// kind and the dismissed one give no column.
it('keeps the workers of a crew together, where the first of them would stand', () => {
  const tasks = [
    worker('a2', 5, 'a'),
    sampleTask({ id: 'lone', createdAt: at(3) }),
    worker('a1', 1, 'a'),
    sampleTask({ id: 'ended', status: 'completed' }),
    sampleTask({ id: 'build', kind: 'build' }),
    sampleTask({ id: 'gone', dismissedAt: at(1) }),
  ]
  expect(stripColumns(tasks).map(({ taskId }) => taskId)).toEqual(['a1', 'a2', 'lone'])
})

// The held command wins over the question, and stopped output still makes a terminal. The paused
// task has a finished step, but its line comes from the paused state, because steps are used only
// while a task works.
it.each([
  [{ activity: 'Reads the tests' }, 'steps', 'Reads the tests'],
  [
    {
      status: 'waiting_for_input' as const,
      question: 'Which one?',
      heldCommand: { key: 'k', command: 'ls', reason: 'r', verdict: 'ask' as const },
    },
    'steps',
    'Wants to run a command',
  ],
  [
    {
      resources: [{ id: 'p', kind: 'process' as const, title: '', status: 'stopped' as const, output: 'ok' }],
    },
    'terminal',
    'Starting…',
  ],
  [
    {
      status: 'paused' as const,
      summary: 'Paused when Jarn stopped. Resume to go on.',
      steps: [
        {
          label: 'Read the tests',
          command: 'read_file',
          status: 'completed' as const,
          output: '',
          exitCode: 0,
        },
      ],
    },
    'steps',
    'Paused. Resume when you are ready.',
  ],
])('shows what the task of %j does', (fields, kind, line) => {
  expect(stripColumns([sampleTask(fields)])).toMatchObject([{ kind, line }])
})

// The waiting agent is second in the list, so the line shows that urgency and not order picks the
// lead.
it('names the agent that waits for the user while the pointer is over it, and opens its page', async () => {
  const onOpenWorker = vi.fn()
  const columns = stripColumns([
    sampleTask({ id: 'one', title: 'Fix the tests' }),
    sampleTask({ id: 'two', title: 'Write the guide', status: 'waiting_for_input', question: 'For whom?' }),
  ])
  await render(
    <>
      <AgentMinimapView columns={columns} onOpenWorker={onOpenWorker} />
      <div title="Elsewhere" style={{ position: 'fixed', right: 0, bottom: 0, padding: 20 }} />
    </>,
  )
  // An earlier test may have left the pointer over the map.
  await page.getByTitle('Elsewhere').hover()
  const map = page.getByRole('navigation', { name: 'Agents at work' })
  const height = () => map.element().getBoundingClientRect().height
  // The height is taken while folded and compared again once the line has changed, to prove that
  // unfolding moves nothing around the map.
  const folded = height()
  await expect.element(map.getByText('Agents at work')).toBeVisible()
  await map.hover()
  await expect.element(map.getByText('Write the guide: For whom?')).toBeVisible()
  expect(height()).toBe(folded)
  // The accessible name of a tile joins its title and its status.
  await page.getByRole('button', { name: 'Write the guide, Needs your input' }).click()
  expect(onOpenWorker).toHaveBeenCalledWith('two')
})
