/*
 * Builds the world that tests of the live voice line share, with small readers over it. Before the
 * tests it grants the permissions, signs in, waits until the keys report ok, and then leaves a
 * listener in the island page that keeps the last realtime update. The readers look things up at
 * the time of the call.
 */
import { beforeAll, expect } from 'vitest'
import type { RealtimeLineState } from '../src/shared/island/records.ts'
import { type JarnOptions, jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const FOLLOW_LINE = `void jarnIsland.onUpdate((update) => { if ('realtime' in update) window.shownLine = update.realtime })`

/** A signed-in world with a voice service, in which the talk keys work. */
export function liveLineForTests(options: JarnOptions = {}) {
  const jarn = jarnForTests({ ...options, withVoice: true })
  const session = () => jarn.voice.openSessions()[0]
  // With no session open this is an empty list, so a test may poll it before the line exists.
  const events = (type: string) => session()?.events(type) ?? []

  beforeAll(async () => {
    for (const permission of ['microphone', 'accessibility', 'screen'] as const)
      await jarn.person.call('setPermission', { permission, word: 'granted' })
    await jarn.signIn()
    await soon.passes(async () => expect(await jarn.keysHealth()).toBe('ok'))
    await jarn.run('island.html', FOLLOW_LINE)
  })

  return {
    jarn,
    events,
    transcripts: () =>
      events('conversation.item.input_audio_transcription.completed').map(({ transcript }) => transcript),
    lastSaid: () =>
      session()
        ?.items()
        .findLast(({ role }) => role === 'assistant')?.text,
    /** What the island was last told about the line. */
    shown: () => jarn.run<Partial<RealtimeLineState>>('island.html', 'window.shownLine ?? {}'),
    microphoneUsers: () => jarn.person.call('microphoneUsers'),
  }
}
