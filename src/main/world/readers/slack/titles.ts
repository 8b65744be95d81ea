import type { SlackWorkspace } from './state.ts'

const UNREAD_COUNT = /^\d+ new items?$/i

/** A window's title is "conversation - workspace - 2 new items - Slack". The workspace is returned in lower case. */
function partsOf(title: string): { conversation: string; workspace?: string } {
  const parts = title
    .split(/\s[-–—]\s/)
    .map((part) => part.trim())
    .filter((part) => !UNREAD_COUNT.test(part))
  if (parts.at(-1)?.toLowerCase() !== 'slack') return { conversation: '' }
  return { conversation: parts.slice(0, -2).join(' - '), workspace: parts.at(-2)?.toLowerCase() }
}

/** Undefined also when two workspaces have the name. */
export function workspaceInTitle(title: string, workspaces: readonly SlackWorkspace[]) {
  const named = workspaces.filter(({ name }) => name.toLowerCase() === partsOf(title).workspace)
  return named.length === 1 ? named[0] : undefined
}

/** Empty when another workspace than the named one is open. */
export function conversationInTitle(title: string, workspaceName?: string): string {
  const { conversation, workspace } = partsOf(title)
  const isWanted = workspaceName === undefined || workspace === workspaceName.trim().toLowerCase()
  return isWanted ? conversation : ''
}
