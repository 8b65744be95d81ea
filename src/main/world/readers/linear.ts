import { trimmedText } from '../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'
import { trimChars } from '../../../shared/util/trim-chars.ts'
import type { FactDraft } from '../facts/fact.ts'
import { MINUTE_MS, type WorldReader } from './reader.ts'

const SERVICE = 'linear'
const WEB_APP = 'https://linear.app'
const PROJECT_ADDRESS = /^https:\/\/linear\.app\/([\w-]+)\/project\/([\w%-]+)/
const PROJECTS_MAX = 60
const TEAMS_MAX = 20

/**
 * Calls a read tool of a connected service, and never a tool that writes. Resolves to "not-available" without
 * the connection or the tool, and to null when the call failed.
 */
export type ServiceRead = (
  service: string,
  tool: string,
  args: JsonObject,
) => Promise<{ text: string } | 'not-available' | null>

const slugify = (text: string) =>
  trimChars(
    text
      .toLowerCase()
      .replace(/[^a-z\d]+/g, '-')
      .slice(0, 60),
    '-',
  )
const nameOf = (value: unknown) => trimmedText(asObject(value)?.name ?? value, 80)

/** A reply's JSON can stand inside other text, such as a fence. */
const unwrap = (text: string) => parseJson(text) ?? parseJson(/[[{].*[\]}]/s.exec(text)?.[0] ?? '')

/** The first list of objects in a reply, however deep it is wrapped. */
function listIn(value: unknown): JsonObject[] | null {
  if (Array.isArray(value)) return value.filter(asObject)
  const members = Object.values(asObject(value) ?? {})
  const list = members.find((member) => Array.isArray(member) && member.some(asObject))
  return list ? listIn(list) : (members.filter(asObject).map(listIn).find(Boolean) ?? null)
}

function linearProject(raw: JsonObject) {
  const name = trimmedText(raw.name, 120)
  const [, workspace, segment = ''] = PROJECT_ADDRESS.exec(trimmedText(raw.url, 300)) ?? []
  const slugId = trimmedText(raw.slugId, 40)
  const readable =
    slugId && segment.endsWith(`-${slugId}`)
      ? segment.slice(0, -slugId.length - 1)
      : segment.replace(/-[\da-f]{8,16}$/, '')
  const teams: unknown[] = Array.isArray(raw.teams) ? raw.teams : (listIn(raw.teams) ?? [raw.team])
  const teamNames = teams.map((team) => trimmedText(asObject(team)?.key, 20) || nameOf(team))
  const url = workspace && `${WEB_APP}/${workspace}/project/${segment}`
  return {
    slug: slugify(readable || name) || slugify(slugId) || 'project',
    attrs: {
      service: SERVICE,
      name,
      ref: trimmedText(raw.id, 80),
      url,
      issues_url: url && `${url}/issues`,
      workspace,
      status: nameOf(raw.status) || nameOf(raw.state),
      team: teamNames.filter(Boolean).slice(0, 4).join(', '),
    },
  }
}

function linearFacts(rawProjects: readonly JsonObject[], rawTeams: readonly JsonObject[]): FactDraft[] {
  const projects = new Map<string, ReturnType<typeof linearProject>['attrs']>()
  for (const { slug, attrs } of rawProjects.slice(0, 2 * PROJECTS_MAX).map(linearProject)) {
    const suffix = slugify(attrs.ref).slice(0, 8) || projects.size
    const id = [`project:linear:${slug}`, `project:linear:${slug}-${suffix}`].find(
      (each) => !projects.has(each),
    )
    if (attrs.name && id && projects.size < PROJECTS_MAX) projects.set(id, attrs)
  }
  const workspaces = [...new Set([...projects.values()].flatMap(({ workspace }) => workspace ?? []))]
  const teams = rawTeams.slice(0, TEAMS_MAX).flatMap((team) => {
    const [key, name, ref] = [trimmedText(team.key, 20), nameOf(team.name), trimmedText(team.id, 80)]
    const workspace = workspaces.length === 1 ? workspaces[0] : ''
    const attrs = { service: SERVICE, kind: 'team', name, key, ref, workspace }
    return key || name ? { id: `ws:linear:team:${slugify(key || name)}`, kind: 'workspace', attrs } : []
  })
  return [
    ...[...projects].map(([id, attrs]) => ({ id, kind: 'project', attrs })),
    ...workspaces.map((name) => ({
      id: `ws:linear:${name}`,
      kind: 'workspace',
      attrs: { service: SERVICE, name, url: `${WEB_APP}/${name}` },
    })),
    ...teams,
  ]
}

export const linearReader = (serviceRead: ServiceRead): WorldReader => ({
  source: 'linear',
  ttlMs: 30 * MINUTE_MS,
  timeoutMs: 15_000,
  async read() {
    const projectsReply = await serviceRead(SERVICE, 'linear_list_projects', { limit: 100 })
    if (projectsReply === 'not-available') return []
    const projects = projectsReply && listIn(unwrap(projectsReply.text))
    if (!projects) return null
    const teamsReply = await serviceRead(SERVICE, 'linear_list_teams', { limit: 50 }).catch(() => null)
    const teams = teamsReply && teamsReply !== 'not-available' ? listIn(unwrap(teamsReply.text)) : null
    return linearFacts(projects, teams ?? [])
  },
})
