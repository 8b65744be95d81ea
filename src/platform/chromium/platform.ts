import type { Platform } from '../platform.ts'

export async function createChromiumPlatform(): Promise<Platform> {
  throw new Error('not built yet')
}
