import { z } from 'zod'
import type { ObserveRequest } from '../../../shared/desktop/helper/streams.ts'

const NAME_MAX = 120
const ID_MAX = 200
const PID_MAX = 2_147_483_647
const TEXT_RANGE_MAX = 16_000
const PLACE_MAX = 100_000
const SIDE_MAX = 8192
const AREA_MAX = 64_000_000

const name = z
  .string()
  .max(NAME_MAX)
  .refine((app) => app.trim() !== '')
const id = z.string().min(1).max(ID_MAX)
const place = z.number().min(-PLACE_MAX).max(PLACE_MAX)
const side = z.number().positive().max(SIDE_MAX)

/** The application whose windows are meant. Defaults to the front one. */
const ofApp = { app: name.optional(), pid: z.int().min(1).max(PID_MAX).optional() }

const Request = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('windows') }),
  z.strictObject({ kind: z.enum(['tabs', 'terminal', 'snapshot']), ...ofApp }),
  z.strictObject({
    kind: z.literal('element'),
    ...ofApp,
    elementId: id,
    textRange: z
      .strictObject({ location: z.int().min(0), length: z.int().min(1).max(TEXT_RANGE_MAX) })
      .optional(),
  }),
  z.strictObject({
    kind: z.literal('ocr'),
    region: z
      .strictObject({ x: place, y: place, width: side, height: side })
      .refine(({ width, height }) => width * height <= AREA_MAX),
  }),
  z.strictObject({
    kind: z.literal('wait_for_change'),
    ...ofApp,
    sinceVersion: id,
    timeoutMs: z.int().min(100).max(15_000).optional(),
  }),
])

/** Returns null for anything but an exactly valid request. */
export const validateDesktopObserveRequest = (value: unknown): ObserveRequest | null =>
  Request.safeParse(value).data ?? null
