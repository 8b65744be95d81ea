/*
 * Checks what the island is told about an ask: the scope the agent can see, the receipt of what
 * was done, and the last picture the steps left. The scope cases replace one reading at a time in
 * a set of working fakes. The receipt cases fold hand-made log entries, where a plan, a gate and a
 * step are joined by turn and step id, so the entries have to agree on both. The picture case goes
 * through an action log in a temporary folder, because stored paths and refused paths are what it
 * tests.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { emptyInterpretation, wirePlan } from '../../../../shared/loop/plan/wire-plan.ts'
import { configurePrivacyGate, setPrivacyGate } from '../../../storage/privacy-gate.ts'
import { createActionLog } from '../../loop/action-log/action-log.ts'
import { oldGateEntry } from '../../loop/action-log/bounded-trace.ts'
import { askEntry, stepEntry } from '../../loop/action-log/entries.testing.ts'
import type { ActionLogEntry, EntryOf } from '../../loop/action-log/entries.ts'
import { createLoopControls } from './controls.ts'
import { receiptOf } from './receipt.ts'
import { readScope, type ScopeDeps } from './scope.ts'

const isJarnApp = (name: string) => name === 'Jarn'

describe('the scope', () => {
  // The privacy gate is module state and is not passed to the scope. A case below turns screen
  // capture off, so each case configures the gate with a fresh folder.
  beforeEach(() => configurePrivacyGate({ folder: tempFolder(), notice() {} }))
  const scope = (more: Partial<ScopeDeps> = {}) =>
    readScope({
      userFront: async () => ({
        app: 'Browser',
        title: 'Orders',
        url: 'https://shop.test/orders?token=1#top',
      }),
      // Browser is the front app and Jarn is left out, so the two entries for Notes remain, and
      // they count as one app.
      runningApps: async () => ['Browser', 'Jarn', 'Notes', 'Notes'].map((name) => ({ name })),
      // The first connection still needs a sign-in and is dropped, although it could write. Of the
      // two that remain, the earlier one speaks for the service, so the expected entry has its
      // name and `write: false`.
      connections: async () => [
        { service: 'mail', needsSignIn: true, canWrite: true },
        { service: 'mail', name: 'Mail', canWrite: false },
        { service: 'mail', canWrite: true },
      ],
      // A case that needs a private window overrides this through `more`, which is spread last.
      sensitiveScreen: () => false,
      isJarnApp,
      granted: () => ({ screen: true, ax: true, mic: false }),
      blockedFoldersCount: () => 0,
      ...more,
    })

  it('names the page without its query, and each app and service once', async () => {
    expect(await scope()).toMatchObject({
      frontUrl: 'https://shop.test/orders',
      frontTitle: 'Orders',
      otherAppsCount: 1,
      hotConnectors: [{ id: 'mail', name: 'Mail', write: false }],
    })
  })

  it('hides the title while screen sight is paused, and the address too on a sensitive screen', async () => {
    // The whole scope is searched as text, ignoring case, because "orders" occurs both in the
    // title and in the address. A leak through either field would fail here.
    expect(JSON.stringify(await scope({ sensitiveScreen: () => true }))).not.toMatch(/orders/i)
    setPrivacyGate({ screenCapture: false })
    // Only the screen sensor goes off, since the gate's setting for accessibility was not touched.
    expect(await scope()).toMatchObject({ screenSightPaused: true, sensors: { screen: false, ax: true } })
    // An empty title is left out altogether, so the key itself must be absent. `toMatchObject`
    // ignores extra keys and could not show that.
    expect(await scope()).not.toHaveProperty('frontTitle')
  })

  it('counts a failed read as empty', async () => {
    // A rejected promise stands for a helper that does not answer. The scope must still resolve,
    // with an empty name and a count of zero.
    const fails = () => Promise.reject(new Error('no helper'))
    expect(await scope({ userFront: fails, runningApps: fails })).toMatchObject({
      frontApp: '',
      otherAppsCount: 0,
    })
  })
})

describe('the receipt', () => {
  // The receipt finds the plan by its turn, so `turn` here has to match that of the step entries.
  // With no argument the plan names no destination.
  function planEntry(destination = {}): EntryOf<'plan'> {
    const empty = emptyInterpretation('do', 'result')
    // Both levels are spread, so a case that sets only `id` and `from` keeps the empty values of
    // the other destination fields.
    const interpretation = { ...empty, destination: { ...empty.destination, ...destination } }
    return {
      t: 'plan',
      ask_id: 'A',
      at: 0,
      turn: 1,
      ms: 1,
      front: { app: 'Chat' },
      plan: wirePlan({ interpretation }),
    }
  }
  // The target `w2` is a handle, which cannot serve as a name. A destination in the receipt must
  // therefore come from the plan or from a gate.
  const sends = (more: Partial<EntryOf<'step'>> = {}) =>
    stepEntry('A', 'computer', {}, { effect: 'send', target: 'w2', ...more })
  // An ask entry always goes first, because without one the receipt is null. The ledger count of 0
  // makes the receipt count the steps instead.
  const receipt = (...entries: ActionLogEntry[]) =>
    receiptOf([askEntry('A', 'send it'), ...entries], { committedEffects: 0, isJarnApp })!

  // In the second row the handle `w2` is passed over and the display name is used. The other rows
  // name nobody: the destination came from something read, it is an app, or there is none.
  it.each([
    [{ id: 'ada@a.test', from: 'user' }, 'ada@a.test'],
    [{ id: 'w2', display: 'Ada', from: 'user' }, 'Ada'],
    [{ id: 'eve@a.test', from: 'read' }, undefined],
    [{ kind: 'app', id: 'app:Chat', from: 'user' } as const, undefined],
    [{}, undefined],
  ])('with the destination %j names %s', (destination, destinationId) => {
    expect(receipt(planEntry(destination), sends()).steps[0]!.destinationId).toBe(destinationId)
  })

  // The plan names `app:linear` in each row, yet it must not show up. In the last row the
  // arguments hold no destination, and the result stays undefined instead of falling back to the
  // plan or to the tool's name.
  it.each([
    [{ channel: '#general', text: 'Hello' }, 'general'],
    [{ args: { to: 'ada@a.test' } }, 'ada@a.test'],
    [{ title: 'Order chairs' }, undefined],
  ])('of a service names the destination in its arguments %j: %s', (input, destinationId) => {
    const plan = planEntry({ id: 'app:linear', from: 'user' })
    const wrote = stepEntry('A', 'service', {}, { effect: 'send', target: 'slack_send', input })
    expect(receipt(plan, wrote).steps[0]!.destinationId).toBe(destinationId)
  })

  it('names whom a message reached, not the window or the app', () => {
    // The entry's `step` has to equal the id of the step's result, or the receipt would not
    // connect this gate with the step.
    const old = oldGateEntry({ askId: 'A', at: 0, site: 'keys', verdict: 'allow', step: 'computer' })
    const gate = { ...old, gate: { ...old.gate, app: 'Chat', conversation: 'Mara Lind' } }
    const plan = planEntry({ kind: 'app', id: 'app:Chat', from: 'user' })
    // The conversation that the gate saw wins over the plan's `app:Chat` and over the window
    // handle `w2`.
    expect(receipt(plan, gate, sends()).steps[0]).toMatchObject({
      target: 'Mara Lind in Chat',
      destinationId: 'Mara Lind',
      destinationApp: 'Chat',
    })
  })

  it.each([
    ['P1', true],
    ['P4', false],
  ])('after gate rule %s is eligible for a standing approval: %s', (rule, standingEligible) => {
    const old = oldGateEntry({ askId: 'A', at: 0, site: 'step', verdict: 'allow', step: 'computer' })
    // `new: 'confirm'` is what `confirmedCount` counts, while the rule alone decides
    // `standingEligible`. P4 is on the hard floor and P1 is not.
    const gate = { ...old, gate: { ...old.gate, new: 'confirm', rules: [rule] } }
    expect(receipt(planEntry(), gate, sends())).toMatchObject({
      standingEligible,
      confirmedCount: 1,
      effectsCount: 1,
      apps: ['Chat'],
    })
  })

  it('leaves out dropped steps and shot paths that leave their folder', () => {
    // The first step was dropped from the stream and must give no row. The second tests both
    // paths: the leading slash is stripped from one, and the one that climbs out with `..` is
    // refused, not repaired.
    const { steps } = receipt(
      sends({ via: 'stream_dropped' }),
      sends({ shots: { before: '/ask/1.jpg', after: '../ask/2.jpg' } }),
    )
    expect(steps.map(({ beforeShot, afterShot }) => [beforeShot, afterShot])).toEqual([
      ['ask/1.jpg', undefined],
    ])
  })
})

it("reads the last picture that an ask's steps left, also when the step was stopped", async () => {
  const log = createActionLog({ dir: tempFolder(), toThread: () => null })
  // `picture` uses nothing but the log, so the other dependencies are left out and the type is
  // forced.
  const { picture } = createLoopControls({ log } as unknown as Parameters<typeof createLoopControls>[0])
  // Each picture is a single byte, so the data URI shows which of them was read.
  const store = (byte: number) => log.shot('A', `${byte}.jpg`, Uint8Array.of(byte))
  const pictureOf = (byte: number) => `data:image/jpeg;base64,${Buffer.from([byte]).toString('base64')}`

  log.append(stepEntry('A', 'computer', {}, { shots: { before: await store(1), after: await store(2) } }))
  // This step has no pictures. The search must pass over it and still find picture 2 of the step
  // before.
  log.append(stepEntry('A', 'look'))
  expect(await picture('A')).toBe(pictureOf(2))
  // A stopped step has no `shots`, only the frames in its trace, so picture 3 must come from
  // there.
  log.append(stepEntry('A', 'computer', {}, { trace: { frames: [{ frame: 'f', shot: (await store(3))! }] } }))
  expect(await picture('A')).toBe(pictureOf(3))
  // The newest path lies outside the folder and cannot be read. The answer is null, with no return
  // to picture 3. Ask B is null because it left no picture.
  log.append(stepEntry('A', 'computer', {}, { shots: { after: '../../secret.jpg' } }))
  expect([await picture('A'), await picture('B')]).toEqual([null, null])
  await log.flush()
})
