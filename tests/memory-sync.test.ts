import { expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { memoryOf } from './memory.testing.ts'
import { soon } from './soon.testing.ts'

const desk = jarnForTests()
/** A second Mac, which uses the first one's service. */
const laptop = jarnForTests({
  environment: {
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
  await onDesk.ask('Remember that I take the early train')
  await soon(desk.log).toMatch(/sync ok .* uploads=1/)
  await laptop.person.call('setPermission', { permission: 'automation', word: 'granted' })
  await laptop.run('index.html', `jarn.signInWithPassword('ada@example.com', 'a good secret')`)
  await soon(onLaptop.texts).toEqual(['I take the early train'])

  // Only the bucket is down, because the asks need the planner.
  await desk.service.begin({ path: '/storage/*', answer: 503 })
  await onDesk.ask('Remember that I like tea')
  await onLaptop.forget('I take the train')
  for (const { snapshot } of [onDesk, onLaptop])
    await soon(async () => (await snapshot()).sync?.cause).toBe('server')
  expect([await onDesk.texts(), await onLaptop.texts()]).toEqual([
    ['I like tea', 'I take the early train'],
    [],
  ])

  await desk.service.end()
  for (const { snapshot } of [onDesk, onLaptop])
    await soon(async () => (await snapshot()).sync?.state, PULL_MS).toBe('ok')
  // Any write starts a pass, which saves the wait for the next pull.
  for (const { write } of [onDesk, onLaptop]) await write({})
  for (const { texts } of [onDesk, onLaptop]) await soon(texts, PULL_MS).toEqual(['I like tea'])
})
