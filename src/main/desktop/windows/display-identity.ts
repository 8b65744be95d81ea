/*
 * Combines what the operating system says of each display with what the native helper adds, and
 * derives a key by which a display can be recognised later. Helper rows are cleaned field by
 * field, then joined to displays by id and position or by position alone. A display without a row
 * still gets an identity, with empty or zero values for the missing facts. The key uses the
 * strongest evidence there is, from the uuid down to label and size.
 */
import { z } from 'zod'
import type { Display } from '../../../platform/screen.ts'
import { frameOf, sameFrame } from '../../../shared/desktop/frame.ts'
import type { DisplayIdentity, Frame } from '../../../shared/ipc/windows.ts'

const UUID_MAX = 64
const NAME_MAX = 80

/**
 * Anything that isn't a valid number becomes 0, so one bad field doesn't cost the whole row.
 */
const number = z.number().catch(0)
/**
 * Whole and never negative: -3 becomes 0 and 2.7 becomes 2. Zero then means "unknown" for the
 * hardware numbers and "no mirror" for `mirrorOf`.
 */
const count = number.transform((value) => Math.max(0, Math.floor(value)))
const text = (max: number) =>
  z
    .string()
    .catch('')
    .transform((value) => value.trim().slice(0, max))

/**
 * Only `id`, `w` and `h` can make a row invalid. Without a usable size it couldn't be compared
 * with a display's bounds. All other fields fall back to an empty value.
 */
const HelperDisplayRow = z
  .object({
    id: z.number(),
    uuid: text(UUID_MAX),
    vendor: count,
    model: count,
    serial: count,
    builtin: z.boolean().catch(false),
    mirrorOf: count,
    name: text(NAME_MAX),
    x: number,
    y: number,
    w: z.number().min(1),
    h: z.number().min(1),
  })
  .transform(({ x, y, w, h, ...row }) => ({ ...row, bounds: { x, y, w, h } }))

/** The display facts that only the native helper has. */
type HelperDisplayRow = z.output<typeof HelperDisplayRow>

/**
 * Null for a row that can't be used, so that the caller can filter it out and keep the rest.
 */
const toHelperDisplayRow = (raw: unknown): HelperDisplayRow | null =>
  HelperDisplayRow.safeParse(raw).data ?? null

/** The facts that identify a display when it is reconnected. */
interface DisplayMarks {
  uuid: string
  vendor: number
  model: number
  serial: number
  internal?: boolean | undefined
  label: string
  bounds: Frame
}

type Hardware = Pick<DisplayMarks, 'vendor' | 'model' | 'serial'>

/** Without a serial number, two displays of a kind look the same. */
export const hasHardwareIdentity = ({ vendor, model, serial }: Hardware): boolean =>
  vendor > 0 && model > 0 && serial > 0

/**
 * Keys get compared with stored ones, so changing their format would stop old keys from matching.
 * For example, vendor 1, model 2 and serial 3 without a uuid give `hw:1:2:3`; with the serial
 * missing, an internal display gives `builtin` and another one `Left|2560x1440`.
 */
export function deriveDisplayKey(marks: DisplayMarks): string {
  const { vendor, model, serial, internal, bounds } = marks
  const uuid = marks.uuid.trim()
  const label = marks.label.trim()
  // Rounded, so that fractions in the bounds don't produce different keys.
  const [width, height] = [Math.round(bounds.w), Math.round(bounds.h)]
  if (uuid) return `uuid:${uuid}`
  if (hasHardwareIdentity(marks)) return `hw:${vendor}:${model}:${serial}`
  if (internal) return 'builtin'
  // Empty when there is neither a label nor a full size, as nothing is left to tell the display
  // by.
  return label || (width && height) ? `${label}|${width}x${height}` : ''
}

/**
 * The id, bounds and scale come from the operating system, even if the joined row has another id.
 * The label does too, with the helper's name as a substitute for an empty one; `builtin` is the
 * other way round, with the helper's word first.
 */
function identityOf(display: Display, primary: boolean, row?: HelperDisplayRow): DisplayIdentity {
  const marks = {
    uuid: row?.uuid ?? '',
    vendor: row?.vendor ?? 0,
    model: row?.model ?? 0,
    serial: row?.serial ?? 0,
    label: display.label || row?.name || '',
    internal: row?.builtin ?? display.builtIn,
    bounds: frameOf(display.bounds),
  }
  return {
    id: display.id,
    key: deriveDisplayKey(marks),
    ...marks,
    primary,
    mirrorOf: row?.mirrorOf ?? 0,
    scaleFactor: display.scaleFactor || 1,
    workArea: frameOf(display.workArea),
  }
}

/** Builds an identity without the helper's facts. */
export const osDisplayIdentity = (display: Display, primary: boolean): DisplayIdentity =>
  identityOf(display, primary)

/** The shell's displays with what the helper's rows add to them. */
export function joinDisplays(
  rows: unknown,
  displays: readonly Display[],
  primaryId = (displays.find(({ bounds }) => bounds.x === 0 && bounds.y === 0) ?? displays[0])?.id,
): { displays: DisplayIdentity[]; joinedByBounds: number } {
  // Rows not yet given to a display. Anything but an array counts as no rows at all.
  const free = new Set(
    (Array.isArray(rows) ? rows : []).map(toHelperDisplayRow).filter((row) => row !== null),
  )
  // Tells the caller how many rows matched by position only, where the ids of the two sources
  // disagree.
  let joinedByBounds = 0

  function rowOf({ id, bounds }: Display): HelperDisplayRow | undefined {
    const fits = (row: HelperDisplayRow) => sameFrame(row.bounds, frameOf(bounds))
    const named = [...free].find((row) => row.id === id)
    // An id alone isn't enough: if the frame differs, the row may describe an earlier arrangement.
    if (named && fits(named)) return named
    const found = [...free].find(fits)
    if (found) joinedByBounds++
    return found
  }

  const joined = displays.map((display) => {
    const row = rowOf(display)
    // A row is used once, so two displays with the same frame can't both take the same uuid.
    if (row) free.delete(row)
    return identityOf(display, display.id === primaryId, row)
  })
  return { displays: joined, joinedByBounds }
}

/** Those that can have windows of their own. */
export const placeableDisplays = <Placeable extends Pick<DisplayIdentity, 'mirrorOf'>>(
  displays: readonly Placeable[],
): Placeable[] => displays.filter(({ mirrorOf }) => mirrorOf === 0)
