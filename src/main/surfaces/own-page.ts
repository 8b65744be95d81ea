import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { OWN_PAGES, type PageName } from '../ipc/own-pages.ts'
import { devRendererUrl } from './dev-renderer.ts'

/** Loads the own page that the window was created for. */
export async function loadOwnPage(
  { application, windows }: Pick<Platform, 'application' | 'windows'>,
  window: AppWindow,
  query?: Record<string, string>,
): Promise<void> {
  const { name } = window.page
  const file = OWN_PAGES[name as PageName]
  if (!file) throw new Error(`OWN_PAGES has no page "${name}": name it there and in the window's options.`)
  const devUrl = devRendererUrl(process.env, application.packaged)
  const address = devUrl ? `${devUrl}/${file}` : windows.pageAddress(file)
  return window.load(query ? `${address}?${new URLSearchParams(query)}` : address)
}
