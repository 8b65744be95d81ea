import { expect, test } from 'vitest'
import { speakable } from './speakable.ts'

test.each([
  ['Opened Notes (w3).', 'Opened Notes.'],
  ['Switched to t1.', 'Switched to The Inbox.'],
  ['Closed w9, then the tab t7.', 'Closed it, then the tab.'],
  ['Saved ~/Documents/notes/plan.md.', 'Saved plan.md.'],
  ['Saved C:\\Users\\me\\plan.md and/or 3/4', 'Saved plan.md and/or 3/4'],
  ['Sent {{out:s1:2-3}} as a-0a1b2c-1 .', 'Sent as.'],
  ['Set it in .env , now .', 'Set it in .env, now.'],
  ['See https://a.test/w1/x?id=t1 for t2-micro', 'See https://a.test/w1/x?id=t1 for t2-micro'],
])('speaks %j as %j', (text, spoken) => {
  expect(speakable(text, (id) => (id === 't1' ? ' The\nInbox' : undefined))).toBe(spoken)
})
