import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { devRendererUrl } from './dev-renderer.ts'

/** Loads one of Jarn's own pages by its file's name. */
export function loadOwnPage(
  { application, windows }: Pick<Platform, 'application' | 'windows'>,
  window: AppWindow,
  file: string,
): Promise<void> {
  const devUrl = devRendererUrl(process.env, application.packaged)
  return window.load(devUrl ? `${devUrl}/${file}` : windows.pageAddress(file))
}
