import type { Platform } from '../../../platform/platform.ts'
import type { BrowserPageStatus } from '../../../shared/ipc/browser-page.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { textOr } from '../../../shared/util/json.ts'
import { PAGE_SCRIPT_BROWSERS } from '../../desktop/focus/browsers.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { PageJsSwitch } from '../apple-events/allow/switch.ts'
import { browserJsTarget } from '../apple-events/targets.ts'
import type { BrowserPagePref } from './setting.ts'

const fromTask = { callers: TASK_PAGES }

interface BrowserPageIpcDeps {
  platform: Pick<Platform, 'messages' | 'os'>
  setting: BrowserPagePref
  pageJs: PageJsSwitch
  installedApps(): Promise<readonly string[]>
  setupActive(): boolean
  onTurnedOn(app: string): void
  /** Takes the user's reply to an offer. Returns false when the offer is no longer open. */
  settleOffer(id: string, reply: string): boolean
}

export function registerBrowserPageIpc(deps: BrowserPageIpcDeps): void {
  const { platform, setting, pageJs } = deps
  const { messages, os } = platform
  const offMac = (): BrowserPageStatus => ({ enabled: setting.enabled(), browsers: [] })

  async function installedPageJsBrowsers() {
    const apps = await deps.installedApps().catch((): string[] => [])
    return PAGE_SCRIPT_BROWSERS.filter(({ app }) => apps.includes(app))
  }

  async function browserPageStatus(): Promise<BrowserPageStatus> {
    // Reading a browser's menu makes the system ask for Automation, which must not come unannounced.
    const mayAsk = setting.probed() && !deps.setupActive()
    const states = (await installedPageJsBrowsers()).map(async (browser) => ({
      app: browser.app,
      state: mayAsk ? await pageJs.readState(browser) : ('unknown' as const),
    }))
    return { enabled: mayAsk && setting.enabled(), browsers: await Promise.all(states) }
  }

  async function enable(name: string): Promise<BrowserPageStatus> {
    setting.markProbed()
    const named = browserJsTarget(name)
    const browsers: BrowserPageStatus['browsers'] = []
    for (const browser of named ? [named] : await installedPageJsBrowsers())
      browsers.push({ app: browser.app, state: await pageJs.enablePageJs(browser) })
    setting.set(true)
    for (const { app, state } of browsers) if (state === 'on') deps.onTurnedOn(app)
    const states = browsers.map(({ app, state }) => `${app}=${state}`).join(', ')
    console.log(`[jarn-desktop] browser-page: page JavaScript ${states || 'no browser'}`)
    return { enabled: true, browsers }
  }

  const { permissions } = IPC_DOMAIN
  registerDomainOp(messages, permissions, 'jarn:browserPage:state', fromTask, () =>
    os.name === 'darwin' ? browserPageStatus() : offMac(),
  )
  registerDomainOp(messages, permissions, 'jarn:browserPage:enable', fromTask, (_event, app) =>
    os.name === 'darwin' ? enable(textOr(app, '')) : offMac(),
  )
  registerDomainOp(messages, permissions, 'jarn:browserPage:reply', fromTask, (_event, id, reply) =>
    deps.settleOffer(textOr(id, ''), textOr(reply, '')),
  )
  registerDomainOp(messages, permissions, 'jarn:browserPage:setEnabled', fromTask, (_event, on) => {
    setting.set(on === true)
    return { ok: true as const, enabled: setting.enabled() }
  })
}
