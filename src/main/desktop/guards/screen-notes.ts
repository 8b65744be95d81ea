/*
 * Turns what is known of the system's state into what the model gets to see. systemScreenNote
 * words a note for a screen without a dialog, and mergeSystemObservation puts such a note, a
 * dialog or a low-memory warning into an observation. The merge copies and leaves the given result
 * unchanged.
 */
import {
  isScreencapture,
  MEMORY_PRESSURE_WARN,
  type SystemDialogInfo,
  screenshotSelectionOpen,
} from './system-dialogs.ts'
import type { SystemModalSnapshot } from './system-modal.ts'

const SCREENCAPTURE_PRESENT_NOTE =
  '[The screenshot tool is on the screen, recording or idle. It doesn’t stand in the way: go on, and leave it as it is.]'
const LOW_MEMORY_PIXELS_NOTE =
  '[The computer is short of memory, so the list of elements could not be read. Go by the picture, and act by position.]'

const inBrackets = (app: string) => (app ? ` (${app})` : '')

const elevatedFrontNote = (app: string): string =>
  `[The front window${inBrackets(app)} belongs to an app running as administrator. Windows blocks Jarn from reading its controls or sending it input, so an empty element list here means "elevated", not "empty". Do not click or type into it: the input would be refused. Ask the user to do this step, or work in another window.]`

const hungFrontNote = (app: string) =>
  `[The front window${inBrackets(app)} does not respond, so its elements may be missing or old. Wait for it before you act in it.]`

/** What the model must know of the screen although no dialog is in front; mostly empty. */
export function systemScreenNote(snapshot: SystemModalSnapshot | null): string {
  if (!snapshot) return ''
  const { desktop, windows } = snapshot
  // On a locked desktop the front window is not described. Otherwise blocked input comes before a
  // hang, and either one hides the screenshot note.
  if (desktop && !desktop.locked) {
    const { name, blocksInput, hung } = desktop.front
    if (blocksInput) return elevatedFrontNote(name)
    if (hung) return hungFrontNote(name)
  }
  // Windows on a negative layer don't count. While a selection is open the note is left out, since
  // it says that the tool is not in the way.
  const hasTool = windows.some((window) => window.layer >= 0 && isScreencapture(window))
  return hasTool && !screenshotSelectionOpen(snapshot) ? SCREENCAPTURE_PRESENT_NOTE : ''
}

/** Whether the elements can't be read because of low memory, judged by how often their reader was killed recently. */
export const lowMemoryBlind = ({ pressure, axKills }: { pressure: number; axKills: number }): boolean =>
  pressure >= MEMORY_PRESSURE_WARN && axKills > 0

/** The fields of an observation that system dialogs affect. */
interface Observation {
  ok: boolean
  screenshot?: string
  axText?: string
  elements?: readonly { source?: string }[]
  systemDialog?: object
  /** Neither elements nor a picture. */
  lowMemoryBlind?: boolean
  lowMemoryPixelsOnly?: boolean
}

export interface SystemFacts {
  systemDialog?: SystemDialogInfo & { waitLine: string }
  systemNote?: string
  lowMemoryBlind?: boolean
}

/**
 * The order of the cases matters: a failed result passes unchanged, then a dialog wins over any
 * note or memory warning.
 */
export function mergeSystemObservation<Result extends Observation>(
  result: Result,
  extra: SystemFacts = {},
): Result {
  const { systemDialog, systemNote } = extra
  if (!result.ok) return result
  // With a credential dialog in front, neither the picture nor the text or elements may be passed
  // on. Elements become an empty list only if the result had them.
  if (systemDialog?.kind === 'credential') {
    return {
      ...result,
      screenshot: '',
      axText: '',
      ...(result.elements && { elements: [] }),
      systemDialog,
    }
  }
  if (systemDialog) return { ...result, systemDialog }
  // An observation without axText gets no note, but an empty text does.
  const noted =
    systemNote && result.axText !== undefined
      ? { ...result, axText: `${systemNote}\n${result.axText}` }
      : result
  // This read may have succeeded although earlier ones were killed.
  const hasControls = result.elements?.some(({ source }) => source !== 'pixel')
  // An element from any source but "pixel" shows that the controls were read, so the warning is
  // dropped.
  if (!extra.lowMemoryBlind || hasControls) return noted
  if (!result.screenshot) return { ...noted, lowMemoryBlind: true }
  // The memory note goes on top of a system note that is already there.
  const axText = `${LOW_MEMORY_PIXELS_NOTE}\n${noted.axText ?? ''}`
  return { ...noted, axText, lowMemoryPixelsOnly: true }
}
