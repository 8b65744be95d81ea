import type { CodingAgent } from '../../../../shared/coding/live-work.ts'

export interface TabBarPlace {
  /** A key that all tabs of one bar share. */
  bar: string
  index: number
  count: number
  active: boolean
}

/** A tab as its application lists it. */
export interface ListedTab {
  app: string
  /** Of the application. */
  pid: number
  /** 0 for the application's front window. */
  window: number
  /** -1 when the window shows no tab bar. */
  tab: number
  /** Empty when it is unknown. */
  title: string
  selected: boolean
  tty?: string
  bar?: TabBarPlace
}

/** A listed tab, joined with its processes. */
export interface TermTabRow extends ListedTab {
  /** The coding agent's folder, else the shell's. Empty when it is unknown. */
  cwd: string
  agent: CodingAgent | null
  /** Tells the tab from a later one that got its tty. */
  shellPid?: number
}

/** One window of an application, as Accessibility shows it. */
export interface TabGroup {
  title: string
  tabs: { title: string; selected: boolean }[]
}

/** Terminal adds the window's size to a window title, but not to the tab's. */
export const withoutWindowSize = (title: string): string =>
  title.replace(/\s[—–-]\s+\d+\s*[×x]\s*\d+\s*$/, '')

/** The form in which titles are compared. It drops spinners and other marks that change from read to read. */
export const barTitleKey = (title: string): string =>
  withoutWindowSize(title)
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
