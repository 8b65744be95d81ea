/*
 * Runs `closeTabs` against a browser held in memory and checks both the report and the tabs that
 * remain. Each row of words is a window, each word a tab title, and a star marks the selected tab.
 * The tests cover what makes closing by number risky: windows that change places, titles that
 * repeat or change, tabs that refuse to close and tabs that cannot be read.
 */
import { expect, it } from 'vitest'
import { type CloseTabsDeps, closeTabs, closeTabsText, type TabRef } from './close-tabs.ts'

/** A browser that numbers its windows from the front, so that selecting a tab renumbers them. */
function fakeBrowser(rows: string[], { stuck = '', inFront = true, readable = true } = {}) {
  const windows = rows.map((row, at) => {
    const words = row.split(' ')
    return {
      x: at * 50,
      titles: words.map((word) => word.replace('*', '')),
      selected: words.findIndex((word) => word.startsWith('*')),
    }
  })
  // Holds the same window objects in their first order. `windows` is reordered by each selection,
  // while `made` lets refs and expected rows keep naming a window by its original place.
  const made = [...windows]
  const deps: CloseTabsDeps = {
    strips: async () =>
      windows
        .filter(({ titles }) => readable && titles.length > 0)
        .map(({ x, titles, selected }, window) => {
          const tabs = titles.map((title, index) => ({ index, title, selected: index === selected }))
          return { app: 'Safari', pid: 7, window, x, y: 0, w: 800, h: 600, tabs }
        }),
    mayHaveWindows: async () => windows.some(({ titles }) => titles.length > 0),
    async select(_pid, window, tab) {
      // The selected window moves to the front and becomes number 0, so window numbers read before
      // a selection may be out of date after it.
      windows.unshift(...windows.splice(window, 1))
      windows[0]!.selected = tab
      return { ok: true }
    },
    front: async () => inFront,
    // Closes the selected tab of the front window, whichever that is. It returns true even for the
    // stuck tab, so the result of the press does not show whether the tab closed.
    async press() {
      const front = windows[0]!
      if (front.titles[front.selected] !== stuck) front.titles.splice(front.selected, 1)
      // After the rightmost tab closes, the selection falls to the new last one; otherwise the
      // next tab slides into the same index.
      front.selected = Math.min(front.selected, front.titles.length - 1)
      return true
    },
    sleep: async () => {},
  }
  // Window numbers come from the original order, as if the tab had been seen before any window was
  // raised. A title found nowhere gets window 0 and tab 0, which stands for a tab that has gone.
  function refOf(title: string): TabRef {
    const window = Math.max(
      0,
      made.findIndex(({ titles }) => titles.includes(title)),
    )
    const { titles } = made[window]!
    return {
      id: `t${title}`,
      app: 'Safari',
      pid: 7,
      window,
      tab: Math.max(0, titles.indexOf(title)),
      tabCount: titles.length,
      twins: titles.filter((each) => each === title).length - 1,
      title,
    }
  }
  return {
    raise: (window: number) => deps.select(7, window, 0),
    /** Presses a link in the first tab. */
    follow(title: string) {
      windows[0]!.titles[0] = title
    },
    refOf,
    close: async (titles: string | TabRef, signal = new AbortController().signal) => {
      const refs = typeof titles === 'string' ? titles.split(' ').map(refOf) : [titles]
      return closeTabsText(await closeTabs(refs, deps, signal))
    },
    rows: () =>
      made.map(({ titles, selected }) =>
        titles.map((title, at) => (at === selected ? '*' : '') + title).join(' '),
      ),
  }
}

// Within a window the right tab goes first, G before D, so the indexes of the tabs still to close
// do not shift.
it('closes tabs of two windows and selects again what was selected in each', async () => {
  const browser = fakeBrowser(['A *B C', 'D E *F G'])
  expect(await browser.close('D G A Z')).toBe('closed 3 tabs: tG "G", tD "D", tA "A"\nalready closed: tZ "Z"')
  expect(browser.rows()).toEqual(['*B C', 'E *F'])
})

// The ref says tab 0 of two tabs titled Shop. By closing time tab 0 is called Basket, and the
// report uses that title; matching by title alone would have closed the neighbour.
it('closes the tab in which a link was pressed, not another one of its old title', async () => {
  const browser = fakeBrowser(['*Shop Shop'])
  const ref = browser.refOf('Shop')
  browser.follow('Basket')
  expect(await browser.close(ref)).toBe('closed 1 tab: tShop "Basket"')
  expect(browser.rows()).toEqual(['*Shop'])
})

it("counts the browser's last tab as closed when none is left", async () => {
  expect(await fakeBrowser(['*A']).close('A')).toBe('closed 1 tab: tA "A"')
})

// Raising the second window makes it number 0, so the ref for B, window 0 and tab 1, now points at
// D. Nothing may be closed on the strength of those numbers.
it('does not report a tab as closed when its window was renumbered after the tab was seen', async () => {
  const browser = fakeBrowser(['*A B', '*C D'])
  await browser.raise(1)
  expect(await browser.close('B')).toBe('closed 0 tabs\nstill open: tB "B" (could not be selected)')
  expect(browser.rows()).toEqual(['*A B', '*C D'])
})

it('stops at a tab that stays open', async () => {
  const browser = fakeBrowser(['A B *C', '*D E'], { stuck: 'B' })
  expect(await browser.close('A B E')).toBe(
    'closed 0 tabs\nstill open: tB "B" (did not close: the page may be asking to save, tell the user)\nstill open: tA "A" (not tried)',
  )
  expect(browser.rows()).toEqual(['A *B C', '*D E'])
})

// The unchanged rows show that no tab was closed in either case; the second signal is already
// aborted when the call begins.
it('sends no chord while another app is in front, or after a stop', async () => {
  const behind = fakeBrowser(['*A B'], { inFront: false })
  expect(await behind.close('B')).toContain('its browser did not come to the front')
  const stopped = fakeBrowser(['*A B'])
  expect(await stopped.close('B', AbortSignal.abort())).toContain('not tried')
  expect([...behind.rows(), ...stopped.rows()]).toEqual(['*A B', '*A B'])
})

// Both cases end with an empty list of tabs. `mayHaveWindows` tells them apart: false once the
// only tab is gone, true while the tabs are merely unreadable.
it('takes a tab for closed when its browser has no window, and not when the tabs cannot be read', async () => {
  expect(await fakeBrowser(['*A']).close('A Z')).toBe('closed 1 tab: tA "A"\nalready closed: tZ "Z"')
  expect(await fakeBrowser(['*A B'], { readable: false }).close('B')).toBe(
    'closed 0 tabs\nstill open: tB "B" (the tabs of its browser could not be read)',
  )
})
