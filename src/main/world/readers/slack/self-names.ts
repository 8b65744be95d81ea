import { join } from 'node:path'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { writeFileAtomic } from '../../../storage/atomic-files.ts'
import { readText } from '../../../storage/read-files.ts'
import { TEAM_ID } from './state.ts'

const FILE = 'slack-self.json'
const NAME_MAX = 120

/** The user's own display name in each Slack workspace, by team id. */
export async function readSlackSelf(dir: string): Promise<Record<string, string>> {
  const stored = asObject(parseJson((await readText(join(dir, FILE), 64_000)) ?? '')) ?? {}
  const names = Object.entries(stored).map(([team, name]) => [team, trimmedText(name, NAME_MAX)] as const)
  return Object.fromEntries(names.filter(([team, name]) => TEAM_ID.test(team) && name))
}

export async function rememberSlackSelfName(dir: string, team: string, displayName: string): Promise<void> {
  const name = trimmedText(displayName, NAME_MAX)
  const names = await readSlackSelf(dir)
  if (!TEAM_ID.test(team) || !name || names[team] === name) return
  // After a failure, the name is learned again when the user's own conversation is next opened.
  await writeFileAtomic(join(dir, FILE), JSON.stringify({ ...names, [team]: name })).catch(() => {})
}
