/** Selects an element of the front window. */
export interface KeysMatch {
  role?: string
  label_has?: string
  value_has?: string
}

export const EXPECT_STRINGS = ['text_has', 'clipboard_has', 'title_has', 'front_app', 'value_has'] as const

/** What must hold after an action. */
export interface KeysExpect extends Partial<Record<(typeof EXPECT_STRINGS)[number], string>> {
  focused_role?: string | string[]
  text_any?: string[]
  focused_editable?: boolean
  clipboard_changed?: boolean
  element?: KeysMatch
  no_element?: KeysMatch
}

export interface WaitDownloadSpec {
  dir?: string
  /** With its leading dot. */
  ext?: string
  ms: number
}

export const OPS = [
  'key',
  'type',
  'paste',
  'focus',
  'press',
  'wait',
  'until',
  'dialog_file',
  'wait_download',
  'expect',
] as const

export type KeysAction = { expect?: KeysExpect } & (
  | { key: string }
  | { type: string }
  | { paste: string }
  | { focus: KeysMatch }
  | { press: KeysMatch }
  | { wait: number }
  | { until: KeysExpect; ms?: number }
  | { dialog_file: string }
  | { wait_download: WaitDownloadSpec }
  | { expect: KeysExpect; ms?: number }
)

/** "expect" is last in `OPS`, so it names an action only when it stands alone. */
export const opOf = (action: KeysAction) => OPS.find((op) => op in action) ?? 'expect'
