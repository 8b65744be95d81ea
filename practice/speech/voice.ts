import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fromWav, type Sound } from './pcm.ts'
import { ensureSpeechPrograms, inTempFolder, runProgram, SPEECH_PACKAGES } from './programs.ts'

/** Speaks a text in the voice that the recogniser understands best. */
export async function synthesise(text: string): Promise<Sound> {
  await ensureSpeechPrograms()
  return inTempFolder(async (folder) => {
    const file = join(folder, 'speech.wav')
    await runProgram(SPEECH_PACKAGES.flite, ['-voice', 'rms', '-t', text, '-o', file])
    return fromWav(await readFile(file))
  })
}

/** Returns the phones with which the voice says a word, in the notation of the recogniser's dictionary. */
export async function phonesOf(word: string): Promise<string> {
  const printed = await runProgram(SPEECH_PACKAGES.flite, ['-ps', '-t', word, '-o', 'none'])
  return (printed.match(/[a-z]+/g) ?? [])
    .filter((phone) => phone !== 'pau')
    .map((phone) => ({ ax: 'ah', axr: 'er' })[phone] ?? phone)
    .join(' ')
    .toUpperCase()
}
