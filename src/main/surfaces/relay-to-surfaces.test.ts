import { expect, it } from 'vitest'
import { createIpcClient } from '../../preload/client.ts'
import { fakeWindow } from '../lifecycle/application.testing.ts'
import { createRelayToSurfaces } from './relay-to-surfaces.ts'

it('relays events to the surfaces that exist', () => {
  const [character, island] = [fakeWindow(), fakeWindow()]
  const relayToSurfaces = createRelayToSurfaces({
    getCharacterWindow: () => character.window,
    getIslandWindow: () => island.window,
  })
  const heard: unknown[] = []
  for (const { endpoint } of [character, island])
    createIpcClient(endpoint).onDomainEvent('jarn:domain:background', 'test:news', (news) => heard.push(news))
  expect(relayToSurfaces('test:news', 1)).toBe(true)
  character.window.destroy()
  expect(relayToSurfaces('test:news', 2)).toBe(true)
  island.window.destroy()
  expect(relayToSurfaces('test:news', 3)).toBe(false)
  expect(heard).toEqual([1, 1, 2])
})
