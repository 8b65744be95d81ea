/*
 * Checks which project an advisor note is filed under and how its action is later marked done. The
 * first test looks at the built update, the second at what the recorder sends.
 */
import { expect, it, vi } from 'vitest'
import { buildProjectStatus } from '../../shared/projects/roadmap/project-status.ts'
import { buildCtoPlanUpdate, createPlanRecorder } from './plan-update.ts'

const note = {
  kind: 'decision',
  badge: 'Worth deciding',
  insight: 'Add an index.',
  tryAsk: 'Add the index',
} as const
const roadmapList = ['acme/site', 'acme/blog', 'acme/shop', 'local:billing-serv'].map((full_name) =>
  buildProjectStatus({ repo: { full_name } }),
)
const context = { note, ask: '', answer: '', sessionProject: null, roadmapList }

// The session's project wins over one named in the ask. An ask that names two projects falls to
// the first of the list, and a session outside the list is filed by its path.
it.each([
  ['why is shop slow', { name: 'Blog' }, 'repo:acme/blog'],
  ['why is the billing service slow', null, 'repo:local:billing-serv'],
  ['compare blog and shop', null, 'repo:acme/site'],
  ['why is it slow', { name: 'notes', path: '/code/notes' }, 'path:/code/notes'],
])('files the note of "%s" in the session of %j under %s', (ask, sessionProject, projectId) =>
  expect(buildCtoPlanUpdate({ ...context, ask, sessionProject })?.projectId).toBe(projectId),
)

it('marks the action done once, when the user runs its ask', () => {
  const send = vi.fn()
  const plans = createPlanRecorder(send)
  plans.recordNote(context)
  // The second ask differs from tryAsk only in case and spacing and still counts. The third
  // repeats it and must send nothing more.
  for (const ask of ['something else', ' add the  INDEX', 'add the index']) plans.noteAskStarted(ask)
  expect(send.mock.calls.flat(2).flatMap(({ ops }) => ops)).toMatchObject([
    { op: 'upsertAction', key: 'cto:add-an-index', owner: 'jarn' },
    { op: 'setActionStatus', key: 'cto:add-an-index', status: 'done' },
  ])
})
