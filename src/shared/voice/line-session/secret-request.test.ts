/*
 * Checks how the user's vocabulary and platform shape the session that is requested from the voice
 * service: the order of keywords, the wording of the transcription prompt, and the name of the
 * computer.
 */
import { expect, it } from 'vitest'
import { clientSecretRequest, type LineSettings } from './secret-request.ts'

const sessionFor = (settings: Partial<LineSettings>) =>
  clientSecretRequest({
    model: 'm',
    platform: 'darwin',
    voiceStyle: 'chill',
    pttMode: true,
    vocabulary: [],
    ...settings,
  }).session

it("puts the user's terms first, and names in the prompt only those that are not built in", () => {
  const vocabulary = ['Kestrel', 'github', 'Ada Lovelace']
  const { keywords, prompt } = sessionFor({ vocabulary }).audio.input.transcription
  // The user's "github" stands in for the built-in "GitHub", so the spelling of the user wins.
  expect(keywords.slice(0, 4)).toEqual([...vocabulary, 'Jarn'])
  expect(keywords).not.toContain('GitHub')
  // "github" equals a built-in term when case is ignored, which leaves two names for the sentence.
  expect(prompt).toBe(
    'A person talking to their Mac assistant Jarn about their work, including Kestrel and Ada Lovelace.',
  )
})

it('never mentions a Mac on Windows', () => {
  const session = sessionFor({ platform: 'win32', voiceStyle: 'energetic' })
  // Searches the whole session, so the instructions and tool descriptions are covered too.
  expect(JSON.stringify(session)).not.toMatch(/\bMac\b/)
  expect(session.audio.input.transcription.prompt).toBe(
    'A person talking to their PC assistant Jarn about their work on the computer.',
  )
})
