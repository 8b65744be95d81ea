import type { VoiceStyle } from '../../../shared/ipc/settings.ts'

export type LiveClips = ReturnType<typeof createLiveClips>

/** Gets voice clips for texts from the service, each once. */
export function createLiveClips(voiceClip: Window['jarn']['edge']['voiceClip']) {
  const known = new Map<string, Promise<string | null>>()

  async function request(text: string, voiceStyle: VoiceStyle): Promise<string | null> {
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
