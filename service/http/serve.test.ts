/*
 * Exercises the service over HTTP: a request is refused on its headers alone, and variants of a
 * write that the service does not support are refused without storing anything. The tests share
 * the service started below. The first sends its request by hand, so that it can leave the body
 * unfinished.
 */
import { once } from 'node:events'
import { type IncomingMessage, request } from 'node:http'
import { expect, it, onTestFinished } from 'vitest'
import { serviceForTests } from '../../practice/service/service.testing.ts'

const service = serviceForTests()
const SKILLS = '/rest/v1/jarn_user_skills'

it('refuses a caller without the key before the body has arrived', async () => {
  const upload = request({
    port: service.port,
    path: '/storage/v1/object/jarn-memory/a/b',
    method: 'POST',
    headers: { 'content-length': 30_000_000 },
  })
  // The upload is never ended, so its connection would otherwise stay open after the test.
  onTestFinished(() => void upload.destroy())
  // Only these few of the announced 30,000,000 bytes are sent. A service that read the body first
  // would never reply.
  upload.write('the first bytes')
  const [reply] = (await once(upload, 'response')) as [IncomingMessage]
  expect(reply.statusCode).toBe(401)
})

it('refuses an upsert and a form instead of storing something else', async () => {
  const { access_token: token, user } = await service.signUp('ada@example.com')
  const skill = { user_id: user.id, name: 'Letters', description: '', content: '# Be brief' }
  const headers = { prefer: 'return=representation,resolution=merge-duplicates' }
  expect((await service.call(SKILLS, { token, body: skill, headers })).status).toBe(501)
  // The status alone would not show that nothing was written, so the table is read back.
  expect(await (await service.call(SKILLS, { token })).json()).toEqual([])

  const object = `/storage/v1/object/jarn-memory/${user.id}/note.txt`
  const store = (type: string) =>
    service.call(object, { token, body: Buffer.from('a note'), headers: { 'content-type': type } })
  expect((await store('multipart/form-data; boundary=x')).status).toBe(415)
  expect((await store('text/plain')).status).toBe(200)
  expect(await (await service.call(object, { token })).text()).toBe('a note')
})
