/*
 * Defines what a stored workspace looks like and converts between live desktop data and that form.
 * Reading is lenient: a damaged detail falls back to a default, while a value that nothing works
 * without, such as an id or a name, makes its record fail. Writing goes the other way, turning
 * displays and window frames into plain records that leave out what is not known. A window is tied
 * to its display by id and, where there is one, by key.
 */
import { z } from 'zod'
import type { DisplayIdentity } from '../../../shared/ipc/windows.ts'
import { validItems } from '../../../shared/util/valid-items.ts'
import { sanitizeWorkspaceUrl } from '../../../shared/workspaces/address.ts'
import type { SavedWindow, SavedWorkspace, WorkspaceDisplay } from '../../../shared/workspaces/workspaces.ts'
import { hasHardwareIdentity } from '../windows/display-identity.ts'
import type { WindowFrame } from '../windows/window-frames.ts'
import { displayForFrame, relativeFrame } from '../windows/window-placement.ts'

/**
 * Applied both when windows are captured and when a row is read: of 10 windows, the first 8 stay.
 */
export const MAX_WINDOWS_PER_APP = 8

/**
 * With `catch`, these four never fail. A wrong type becomes the fallback, so one bad detail
 * doesn't cost the record around it.
 */
const text = z.string().catch('')
const known = z.string().optional().catch(undefined)
const number = z.number().catch(0)
const knownNumber = z.number().optional().catch(undefined)

const Name = z.string().trim().min(1)
/**
 * A width or height below 1 fails, so a window without an area is not accepted. `Parts` has no
 * such minimum.
 */
const Sides = z.object({ x: z.number(), y: z.number(), w: z.number().min(1), h: z.number().min(1) })
const Parts = z.object({ x: z.number(), y: z.number(), w: z.number(), h: z.number() })
/**
 * A bad `rel` is dropped and the window stays, with its absolute position.
 */
const Window = Sides.extend({
  display: number,
  displayKey: known,
  rel: Parts.optional().catch(undefined),
})
const App = z.object({
  name: Name,
  bundle: text,
  role: z.enum(['app', 'browser', 'terminal']).catch('app'),
  windows: validItems(Window).transform((windows) => windows.slice(0, MAX_WINDOWS_PER_APP)),
})
/**
 * The address is sanitized again on each read, and `pipe(Name)` refuses a tab whose address
 * doesn't survive that.
 */
const Tab = z.object({ browser: text, url: text.transform(sanitizeWorkspaceUrl).pipe(Name) })
const Terminal = z.object({ app: text, cwd: Name, command: text, window: knownNumber })
const Display = Sides.extend({
  id: z.number(),
  label: text,
  internal: z.boolean().catch(false),
  scaleFactor: z.number().catch(1),
  workArea: Sides,
  key: known,
  uuid: known,
  vendor: knownNumber,
  model: knownNumber,
  serial: knownNumber,
})
/**
 * A missing `updatedAt` reads as 0, which ranks the workspace behind those with a real time when
 * `pickReconnectWorkspace` sorts them.
 */
const Workspace = z.object({
  id: Name,
  name: Name,
  createdAt: number,
  updatedAt: number,
  apps: validItems(App),
  tabs: validItems(Tab),
  terminals: validItems(Terminal),
  geometryCaptured: z.boolean().catch(false),
  displays: validItems(Display),
})

/** Parses a stored row. Returns null when it is not a workspace. */
export const toWorkspace = (row: unknown): SavedWorkspace | null => Workspace.safeParse(row).data ?? null

export function toWorkspaceDisplay(display: DisplayIdentity): WorkspaceDisplay {
  // The bounds are spread into `x`, `y`, `w` and `h`, the flat form that `Display` parses. Vendor,
  // model and serial are stored together or not at all.
  const { id, bounds, label, internal, scaleFactor, workArea, key, uuid, vendor, model, serial } = display
  return {
    id,
    ...bounds,
    label,
    internal,
    scaleFactor,
    workArea: { ...workArea },
    ...(key && { key }),
    ...(uuid && { uuid }),
    ...(hasHardwareIdentity(display) && { vendor, model, serial }),
  }
}

/** The windows as a workspace remembers them on these displays. */
export function toSavedWindows(
  frames: readonly WindowFrame[],
  displays: readonly DisplayIdentity[],
): SavedWindow[] {
  return frames.map((frame) => {
    const { x, y, w, h } = frame
    // When no display fits the frame, the window keeps the display number it came with and gets
    // neither a key nor a relative position.
    const display = displayForFrame(frame, displays)
    return {
      x,
      y,
      w,
      h,
      display: display?.id ?? frame.display,
      ...(display?.key && { displayKey: display.key }),
      ...(display && { rel: relativeFrame(frame, display.workArea) }),
    }
  })
}
