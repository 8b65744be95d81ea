import { presentFields } from '../../../../shared/util/present.ts'
import type { FactDraft, WorldFact } from '../../facts/fact.ts'
import { MINUTE_MS, type WorldReader } from '../reader.ts'
import { parseSlackState } from './state.ts'
import { workspaceInTitle } from './titles.ts'

export const SLACK_SOURCE = 'slack-local'
const DEFAULT_ID = 'default:slack_workspace'

interface SlackDeps {
  /** Resolves to null when there is no state file. */
  readState(): Promise<string | null>
  /** Front window first. */
  windowTitles(): Promise<readonly string[]>
  selfNames(): Promise<Record<string, string>>
}

export const slackReader = (deps: SlackDeps): WorldReader => ({
  source: SLACK_SOURCE,
  ttlMs: MINUTE_MS,
  async read() {
    const text = await deps.readState()
    if (text === null) return []
    const state = parseSlackState(text)
    if (!state) return null
    const { workspaces, selected } = state
    const [selfNames, titles] = await Promise.all([deps.selfNames(), deps.windowTitles().catch(() => [])])
    const drafts: FactDraft[] = workspaces.map(({ id, name, domain, url, self_id }, at) => ({
      id: `ws:${id}`,
      kind: 'workspace',
      attrs: { service: 'slack', name, domain, url, self_id, index: at + 1, self_name: selfNames[id] },
    }))
    const inFront = titles.map((title) => workspaceInTitle(title, workspaces)).find(Boolean)
    const chosen = inFront ?? workspaces.find(({ id }) => id === selected)
    if (!chosen) return drafts
    const attrs = { id: `ws:${chosen.id}`, name: chosen.name, from: inFront ? 'window' : 'last-selected' }
    return [...drafts, { id: DEFAULT_ID, kind: 'default', attrs }]
  },
})

/** The user's name in the workspace that they selected last, else in any. */
export async function slackSelfName({ readState, selfNames }: SlackDeps): Promise<string | undefined> {
  const names = await selfNames()
  const [first] = Object.values(names)
  return first && (names[parseSlackState((await readState()) ?? '')?.selected ?? ''] ?? first)
}

/** What Slack's skills need to know about a workspace; without a team, about the default one. */
export function slackParams(facts: readonly WorldFact[], team?: string): Record<string, string | undefined> {
  const wanted = team ? `ws:${team}` : facts.find(({ id }) => id === DEFAULT_ID)?.attrs.id
  const fact = facts.find(
    ({ id, kind, attrs }) => id === wanted && kind === 'workspace' && attrs.service === 'slack',
  )
  if (!fact) return {}
  const { name, index = '', self_id, self_name } = fact.attrs
  return presentFields({
    team: fact.id.slice('ws:'.length),
    workspace_name: name,
    // Only the first nine workspaces have a keyboard shortcut.
    workspace_index: /^[1-9]$/.test(index) && index,
    user: self_id,
    self_name,
  })
}
