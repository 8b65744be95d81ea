import type { OperatingSystem } from '../../../platform/operating-system.ts'

const OTHER_APP_TTL_MS = 1000
const MEDIA_ASSERTION_RE = /playing audio|media ?playback|HTMLMediaElement|audio-playing|video wake lock/i
const BROWSER_PROC_RE =
  /safari|webkit|chrom(e|ium)|firefox|brave|microsoft edge|opera|vivaldi|^(arc|dia|zen)$/i

/** The names of the browsers that are playing, from the output of "pmset -g assertions". */
export function browsersPlayingAudio(listing: string): string[] {
  const names = listing
    .split('\n')
    .filter((line) => MEDIA_ASSERTION_RE.test(line))
    .map((line) => /pid \d+\(([^)]*)\)/i.exec(line)?.[1] ?? '')
    .map((name) => name.replace(/ (helper|networking|web ?content).*$/i, '').trim())
  return [...new Set(names.filter((name) => BROWSER_PROC_RE.test(name)))]
}

/** The processes for which the audio server keeps an output open. */
function audioOutPids(listing: string): number[] {
  return listing
    .split(/^(?=[ \t]*pid \d+\()/m)
    .filter((block) => /com\.apple\.audio\.[^"\n]*context\.preventuseridlesleep/i.test(block))
    .filter((block) => /Resources:\s*audio-out/i.test(block))
    .map((block) => Number(/Created for PID:\s*(\d+)/.exec(block)?.[1]))
    .filter(Number.isFinite)
}

/** Which other apps are making sound, as macOS's power assertions show it. */
export function createAudioAssertions(os: Pick<OperatingSystem, 'name' | 'run'>) {
  let cache: { playing: boolean; at: number } | undefined

  async function readListing(): Promise<string> {
    if (os.name !== 'darwin') return ''
    const run = os.run('/usr/bin/pmset', ['-g', 'assertions'], { timeoutMs: 2000, maxBytes: 1_000_000 })
    return (await run.catch(() => null))?.stdout ?? ''
  }

  return {
    readBrowsersPlaying: async () => browsersPlayingAudio(await readListing()),
    async otherAppPlayingAudio(ownPids: ReadonlySet<number>, { fresh = false } = {}): Promise<boolean> {
      if (!fresh && cache && Date.now() - cache.at < OTHER_APP_TTL_MS) return cache.playing
      const playing = audioOutPids(await readListing()).some((pid) => !ownPids.has(pid))
      cache = { playing, at: Date.now() }
      return playing
    },
  }
}
