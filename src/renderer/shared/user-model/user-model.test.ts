import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ReflectionRequest } from '../../../shared/backend/protocol/reflection.ts'
import type { ReflectionReply, UserModelView } from '../../../shared/ipc/memory.ts'
import { allEntries, emptyUserModel } from '../../../shared/user-model/fold.ts'
import { applyUserModelOps } from '../../../shared/user-model/ops.ts'
import { testStorage } from '../memory/page-memory.testing.ts'
import { PageUserModel, type UserModelDeps } from './page-user-model.ts'
import {
  REFLECT_FAIL_BASE_MS,
  REFLECT_IDLE_MS,
  REFLECT_NIGHTLY_MS,
  Reflection,
} from './reflection/reflection.ts'
import { reflectionOps } from './reflection/request.ts'
import { userModelAnswer } from './wording.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const GOAL = { op: 'add', kind: 'goal', text: 'run a marathon', confidence: 'high' }
const sent = (httpStatus: number): ReflectionReply => ({
  status: 'sent',
  httpStatus,
  body: { candidates: [GOAL] },
})

/** The main process here refuses nothing, so that the page's own guards are what is tested. */
async function page(account = 'ada', storage = testStorage()) {
  const main = {
    view: { ...emptyUserModel(), scope: account } as UserModelView,
    announce(_: UserModelView) {},
  }
  const reflect = vi.fn<UserModelDeps['bridge']['userModelReflect']>(async () => sent(200))
  const deps: UserModelDeps = {
    currentAccount: async () => main.view.scope,
    learningEnabled: () => true,
    bridge: {
      userModelGet: async () => main.view,
      async userModelApply(ops) {
        main.view = { ...main.view, ...applyUserModelOps(main.view, ops, Date.now()).model }
        return main.view
      },
      userModelReflect: reflect,
      onUserModelChanged(listener) {
        main.announce = listener
        return () => {}
      },
      onChanged: () => () => {},
    },
  }
  const userModel = new PageUserModel(deps)
  const reflection = new Reflection({ ...deps, userModel, storage, isOnline: () => true })
  await wait()
  return {
    main,
    reflect,
    reflection,
    texts: () => allEntries(userModel.currentUserModel()).map(({ text }) => text),
    requests: () => reflect.mock.calls.map(([body]) => ReflectionRequest.parse(body)),
    async note(count: number, fields = {}) {
      const turn = {
        sessionId: 's1',
        prompt: 'plan my run',
        outcome: 'Done',
        ok: true,
        app: '',
        route: 'loop:do',
      }
      for (let done = 0; done < count; done++) {
        reflection.noteUserModelTurn({ ...turn, at: Date.now(), ...fields })
        await wait(1)
      }
    },
    wipe() {
      main.view = { ...emptyUserModel(), scope: main.view.scope, wipedAt: Date.now() - 1 }
      main.announce(main.view)
    },
    switchAccount() {
      main.view = { ...emptyUserModel(), scope: 'bob' }
      reflection.resetUserModelForAccount([])
    },
  }
}

describe('reflection', () => {
  it('runs once a thread has three turns and has ended, and sends only that thread', async () => {
    const { note, requests, texts } = await page()
    await note(2)
    await wait(REFLECT_IDLE_MS)
    expect(requests()).toEqual([])
    await note(1)
    await note(1, { sessionId: 's2', prompt: 'another matter' })
    expect(requests()).toMatchObject([
      { reason: 'thread_end', thread: { length: 6 }, outcomes: { length: 3 } },
    ])
    expect([JSON.stringify(requests()).includes('another matter'), texts()]).toEqual([
      false,
      ['run a marathon'],
    ])
  })

  it.each(['wipe', 'switchAccount'] as const)('applies no reply that arrives after %s', async (change) => {
    const world = await page()
    const reply = Promise.withResolvers<ReflectionReply>()
    world.reflect.mockReturnValueOnce(reply.promise)
    await world.note(3, { prompt: 'from before' })
    await wait(REFLECT_IDLE_MS)
    world[change]()
    reply.resolve(sent(200))
    await wait()
    expect(allEntries(world.main.view)).toEqual([])
    await wait(REFLECT_NIGHTLY_MS)
    await world.note(3, { sessionId: 's2' })
    expect(world.requests()[1]?.reason).toBe('nightly')
    expect(JSON.stringify(world.requests()[1])).not.toContain('from before')
  })

  it('never sends the outcomes that another account left in the storage', async () => {
    const storage = testStorage()
    const ada = await page('ada', storage)
    await ada.note(2, { prompt: 'private' })
    await wait(REFLECT_NIGHTLY_MS)
    const bob = await page('bob', storage)
    await bob.note(3)
    await wait(REFLECT_IDLE_MS)
    expect(bob.requests()).not.toEqual([])
    expect(JSON.stringify(bob.requests())).not.toContain('private')
  })

  it.each([
    [500, 2 * REFLECT_FAIL_BASE_MS],
    [429, 3_600_000],
    [404, 6 * 3_600_000],
  ])('after status %i sends nothing for %i ms', async (status, quietMs) => {
    const { note, reflect, reflection } = await page()
    reflect.mockResolvedValueOnce(sent(status))
    const counts = []
    for (const waitMs of [0, quietMs - 60_000, 6 * 60_000]) {
      await wait(waitMs)
      await note(3)
      reflection.endThread('test')
      await wait()
      counts.push(reflect.mock.calls.length)
    }
    expect(counts).toEqual([1, 1, 2])
  })

  it('takes a failure as a help area, but not a stop', async () => {
    const { note, texts } = await page()
    await note(1, { ok: false, app: 'Mail', outcome: 'stopped before finishing' })
    await note(1, { ok: false, app: 'Xcode', outcome: 'It hung.' })
    expect(texts()).toEqual(['Xcode tasks'])
  })
})

const added = [
  { op: 'add', kind: 'goal', text: 'ship the beta', source: 'stated', confirmed: true },
  { op: 'add', kind: 'goal', text: 'run a marathon', source: 'reflection' },
]
const { model } = applyUserModelOps(emptyUserModel(), added, 5)

it('ignores a model that is announced for another account', async () => {
  const { main, texts } = await page()
  main.announce({ ...model, scope: 'bob' })
  expect(texts()).toEqual([])
})

it('tells stated goals from guessed ones', () =>
  expect(userModelAnswer(model, 'goal')).toBe(
    "Your goals: ship the beta. I also think you're going for run a marathon. Say so if that's wrong.",
  ))

it.each([
  [0, { op: 'drop' }, []],
  [0, { op: 'update', text: 'other' }, []],
  [
    0,
    { op: 'update', text: 'other', evidence: 'said so' },
    [{ op: 'update', evidence: 'said so', seen: true }],
  ],
  [1, { op: 'drop' }, [{ op: 'drop', ifUnconfirmed: true }]],
  [1, { op: 'drop', confidence: 'low' }, []],
  [1, { op: 'complete', kind: 'task' }, []],
])('for goal %i, the candidate %j gives %j', (at, fields, ops) => {
  const { id } = model.goals[at]!
  const candidates = [null, { kind: 'goal', confidence: 'high', target_id: id, ...fields }]
  expect(reflectionOps({ candidates }, model)).toEqual(ops.map((op) => ({ ...op, id, ifUnchangedSince: 5 })))
})
