import type { Platform } from '../platform.ts'

export function createElectronPlatform(): Platform {
  throw new Error('not built yet')
}
