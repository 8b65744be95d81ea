import { expect, it, vi } from 'vitest'
import { createTabText } from './tab-text.ts'

const rows = [
  { windowId: 1, tabId: 11, title: 'Plan Small', url: 'https://phone.example/small' },
  { windowId: 1, tabId: 12, title: 'Order', url: 'https://phone.example/order?1' },
  { windowId: 2, tabId: 21, title: 'Order', url: 'https://phone.example/order?2' },
]

it.each([
  ['Google Chrome', { title: 'plan small ' }, 11],
  ['Google Chrome', { title: 'Order', url: 'https://phone.example/order?2' }, 21],
  // Two pages have this title.
  ['Google Chrome', { title: 'Order' }, undefined],
  ['Google Chrome', { title: 'Closed' }, undefined],
  ['Safari', { title: 'Plan Small' }, undefined],
])('reads in %s for %j the tab %s', async (app, page, tabId) => {
  const runInTab = vi.fn(async (tab) => ({
    ok: true as const,
    tab,
    value: JSON.stringify({ title: 'Plan', url: 'https://phone.example', text: `tab ${tab.tabId}` }),
  }))
  const tabText = createTabText({
    system: 'darwin',
    runner: { runInTab },
    runBrowserScript: async () => ({ ok: true, out: JSON.stringify(rows) }),
    access: { waitsForRetry: () => false },
    enabled: () => true,
  })
  expect((await tabText(app, page))?.text).toBe(tabId && `tab ${tabId}`)
})
