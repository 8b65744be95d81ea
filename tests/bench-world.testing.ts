/*
 * Starts local model, speech, voice and account services and a freshly built Jarn, hands them to
 * the caller's measurement, and takes them down when that ends or fails. The services start in the
 * order in which they need each other's settings. Jarn comes last, since it gets their addresses
 * through its environment. For the measurements there are also a helper that types an ask as a
 * person would and one that picks the middle time.
 */
import { once } from 'node:events'
import { mkdtempSync, openSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { homeIn } from '../practice/mac/home/home-folder.ts'
import { type ReplyTo, type ScriptedModel, startScriptedModel } from '../practice/model/server.ts'
import { NODE_FLAGS, type Person, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import { startPracticeService } from '../practice/service/service.ts'
import { type PracticeSpeech, startPracticeSpeech } from '../practice/speech/server.ts'
import { type PracticeVoice, startPracticeVoice } from '../practice/voice/server.ts'
import { build, projectRoot } from '../scripts/prepare.ts'
import type { PracticeAccount } from '../src/platform/chromium/protocol.ts'
import { click } from './bench.testing.ts'

const ACCOUNT = { email: 'bench@practice.example', password: 'a good secret' }

/** The time that a person needs to finish a sentence, during which Jarn reads the desktop. */
export const LAST_WORDS_MS = 500

/**
 * With an even count it takes the upper of the two middle times: 1, 2, 3 and 4 give 3. The list
 * must not be empty, or the result is undefined despite its type. `toSorted` leaves the caller's
 * list as it is.
 */
export const median = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 1]!

/** Opens the island, runs a script in it, types an ask and presses Enter. */
export async function typeAsk(person: Person, text: string, beforeTyping: string): Promise<void> {
  const inIsland = (script: string) => person.call('runInPage', { page: 'island.html', script })
  for (const selector of ['.tray button', '[role=menu] button']) await click(person, selector)
  // Keys typed before the field has the keyboard would go elsewhere. The loop has no time limit of
  // its own.
  while (!(await inIsland(`document.hasFocus() && document.activeElement.matches('input, textarea')`)))
    await sleep(25)
  await inIsland(beforeTyping)
  await person.call('typeText', { text })
  await sleep(LAST_WORDS_MS)
  await person.call('pressKeys', { keys: 'enter' })
}

export interface BenchWorld {
  person: Person
  model: ScriptedModel
  speech: PracticeSpeech
  /** Jarn can reach it only with `withVoice`. */
  voice: PracticeVoice
  userData: string
  /** The practice Mac's home folder. */
  home: string
  /** With which the user's other devices sign in. */
  account: PracticeAccount
  printed(): string
}

/** Measures in a signed-in Jarn with all permissions. `probeSource` is loaded into its main process. */
export async function inBenchWorld<Result>(
  measure: (world: BenchWorld) => Promise<Result>,
  probeSource = '',
  { withVoice = false, replyTo }: { withVoice?: boolean; replyTo?: ReplyTo } = {},
): Promise<Result> {
  build()
  const folder = mkdtempSync(join(tmpdir(), 'jarn-ask-'))
  const [printed, probe, worldFolder] = [
    join(folder, 'printed.txt'),
    join(folder, 'probe.mjs'),
    join(folder, 'world'),
  ]
  // Written even when the source is empty, because Node's `--import` fails if the file doesn't
  // exist.
  writeFileSync(probe, probeSource)
  const model = await startScriptedModel(replyTo)
  const speech = await startPracticeSpeech()
  const voice = await startPracticeVoice(speech)
  const service = await startPracticeService({
    port: 0,
    folder: join(folder, 'service'),
    log() {},
    model: model.settings,
    speech: speech.settings,
    voice: withVoice ? voice.settings : undefined,
  })
  // The account has to exist before Jarn starts, which is given the same email and password to
  // sign in by itself.
  await service.accounts.provision(ACCOUNT.email, ACCOUNT.password)
  const world = startPractice({
    folder: worldFolder,
    jarn: `"${process.execPath}" ${NODE_FLAGS.join(' ')} --import "${pathToFileURL(probe)}" "${join(projectRoot, 'out/main/chromium.js')}"`,
    headless: true,
    ready: true,
    servicePort: 0,
    output: openSync(printed, 'a'),
    environment: {
      JARN_SUPABASE_URL: `http://127.0.0.1:${service.port}`,
      JARN_STT_STREAM_URL: speech.streamUrl,
      JARN_REALTIME_URL: voice.settings.url,
      JARN_DEV_AUTOSIGNIN_EMAIL: ACCOUNT.email,
      JARN_DEV_AUTOSIGNIN_PASSWORD: ACCOUNT.password,
    },
  })
  // Listens before anything else is awaited, so that the wait at the end doesn't miss an early
  // exit.
  const ended = once(world, 'exit')
  try {
    const person = await sitDownWhenReady(worldFolder, world)
    for (const page of ['index.html', 'island.html']) await untilPainted(person, page)
    const userData = join(worldFolder, 'jarn', 'user-data')
    // Without `await` here, `finally` would take the world down while the measurement still runs.
    return await measure({
      person,
      model,
      speech,
      voice,
      userData,
      home: homeIn(worldFolder),
      account: { ...ACCOUNT, address: `http://127.0.0.1:${service.port}` },
      printed: () => readFileSync(printed, 'utf8'),
    })
  } finally {
    // The practice process must be gone before the services close and the folder is removed, since
    // it may use them until then.
    world.kill()
    await ended
    await Promise.all([service.close(), model.close(), speech.close(), voice.close()])
    rmSync(folder, { recursive: true })
  }
}
