import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { devRendererUrl } from './dev-renderer.ts'

/** Loads one of Jarn's own pages by its file's name. */
export function loadOwnPage(
  { application, windows }: Pick<Platform, 'application' | 'windows'>,
  window: AppWindow,
  file: string,
  query?: Record<string, string>,
): Promise<void> {
  const devUrl = devRendererUrl(process.env, application.packaged)
  const address = devUrl ? `${devUrl}/${file}` : windows.pageAddress(file)
  return window.load(query ? `${address}?${new URLSearchParams(query)}` : address)
}
