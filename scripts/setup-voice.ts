import { createHash } from 'node:crypto'
import { copyFileSync, existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { SERVICE_DEFAULTS, type SpeechSettings } from '../service/settings.ts'
import { DEFAULT_VOICE, readAloud } from '../service/speech/read-aloud.ts'

const STYLES = ['chill', 'energetic'] as const
const AT_ONCE = 4

interface VoiceOptions {
  /** Where the clips stay for the next build. */
  cache: string
  /** The folder of the built pages. */
  pages: string
  /** Undefined where the service has no voice. */
  speech: SpeechSettings | undefined
  /** The texts as they are spoken. */
  texts: readonly string[]
}

/**
 * Has the service's voice say the texts, and puts the clips beside the pages, which then need no service for them. Throws
 * when the voice fails; the clips made until then stay in the cache. Returns the number of clips.
 */
export async function addVoice({ cache, pages, speech, texts }: VoiceOptions): Promise<number> {
  if (!speech) return 0
  const clips = STYLES.flatMap((style) =>
    texts.map((text) => {
      const hash = createHash('sha256')
        .update(JSON.stringify([speech.voice ?? DEFAULT_VOICE, style, text]))
        .digest('hex')
      return { style, text, name: `${hash.slice(0, 16)}.mp3` }
    }),
  )
  mkdirSync(cache, { recursive: true })
  const missing = clips.filter(({ name }) => !existsSync(join(cache, name)))
  async function record(): Promise<void> {
    for (let clip = missing.shift(); clip; clip = missing.shift()) {
      const { signal } = new AbortController()
      const service = { settings: { ...SERVICE_DEFAULTS, speech, log() {} } }
      const { body } = await readAloud({ signal }, service, { ...clip, expressive: false })
      writeFileSync(join(cache, clip.name), body as Uint8Array)
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, record))

  const folder = join(pages, 'sounds')
  mkdirSync(folder, { recursive: true })
  for (const { name } of clips) copyFileSync(join(cache, name), join(folder, name))
  const list = Object.fromEntries(clips.map(({ style, text, name }) => [`${style} ${text}`, name]))
  writeFileSync(join(folder, 'clips.json'), JSON.stringify(list))
  return clips.length
}

/** Returns what Jarn says in the setup, with the keys that are usual on this system. */
export async function setupTexts(): Promise<string[]> {
  // The lines read the platform from the page's bridge.
  Object.assign(globalThis, { window: { jarn: { platform: process.platform } } })
  const { STAGE_LINES } = await import('../src/renderer/stage/speech/lines/stage-lines.ts')
  const { platformLine } = await import('../src/renderer/shared/spoken-lines/platform-line.ts')
  const { TOUR_HANDOFF_LINE } = await import('../src/shared/setup/tour-lines.ts')
  const trigger = process.platform === 'win32' ? 'rctrl' : 'fn-control'
  return [...Object.values(STAGE_LINES), TOUR_HANDOFF_LINE].map((line) => platformLine(line, trigger).spoken)
}
