import type { VoiceStyle } from '../../../shared/ipc/settings.ts'

export type LiveClips = ReturnType<typeof createLiveClips>

/** Those that `npm run dist` has recorded, by style and text. They need no service and no sign-in. */
const recordedClips = (): Promise<Record<string, string>> =>
  fetch('./sounds/clips.json')
    .then((reply) => reply.json())
    .catch(() => ({}))

/** Gets voice clips for texts, each once: from the build or from the service. */
export function createLiveClips(voiceClip: Window['jarn']['edge']['voiceClip']) {
  let recorded: ReturnType<typeof recordedClips> | undefined
  const known = new Map<string, Promise<string | null>>()

  async function request(text: string, voiceStyle: VoiceStyle): Promise<string | null> {
    recorded ??= recordedClips()
    const file = (await recorded)[`${voiceStyle} ${text}`]
    if (file) return `./sounds/${file}`
    const { ok, data, contentType } = await voiceClip({ text, voiceStyle })
    return ok && data?.length
      ? URL.createObjectURL(new Blob([new Uint8Array(data)], { type: contentType }))
      : null
  }

  /** Resolves to the clip's address, or to null when there is no voice. */
  function liveClip(text: string, voice: VoiceStyle): Promise<string | null> {
    const key = `${voice} ${text}`
    const source = known.get(key) ?? request(text, voice).catch(() => null)
    known.set(key, source)
    // The voice may be there the next time: most clips fail because nobody is signed in yet.
    void source.then((address) => address ?? known.delete(key))
    return source
  }

  return { liveClip }
}
