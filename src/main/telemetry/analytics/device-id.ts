import { randomUUID } from 'node:crypto'
import type { AnalyticsStorage } from './client.ts'

const DEVICE_ID_KEY = 'jarn_device_id'

let making: Promise<string> | undefined

/** The install's own id, whoever is signed in. Rejects when it can be neither read nor stored. */
export async function getDeviceId(storage: Pick<AnalyticsStorage, 'get' | 'set'>): Promise<string> {
  const stored = await storage.get(DEVICE_ID_KEY)
  if (typeof stored === 'string' && stored !== '') return stored
  // Concurrent callers share one new id.
  making ??= make(storage).finally(() => {
    making = undefined
  })
  return making
}

async function make(storage: Pick<AnalyticsStorage, 'set'>): Promise<string> {
  const id = randomUUID()
  await storage.set(DEVICE_ID_KEY, id)
  return id
}
