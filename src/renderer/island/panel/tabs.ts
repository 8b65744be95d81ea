/*
 * Holds the panel's tabs in the order in which the row shows them. The ids link each tab to its
 * page, its tour stop and the view state.
 */
import {
  BookOpenIcon,
  CircleUserIcon,
  HistoryIcon,
  LayoutGridIcon,
  MapIcon,
  PlugIcon,
  SparklesIcon,
  SunIcon,
} from '../../shared/icons/line-icons.tsx'

/**
 * Named, since the panel compares with it to draw the live page apart from the others.
 */
export const LIVE_TAB = 'live'

export const PANEL_TABS = [
  { id: LIVE_TAB, label: 'Tasks', Icon: SparklesIcon },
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
