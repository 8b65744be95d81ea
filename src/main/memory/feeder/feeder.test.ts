/*
 * Runs the feeder against the user model of a test machine whose scope is `ada`. Tests feed it
 * lists of tasks, jobs and plans, then read the model back; some also count log lines, since a
 * pass logs only when it had ops to apply. Repeated lists are used throughout to show that
 * mirroring settles.
 */
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { allTextIn, testMachine } from '../machine.testing.ts'
import { UserModelFeeder } from './feeder.ts'
import { type MirroredPlan, planUpdatesFromModel } from './plan-goals.ts'
import type { MirroredJob, MirroredTask } from './task-ops.ts'

const DAY_MS = 86_400_000
/**
 * The owner matches the machine's scope. A creation time of 1 counts as long as there was no wipe,
 * and is older than any real one.
 */
const owned = { ownerScope: 'ada', createdAt: 1 }
const task = (status: MirroredTask['status'], fields = {}): MirroredTask => ({
  memoryScope: 'ada',
  createdAt: 1,
  id: 't',
  kind: 'agent-task',
  goal: 'Fix the build',
  status,
  ...fields,
})
const job = (id: string, fields = {}): MirroredJob => ({
  ...owned,
  id,
  ask: id,
  confirmed: true,
  trigger: { kind: 'daily' },
  ...fields,
})
const plan = (fields = {}): MirroredPlan => ({
  projectId: 'name:shop',
  projectName: 'Shop',
  goals: [
    {
      ...owned,
      id: 'g',
      text: 'Launch',
      status: 'open',
      source: 'stated',
      confirmed: false,
      updatedAt: 1,
      ...fields,
    },
  ],
})

/**
 * `daysAhead` moves only the feeder's clock, so entries can age without waiting.
 */
function setUp(daysAhead = 0) {
  const mac = testMachine({}, 'ada')
  const log: string[] = []
  const now = () => Date.now() + daysAhead * DAY_MS
  const feeder = new UserModelFeeder({ model: mac.userModel, now, log: (line) => log.push(line) })
  const tasks = async () =>
    (await mac.userModel.get()).tasks.map(({ text, status }) => `${text}: ${status}`).sort()
  return { mac, feeder, log, tasks }
}

it.each([
  ['running', 'active', 1],
  ['failed', 'active', 2],
  ['completed', 'done', 2],
  ['canceled', 'dropped', 2],
] as const)(
  'mirrors a task that is %s as %s, and a repeated list changes nothing',
  async (status, mirrored, passes) => {
    const { feeder, log, tasks } = setUp()
    // The three passes are started together and rely on the feeder's queue to run in order. The
    // last one repeats the second, so it must add no log line.
    await Promise.all(
      [task('queued'), task(status), task(status)].map((each) => feeder.onBackgroundTasks([each])),
    )
    expect(await tasks()).toEqual([`Fix the build: ${mirrored}`])
    // A running task logs once, because its queued form was already mirrored as active. A failed
    // one also stays active, yet its end is still an op, which makes two.
    expect(log).toEqual(Array(passes).fill('[jarn-user-model] background tasks: 1 op'))
  },
)

it('forgets what is over with the history, and keeps running work and the goals of plans', async () => {
  const { mac, feeder, tasks } = setUp()
  const ended = (['completed', 'failed', 'canceled'] as const).map((status) => ({
    id: status,
    goal: `${status} secret`,
    status,
  }))
  const running = task('running')
  // The tasks are listed as queued first, so that they are in the model before they end.
  await feeder.onBackgroundTasks([
    running,
    ...ended.map((each) => task('queued', { ...each, status: 'queued' })),
  ])
  await feeder.onBackgroundTasks(ended.map((each) => task(each.status, each)))
  await feeder.onPlans([plan()])
  await mac.userModel.apply([{ op: 'drop', id: (await mac.userModel.get()).goals[0]!.id }])

  await mac.userModel.forgetEnded()
  // The same ended tasks are listed again after the history was forgotten, and they must not come
  // back.
  await feeder.onBackgroundTasks([running, ...ended.map((each) => task(each.status, each))])
  await feeder.onPlans([plan()])
  expect(await tasks()).toEqual(['Fix the build: active'])
  expect((await mac.userModel.get()).goals).toMatchObject([{ text: 'Launch', status: 'dropped' }])
  // Searches the stored text as well, since a goal could be gone from the model and still be on
  // disk.
  expect(allTextIn(join(mac.root, 'ada'))).not.toContain('secret')
})

it("ignores another account's tasks and those from before a wipe", async () => {
  const { mac, feeder, tasks } = setUp()
  // A task without a scope belongs to the local scope, which is not `ada`.
  await feeder.onBackgroundTasks([
    task('running', { memoryScope: 'bob' }),
    task('running', { memoryScope: undefined }),
  ])
  expect(await tasks()).toEqual([])
  // After the purge the wipe time is far later than the task's creation time of 1, so even a
  // running task is ignored.
  await mac.write({ purge: true })
  await feeder.onBackgroundTasks([task('running')])
  expect(await tasks()).toEqual([])
})

it('drops only a job that this machine listed before, and marks paused and unseen ones stale', async () => {
  const { mac, feeder, tasks } = setUp(15)
  // A separate feeder on the same model stands for another machine: the feeder under test has
  // never listed `remote`, so its absence from later lists does not drop it.
  await new UserModelFeeder({ model: mac.userModel, log() {} }).onJobs([job('remote')])
  await feeder.onJobs([job('deleted'), job('paused')])
  await feeder.onJobs([job('paused', { paused: true })])
  expect(await tasks()).toEqual(['deleted: dropped', 'paused: stale', 'remote: active'])
  // With the clock 15 days ahead, the sweep finds `remote` unseen for too long.
  await feeder.sweep()
  expect(await tasks()).toContain('remote: stale')
})

it('follows a job that has another task, and changes nothing for a repeated list', async () => {
  const { feeder, log, tasks } = setUp()
  for (const ask of ['tell me the weather', 'tell me the news', 'tell me the news'])
    await feeder.onJobs([job('a', { ask })])
  // Three lists give two log lines: one for the first ask, one for the changed ask, none for the
  // repeat.
  expect([await tasks(), log.length]).toEqual([['tell me the news: active'], 2])
})

it('lets the later of the plan and the model decide whether a goal is open', async () => {
  const { mac, feeder } = setUp()
  await feeder.onPlans([plan()])
  const [goal] = (await mac.userModel.get()).goals
  // This drop is later than the plan's `updatedAt` of 1, so the same plan does not reopen the
  // goal, and the plan is told to drop it instead.
  await mac.userModel.apply([{ op: 'drop', id: goal!.id }])
  await feeder.onPlans([plan()])
  expect(planUpdatesFromModel(await mac.userModel.get(), [plan()])).toEqual([
    {
      projectId: 'name:shop',
      projectName: 'Shop',
      ops: [{ op: 'setGoalStatus', goalId: 'g', status: 'dropped' }],
    },
  ])
  // A day ahead of the drop, the plan is now the later side, so its text and open status win.
  await feeder.onPlans([plan({ text: 'Launch in May', updatedAt: Date.now() + DAY_MS })])
  expect((await mac.userModel.get()).goals).toMatchObject([{ text: 'Launch in May', status: 'open' }])
})
