import type { WorkActivity } from '../../../../shared/ipc/computer-acts.ts'

const SHOWN_MS = 700
const PASTE = /(?:cmd|command|super|ctrl|control)\+v$/i
const COPY = /(?:cmd|command|super|ctrl|control)\+c$/i
const ENTER = /^(?:return|enter)$/i
const NAVIGATES = new Set([
  ...['activate_app', 'click', 'left_click', 'double_click', 'triple_click', 'right_click'],
  ...['scroll', 'left_click_drag'],
])

/** What the user sees Jarn do with an input. `text` holds the keys of a key press. */
export function activityForInput(action: string, text = ''): WorkActivity | null {
  if (action === 'type') return 'typing'
  if (action === 'screenshot') return 'reading'
  if (action !== 'key' && action !== 'hold_key') return NAVIGATES.has(action) ? 'navigating' : null
  if (PASTE.test(text)) return 'typing'
  if (COPY.test(text)) return 'reading'
  return ENTER.test(text) ? 'prompting' : 'navigating'
}

export type ShowWorkActivity = (activity: WorkActivity | null) => void

/** Shows an activity for a moment, unless another follows. */
export function createWorkActivity(emit: ShowWorkActivity): ShowWorkActivity {
  let clearTimer: NodeJS.Timeout | undefined
  return (activity) => {
    emit(activity)
    clearTimeout(clearTimer)
    if (activity) clearTimer = setTimeout(emit, SHOWN_MS, null).unref()
  }
}
