// The elements of a window as the model reads them: a numbered line for each control, then the text.

import { oneLine } from '../util/one-line.ts'
import { AX_TEXT_TAGS, type AxRowState, type GuideElement } from './guide-element.ts'

export const MAX_AX_ROWS = 300
const MAX_TEXT_ROWS = 200
export const AX_STATE_KEYS_MAX = 40
export const AX_STATE_VALUE_MAX = 160

export interface AxView {
  /** Includes the controls that did not fit into `rows`. */
  controlCount: number
  rows: { index: number; line: string }[]
  /** Includes the lines that did not fit into `text`. */
  textCount: number
  text: string[]
}

/** A scroll position as a whole percentage; undefined where there is nothing to scroll. */
export function pctOf(position: unknown): number | undefined {
  return typeof position === 'number' && position >= 0 && position <= 100 ? Math.round(position) : undefined
}

function scrollText({ v, h }: NonNullable<AxRowState['scroll']>): string {
  const [down, across] = [pctOf(v), pctOf(h)]
  const parts = [down && `${down}%`, across && `${across}% across`].filter(Boolean)
  return parts.length > 0 ? `scrolled ${parts.join(', ')}` : ''
}

function keysText(keys: string): string {
  const shortcut = oneLine(keys.replace(/[()"]/g, ''), AX_STATE_KEYS_MAX)
  return shortcut && `shortcut ${shortcut}`
}

export function axRowStateText(state: AxRowState | undefined): string {
  if (!state) return ''
  const { checked, selected, expanded, scroll, keys, blocked, value } = state
  const notes = [
    checked === 'mixed' ? 'mixed' : checked === true ? 'checked' : checked === false && 'unchecked',
    selected && 'selected',
    expanded && 'expanded',
    scroll && scrollText(scroll),
    keys && keysText(keys),
    blocked && 'behind dialog',
  ].filter(Boolean)
  const shown = value && oneLine(value, AX_STATE_VALUE_MAX)
  return `${notes.length > 0 ? ` (${notes.join(', ')})` : ''}${shown ? ` = "${shown}"` : ''}`
}

type ViewElement = Pick<GuideElement, 'index' | 'tag' | 'label' | 'enabled' | 'state'>

function controlLine({ index, tag, label, enabled, state }: ViewElement): string {
  const name = oneLine(label)
  return `[${index}] ${oneLine(tag)}${name && ` "${name}"`}${enabled === false ? ' (disabled)' : ''}${axRowStateText(state)}`.trim()
}

export function axViewOf(elements: readonly ViewElement[] = []): AxView {
  const controls = elements.filter(({ tag }) => !AX_TEXT_TAGS.has(tag))
  const lines = elements
    .filter(({ tag }) => AX_TEXT_TAGS.has(tag))
    .map(({ label }) => oneLine(label))
    .filter(Boolean)
  return {
    controlCount: controls.length,
    rows: controls
      .slice(0, MAX_AX_ROWS)
      .map((element) => ({ index: element.index, line: controlLine(element) })),
    textCount: lines.length,
    text: lines.slice(0, MAX_TEXT_ROWS),
  }
}

const axControlsHeader = (count: number) =>
  count > MAX_AX_ROWS
    ? `CONTROLS (the first ${MAX_AX_ROWS} of ${count}), each with its [index]:`
    : `CONTROLS (${count}), each with its [index]:`
const axPageTextHeader = (count: number) =>
  `TEXT IN THE WINDOW (${count > MAX_TEXT_ROWS ? `the first ${MAX_TEXT_ROWS} of ` : ''}${count} lines):`

export function renderAxView({ controlCount, rows, textCount, text }: AxView): string {
  const blocks: string[][] = []
  if (rows.length > 0) blocks.push([axControlsHeader(controlCount), ...rows.map(({ line }) => line)])
  if (text.length > 0) blocks.push([axPageTextHeader(textCount), ...text])
  return blocks.map((lines) => lines.join('\n')).join('\n\n')
}

interface CaptureWindow {
  id?: number
  title?: string
}

/** Names the window that a capture shows; undefined when nothing is known of it. */
export function axCaptureWindow(source: {
  owner?: { windowId?: number | undefined } | null | undefined
  /** The name of the application in front. */
  front?: string | undefined
  /** The last window title that was seen, and its application. */
  facts?: { window?: string | undefined; app?: string | undefined } | null | undefined
}): CaptureWindow | undefined {
  const { owner, front = '', facts } = source
  const id = owner?.windowId
  const title = facts?.window?.trim()
  const nameOf = (app = '') => app.trim().toLowerCase()
  const found: CaptureWindow = {
    ...(Number.isSafeInteger(id) && { id: id! }),
    ...(title && nameOf(front) && nameOf(front) === nameOf(facts?.app) && { title }),
  }
  return found.id === undefined && !found.title ? undefined : found
}
