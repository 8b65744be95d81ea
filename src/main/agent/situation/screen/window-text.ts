import type { SystemName } from '../../../../platform/operating-system.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { readCut } from '../../../desktop/accessibility/completeness.ts'
import type { Accessibility } from '../../../desktop/accessibility/install.ts'
import { pageLinesOf, windowTextOf } from '../../../desktop/accessibility/window-text.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import { overlapArea } from '../../../desktop/windows/frame.ts'

export const LOOK_TEXT_MAX = 20_000
export const SCREEN_TEXT_MAX = 12_000
const LITTLE_PAGE_TEXT = 200
const OCR_NOTE = '(read from the screen by OCR: this window exposes little accessibility text)'

type WindowRead = Awaited<ReturnType<Accessibility['elementsAtDetailed']>>

export interface WindowTextDeps extends Pick<Apps, 'getFrontmostAppInfo' | 'isJarnApp'> {
  os: { name: SystemName }
  elementsAtDetailed: Accessibility['elementsAtDetailed']
  axControlAllowed(): boolean
  accessibilityTrusted(): boolean
  /** The OCR text of the process's top window, on Windows. */
  winOcrWindowText(pid: number): Promise<string | null>
}

export interface WindowText {
  /** Null when the window could not be read. */
  text: string | null
  /** Why the read was cut short. */
  cut: string[]
  /** Why the read holds no page text; null when it does. */
  blank: string | null
  /** Nothing is scrolled out of sight or cut. */
  whole?: boolean
  /** What the text was made from; absent when nothing was read. */
  rows?: WindowRead['elements']
}

/** In a browser, the title bar and the toolbar have texts even when the page has none. */
function contentOf(elements: WindowRead['elements']): WindowRead['elements'] {
  const pages = elements.filter(({ tag }) => tag === 'webarea')
  if (pages.length === 0) return elements
  return elements.filter(({ bbox }) => pages.some((page) => overlapArea(bbox, page.bbox) > 0))
}

/** A source that does not count what it leaves out may have left out a part that is out of sight. */
const isWhole = ({ complete, omissionsReported, reasons }: WindowRead['completeness']): boolean =>
  complete && omissionsReported && !reasons.some((reason) => /^(?:offscreen|virtualized)/.test(reason))

export function createWindowTextReader(deps: WindowTextDeps) {
  const { os } = deps
  const dump = (aim: { pid?: number; hwnd?: number }) =>
    deps
      .elementsAtDetailed({ focusedWindow: true, quiet: true, textMax: LOOK_TEXT_MAX, ...aim })
      .catch(() => null)

  function readBlankOf(read: WindowRead | null): string | null {
    if (read && pageLinesOf(contentOf(read.elements)).length > 0) return null
    if (read?.elements.length) return 'the app exposes controls but no text'
    if (read) return 'the app exposes no accessibility text'
    if (!deps.axControlAllowed()) return 'accessibility control is off in Jarn Privacy settings'
    return deps.accessibilityTrusted()
      ? 'the accessibility read failed or timed out'
      : 'Accessibility not granted to Jarn'
  }

  /** On macOS an app's window can belong to a helper process, so an empty read by pid is tried again without it. */
  async function readElements(pid?: number, hwnd?: number): Promise<WindowRead | null> {
    const first = await dump({ pid, hwnd })
    if (os.name !== 'darwin' || !pid || !first || first.partial || first.elements.length > 0) return first
    const { name, bundle } = await deps.getFrontmostAppInfo({ quiet: true })
    const second = name && !deps.isJarnApp(name, bundle) ? await dump({}) : null
    return second?.elements.length ? second : first
  }

  /** Reads the focused window of the app in front, or of the given process. `hwnd` names a background window. */
  return async function screenTextNow(pid?: number, { hwnd }: { hwnd?: number } = {}): Promise<WindowText> {
    const read = await readElements(pid, hwnd)
    const blank = readBlankOf(read)
    if (!read) return { text: null, cut: [], blank }
    const text = windowTextOf(read.elements, SCREEN_TEXT_MAX)
    const cut: string[] = readCut(read.completeness)
    if (text.length >= SCREEN_TEXT_MAX - 1 && !cut.includes('text-cap')) cut.push('text-cap')
    const isThin = pageLinesOf(read.elements).join('').length < LITTLE_PAGE_TEXT
    const ocr =
      os.name === 'win32' && pid && !hwnd && isThin && (await deps.winOcrWindowText(pid).catch(() => null))
    if (!ocr) return { text, cut, blank, whole: isWhole(read.completeness), rows: read.elements }
    return {
      text: cutCharsSafe([text, OCR_NOTE, ocr].join('\n'), SCREEN_TEXT_MAX),
      cut,
      blank: null,
      rows: read.elements,
    }
  }
}
