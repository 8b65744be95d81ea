import { type DebugCapture, labelForm } from './capture.ts'

interface CaptureRow {
  index: number
  tag: string
  label: string
  enabled: true
  /** The position in the capture's `controls`, or -1 for a menu bar title. */
  control: number
}

/** "AXButton" and "button" both become "button", as in the rows of a live screen. */
const tagOfRole = (role = '') => role.replace(/^AX|\s/g, '').toLowerCase() || 'control'

function menuBarTitles({ app, menus = [] }: DebugCapture): string[] {
  const titles = ['Apple', app.name, ...menus.map(({ path }) => path[0]!)].map((title) => title.trim())
  return [...Map.groupBy(titles, labelForm).values()].map(([first]) => first!)
}

/** The rows that the model is offered. A capture without accessibility controls has none, not even menus. */
export function captureElements(capture: DebugCapture): CaptureRow[] {
  const controls = capture.controls.flatMap(({ source, role, label }, control) =>
    source === 'ax' ? [{ tag: tagOfRole(role), label, control }] : [],
  )
  if (controls.length === 0) return []
  const titles = menuBarTitles(capture).map((label) => ({ tag: 'menubar', label, control: -1 }))
  return [...titles, ...controls].map((row, index) => ({ index, ...row, enabled: true }))
}

/** What the model had to go on, for comparing the results of several captures. */
export function captureCondition({ controls, state }: DebugCapture) {
  const axControls = controls.filter(({ source }) => source === 'ax').length
  return { pixelsOnly: axControls === 0, axControls, controls: controls.length, state }
}
