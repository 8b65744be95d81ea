/*
 * Drives the shortcuts against a fake Mac whose host reports taken keys and presses, then compares
 * what the Mac was told.
 */
import { expect, it } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { joinFakeMac } from './mac.testing.ts'
import { createShortcuts } from './shortcuts.ts'

it('calls back for its own shortcuts, and refuses those that are taken', async () => {
  const { fake, mac } = await joinFakeMac()
  await fake.host().call('stateChanged', { takenShortcuts: ['Command+Space'] })
  const shortcuts = createShortcuts(mac)
  const pressed: string[] = []
  const register = (keys: string) => shortcuts.register(keys, () => pressed.push(keys))
  // The third is taken according to the Mac's state, and the last is already registered here.
  // Neither refusal reaches the Mac, so neither appears in the list below.
  expect(['Alt+Space', 'F5', 'Command+Space', 'F5'].map(register)).toEqual([true, true, false, false])
  await fake.host().call('shortcutPressed', { keys: 'F5' })
  shortcuts.unregister('F5')
  await fake.host().call('shortcutPressed', { keys: 'F5' })
  expect(pressed).toEqual(['F5'])
  expect(register('F5')).toBe(true)
  shortcuts.unregisterAll()
  // The first message is left out of the comparison. `Object` lets a message without an argument
  // be read without throwing.
  const told = () => fake.told.slice(1).map(([method, argument]) => [method, Object(argument).keys].join(' '))
  await soon(told).toEqual([
    'registerShortcut Alt+Space',
    'registerShortcut F5',
    'unregisterShortcut F5',
    'registerShortcut F5',
    'unregisterShortcut Alt+Space',
    'unregisterShortcut F5',
  ])
})
