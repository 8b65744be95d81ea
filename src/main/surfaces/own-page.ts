import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { OWN_PAGES, type PageName } from '../ipc/own-pages.ts'
import { devRendererUrl } from './dev-renderer.ts'

type PageHost = Pick<Platform, 'application' | 'windows'>

/** The address of one of Jarn's own pages, at the development server when there is one. */
export function ownPageAddress({ application, windows }: PageHost, name: PageName): string {
  const file = OWN_PAGES[name]
  const devUrl = devRendererUrl(process.env, application.packaged)
  return devUrl ? `${devUrl}/${file}` : windows.pageAddress(file)
}

/** Loads the own page that the window was created for. */
export async function loadOwnPage(
  host: PageHost,
  window: AppWindow,
  query?: Record<string, string>,
): Promise<void> {
  const { name = '' } = window.page
  if (!Object.hasOwn(OWN_PAGES, name))
    throw new Error(`OWN_PAGES has no page "${name}": name it there and in the window's options.`)
  const address = ownPageAddress(host, name as PageName)
  return window.load(query ? `${address}?${new URLSearchParams(query)}` : address)
}
