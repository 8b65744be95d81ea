import { expect, it, vi } from 'vitest'
import { inputRoutes } from './input.ts'

const at = { x: 12, y: 3 }
it.each([
  ['click', { ...at, x: '12' }, 200, { ok: true, ...at }, [at]],
  ['click', { x: null, y: 3 }, 400, { ok: false, error: 'x and y required' }, undefined],
  ['scroll', { ...at, direction: 'up', amount: 50 }, 200, { ok: true }, [at, 'up', 20]],
  ['scroll', { ...at, direction: 'down', amount: 0.2 }, 200, { ok: true }, [at, 'down', 1]],
  ['scroll', { ...at, x: '12', direction: 'up', amount: 1 }, 400, { ok: false }, undefined],
  ['scroll', { ...at, direction: 'left', amount: 1 }, 400, { ok: false }, undefined],
  ['scroll', 'no json', 500, { ok: false, error: 'scroll-failed' }, undefined],
  ['key', { combo: ' cmd+s ' }, 200, { ok: true, combo: 'cmd+s' }, ['cmd+s']],
  ['key', 'no json', 400, { ok: false, error: 'combo required' }, undefined],
  ['ptt', { phase: 'up', mode: 'guide' }, 200, { ok: true, phase: 'up', mode: 'guide' }, ['up', 'guide']],
  ['ptt', { phase: 'down', mode: 'other' }, 200, { ok: true, mode: 'act' }, ['down', 'act']],
  ['ptt', { phase: 'tap' }, 400, { ok: false, error: 'phase must be down | up | cancel' }, undefined],
])('/%s with %j is answered %i', async (path, given, expected, record, input) => {
  const act = vi.fn(async () => ({ ok: true }))
  const routes = inputRoutes({ clickAt: act, scrollAtWithMods: act, pressKeyCombo: act }, act)
  const route = routes[`POST /${path}`]!
  const { status = 200, body } = await route(typeof given === 'string' ? given : JSON.stringify(given))
  expect([status, body]).toMatchObject([expected, record])
  expect(act.mock.calls).toEqual(input ? [input] : [])
})
