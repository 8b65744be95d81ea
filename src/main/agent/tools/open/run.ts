import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { FocusResult, OpenDeps } from './deps.ts'

/** One step of the open tool. */
export interface OpenRun extends Pick<ToolRunContext, 'situation' | 'signal' | 'saveArtifact'> {
  deps: OpenDeps
  isNew: boolean
  follow: boolean
  /** The app or browser that the user named; empty when there is none. */
  inApp: string
  installed: readonly string[]
  sleep(ms: number): Promise<unknown>
}

export const runningApps = ({ situation }: OpenRun): string[] => [
  ...situation.apps,
  ...(situation.bg_apps ?? []),
]

export const isRunning = (run: OpenRun, app: string): boolean =>
  runningApps(run).some((name) => name.toLowerCase() === app.toLowerCase())

const HINTS: Record<string, string> = {
  not_allowed: 'it is blocked in Settings or would run a program; do not try another way',
  not_found: 'there is nothing by that name; use an installed app name, a full URL or an existing path',
  scheme_not_allowed: 'links of this kind are not opened; open the app by its name',
  site_not_found:
    'there is no site at this address, and the browser shows an error page; check the address, or tell the user',
  site_refused: 'nothing answers there, and the browser shows an error page; tell the user',
  offline: 'this computer is offline, and the browser shows an error page; tell the user',
  tab_gone: 'the tab was closed; open its URL',
}

export function failedToOpen(what: string, { error = 'launch_failed' }: FocusResult): ToolReceipt {
  return { ok: false, error, out: `could not open ${what}: ${HINTS[error] ?? error}` }
}
