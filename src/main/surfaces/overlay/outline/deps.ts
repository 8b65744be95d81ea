import type { Screen } from '../../../../platform/screen.ts'
import { type Frame, grown } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { RingSignal } from '../../../../shared/ipc/overlay.ts'
import type { HighlightAnchor } from '../../../../shared/overlay/highlight/anchors.ts'
import { intersectHighlightRect } from '../../../../shared/overlay/highlight/rects.ts'
import type { TextTargetMatch } from '../../../../shared/overlay/text-targets/result.ts'
import { stripEmphasis } from '../../../../shared/speech/markdown.ts'
import { ellipsize, trimmedText } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { PointerListener } from '../../pointer-watch.ts'
import type { OverlayCanvas } from '../canvas.ts'
import type { OverlayDesktop } from '../desktop.ts'
import type { OutlineOwner, OwnerReader } from './owner.ts'
import type { BindRetainedOutline } from './retained-outline.ts'

/** A search by OCR needs a screenshot, so it is repeated less often. */
export const TEXT_SEARCH_EVERY_MS = 1200
/** A click this soon after Jarn's own input is taken for Jarn's. */
const OWN_CLICK_MS = 1200

/** What the ring and the highlight box need to find a target and follow it. */
export interface OutlineDeps
  extends OwnerReader,
    Pick<OverlayDesktop, 'lastElements' | 'screenshotFrame' | 'lastSynthInputAt'> {
  screen: Pick<Screen, 'pointer' | 'displayNearest'>
  canvas: OverlayCanvas
  readElements(owner: OutlineOwner): Promise<GuideElement[]>
  /** Null unless the text is in exactly one place of the region. */
  findText(text: string, pid: number, region: Frame): Promise<TextTargetMatch | null>
  bindRetainedOutline: BindRetainedOutline
  watchPointer(listener: PointerListener): () => void
  sendRingSignal(signal: RingSignal): void
}

export const isOwnClick = ({ lastSynthInputAt }: OutlineDeps): boolean =>
  Date.now() - lastSynthInputAt() < OWN_CLICK_MS

export const cleanOutlineExplanation = (value: unknown): string =>
  ellipsize(oneLine(stripEmphasis(trimmedText(value))), 280)

export const bindingRequest = ({ pid }: OutlineOwner, rect: Frame, anchor?: HighlightAnchor) => ({
  pid,
  rect,
  label: anchor?.label || undefined,
  tag: anchor?.tag,
})

/** The part of the owner window in which a lost target is looked for. */
export const surroundingsOf = (rect: Frame, owner: OutlineOwner): Frame | null =>
  intersectHighlightRect(grown(rect, 64), owner.rect)
