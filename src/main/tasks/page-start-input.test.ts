/*
 * A handoff address that is too long or not of the web becomes undefined, while the rest of the
 * input stays valid and the task still starts.
 */
import { expect, it } from 'vitest'
import { PageStart } from './page-start-input.ts'

it.each([
  ['https://shop.example/kettles', 'https://shop.example/kettles'],
  [`https://shop.example/?cart=${'x'.repeat(3000)}`, undefined],
  ['file:///home/ada/notes.html', undefined],
])('starts a task for work in a browser at %s', (url, kept) => {
  const handoff = { app: 'Safari', busy: true, url }
  const started = PageStart.parse({ kind: 'agent-task', projectPath: '', goal: 'Buy a kettle', handoff })
  expect(started.handoff?.url).toBe(kept)
})
