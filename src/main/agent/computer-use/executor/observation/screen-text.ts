/*
 * Builds the text that the model reads: notes that apply to this observation, then the rendered
 * rows. The notes depend on the user's request, the system, the completeness of the accessibility
 * read and what the pixel stage reported.
 */
import type { SystemName } from '../../../../../platform/operating-system.ts'
import { axViewOf, renderAxView } from '../../../../../shared/desktop/accessibility-view.ts'
import { type AxCompleteness, readCut } from '../../../../desktop/accessibility/completeness.ts'
import { axRowStateOf } from '../../../../desktop/accessibility/row-state.ts'
import { thinAxNote } from '../../../../desktop/perception/elements/thin-list.ts'
import type { PixelStage } from './pixel-stage.ts'

const REALTIME_GAME_RE =
  /\b(?:play|beat|win)\b.{0,40}\b(?:tetris|snake|pong|pac-?man|flappy|dino(?:saur)? game|platformer|shooter|racing game)\b/i
const NOTES = {
  game: '[This game runs in real time and does not wait while you look. Send several keys in one turn, and tell the user if it is too fast.]',
  pixels:
    '[The text of the picture could not be read this time, so the list may lack what you see. Go by the picture.]',
  belowFold: '[The list leaves out what is scrolled out of view. Scroll to see more.]',
  cut: '[The list was cut short, so a control that you see in the picture may be missing from it.]',
  windows: '[This is Windows: use ctrl where a Mac uses cmd.]',
}

/** The rows as the model reads them, after the notes on what they may lack. */
export function screenText(
  { elements, added, ocrReason }: PixelStage,
  { ask, system, completeness }: { ask: string; system: SystemName; completeness?: AxCompleteness },
): string {
  // Missing completeness gives no reasons, yet it does add the note about a cut list, since
  // nothing then shows that the list is whole.
  const reasons = completeness?.reasons ?? []
  // Notes that don't apply are falsy and are filtered out before joining. The thin-list note gets
  // the original and the added count, so 11 rows with 3 added give 8 and 3.
  return [
    REALTIME_GAME_RE.test(ask) && NOTES.game,
    ocrReason && ocrReason !== 'ax-rich' && NOTES.pixels,
    (reasons.includes('offscreen-pruned') || reasons.includes('virtualized')) && NOTES.belowFold,
    (!completeness || readCut(completeness).length > 0) && NOTES.cut,
    added > 0 && thinAxNote(elements.length - added, added).trimEnd(),
    system === 'win32' && NOTES.windows,
    renderAxView(axViewOf(elements.map((row) => ({ ...row, state: axRowStateOf(row) })))),
  ]
    .filter(Boolean)
    .join('\n')
}
