import type { BrowserStrip } from '../../../../shared/ipc/desktop.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { countOf } from '../../../../shared/util/words.ts'
import { currentTabIndex } from '../../../desktop/apps/browser-tabs.ts'
import type { TabHandle } from '../../names/handles.ts'
import { changedTab } from '../checks/probe/changed-tab.ts'

const POLL_MS = 120
const CLOSE_WAIT_MS = 1500
const SELECT_READS = 8
const TITLE_MAX = 60

/** The tab as it was seen. */
export interface TabRef extends Omit<TabHandle, 'kind'> {
  /** The tab's handle, such as "t3". */
  id: string
}

export type TabStrip = Pick<BrowserStrip, 'app' | 'pid' | 'window' | 'x' | 'y' | 'w' | 'h' | 'tabs'>

const REASONS = {
  not_selected: 'could not be selected',
  not_front: 'its browser did not come to the front',
  still_open: 'did not close: the page may be asking to save, tell the user',
  unreadable: 'the tabs of its browser could not be read',
  stopped: 'not tried',
}
type Reason = keyof typeof REASONS

export interface CloseTabsResult {
  closed: TabRef[]
  /** These were no longer there. */
  gone: TabRef[]
  left: (TabRef & { why: Reason })[]
}

export interface CloseTabsDeps {
  /** Also empty when the read failed. */
  strips(): Promise<TabStrip[]>
  /** False only when the browser is known to have no window left. */
  mayHaveWindows(pid: number): Promise<boolean>
  select(pid: number, window: number, tab: number): Promise<{ ok: boolean }>
  /** Whether the browser is in front, or could be brought there. */
  front(pid: number): Promise<boolean>
  /** Sends the close-tab chord, and returns whether it was sent. */
  press(): Promise<boolean>
  sleep(ms: number): Promise<unknown>
}

function likeness(earlier: TabStrip, strip: TabStrip): number {
  const titles = strip.tabs.map(({ title }) => title)
  const shared = earlier.tabs.filter(({ title }) => {
    const at = titles.indexOf(title)
    return at >= 0 && titles.splice(at, 1)
  })
  const sameFrame = (['x', 'y', 'w', 'h'] as const).every((side) => strip[side] === earlier[side])
  return 4 * shared.length + (sameFrame ? 2 : 0) + (strip.window === earlier.window ? 1 : 0)
}

/** Finds a browser window again. Its index changes when windows are raised, so that alone is not trusted. */
export function sameStrip<Strip extends TabStrip>(
  earlier: TabStrip,
  strips: readonly Strip[],
): Strip | undefined {
  const own = strips.filter(({ pid }) => pid === earlier.pid)
  const scores = own.map((strip) => likeness(earlier, strip))
  const best = Math.max(...scores)
  return best >= 2 ? own[scores.indexOf(best)] : undefined
}

/** Closes tabs of one browser window, following the window as its index changes. */
function windowCloser(first: TabStrip | undefined, deps: CloseTabsDeps, signal: AbortSignal) {
  let strip = first
  let selectedAny = false

  async function follow(): Promise<TabStrip | undefined> {
    strip &&= sameStrip(strip, await deps.strips())
    return strip
  }

  async function showsSelected(index: number, title: string): Promise<boolean> {
    for (let read = 1; ; read++) {
      const now = strip && sameStrip(strip, await deps.strips())
      if (now?.tabs.some((tab) => tab.selected && tab.index === index && (!title || tab.title === title)))
        return true
      if (read === SELECT_READS) return false
      await deps.sleep(POLL_MS)
    }
  }

  async function countTabs(pid: number): Promise<number> {
    return (await deps.strips()).filter((each) => each.pid === pid).flatMap(({ tabs }) => tabs).length
  }

  /** A tab is also missed after a failed read, or when its window was renumbered before the call. */
  async function whyMissed({ pid, tab, title }: TabRef): Promise<Reason | 'gone'> {
    const tabs = (await deps.strips()).filter((each) => each.pid === pid).flatMap((each) => each.tabs)
    if (tabs.length === 0) return (await deps.mayHaveWindows(pid)) ? 'unreadable' : 'gone'
    return title !== '' && tabs.some((each) => each.index === tab && each.title === title)
      ? 'not_selected'
      : 'gone'
  }

  async function pressAndWatch({ pid }: TabRef): Promise<Reason | 'closed'> {
    const before = await countTabs(pid)
    if (signal.aborted) return 'stopped'
    if (before === 0) return 'unreadable'
    if (!(await deps.press())) return 'still_open'
    for (let waitedMs = 0; waitedMs < CLOSE_WAIT_MS; waitedMs += POLL_MS) {
      await deps.sleep(POLL_MS)
      const count = await countTabs(pid)
      // A count of zero after several tabs is a failed read.
      if (before === 1 ? count === 0 : count > 0 && count < before) return 'closed'
    }
    return 'still_open'
  }

  return {
    async close(ref: TabRef): Promise<Reason | 'closed' | 'gone'> {
      if (signal.aborted) return 'stopped'
      const window = await follow()
      const index = window ? currentTabIndex(window.tabs, ref.tab, ref.title) : null
      if (!window || index === null) return whyMissed(ref)
      if (!(await deps.select(ref.pid, window.window, index)).ok) return 'not_selected'
      selectedAny = true
      const inFront = await deps.front(ref.pid)
      const title = window.tabs.find((tab) => tab.index === index)?.title ?? ''
      if (!(await showsSelected(index, title))) return 'not_selected'
      return inFront ? pressAndWatch(ref) : 'not_front'
    },

    async reselect({ index, title }: { index: number; title: string }): Promise<void> {
      const window = selectedAny && !signal.aborted && (await follow())
      const now = window ? currentTabIndex(window.tabs, index, title) : null
      if (window && now !== null && !window.tabs.some((tab) => tab.selected && tab.index === now))
        await deps.select(window.pid, window.window, now)
    },
  }
}

/** A pressed link gives the tab another title. Of two tabs with the old one, the other must not be closed for it. */
function withNewTitle(ref: TabRef, strips: readonly TabStrip[]): TabRef {
  const index = ref.twins ? changedTab(ref, strips) : undefined
  const strip = strips.find(({ pid, window }) => pid === ref.pid && window === ref.window)
  const title = strip?.tabs.find((tab) => tab.index === index)?.title
  return title ? { ...ref, title } : ref
}

/** Closes tabs one at a time, and stops at the first that stays open. */
export async function closeTabs(
  refs: readonly TabRef[],
  deps: CloseTabsDeps,
  signal: AbortSignal,
): Promise<CloseTabsResult> {
  const result: CloseTabsResult = { closed: [], gone: [], left: [] }
  const strips = await deps.strips()
  const current = refs.map((ref) => withNewTitle(ref, strips))
  for (const group of Map.groupBy(current, ({ pid, window }) => `${pid}:${window}`).values()) {
    const strip = strips.find(({ pid, window }) => pid === group[0]!.pid && window === group[0]!.window)
    const closer = windowCloser(strip, deps, signal)
    const highestFirst = group.toSorted((a, b) => b.tab - a.tab)
    for (const [at, ref] of highestFirst.entries()) {
      const outcome = await closer.close(ref)
      if (outcome === 'closed' || outcome === 'gone') result[outcome].push(ref)
      else result.left.push({ ...ref, why: outcome })
      if (outcome !== 'still_open') continue
      result.left.push(...highestFirst.slice(at + 1).map((each) => ({ ...each, why: 'stopped' as const })))
      return result
    }
    const selected = strip?.tabs.find((tab) => tab.selected)
    if (selected && !group.some(({ tab, title }) => tab === selected.index && title === selected.title))
      await closer.reselect(selected)
  }
  return result
}

/** The report for the planner. */
export function closeTabsText({ closed, gone, left }: CloseTabsResult): string {
  const named = ({ id, title }: TabRef) => `${id} "${cutCharsSafe(title, TITLE_MAX)}"`
  const count = `closed ${countOf(closed.length, 'tab')}`
  return [
    closed.length > 0 ? `${count}: ${closed.map(named).join(', ')}` : count,
    ...(gone.length > 0 ? [`already closed: ${gone.map(named).join(', ')}`] : []),
    ...left.map((ref) => `still open: ${named(ref)} (${REASONS[ref.why]})`),
  ].join('\n')
}
