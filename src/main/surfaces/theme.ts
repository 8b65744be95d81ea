import type { Application } from '../../platform/application.ts'
import type { MessageEndpoint } from '../../platform/messages.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { isTheme, type Theme } from '../../shared/ipc/settings.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { emitToWindows, type WindowTarget } from '../ipc/domain-events.ts'
import { EVERY_PAGE, TASK_PAGES } from '../ipc/own-pages.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'

interface ThemeDeps {
  messages: MessageEndpoint
  store: Pick<KeyValueStore, 'get' | 'set'>
  application: Pick<Application, 'setTheme'>
  windows: { all(): Iterable<WindowTarget> }
}

/** The theme that Jarn shows: dark until the user picks the light one. */
export function readTheme(store: Pick<KeyValueStore, 'get'>): Theme {
  try {
    return store.get('theme') === 'light' ? 'light' : 'dark'
  } catch {
    return 'dark'
  }
}

export function registerThemeIpc({ messages, store, application, windows }: ThemeDeps): void {
  const { settings } = IPC_DOMAIN
  application.setTheme(readTheme(store))

  registerDomainOp(messages, settings, 'jarn:theme:get', { callers: EVERY_PAGE }, () => {
    const theme = store.get('theme')
    return isTheme(theme) ? theme : null
  })
  registerDomainOp(messages, settings, 'jarn:theme:set', { callers: TASK_PAGES }, (_event, theme) => {
    if (!isTheme(theme)) return { ok: false }
    store.set('theme', theme)
    application.setTheme(theme)
    emitToWindows(windows.all(), settings, 'jarn:themeChanged', theme)
    return { ok: true }
  })
}
