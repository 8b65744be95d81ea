import type { Platform } from '../../platform/platform.ts'

export function startJarn(platform: Platform): void {
  void platform.application.whenReady()
}
