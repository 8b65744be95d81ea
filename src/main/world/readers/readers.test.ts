import { expect, it } from 'vitest'
import { stamp } from '../facts/fact.ts'
import { folderWith, readAll } from '../world.testing.ts'
import { servicesReader, signinReader } from './accounts.ts'
import { editorReader } from './apps.ts'
import { type GhApi, ghLoginReader, ghOrgsReader } from './github/accounts.ts'
import { ghAppsReader } from './github/apps.ts'
import { linearReader } from './linear.ts'
import type { WorldReader } from './reader.ts'
import { slackParams, slackReader } from './slack/reader.ts'
import { readSlackSelf, rememberSlackSelfName } from './slack/self-names.ts'
import { conversationInTitle } from './slack/titles.ts'

const factsOf = async (reader: WorldReader) => stamp((await readAll(reader))!, reader.source, 0, 1)
const attrsById = async (reader: WorldReader) =>
  Object.fromEntries((await factsOf(reader)).map(({ id, attrs }) => [id, attrs]))
const ghWith =
  (replies: Record<string, string>): GhApi =>
  async (path) =>
    Object.entries(replies).find(([start]) => path.startsWith(start))?.[1] ?? null

it("takes the user's name from the first source that has a person's name", async () => {
  const names = [() => Promise.reject(new Error('no')), async () => 'ada@acme.com', async () => 'Ada L']
  expect(await attrsById(signinReader(async () => ({ id: '1', email: 'a@b.co' }), names))).toEqual({
    'self:me': { name: 'Ada L', email: 'a@b.co' },
  })
})

it('makes one account of each connected service', async () => {
  const connections = async () => [
    { service: 'notion', readOnly: true, needsReauth: true },
    { service: 'notion' },
  ]
  expect(await attrsById(servicesReader({ connections, nameOf: () => 'Notion' }))).toEqual({
    'acct:notion': { service: 'notion', name: 'Notion', access: 'read', signed_out: 'yes' },
  })
})

it.each([
  [['Zed'], 'Zed'],
  [[], 'Visual Studio Code'],
])('with %j running, makes %s the default editor', async (running, app) => {
  const reader = editorReader({
    installed: async () => ['Zed', 'Cursor', 'Visual Studio Code', 'Notes'],
    running: async () => running,
    stateMtime: async (state) => (state.startsWith('Code/') ? 9 : 1),
  })
  expect(await attrsById(reader)).toMatchObject({
    'default:editor': { app },
    'app:Visual_Studio_Code': { role: 'editor' },
  })
})

it("reads each GitHub host's first login and no token", async () => {
  const hosts = `  user: early\ngithub.com:\n    oauth_token: gho_x\n    user: "ada"\n    user: second\ngit.acme.com:\n  user: al\n`
  expect(await attrsById(ghLoginReader(async () => hosts))).toEqual({
    'acct:github:ada': { service: 'github', login: 'ada', host: 'github.com' },
    'acct:github:al@git.acme.com': { service: 'github', login: 'al', host: 'git.acme.com' },
  })
})

it('counts a GitHub app over check runs and bot comments', async () => {
  const api = ghWith({
    'user/repos': 'acme/shop\nacme/docs\nacme/down\n',
    'repos/acme/shop/commits': 'review-app\tReview  Robot\nreview-app\t\ngithub-actions\tGitHub Actions',
    'repos/acme/docs/issues': 'Review-App[bot]\t',
  })
  expect(await factsOf(ghAppsReader(api))).toMatchObject([
    {
      id: 'app:github:review-app',
      attrs: { name: 'Review Robot', short: 'Review', seen: '3', repos: 'shop, docs' },
    },
  ])
})

const slackWith = (state: string | null, titles: string[] = []) =>
  slackReader({
    readState: async () => state,
    windowTitles: async () => titles,
    selfNames: async () => ({ T22222: 'Ada' }),
  })

it.each([
  ['no GitHub hosts file', ghLoginReader(async () => null), []],
  ['a failed listing of organisations', ghOrgsReader(ghWith({})), null],
  ['no recent repositories', ghAppsReader(ghWith({ 'user/repos': '' })), []],
  ['repositories that all fail', ghAppsReader(ghWith({ 'user/repos': 'acme/shop' })), null],
  ['no Linear connection', linearReader(async () => 'not-available'), []],
  ['a Linear reply without a list', linearReader(async () => ({ text: 'rate limited' })), null],
  ['no Slack state', slackWith(null), []],
  ['a damaged Slack state', slackWith('{"work'), null],
])('tells an absent source from an unreadable one: %s', async (_, reader, result) => {
  expect(await readAll(reader)).toEqual(result)
})

it("reads Linear's projects and teams, and separates projects with one slug", async () => {
  const project = (id: string, slugId: string) => ({
    id,
    slugId,
    name: 'Launch',
    url: `https://linear.app/acme/project/launch-${slugId}/overview`,
    state: 'started',
    teams: { nodes: [{ key: 'ENG' }] },
  })
  const replies: Record<string, unknown> = {
    linear_list_projects: {
      data: { projects: [project('p1', 'aa'), project('P2', 'bb'), { id: 'nameless' }] },
    },
    linear_list_teams: [{ id: 't1', key: 'ENG', name: 'Engineering' }],
  }
  const reader = linearReader(async (_, tool) => ({ text: `Result:\n${JSON.stringify(replies[tool])}` }))
  const issues_url = 'https://linear.app/acme/project/launch-aa/issues'
  expect(await factsOf(reader)).toMatchObject([
    { id: 'project:linear:launch', attrs: { ref: 'p1', issues_url, status: 'started', team: 'ENG' } },
    { id: 'project:linear:launch-p2' },
    { id: 'ws:linear:acme' },
    { id: 'ws:linear:team:eng', attrs: { ref: 't1', workspace: 'acme' } },
  ])
})

const SLACK_STATE = JSON.stringify({
  workspaces: {
    T33333: { name: 'Club' },
    T22222: { name: 'Acme', order: '1' },
    T11111: { name: 'Club', order: 0 },
    bad: {},
  },
  webapp: { teams: { T22222: { userId: 'U99999' } } },
  workspacesMeta: { selectedWorkspaceId: 'T33333' },
})

it("takes Slack's default workspace from the front window, unless its name is ambiguous", async () => {
  const paramsWith = async (title: string) => slackParams(await factsOf(slackWith(SLACK_STATE, [title])))
  expect(await paramsWith('general – acme – Slack')).toEqual({
    team: 'T22222',
    workspace_name: 'Acme',
    workspace_index: '2',
    user: 'U99999',
    self_name: 'Ada',
  })
  expect(await paramsWith('general - Club - 2 new items - Slack')).toMatchObject({
    team: 'T33333',
    workspace_index: '3',
  })
})

it("stores the user's Slack name from a title, under a valid team id only", async () => {
  const dir = folderWith()
  const name = conversationInTitle('Ada - away - Acme - Slack', 'acme')
  for (const team of ['T22222', '__proto__']) await rememberSlackSelfName(dir, team, name)
  expect(await readSlackSelf(dir)).toEqual({ T22222: 'Ada - away' })
})
