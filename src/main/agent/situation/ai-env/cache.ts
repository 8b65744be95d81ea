import { AI_TOOLS } from './ai-tools.ts'
import { renderAiEnv } from './render.ts'
import { type AiToolUse, aiPreferenceRows, buildAiEnv, type VisitedPage } from './tool-use.ts'

const AI_ENV_TTL_MS = 10 * 60_000
const PREF_QUERY = AI_TOOLS.map(({ name }) => name).join(' ')
const CLIS = [...new Set(AI_TOOLS.flatMap(({ clis = [] }) => clis))]

export interface AiEnvSources {
  apps(): Promise<readonly string[]>
  history(): Promise<readonly VisitedPage[]>
  hasCli(name: string): Promise<boolean>
}

interface AiEnvDeps extends AiEnvSources {
  memory(query: string): Promise<readonly { text: string }[] | null>
}

const summaryOf = ({ key, cli, app, web }: AiToolUse) =>
  `${key}:${cli ? 'c' : ''}${app ? 'a' : ''}${web ? `w${web}` : ''}`

/** The planner's block about the user's AI tools. What the user has is read in the background, because that takes long. */
export function createAiEnvCache(deps: AiEnvDeps) {
  let env: AiToolUse[] | null = null
  let said: string[] = []
  /** Infinite while a read runs. */
  let envDueAt = 0
  let generation = 0

  async function buildEnv(): Promise<void> {
    envDueAt = Number.POSITIVE_INFINITY
    const [apps, history, found] = await Promise.all([
      deps.apps().catch(() => []),
      deps.history().catch(() => []),
      Promise.all(CLIS.map((name) => deps.hasCli(name).catch(() => false))),
    ])
    env = buildAiEnv(
      apps,
      CLIS.filter((_, at) => found[at]),
      history,
    )
    envDueAt = Date.now() + AI_ENV_TTL_MS
    console.log(`[jarn-ai-env] ${env.map(summaryOf).join(' ') || 'none'}`)
  }

  return {
    /** Never waits. Returns null before the first build. */
    get(): string | null {
      if (Date.now() >= envDueAt) void buildEnv()
      return env && renderAiEnv(env, said, Date.now())
    },
    /** Reads what the user said about their tools. They may have had it forgotten since the last ask. */
    async readPrefs(): Promise<void> {
      const own = ++generation
      const rows = await deps.memory(PREF_QUERY).catch(() => null)
      if (own === generation) said = aiPreferenceRows(rows ?? [])
    },
  }
}
