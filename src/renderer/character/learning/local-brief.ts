import { ellipsize } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'

const LEARN_BRIEF_MAX_CHARS = 1600
/** Less room than this is not worth a cut beginning of the documentation. */
const DOCS_MIN = 20
const WORKSPACES_MAX = 2
const WORKSPACE_NAME_MAX = 40
const COMPANIONS_MAX = 4
const OPEN_APPS_MAX = 8

export interface LocalBriefInput {
  targetApp: string
  installed: readonly string[]
  running: readonly string[]
  front: string
  /** Jarn opened the target application. */
  openedByJarn: boolean
  workspaces: readonly { name: string; apps: readonly { name: string }[] }[]
  /** What documentation says about the ask. */
  atlasBlock: string
  max?: number
}

const isSame = (app: string) => (other: string) => other.trim().toLowerCase() === app.toLowerCase()

function factsOf(app: string, { installed, running, front, openedByJarn }: LocalBriefInput): string[] {
  const isFront = isSame(app)(front)
  return [
    installed.some(isSame(app)) && 'installed',
    (isFront || running.some(isSame(app))) && 'running',
    isFront && (openedByJarn ? 'frontmost (Jarn opened it)' : 'frontmost'),
  ].filter((fact) => fact !== false)
}

function workspaceLine(app: string, { name, apps }: LocalBriefInput['workspaces'][number]): string {
  const others = apps.map((each) => each.name).filter((other) => !isSame(app)(other))
  const along = others.length > 0 ? ` with ${others.slice(0, COMPANIONS_MAX).join(', ')}` : ''
  return `- ${app} is in the saved workspace "${name.slice(0, WORKSPACE_NAME_MAX)}"${along}.`
}

/** What this computer tells of the application that a lesson is about, for a model. Returns "" when that is nothing. */
export function localBriefFor(input: LocalBriefInput): string {
  const { running, workspaces, atlasBlock, max = LEARN_BRIEF_MAX_CHARS } = input
  const app = input.targetApp.trim()
  const facts = app ? factsOf(app, input) : []
  const open = [...new Set(running.map((name) => name.trim()).filter(Boolean))].slice(0, OPEN_APPS_MAX)
  const lines = [
    facts.length > 0 &&
      `- ${app} is a real app on this Mac: ${facts.join(', ')}. Never ask what ${app} is or whether it is installed.`,
    ...workspaces
      .filter(({ apps }) => app && apps.some(({ name }) => isSame(app)(name)))
      .slice(0, WORKSPACES_MAX)
      .map((workspace) => workspaceLine(app, workspace)),
    open.length > 0 && `- Open apps: ${open.join(', ')}.`,
  ].filter((line) => line !== false)
  const docs = oneLine(atlasBlock)
  if (lines.length === 0 && !docs) return ''
  const brief = ['BACKGROUND (facts read from this Mac just now):', ...lines].join('\n')
  return ellipsize(docs && brief.length < max - DOCS_MIN ? `${brief}\n- Docs notes: ${docs}` : brief, max)
}
