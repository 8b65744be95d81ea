import { mkdirSync, writeFileSync } from 'node:fs'
import path, { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { soon } from '../../../tests/soon.testing.ts'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import { createIpcClient } from '../../preload/client.ts'
import { roadmapMembers } from '../../preload/roadmap.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { RoadmapOffer } from '../../shared/roadmap/dispatch.ts'
import { configOf, createTestClient, PASSWORD } from '../account/client.testing.ts'
import { createEdgeAccess } from '../backend/call-frame.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { composeDispatchTask } from './dispatch/compose-ask.ts'
import { installRoadmap } from './install.ts'

const service = serviceForTests()
afterEach(() => vi.restoreAllMocks())

/** The area, called by the character page of a signed-in user. */
async function openRoadmap() {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const { auth } = createTestClient(service.port)
  const signIn = async (email: string) => {
    await service.signUp(email)
    await auth.signInWithPassword(email, PASSWORD)
  }
  await signIn('ada@example.com')
  const link = createMessageLink()
  const { page, endpoint } = link.connectPage('character')
  const client = createIpcClient(endpoint)
  const values = new Map<string, unknown>()
  const guide = { isActive: false }
  const character = { ...page, canReceive: () => true }
  const replies = { heldUntil: Promise.resolve() }
  let changeAccount = () => {}
  installRoadmap({
    platform: { os: { name: 'linux', path, homeFolder: '/home/ada' }, messages: link.messages },
    lifecycle: {
      onStart: (_area: string, start: () => void) => start(),
      onAccountChange(_area: string, step: () => void) {
        changeAccount = step
      },
    },
    storage: {
      settings: {
        get: (key: string) => values.get(key),
        set: (key: string, value: unknown) => values.set(key, value),
      },
    },
    account: { auth, openSignIn: vi.fn() },
    backend: {
      access: {
        ...createEdgeAccess(configOf(service.port), auth),
        async fetchImpl(...request: Parameters<typeof fetch>) {
          const response = await fetch(...request)
          await replies.heldUntil
          return response
        },
      },
    },
    surfaces: {
      getCharacterWindow: () => ({ page: character, isDestroyed: () => false }),
      isGuideActive: () => guide.isActive,
      nudgeFocus() {},
    },
    projects: { git: { readChanges: async () => ({ head: 'abcd123', branch: 'main', hasRemote: true }) } },
    projectKnowledge: {
      isReadable: async () => true,
      readLinks: async () => [{ service: 'Live site', url: 'https://template.vercel.app' }],
      readSignals: async () => ({}),
      records: { erase() {} },
    },
    removePlans: () => false,
  } as unknown as Parameters<typeof installRoadmap>[0])

  const jarn = roadmapMembers(client)
  const [asks, offers]: [string[], (RoadmapOffer | null)[]] = [[], []]
  client.onDomainEvent(IPC_DOMAIN.island, 'guide:ask', (ask) => void asks.push(ask))
  jarn.onRoadmapOffer((offer) => void offers.push(offer))
  return {
    jarn,
    asks,
    offers,
    guide,
    replies,
    character,
    async signInAs(email: string) {
      await signIn(email)
      changeAccount()
    },
  }
}

function projectFolder(name: string, parent = tempFolder()): string {
  const folder = join(parent, name)
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'package.json'), '{"dependencies":{"express":"5"}}')
  return folder
}

it('maps a folder with its commit, offers its next step, and keeps folders of one name apart', async () => {
  const { jarn, offers } = await openRoadmap()
  const [first, second, third] = ['a', 'b/code', 'c/code'].map((parent) =>
    projectFolder('shop', join(tempFolder(), parent)),
  ) as [string, string, string]
  const { store } = await jarn.roadmapRefreshLocal('shop', first, {})
  expect(store?.projects['local:shop']).toMatchObject({
    repo: { project_path: first, commit_sha: 'abcd123' },
    stack: { framework: 'Express' },
  })
  expect(offers).toEqual([{ label: 'shop: Say what it is for', ask: expect.stringContaining('README.md') }])

  for (const folder of [second, third]) await jarn.roadmapRefreshLocal('shop', folder, {})
  const folders = await jarn.roadmapLocalFolders()
  const { store: both } = await jarn.roadmapGet()
  expect(folders.map(({ name, path }) => [both?.projects[`local:${name}`]?.repo.project_path, path])).toEqual(
    [
      [first, first],
      [second, second],
      [third, third],
    ],
  )
})

it('reads the files of deep folders, and takes no site of another project for its own', async () => {
  const { jarn } = await openRoadmap()
  const folder = projectFolder('shop')
  const page = join('apps', 'web', 'src', 'app', 'login', 'page.tsx')
  mkdirSync(join(folder, page, '..'), { recursive: true })
  writeFileSync(join(folder, page), '')
  writeFileSync(join(folder, 'package.json'), '{"dependencies":{"next":"16"}}')
  const { store } = await jarn.roadmapRefreshLocal('shop', folder, {})
  const { live_url, phases } = store!.projects['local:shop']!
  expect(live_url).toBeNull()
  const evidence = Object.fromEntries(phases.map((phase) => [phase.id, phase.evidence]))
  expect(evidence).toMatchObject({
    auth: ['apps/web/src/app/login/page.tsx'],
    version_control: ['The commit abcd123 on main', 'A remote repository'],
  })
})

it('shows what the model makes of a folder, and the rules in its place when it fails', async () => {
  const { jarn } = await openRoadmap()
  const folder = projectFolder('shop')
  const step = { title: 'Test the cart', detail: '', ask: 'Test the cart of shop.', is_done: false }
  const json = {
    summary: 'Sells lamps.',
    nature: 'api_backend',
    phases: [{ id: 'testing', evidence: [], steps: [step] }],
  }
  service.model.queue({ kind: 'project_roadmap', json })
  const assessed = async () => {
    const { store } = await jarn.roadmapRefreshLocal('shop', folder, {})
    const { project_summary: summary, phases } = store!.projects['local:shop']!
    return [summary, phases.find(({ id }) => id === 'testing')?.steps[0]?.title]
  }
  expect(await assessed()).toEqual(['Sells lamps.', 'Test the cart'])
  service.model.queue({ kind: 'project_roadmap', status: 500 })
  expect(await assessed()).toEqual(['A server made with Express.', 'Test what matters most'])
})

it('keeps a project hidden that was removed while the service was down, until it is mapped again', async () => {
  const { jarn } = await openRoadmap()
  const folder = projectFolder('shop')
  await jarn.roadmapRefreshLocal('shop', folder, {})
  await service.control.begin({ path: '/functions/v1/project-roadmap', answer: 503 })
  expect(await jarn.roadmapRemoveProject('local:shop', null)).toMatchObject({
    ok: true,
    store: { projects: {} },
  })
  await service.control.end()
  expect((await jarn.roadmapGet()).store).toMatchObject({ projects: {}, active_repo: null })
  expect(await jarn.roadmapLocalFolders()).toEqual([])
  await jarn.roadmapRefreshLocal('blog', projectFolder('blog'), {})
  await jarn.roadmapSetActive('local:shop')
  const refreshed = await jarn.roadmapRefresh('local:blog')
  expect(Object.keys(refreshed.store!.projects)).toEqual(['local:blog'])
  const { store } = await jarn.roadmapRefreshLocal('shop', folder, {})
  expect(store?.active_repo).toBe('local:shop')
})

it('keeps what the user does while a folder is assessed', async () => {
  const { jarn } = await openRoadmap()
  const folder = projectFolder('shop')
  await jarn.roadmapRefreshLocal('shop', folder, {})
  const assessWhile = async (change: () => Promise<unknown>) => {
    const { promise, resolve: release } = Promise.withResolvers<void>()
    const count = service.model.requests('project_roadmap').length
    service.model.queue({ kind: 'project_roadmap', holdUntil: promise })
    const assessed = jarn.roadmapRefreshLocal('shop', folder, {})
    await soon(() => service.model.requests('project_roadmap').length).toBe(count + 1)
    await change()
    release()
    return (await assessed).store!.projects
  }
  const projects = await assessWhile(() => jarn.roadmapSaveStackPlan('local:shop', { database: 'MySQL' }))
  expect(projects['local:shop']?.stack_plan).toEqual({ database: 'MySQL' })
  expect(await assessWhile(() => jarn.roadmapRemoveProject('local:shop', folder))).toEqual({})
  expect(await jarn.roadmapLocalFolders()).toEqual([])
})

it('sends and shows the model no key of the README, and not where the folder is', async () => {
  const { jarn } = await openRoadmap()
  const folder = projectFolder('shop')
  const key = `sk-ant-api03-${'aB3dE5fG7h'.repeat(6)}`
  writeFileSync(join(folder, 'README.md'), `# Shop\n\nSells lamps with the key ${key} to all.`)
  const { store } = await jarn.roadmapRefreshLocal('shop', folder, {})
  expect(store?.projects['local:shop']?.project_summary).toMatch(/^Sells lamps/)
  const [{ text } = { text: '' }] = service.model.requests('project_roadmap')
  expect(text).toContain('Sells lamps')
  for (const secret of [key, folder]) expect(text).not.toContain(secret)
})

it('offers and hands over nothing of the account before, and drops its late replies', async () => {
  const { jarn, asks, offers, replies, signInAs } = await openRoadmap()
  await jarn.roadmapRefreshLocal('shop', projectFolder('shop'), {})
  const { promise, resolve: release } = Promise.withResolvers<void>()
  replies.heldUntil = promise
  const late = jarn.roadmapGet()
  await signInAs('bob@example.com')
  release()
  expect((await late).store).toBeUndefined()
  expect(offers.at(-1)).toBeNull()
  expect(await jarn.roadmapDispatchStep({ node: 'plan', step: 'plan-1' })).toMatchObject({
    reason: 'unknown_step',
  })
  expect((await jarn.roadmapGet()).store?.projects).toEqual({})
  expect(asks).toEqual([])
})

it('hands a step over once, and during a guide session only when forced', async () => {
  const { jarn, asks, guide, character } = await openRoadmap()
  const folder = projectFolder('shop')
  await jarn.roadmapRefreshLocal('shop', folder, {})
  const step = { repo: 'local:shop', node: 'plan', step: 'plan-1' } as const
  character.canReceive = () => false
  expect(await jarn.roadmapDispatchStep(step)).toEqual({ ok: false, reason: 'no_window' })
  character.canReceive = () => true
  guide.isActive = true
  expect(await jarn.roadmapDispatchStep(step)).toEqual({ ok: false, reason: 'session_active' })
  expect(await jarn.roadmapDispatchStep({ ...step, force: true })).toMatchObject({ ok: true, ask: asks[0] })
  expect(await jarn.roadmapDispatchStep(step)).toEqual({ ok: true, deduped: true })
  expect(asks).toHaveLength(1)
  expect(asks[0]).toContain(`\nFolder: ${folder}`)
  expect(await jarn.roadmapDispatchStep({ repo: 'acme/other', step: 'a' })).toMatchObject({
    reason: 'unknown_project',
  })
  expect(await jarn.roadmapDispatchStep({ repo: 'local:shop' })).toMatchObject({ reason: 'no_target' })
})

it('saves only the last of two quick choices', async () => {
  const { jarn, offers } = await openRoadmap()
  for (const name of ['shop', 'blog']) await jarn.roadmapRefreshLocal(name, projectFolder(name), {})
  const choices = ['local:blog', 'local:shop'].map((key) => jarn.roadmapSetActive(key))
  expect(await Promise.all(choices)).toMatchObject([
    { ok: false, saved: false },
    { ok: true, saved: true },
  ])
  expect(offers.at(-1)?.label).toMatch(/^shop:/)
})

it('plans an idea, and goes on with it only in a new folder of its name', async () => {
  const { jarn } = await openRoadmap()
  const { store } = await jarn.roadmapFromIdea('A diary for plants')
  const key = store!.active_repo!
  expect(store?.projects[key]).toMatchObject({ stage: 'idea', repo: { full_name: 'idea:Diary for plants' } })
  await jarn.roadmapSaveStackPlan(key, { frontend: 'Vue' })
  const mapped = await jarn.roadmapRefreshLocal('diary for plants', projectFolder('diary for plants'), {})
  expect(Object.keys(mapped.store!.projects)).toEqual(['local:diary for plants'])
  expect(await jarn.roadmapRefresh('idea:Diary for plants')).toEqual({ ok: false })
  await jarn.roadmapFromIdea('A diary for plants')
  const { store: both } = await jarn.roadmapRefresh('local:diary for plants')
  expect(Object.keys(both!.projects)).toEqual(['local:diary for plants', 'idea:Diary for plants'])
})

it.each([
  [{ ask: 'Add Sign in with Apple', mode: 'show' }, 'Show me how to add Sign in with Apple.'],
  [{ ask: 'show me how to deploy', mode: 'show' }, 'show me how to deploy.'],
  [{ ask: 'Add tests', stack: 'x'.repeat(1300), repo: 'acme/shop' }, 'Add tests.\nRepo: acme/shop'],
  [
    { ask: 'Add tests!', phaseTitle: 'Testing', position: '2 steps left in this phase' },
    'Add tests!\nRoadmap: Testing (2 steps left in this phase). Just this step.',
  ],
  [{ ask: ' ', phaseTitle: 'Testing' }, ''],
] as const)('writes the ask of %j', (parts, ask) =>
  expect(
    composeDispatchTask({
      mode: 'do',
      phaseTitle: '',
      stepTitle: '',
      position: '',
      folder: '',
      repo: '',
      stack: '',
      ...parts,
    }),
  ).toBe(ask),
)
