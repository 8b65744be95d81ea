import querystring from 'node:querystring'
import { APP_ALIASES } from '../../../../shared/asks/mentions/apps.ts'
import { isFilePath, isHandleId, isWorldId } from '../../../../shared/loop/plan/ids.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { CloseMode } from '../../../desktop/chores/close-app.ts'
import { isPlacement } from '../../../desktop/windows/tile-plan.ts'
import type { TargetProbe } from '../../loop/checks/probe/target-probe.ts'
import type { LoopTool, ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { Handles } from '../../names/handles.ts'
import { namesSameApp } from '../../names/similarity.ts'
import { looksLikeUrl, parseAddress, urlRest } from '../../names/url-key.ts'
import type { OpenTarget } from '../../targets/open-target.ts'
import { resolveOpenTarget } from '../../targets/resolve-target.ts'
import { type AppClosing, runningAppOf } from './close-target.ts'
import type { OpenDeps } from './deps.ts'
import { focusHandle } from './focus-handle.ts'
import { redirectsAtOnce } from './landed-url.ts'
import { launchApp, launchPath } from './launch.ts'
import { openAddress, openAppLink } from './open-address.ts'
import { openWorld } from './open-world.ts'
import { failedToOpen, type OpenRun, runningApps } from './run.ts'

/** Digits after the colon are a port, except in a phone number. Numbers, subjects and searches are written with spaces. */
const APP_LINK =
  /^(?:(?:tel|sms|facetime|mailto|maps|spotify):\S.*|(?!https?:)[a-z][a-z\d+.-]+:(?!\d+(?:[/?#]|$))\S+)$/i

export interface OpenToolDeps {
  openDeps(askId: string): OpenDeps
  closing: Pick<AppClosing, 'isAnswered' | 'close'>
  handles: Pick<Handles, 'get'>
  probe: Pick<TargetProbe, 'tabs'>
  installedApps(): Promise<readonly string[]>
  /** The address of a search in the browser's own engine; undefined when the query holds no words. */
  searchUrl(query: string, options: { browser: string; shopping: boolean }): Promise<string | undefined>
  /** The folder of the one project of this name. */
  findProject(name: string): Promise<string | null>
  sleep(ms: number): Promise<unknown>
}

async function activate({ deps }: OpenRun, app: string, out = `${app} is in front`): Promise<ToolReceipt> {
  const activated = await deps.activateApp(app)
  return activated.ok ? { ok: true, reused: true, out, data: { app } } : failedToOpen(app, activated)
}

/** On Windows the path of a file's address begins with a slash before the drive. */
const pathOfFileUrl = (address: string): string =>
  querystring.unescape(new URL(address).pathname).replace(/^\/(?=[a-z]:)/i, '')

function describeChoices(
  { situation: { windows, tabs, sessions } }: OpenRun,
  ids: readonly string[],
): string {
  const rows = [...windows, ...tabs, ...sessions]
  const describe = (id: string) => {
    const row = rows.find((each) => each.id === id)
    return row ? `${id} (${row.app}: ${row.title ?? ''})` : id
  }
  return ids.map(describe).join(', ')
}

async function tile(
  { deps }: OpenRun,
  receipt: ToolReceipt,
  input: Record<string, unknown>,
): Promise<ToolReceipt> {
  const { tile: asked, mustTile } = input
  const placement = asked === 'full' ? 'maximize' : asked
  if (!receipt.ok || !isPlacement(placement)) return receipt
  const app = trimmedText(receipt.data?.app) || undefined
  const tiled = await deps.tileWindow({ app, placement }).catch(() => null)
  if (tiled?.ok) return { ...receipt, data: { ...receipt.data, tiled: placement } }
  const out = `${receipt.out}; its window could not be placed`
  // `mustTile` marks a step whose whole purpose is the placing.
  return mustTile === true ? { ok: false, error: 'tile_failed', out } : { ...receipt, out }
}

export function openTool({
  openDeps,
  closing,
  handles,
  probe,
  installedApps,
  searchUrl,
  findProject,
  sleep,
}: OpenToolDeps): LoopTool {
  /** `target` is what the step names: the window's id or title, or only its app. */
  async function bringForward(run: OpenRun, id: string, target: string): Promise<ToolReceipt> {
    const handle = handles.get(id)
    if (!handle)
      return { ok: false, error: 'stale_id', out: `${id} is no longer open; use its name, URL or path` }
    const { app } = handle
    const url = handle.kind === 'tab' && handle.url
    // The planner knows the address only in its masked form, so it names the tab to open the page again elsewhere.
    if (url && (run.isNew || (run.inApp && !namesSameApp(app, run.inApp)))) return openAddress(run, url)
    const focused = await focusHandle(handle, run.deps)
    if (focused.ok)
      return {
        ok: true,
        reused: true,
        out: `${app} is in front (${id})`,
        data: { id, app, ...presentFields({ url }) },
      }
    if (url && focused.error === 'tab_gone') return openAddress(run, url)
    if (focused.error === 'on-another-desktop' && !namesSameApp(app, target)) {
      const title = run.situation.windows.find((window) => window.id === id)?.title
      return { ok: false, error: focused.error, out: `${title || `${app} (${id})`} is on another desktop` }
    }
    // Without the Accessibility permission, no window can be raised.
    if (handle.kind === 'window' && !run.signal.aborted)
      return activate(run, app, `${app} is in front, but its window ${id} could not be raised`)
    return failedToOpen(id, { ok: false, error: focused.error ?? 'focus_failed' })
  }

  function resolve(run: OpenRun, target: string, tabs = run.situation.tabs): OpenTarget {
    const { situation, inApp, installed } = run
    const isAsked = ({ app }: { app: string }) => !inApp || namesSameApp(app, inApp)
    const { windows, sessions } = situation
    const rows = {
      ...situation,
      windows: windows.filter(isAsked),
      tabs: tabs.filter(isAsked),
      sessions: sessions.filter(isAsked),
    }
    const alias = target.toLowerCase()
    const name = Object.hasOwn(APP_ALIASES, alias) ? APP_ALIASES[alias]! : target
    // Another page of the site is as good as its first one, unless that is to be loaded in its place.
    if (!looksLikeUrl(target) || !(urlRest(target) || run.follow || redirectsAtOnce(target)))
      return resolveOpenTarget(name, rows, { new: run.isNew, installed })
    // A tab with the same path may show another search or video, so only the very same address is reused.
    const address = parseAddress(target)?.href
    const same = rows.tabs.filter(({ id }) => {
      const handle = handles.get(id)
      return handle?.kind === 'tab' && handle.url === address
    })
    return resolveOpenTarget(target, { ...rows, tabs: same }, { new: run.isNew || redirectsAtOnce(target) })
  }

  /** The probe gives the address of a selected tab only; the handle of a background tab may have it too. */
  async function tabsNow() {
    return ((await probe.tabs()) ?? []).map((tab) => {
      const handle = handles.get(tab.id)
      return { ...tab, url: tab.url ?? (handle?.kind === 'tab' ? handle.url : undefined) }
    })
  }

  async function open(run: OpenRun, target: string): Promise<ToolReceipt> {
    if (isHandleId(target)) return bringForward(run, target, target)
    if (isWorldId(target)) return openWorld(run, target)
    if (/^file:\/\/\//i.test(target)) return launchPath(run, pathOfFileUrl(target))
    if (APP_LINK.test(target) && !isFilePath(target)) return openAppLink(run, target)
    let found = resolve(run, target)
    // The Situation was read before the ask's earlier steps, one of which may have opened the page.
    if (found.kind === 'launch' && found.what === 'url' && !run.isNew)
      found = resolve(run, target, await tabsNow())
    switch (found.kind) {
      case 'existing':
        return found.how === 'app' ? activate(run, found.id) : bringForward(run, found.id, target)
      case 'launch': {
        // An app is opened in no other app, so the name is a project's and the app its editor.
        const folder = found.what === 'app' && run.inApp ? await findProject(target) : null
        if (folder) return launchPath(run, folder)
        return { url: openAddress, path: launchPath, app: launchApp }[found.what](run, found.value)
      }
      case 'ambiguous':
        return {
          ok: false,
          error: 'ambiguous',
          out: `several fit: ${describeChoices(run, found.ids)}; open one of them, or ask the user`,
        }
      case 'unknown':
        return failedToOpen(target, { ok: false, error: 'not_found' })
    }
  }

  async function close(
    run: OpenRun,
    target: string,
    mode: CloseMode,
    { ask_id, holdUnordered }: ToolRunContext,
  ): Promise<ToolReceipt> {
    const handle = isHandleId(target) ? handles.get(target) : undefined
    if (isHandleId(target) && handle?.kind !== 'window')
      return {
        ok: false,
        error: 'not_closable',
        out: `${target} is no open window; tabs are closed with the tool computer`,
      }
    const app = handle?.app ?? runningAppOf(target, runningApps(run))
    const held = closing.isAnswered(ask_id, app) ? undefined : await holdUnordered?.({ does: 'close', app })
    if (held) return held
    // Only the front window of an app can be closed.
    const raised = handle && mode === 'window' ? await focusHandle(handle, run.deps) : { ok: true }
    return raised.ok
      ? closing.close(ask_id, { app, mode })
      : { ok: false, error: 'not_closed', out: `${target} could not be brought to the front to close it` }
  }

  return {
    gate: 'none',
    async run(context) {
      const { ask_id, situation, signal, saveArtifact } = context
      const { target = '', input } = context.step
      if (!target.trim())
        return { ok: false, error: 'no_target', out: 'open needs a handle, app name, URL or path' }
      const run: OpenRun = {
        deps: openDeps(ask_id),
        situation,
        signal,
        saveArtifact,
        sleep,
        isNew: input.new === true,
        follow: input.follow === true,
        inApp: trimmedText(input.app),
        installed: isHandleId(target) ? [] : await installedApps().catch(() => []),
      }
      if (signal.aborted) return { ok: false, error: 'cancelled' }
      try {
        if (input.close)
          return await close(run, target.trim(), input.close === 'quit' ? 'quit' : 'window', context)
        const options = { browser: run.inApp, shopping: input.search === 'shopping' }
        const wanted = input.search ? await searchUrl(target, options) : target.trim()
        if (!wanted) return { ok: false, error: 'no_target', out: 'a search needs words' }
        return await tile(run, await open(run, wanted), input)
      } finally {
        run.deps.invalidate()
      }
    },
  }
}
