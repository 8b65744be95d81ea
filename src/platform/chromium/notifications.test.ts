/*
 * Checks that `onClick` runs only for a notification that the Mac reports as clicked.
 */
import { expect, it } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { joinFakeMac } from './mac.testing.ts'
import { createNotifications } from './notifications.ts'

it('reports a click on a notification, and nothing for one that was closed', async () => {
  // The answer stands for the user's choice: true for the title "clicked", false for "closed".
  const { mac } = await joinFakeMac({ showNotification: ({ title }) => title === 'clicked' })
  const clicks: string[] = []
  for (const title of ['closed', 'clicked'])
    void createNotifications(mac).show({ title, body: '', onClick: () => clicks.push(title) })
  await soon(() => clicks).toContain('clicked')
  expect(clicks).toHaveLength(1)
})
