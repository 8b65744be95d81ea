import type { SystemName } from '../../../platform/operating-system.ts'
import { asObject, numberOr, parseJson, textOr } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import type { RunBrowserScript } from '../apple-events/osascript.ts'
import type { ScriptAccess } from '../apple-events/script-access.ts'
import type { TabRunner } from '../apple-events/tab-runner.ts'
import { type BrowserJsTarget, type BrowserTabRef, browserJsTarget } from '../apple-events/targets.ts'
import { PAGE_TEXT_JS } from '../page-scripts/tab-scripts.ts'
import { jxaPublicTabsScript } from './tab-lists.ts'
import { tabTitleKey } from './tab-rows.ts'

const LIST_TIMEOUT_MS = 1500
const TEXT_TIMEOUT_MS = 2500

interface TabTextDeps {
  system: SystemName
  runner: Pick<TabRunner, 'runInTab'>
  runBrowserScript: RunBrowserScript
  access: Pick<ScriptAccess, 'waitsForRetry'>
  enabled(): boolean
}

interface TabPage {
  title: string
  url: string
  text: string
}

/** Reads tabs without bringing them to the front. Safari doesn't tell which of its windows are private. */
export function createTabText({ system, runner, runBrowserScript, access, enabled }: TabTextDeps) {
  async function find(
    target: BrowserJsTarget,
    page: { title: string; url?: string },
  ): Promise<BrowserTabRef | undefined> {
    const list = await runBrowserScript(jxaPublicTabsScript(target), {
      language: 'JavaScript',
      timeoutMs: LIST_TIMEOUT_MS,
    })
    const rows = list.ok ? parseJson(list.out) : undefined
    const titled = objectsOf(rows).filter(
      ({ title }) => tabTitleKey(textOr(title, '')) === tabTitleKey(page.title),
    )
    const [first, ...others] = titled.filter(({ url }) => !page.url || url === page.url)
    if (!first || others.some(({ url }) => url !== first.url)) return undefined
    return { ...target, windowId: numberOr(first.windowId, 0), tabId: numberOr(first.tabId, 0) }
  }

  /** Null when no tab or several pages have this title, or no script could read it. */
  return async function tabText(app: string, page: { title: string; url?: string }): Promise<TabPage | null> {
    const target = enabled() ? browserJsTarget(app, system) : undefined
    if (target?.family !== 'chromium' || access.waitsForRetry(target.app)) return null
    const tab = await find(target, page)
    const result = tab && (await runner.runInTab(tab, PAGE_TEXT_JS, { timeoutMs: TEXT_TIMEOUT_MS }))
    const read = result?.ok ? asObject(parseJson(result.value)) : null
    return read && { title: textOr(read.title, ''), url: textOr(read.url, ''), text: textOr(read.text, '') }
  }
}
