/*
 * Calls the guide endpoint of a test service and checks that a token is required and that each
 * listed mode answers in its own shape.
 */
import { expect, it } from 'vitest'
import { serviceForTests } from '../../practice/service/service.testing.ts'

const PATH = '/functions/v1/extension-guide'
const service = serviceForTests()
const elements = [{ index: 7, tag: 'button', label: 'Save' }]

it('refuses a caller without a token, whatever user the body names', async () => {
  const reply = await service.call(PATH, { body: { mode: 'tour', ask: '', authUserId: 'ada' } })
  expect(reply.status).toBe(401)
})

// An unknown mode also answers with JSON, a refusal with its `kind`, so it fits the same table.
it.each([
  ['tour', { beats: [{ text: 'Save' }] }],
  ['plan', { milestones: ['press Save', 'press Done'] }],
  ['coach', { step: { action: 'click', targetIndex: 7 } }],
  ['demo', { kind: 'unknown_mode' }],
])('answers the mode "%s"', async (mode, expected) => {
  const token = await service.token()
  const reply = await service.call(PATH, {
    token,
    body: { mode, ask: 'press Save then press Done', elements },
  })
  expect(await reply.json()).toMatchObject(expected)
})
