/*
 * Follows one change through an outage, an account switch and the recovery. The fake backend and
 * the stored map outlive each page, so only what was written to storage can carry the change from
 * one page to the next.
 */
import { expect, it } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { createPageChoices } from './page-choices.ts'

it('keeps what the user set while the backend was away, and sends it for the same account later', async () => {
  const stored = new Map<string, string>()
  const saved: unknown[] = []
  // Read again at each call, so changing it switches the account or ends the outage for pages
  // opened later.
  const state = { userId: 'ada', isAway: true }
  const open = () =>
    createPageChoices({
      localStorage: {
        getItem: (key: string) => stored.get(key) ?? null,
        setItem: (key: string, value: string) => stored.set(key, value),
        removeItem: (key: string) => stored.delete(key),
      },
      jarnModelTier: { set: async () => {} },
      jarn: {
        getSession: async () => ({ userId: state.userId }),
        onAuthChanged: () => () => {},
        edge: {
          async vibeMemory({ body }: { body: { patch?: object } }) {
            if (body.patch && !state.isAway) saved.push([state.userId, body.patch])
            const isRefused = body.patch !== undefined && state.isAway
            return {
              ok: !isRefused,
              status: isRefused ? 503 : 200,
              body: { ok: true, settings: { voice_style: 'chill' } },
            }
          },
        },
      },
    } as unknown as Window)

  expect(await open().saveUserSettings({ voiceStyle: 'energetic' })).toBe(false)
  state.userId = 'ben'
  // Ada's change is held under her own key, so Ben sees the backend's value.
  expect(await open().fetchUserSettings()).toMatchObject({ voiceStyle: 'chill' })
  Object.assign(state, { userId: 'ada', isAway: false })
  expect(await open().fetchUserSettings()).toMatchObject({ voiceStyle: 'energetic' })
  // fetchUserSettings starts the resend without waiting for it, so both the patch and the emptied
  // storage have to be polled for.
  await soon(() => saved).toEqual([['ada', { voice_style: 'energetic' }]])
  await soon(() => stored.size).toBe(0)
})
