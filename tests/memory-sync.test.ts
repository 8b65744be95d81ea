/*
 * Runs two app instances against one service and checks that their memories end up the same, first
 * after a save and a forget made while storage answers 503, then after a wipe during a pending
 * reflection. The desk brings the service, and the laptop reads its address from the desk. The
 * tests depend on their order: the first signs both instances in, and the second goes on with
 * those sessions. State is polled through `soon`, since a sync pass ends in its own time.
 */
import { expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { memoryOf } from './memory.testing.ts'
import { soon } from './soon.testing.ts'

const desk = jarnForTests()
/** A second Mac, which uses the first one's service. */
const laptop = jarnForTests({
  environment: {
    // A getter puts off the read until something asks for the variable. A plain property would
    // read the address while this module loads.
    get JARN_SUPABASE_URL() {
      return desk.serviceAddress
    },
  },
})
const [onDesk, onLaptop] = [memoryOf(desk), memoryOf(laptop)]
/** The sync's pull interval. */
const PULL_MS = 60_000

it('agrees on two machines after a save on one and a forget on the other while the service was down', async () => {
  await desk.signIn()
  await onDesk.tell('Remember that I take the early train', 'Saved in memory')
  await soon(desk.log).toMatch(/sync ok .* uploads=1/)
  await laptop.person.call('setPermission', { permission: 'automation', word: 'granted' })
  await laptop.run('index.html', `jarn.signInWithPassword('ada@example.com', 'a good secret')`)
  await soon(onLaptop.texts).toEqual(['I take the early train'])
  await laptop.askUntil('Recall the train', 'I remember: I take the early train')

  await desk.service.begin({ path: '/storage/*', answer: 503 })
  await onDesk.tell('Remember that I like tea', 'I like tea')
  // The saved note says "early train", so this forget has to match on less than the exact text.
  await onLaptop.forget('I take the train')
  for (const { snapshot } of [onDesk, onLaptop])
    await soon(async () => (await snapshot()).sync?.cause).toBe('server')
  await soon(onDesk.texts).toEqual(['I like tea', 'I take the early train'])
  expect(await onLaptop.texts()).toEqual([])

  await desk.service.end()
  for (const { snapshot } of [onDesk, onLaptop])
    await soon(async () => (await snapshot()).sync?.state, PULL_MS).toBe('ok')
  // Any write starts a pass, which saves the wait for the next pull.
  for (const { write } of [onDesk, onLaptop]) await write({})
  // Each machine made one change during the outage. Tea alone on both shows that neither change
  // overwrote the other.
  for (const { texts } of [onDesk, onLaptop]) await soon(texts, PULL_MS).toEqual(['I like tea'])
})

it(
  'brings nothing back on either machine when memory is wiped while a reflection is under way',
  async () => {
    const reply = Promise.withResolvers<void>()
    const goal = {
      op: 'add',
      kind: 'goal',
      target_id: '',
      text: 'pass the exam',
      evidence: '',
      confidence: 'high',
    }
    desk.model.queue({ kind: 'reflect', json: { candidates: [goal] }, holdUntil: reply.promise })
    // Three questions make a thread, and an unrelated ask ends it.
    for (const factor of [111, 222, 333]) await onDesk.tell(`what is ${factor} times 3`, String(factor * 3))
    await onDesk.ask('Recall boats')
    await soon(desk.log).toContain('reflecting (new thread): 6 turns')
    // The request has to be out before the wipe, or there would be no late reply to drop.
    await soon(() => desk.model.requests('reflect')).toHaveLength(1)

    expect(await onDesk.erase()).toEqual([])
    reply.resolve()
    await soon(desk.log).toContain('reflection reply dropped')
    // The wipe has erased the lines of the earlier passes.
    await soon(desk.log).toContain('sync ok')
    await onLaptop.write({})
    for (const jarn of [desk, laptop]) {
      const model = () => jarn.run('island.html', 'jarnMemory.userModelGet()')
      // The time of the wipe must arrive too, because an empty list of goals could also mean that
      // nothing was synced yet.
      await soon(model, PULL_MS).toMatchObject({ wipedAt: expect.toSatisfy((at) => at > 0), goals: [] })
      await soon(async () => (await memoryOf(jarn).snapshot()).items, PULL_MS).toEqual([])
    }
    await soon(() =>
      desk.run('index.html', `localStorage.getItem('jarn.userModel.outcomes') ?? ''`),
    ).not.toContain('times')
  },
  6 * PULL_MS,
)
