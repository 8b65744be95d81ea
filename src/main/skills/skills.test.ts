/*
 * Runs the skills store and the skill builder against a practice service, with a real sign-in
 * through a test client. The first two tests follow a skill through its life in one account and
 * then the ways in which calls are refused. The last one leads the builder through a conversation
 * of two turns. Its model answers come from a queue, so each has to be queued before the call that
 * uses it.
 */
import { expect, test, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { configOf, createTestClient, PASSWORD } from '../account/client.testing.ts'
import { createSkillBuilder } from './build-skill.ts'
import { createSkillsStore } from './skills-store.ts'

const service = serviceForTests()

/**
 * Each call creates a client and an account of its own at the shared service, so two users can be
 * signed in side by side. A second call needs another address.
 */
async function signedIn(email = 'ada@example.com') {
  // The refusals and failures that the tests provoke would otherwise fill the output.
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { auth } = createTestClient(service.port)
  await service.signUp(email)
  await auth.signInWithPassword(email, PASSWORD)
  // Looks the session up at each call, so a later `auth.signOut()` reaches the store and the
  // builder.
  const deps = { config: configOf(service.port), getCurrentSession: () => auth.getCurrentSession() }
  return { auth, buildSkill: createSkillBuilder(deps), store: createSkillsStore(deps) }
}

test('keeps a skill in the account, changes it and deletes it', async () => {
  // The methods can be taken out of the store because they use its closure and not `this`.
  const { fetchUserSkills, createSkill, updateSkill, setSkillActive, deleteSkill } = (await signedIn()).store
  const created = await createSkill({
    name: ' Invoices ',
    description: 'When I bill',
    content: 'x'.repeat(25_000),
  })
  // An empty id after a failed creation makes the next step fail with `missing-id`.
  const id = created.ok ? created.skill!.id : ''
  // The description is the one text that may be cleared.
  expect(await updateSkill({ id, description: '' })).toEqual({ ok: true })
  expect(await setSkillActive({ id, active: false })).toEqual({ ok: true })
  // The skill is paused by now and still has to be listed.
  const [skill, ...others] = await fetchUserSkills()
  // 25,000 characters were sent and 20,000 are kept. The name has lost its blanks.
  expect([skill, skill?.content.length, others]).toEqual([
    expect.objectContaining({ id, name: 'Invoices', description: '', status: 'paused' }),
    20_000,
    [],
  ])
  // Another account must not see the skill, which still exists at this point.
  expect(await (await signedIn('bob@example.com')).store.fetchUserSkills()).toEqual([])
  expect(await deleteSkill({ id })).toEqual({ ok: true })
  expect(await fetchUserSkills()).toEqual([])
})

test('asks the service nothing for an incomplete skill, and says when nobody is signed in', async () => {
  const { auth, buildSkill, store } = await signedIn()
  const { fetchUserSkills, createSkill, updateSkill, deleteSkill } = store
  const skill = { name: 'Invoices', description: '', content: 'Bill on Fridays' }
  // These four calls are turned down by the store itself, before it looks at the session or sends
  // a request. The id `a` belongs to no skill and is never looked up.
  expect(await createSkill({ ...skill, name: '  ' })).toEqual({ ok: false, error: 'missing-fields' })
  expect(await updateSkill({ id: 'a' })).toEqual({ ok: false, error: 'missing-fields' })
  expect(await updateSkill({ id: 'a', content: ' ' })).toEqual({ ok: false, error: 'missing-fields' })
  expect(await deleteSkill({ id: ' ' })).toEqual({ ok: false, error: 'missing-id' })
  // From here the service refuses each request to its tables. A write reports that as a result,
  // while reading rejects.
  await service.control.begin({ path: '/rest/v1/*', answer: 503 })
  expect(await createSkill(skill)).toEqual({ ok: false, error: 'http-503' })
  await expect(fetchUserSkills()).rejects.toThrow('503')
  // Ends the outage before the sign-out, so that the results below come from the missing session
  // alone.
  await service.control.end()
  await auth.signOut()
  expect(await fetchUserSkills()).toEqual([])
  expect(await createSkill(skill)).toEqual({ ok: false, error: 'signed-out' })
  expect(await buildSkill({ description: 'Write my invoices' })).toEqual({ ok: false, error: 'signed-out' })
})

test('finishes a skill in a second turn when the builder asked first', async () => {
  const { buildSkill } = await signedIn()
  // While the builder asks, there is no skill yet.
  const turn = { action: 'ask', message: 'For which client?', skill: null, thoughts: [] }
  service.model.queue({ kind: 'skill', json: turn })
  const asked = await buildSkill({ description: 'Write my invoices' })
  expect(asked).toMatchObject({ ok: true, action: 'ask', message: 'For which client?' })
  // The id ties the second turn to the first.
  const buildId = asked.ok ? asked.buildId : ''

  const skill = {
    name: 'Invoices',
    description: 'When I bill',
    category: '',
    tags: Array(12).fill('a'),
    content: '# Invoices',
  }
  // Ten thoughts, the first with a blank label.
  const thoughts = Array.from({ length: 10 }, (_, at) => ({ label: at === 0 ? ' ' : `Thought ${at}` }))
  service.model.queue({ kind: 'skill', json: { action: 'finalize', message: 'Done.', skill, thoughts } })
  // Sends no description: the builder has to remember the one from the first turn, which the check
  // of the last model request confirms.
  const built = await buildSkill({ buildId, finalize: true })
  expect(built).toMatchObject({ ok: true, buildId, action: 'finalize', skill: { category: 'custom' } })
  // Twelve tags are cut to eight and ten thoughts to six. The empty category has become `custom`.
  expect(built.ok && [built.skill?.tags.length, built.thoughts?.length]).toEqual([8, 6])
  expect(service.model.requests('skill').at(-1)?.text).toContain('Write my invoices')

  // The model claims to be done but gives a skill with blank content, which must come back as a
  // question and not as a finished skill.
  service.model.queue({
    kind: 'skill',
    json: { action: 'finalize', message: '', skill: { ...skill, content: ' ' }, thoughts: [] },
  })
  // 1,170 sentences of 17 characters and a last one of 14 make 19,904. The last rule reaches the
  // model only if the description isn't cut on the way.
  const rules = `${'Bill on Fridays. '.repeat(1170)}The last rule.`
  expect(await buildSkill({ description: rules })).toMatchObject({ action: 'ask' })
  expect(service.model.requests('skill').at(-1)?.text).toContain('The last rule.')
})
