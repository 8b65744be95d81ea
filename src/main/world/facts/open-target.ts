/*
 * Turns a world fact into the one thing that opening it should launch: a web page, a folder with
 * an optional app, or an app by name.
 */
import { isWebLink } from '../../../shared/loop/plan/ids.ts'
import type { WorldFact } from './fact.ts'

export type WorldTarget = { url: string } | { path: string; app?: string } | { app: string }

export const isWebAddress = (url = ''): boolean => isWebLink(url) && URL.canParse(url)

const page = (url?: string) => (url && isWebAddress(url) ? { url } : null)

/** What opening the thing means; null when it cannot be opened. */
export function openTargetOf({ kind, attrs }: WorldFact, editor: string | undefined): WorldTarget | null {
  const { url, path, service, name } = attrs
  switch (kind) {
    case 'link':
      return page(url)
    case 'workspace':
      return service && service !== 'slack' ? page(url) : null
    case 'repo':
    case 'project':
      // A local folder wins over a web address, and without an editor the `app` key is left out
      // altogether.
      if (path) return { path, ...(editor && { app: editor }) }
      if (kind === 'repo') return page(url)
      return service ? page(attrs.issues_url ?? url) : null
    case 'app':
      if (attrs.role === 'github-app') return page(url)
      return name ? { app: name } : null
    default:
      return null
  }
}
