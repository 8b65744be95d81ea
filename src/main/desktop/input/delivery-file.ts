import { readFile } from 'node:fs/promises'
import { z } from 'zod'
import { parseJson } from '../../../shared/util/json.ts'
import { writeFileAtomic } from '../../storage/atomic-files.ts'

/** The routes that an app may turn out to ignore. The user's own pointer always works. */
const DEMOTABLE = ['ax', 'pid'] as const
export type DemotableRoute = (typeof DEMOTABLE)[number]

/** After this many successful clicks by a costlier route, a demoted one is tried again. */
export const DEMOTION_FADE_SUCCESSES = 5
export const DELIVERY_MAX_APPS = 200
const DELIVERY_FILE_VERSION = 1
const DELIVERY_MAX_FILE_BYTES = 256 * 1024

const DeliveryDemotion = z.strictObject({
  /** The app's key: its bundle id or name in lower case. */
  app: z
    .string()
    .min(1)
    .max(200)
    .refine((app) => app === app.toLowerCase() && !/\p{Cc}/u.test(app)),
  route: z.enum(DEMOTABLE),
  at: z.number().min(0),
  successes: z.int().min(0).max(DEMOTION_FADE_SUCCESSES),
})
export type DeliveryDemotion = z.output<typeof DeliveryDemotion>

const DeliveryFile = z.object({ v: z.literal(DELIVERY_FILE_VERSION), demotions: z.array(z.unknown()) })

export interface DeliveryPersistence {
  load(): Promise<DeliveryDemotion[]>
  save(demotions: DeliveryDemotion[]): void
}

/** Keeps the demotions in a file. Unreadable data is dropped, because it will be learned again. */
export function createDeliveryPersistence(path: string) {
  let pending: string | undefined
  let written = Promise.resolve()

  async function writeNewest() {
    const text = pending
    pending = undefined
    if (text !== undefined) await writeFileAtomic(path, text)
  }

  return {
    async load(): Promise<DeliveryDemotion[]> {
      const text = await readFile(path, 'utf8').catch(() => '')
      if (text.length > DELIVERY_MAX_FILE_BYTES) return []
      const rows = DeliveryFile.safeParse(parseJson(text)).data?.demotions ?? []
      return rows
        .flatMap((row) => DeliveryDemotion.safeParse(row).data ?? [])
        .slice(0, DELIVERY_MAX_APPS * DEMOTABLE.length)
    },

    save(demotions: DeliveryDemotion[]): void {
      pending = JSON.stringify({ v: DELIVERY_FILE_VERSION, demotions })
      written = written.then(writeNewest).catch((error: Error) => {
        console.warn(`[jarn-delivery] save failed (memory still holds it): ${error.message}`)
      })
    },

    /** Resolves when everything that was saved so far is in the file. */
    flush: (): Promise<void> => written,
  }
}
