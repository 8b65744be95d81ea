/*
 * Tests the path from capture to description with the real capture code, a fake helper and a
 * scripted backend. The fake helper writes a small file where the capture asks for it, then prints
 * a reply or throws as a refusing helper would. Each run also checks that the temporary file is
 * gone.
 */
import { existsSync, writeFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { backendWith } from '../../../backend/call-as-user.testing.ts'
import { HelperRunError } from '../../helper/run-result.ts'
import { captureSystemAudio } from './capture.ts'
import { createAudioListenClient } from './listen.ts'

/**
 * The clipping equals the 0.2 limit, which has to be exceeded, so the summary leaves it out. It
 * has no spectrum either, as the three bands are missing.
 */
const LOUD = { ok: true, rms_db: -23.4, peak_db: 0, active_pct: 90, clipping_pct: 0.2, estimated_bpm: 120 }
/**
 * The 10.0s comes from the 30 s asked for below, which are cut to 10, because the reply gives no
 * duration.
 */
const SUMMARY = 'Captured 10.0s of system audio | RMS -23.4 dBFS (peak 0 dBFS, active 90%) | ~120 BPM'

async function listen(printed: { ok: boolean }, replies: (object | number)[] = [], allowed = true) {
  const { callAsUser, sent } = backendWith(replies)
  let path = ''
  const capture = captureSystemAudio.bind(null, {
    isMac: true,
    axBinaryPath: () => 'jarn-ax',
    screenCaptureAllowed: () => allowed,
    ownPids: () => [],
    async runHelperOnce(args) {
      // Relies on --out being the third argument that the capture passes.
      path = args[2]!.slice('--out='.length)
      writeFileSync(path, 'RIFF')
      const stdout = JSON.stringify(printed)
      if (!printed.ok) throw new HelperRunError('Command failed', { code: 1, stdout })
      return { stdout, stderr: '' }
    },
  })
  const heard = createAudioListenClient(callAsUser, capture)({ seconds: 30 }, new AbortController().signal)
  const text = await heard.catch(({ message }) => `threw: ${message}`)
  // When the helper never ran, the path is still empty and no such file exists.
  expect(existsSync(path)).toBe(false)
  return { text, sent, recorded: path !== '' }
}

// In the first row a 401 is followed by an answer. The listen client calls callAsUser just once,
// so the second attempt happens inside that call. Two 401s in a row reach the client as a failed
// sign-in.
it.each([
  [[401, { analysis: ' A drum loop. ' }], `${SUMMARY}\nWhat Jarn heard:\nA drum loop.`],
  [[500], `${SUMMARY}\n(Audio model unavailable right now: HTTP 500; only signal telemetry is shown.)`],
  [[401, 401], 'threw: Sign in to Jarn again to listen to system audio.'],
])('describes a clip after the replies %j', async (replies, expected) => {
  const { text, sent } = await listen(LOUD, replies)
  expect([text, sent[0]?.audioBase64]).toEqual([expected, btoa('RIFF')])
})

it('sends no silent clip, passes on a refusal, and records nothing while capture is off', async () => {
  const silent = { ok: true, silent: true }
  const denied = { ok: false, error: 'denied', message: 'Not allowed.' }
  // The reply has no levels, so both fall back to -96, and nothing reaches the backend.
  expect(await listen(silent)).toMatchObject({
    text: expect.stringContaining('SILENT (RMS -96 dBFS'),
    sent: [],
  })
  expect((await listen(denied)).text).toBe('threw: System audio capture failed (denied): Not allowed.')
  expect(await listen(LOUD, [], false)).toMatchObject({
    text: expect.stringContaining('capture_off'),
    recorded: false,
  })
})
