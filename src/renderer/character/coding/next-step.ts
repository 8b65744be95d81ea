import type { AgentSession, LiveDevServer } from '../../../shared/coding/live-work.ts'
import type { ActiveWorkContext } from '../../../shared/coding/work-context.ts'
import { OFFER_ASK_MAX } from '../offers/pending-offer.ts'

const FILES_MAX = 8
export const OFFER_MS = 60_000

interface SessionNextStep {
  label: string
  ask: string
}

interface NextStepFacts {
  projectName: string
  projectPath: string
  dirtyFiles: number
  branch: string
  devServerUrl: string
  editedFiles: readonly string[]
}

/** An offer is only in place right after the work, and while no other agent works. */
export function canOfferSessionNext(
  sessions: readonly AgentSession[],
  sessionId: string,
  completedAt: number,
  now = Date.now(),
): boolean {
  const session = sessions.find((each) => each.sessionId === sessionId)
  return (
    session?.updatedAt === completedAt &&
    now >= completedAt &&
    now - completedAt < OFFER_MS &&
    sessions.every(({ state }) => state === 'done')
  )
}

function localAddress(text: string): string {
  const url = URL.parse(text)
  const isLocal =
    url !== null &&
    /^https?:$/.test(url.protocol) &&
    ['localhost', '127.0.0.1', '[::1]'].includes(url.hostname) &&
    !url.username &&
    !url.password
  return isLocal ? url.href : ''
}

export function recommendNextStep(facts: NextStepFacts): SessionNextStep | undefined {
  const [project, path] = [facts.projectName.trim(), facts.projectPath.trim()]
  if (!project || !path.startsWith('/') || /[\r\n]/.test(path)) return undefined
  const files = facts.editedFiles.filter((file) => file.trim()).slice(0, FILES_MAX)
  const url = localAddress(facts.devServerUrl)
  const steps = [
    facts.branch &&
      facts.dirtyFiles > 0 &&
      files.length > 0 && {
        label: 'Review code changes',
        ask: `In ${JSON.stringify(path)}, show me the current git diff for the files this session edited: ${files.map((file) => JSON.stringify(file)).join(', ')}. Summarize the changes without modifying files, staging, committing, or pushing.`,
      },
    url && {
      label: 'Open local preview',
      ask: `Open ${url} in my browser to preview ${JSON.stringify(project)}.`,
    },
  ]
  return steps.filter((step) => !!step).find(({ ask }) => ask.length <= OFFER_ASK_MAX)
}

/** What is known of the session's project. */
export function nextStepFacts(
  session: AgentSession,
  work: ActiveWorkContext | undefined,
  devServers: readonly LiveDevServer[],
): NextStepFacts {
  const { projectName, projectPath, editStats } = session
  const repository = work?.sessions.find((each) => each.projectPath === projectPath)
  return {
    projectName,
    projectPath,
    dirtyFiles: repository?.dirtyFiles ?? 0,
    branch: repository?.branch ?? '',
    devServerUrl: devServers.find((server) => server.projectPath === projectPath)?.url ?? '',
    editedFiles: editStats?.files ?? [],
  }
}
