/*
 * Runs a dictation between the island's client and the character's client through their preload
 * members, and checks that each way for the island to go away ends it. What the character page
 * hears is collected in order in one list.
 */
import { expect, it } from 'vitest'
import { dictationMembers } from '../../../preload/dictation.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { islandForTests, wait } from '../../surfaces/island/island.testing.ts'
import { installDictation } from './install.ts'

type Desk = ReturnType<typeof islandForTests>

it.each<[string, leave: (desk: Desk) => void]>([
  ['dismissed', ({ island }) => island.dismissIsland()],
  ['hidden', ({ island }) => island.hideIsland()],
  ['left for another app', ({ island }) => island.backgroundIsland()],
  ['replaced after a crash', ({ page }) => page().crash()],
])('ends the dictation when the island is %s', async (_how, leave) => {
  const desk = islandForTests()
  const { platform } = desk.desktop
  // The fake lifecycle runs the start function at once, so the handlers are registered before the
  // first request.
  installDictation({
    platform,
    lifecycle: { onStart: (_name, start) => void start() } as Partial<Lifecycle> as Lifecycle,
    surfaces: { ...desk.island, getCharacterWindow: () => desk.character.window },
  })
  const heard: unknown[][] = []
  const character = dictationMembers(desk.character.client)
  character.onDictationStart((id) => heard.push(['start', id]))
  character.onDictationEnd((id, end) => heard.push(['end', id, end]))
  const { client } = await desk.shown()
  await dictationMembers(client).startDictation('field')
  const captureId = heard[0]?.[1]
  // This scope has asked for no dictation, so its request to end one must not reach the character
  // page.
  await dictationMembers(client).endDictation('another field', 'send')
  expect(heard).toEqual([['start', captureId]])
  leave(desk)
  await wait(1000)
  // The end carries a null id because the island's departure names no capture, and its ending is
  // 'review' whatever the cause.
  expect(heard).toEqual([
    ['start', captureId],
    ['end', null, 'review'],
  ])
})
