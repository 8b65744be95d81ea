import type { Frame, Point } from '../../../shared/desktop/frame.ts'
import type { HelperElement } from '../../../shared/desktop/helper/commands.ts'
import type { ElementAction } from '../../program/back.ts'
import type { Kind } from '../../program/element-kind.ts'
import type { WantedText } from '../../program/find-text.ts'

/** An element as a source reads it. */
export interface SeenElement {
  id: string
  kind: Kind
  label: string
  /** Never a password. */
  value?: string
  frame: Frame
  pid: number
  enabled: boolean
  focused: boolean
  /** It accepts text. */
  editable: boolean
  /** A password field. */
  secure: boolean
  /** False when it is scrolled out of view. */
  visible: boolean
  /** What only some kinds of elements have. */
  facts: Pick<HelperElement, 'checked' | 'selected' | 'expanded' | 'isDefault' | 'keys' | 'url' | 'scroll'>
}

export type ChooseSeen = (around: readonly SeenElement[]) => SeenElement

/** Reads other programs' elements. A program that hangs is an answer: a partial reading, or undefined. */
export interface ElementSource {
  readWindow(window: number, budgetMs: number): Promise<{ elements: SeenElement[]; partial: boolean }>
  focused(): Promise<SeenElement | undefined>
  /** The innermost element at the point, then those around it. */
  around(point: Point): Promise<SeenElement[]>
  /** Scrolls the element with this text into view, where the source can. Throws a `Refusal` without one. */
  scrollToText?(window: number, wanted: WantedText): Promise<{ changed: boolean; exact: boolean }>
  /**
   * Acts on the element that `choose` takes of those at the point. Throws a `Refusal` when it isn't possible, and what
   * `choose` throws.
   */
  act(at: Point, action: ElementAction, choose: ChooseSeen): Promise<SeenElement>
}
