import {
  BookOpenIcon,
  CircleUserIcon,
  HistoryIcon,
  LayoutGridIcon,
  MapIcon,
  PlugIcon,
  SunIcon,
} from '../../shared/icons/line-icons.tsx'

export const LIVE_TAB = 'live'

export const PANEL_TABS = [
  { id: 'today', label: 'Today', Icon: SunIcon },
  { id: 'skills', label: 'Skills', Icon: BookOpenIcon },
  { id: 'roadmap', label: 'Roadmap', Icon: MapIcon },
  { id: 'workspaces', label: 'Workspaces', Icon: LayoutGridIcon },
  { id: 'connections', label: 'Connections', Icon: PlugIcon },
  { id: 'history', label: 'History', Icon: HistoryIcon },
  { id: 'profile', label: 'Profile', Icon: CircleUserIcon },
]

export type PanelTab = (typeof PANEL_TABS)[number]

/** The stops of the product tour that open the tab of the same id. */
export const TOUR_REVEALS_TAB = [LIVE_TAB, 'skills', 'roadmap', 'workspaces', 'history', 'profile']

const TAB_ICON_CHIP_W = 32
const TAB_LABEL_GAP = 6
const TAB_ROW_GAP = 2

/** An estimate for 12-pixel text that errs on the wide side. */
export const tabLabelWidth = (label: string) => Math.ceil(label.length * 8.2)

export function tabRowWidth(labels: string[], labelled: (index: number) => boolean): number {
  const widths = labels.map(
    (label, index) => TAB_ICON_CHIP_W + (labelled(index) ? TAB_LABEL_GAP + tabLabelWidth(label) : 0),
  )
  return widths.reduce((sum, width) => sum + width, 0) + Math.max(0, labels.length - 1) * TAB_ROW_GAP
}

export interface TabPeekState {
  hover: string | null
  focus: string | null
}

export type TabPeekEvent = 'enter' | 'leave' | 'focus' | 'blur'

/** Returns the same state when nothing changes. */
export function nextTabPeek(state: TabPeekState, id: string, event: TabPeekEvent): TabPeekState {
  const field = event === 'enter' || event === 'leave' ? 'hover' : 'focus'
  const starts = event === 'enter' || event === 'focus'
  if (starts === (state[field] === id)) return state
  return { ...state, [field]: starts ? id : null }
}
