/*
 * Launches an app, or opens a path with or without a named app, and turns the system's answer into
 * a receipt. Both routes read the front before they act, because afterwards a change from that
 * reading may be the only sign of what took over.
 */
import { presentFields } from '../../../../shared/util/present.ts'
import { fold } from '../../loop/checks/reading.ts'
import type { ToolReceipt } from '../../loop/tool-contract.ts'
import { lastSegment } from '../../names/path-key.ts'
import { hostedFront } from './hosted-front.ts'
import { failedToOpen, isRunning, type OpenRun } from './run.ts'

/**
 * With a pause before all reads but the first, the pauses add up to 7 × 200 = 1400 ms at most.
 */
const TAKER_READS = 8
const TAKER_POLL_MS = 200

export async function launchApp(run: OpenRun, app: string): Promise<ToolReceipt> {
  const { deps } = run
  const cold = !isRunning(run, app)
  const wantsAnother = run.isNew && !cold
  if (wantsAnother && (await deps.newWindow(app)))
    return { ok: true, reused: false, out: `opened a new ${app} window`, data: { app } }

  // This must be read before the open, since a window counts as new only if it is missing here.
  const before = (await deps.frontWindow?.()) ?? null
  const opened = await deps.openApp(app)
  if (!opened.ok) return failedToOpen(app, opened)
  const host = deps.frontWindow && (await hostedFront(app, before, deps.frontWindow, run.sleep))
  if (host)
    return { ok: true, reused: false, out: `opened ${app} in ${host.app}`, data: { ...host, hosted: app } }
  if (wantsAnother)
    return {
      ok: false,
      error: 'no_new_window',
      out: `${app} is in front, but no new window was opened; use its menu for one`,
    }
  // The system may show the app under the name that was asked for, which the checks then don't see.
  const data = opened.app && opened.app !== app ? { app: opened.app, hosted: app } : { app }
  return { ok: true, reused: !cold, out: `opened ${app}`, data: { ...data, ...presentFields({ cold }) } }
}

/** The system does not say which app took a file, so this watches the front for a change or for the file's name. */
async function appThatTook(
  { deps, sleep, signal }: OpenRun,
  path: string,
  before: string,
): Promise<string | undefined> {
  // "lease.pdf" gives "lease", while ".env" stays whole because the dot needs a character before
  // it.
  const name = fold(lastSegment(path).replace(/(?<=.)\.\w+$/, ''))
  for (let read = 0; read < TAKER_READS && !signal.aborted; read++) {
    if (read > 0) await sleep(TAKER_POLL_MS)
    const app = await deps.frontApp()
    // An app that was already in front counts only once its title holds the file's name.
    if (app && (app !== before || fold((await deps.frontTitle()) ?? '').includes(name))) return app
  }
  return undefined
}

export async function launchPath(run: OpenRun, path: string, withApp = run.inApp): Promise<ToolReceipt> {
  const { deps } = run
  const before = (await deps.frontApp()) ?? run.situation.front.app
  const opened = await (withApp ? deps.openWith(withApp, path) : deps.openPath(path))
  if (!opened.ok) return failedToOpen(path, opened)
  // The folder check comes last, because a file manager that was already in front shows no change.
  const app =
    opened.app ??
    (await appThatTook(run, path, before)) ??
    ((await deps.isDirectory(path)) ? deps.fileManager : '')
  return {
    ok: true,
    reused: false,
    out: `opened ${path}${app && ` in ${app}`}`,
    data: { path, ...presentFields({ app, unread: !app, cold: !!app && !isRunning(run, app) }) },
  }
}
