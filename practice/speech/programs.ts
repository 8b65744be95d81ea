import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'

export const MODEL_FOLDER = '/usr/share/pocketsphinx/model/en-us'

/** The Debian packages for speech, each with a file that shows that it is installed. */
export const SPEECH_PACKAGES = {
  flite: '/usr/bin/flite',
  pocketsphinx: '/usr/bin/pocketsphinx_batch',
  'pocketsphinx-en-us': MODEL_FOLDER,
}

const INSTALLER = join(import.meta.dirname, '../../scripts/install-speech.ts')
const RUN_TIMEOUT_MS = 60_000
const run = promisify(execFile)

/** Installs the speech programs at their first use. Rejects with a sentence that says what the user must do. */
export async function ensureSpeechPrograms(): Promise<void> {
  if (Object.values(SPEECH_PACKAGES).every((file) => existsSync(file))) return
  console.log('Installing the programs that speak and listen …')
  await run(process.execPath, [INSTALLER]).catch(({ stderr }) => {
    throw new Error(String(stderr).trim())
  })
}

/** Returns what the program printed. */
export const runProgram = async (program: string, args: string[]): Promise<string> =>
  (await run(program, args, { timeout: RUN_TIMEOUT_MS })).stdout

/** The speech programs read and write only files. */
export async function inTempFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'jarn-speech-'))
  try {
    return await work(folder)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
