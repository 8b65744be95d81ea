/*
 * Runs the hook and the row together against a fake bridge, from the listing to a refused opening.
 */
import { expect, it } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { LiveSimulator } from '../../../shared/coding/live-work.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { installFakeBridge } from '../../shared/bridge/fake-bridge.testing.ts'
import { LiveSimulatorRow, useLiveSimulators } from './live-simulators.tsx'

const { background } = IPC_DOMAIN

/**
 * Stands in for the page: without an argument the hook polls from the first drawing.
 */
function Simulators() {
  return useLiveSimulators().map((simulator) => <LiveSimulatorRow key={simulator.id} simulator={simulator} />)
}

it('lists the booted simulators, and says why one could not be opened', async () => {
  const main = installFakeBridge()
  const device: LiveSimulator = {
    id: 'A',
    name: 'iPhone 16',
    runtime: 'iOS 18 2',
    platform: 'ios',
    state: 'running',
    projectName: 'shop',
  }
  main.answer(background, 'jarn:liveSimulators:list', () => [device])
  // The call itself succeeds and the refusal is in the reply, so the row must show the reply's own
  // error and not its general one.
  main.answer(background, 'jarn:liveSimulators:open', () => ({
    ok: false,
    error: 'This simulator is no longer running.',
  }))
  await render(<Simulators />)
  const row = page.getByRole('button', { name: /iPhone 16.*iOS 18.2 · Simulator.*shop/ })
  await row.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('This simulator is no longer running.')
  // One click makes one call, with the simulator's id as its only argument.
  expect(main.calls(background, 'jarn:liveSimulators:open')).toEqual([['A']])
})
