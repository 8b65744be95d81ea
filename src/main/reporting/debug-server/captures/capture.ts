import type { Frame } from '../../../../shared/desktop/frame.ts'
import { normText } from '../../../../shared/util/norm-text.ts'

/** Where a control's label and frame come from: the accessibility tree, text recognition, or a person. */
export const CONTROL_SOURCES = ['ax', 'ocr', 'manual'] as const

interface CaptureMenu {
  /** The menu bar's title comes first. */
  path: string[]
  keys?: string
}

interface CaptureControl {
  label: string
  role?: string
  /** Where the control sits, in words. */
  where?: string
  /** In image pixels. */
  frame: Frame
  source: (typeof CONTROL_SOURCES)[number]
}

/** The content of "capture.json", which describes a still picture of one app window. */
export interface DebugCapture {
  app: { name: string; bundleId?: string; version?: string; toolId?: string }
  /** The name of a file in the same folder. */
  image: string
  width: number
  height: number
  /** Default 1. */
  scale?: number
  /** A note of the state that the app was in. */
  state?: string
  menus?: CaptureMenu[]
  controls: CaptureControl[]
}

/** Labels with the same form count as the same. Those such as "+" and "-" consist of punctuation alone. */
export const labelForm = (label: string): string => normText(label) || label.trim()
