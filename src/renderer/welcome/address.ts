import { urlDecoded } from '../../shared/util/url-decoded.ts'

const HOLD_MAX_MS = 10_000

export interface Cue {
  name: string
  /** In seconds of the video. */
  at: number
}

const parameter = (hash: string, name: string) => new RegExp(`[#&]${name}=([^&]*)`).exec(hash)?.[1]

/** The address of the video. Only a file that is served beside the page is played. */
export function srcFromHash(hash: string, page: string): string | null {
  const src = parameter(hash, 'src')
  const url = src ? URL.parse(urlDecoded(src), page) : null
  const { protocol, host } = new URL(page)
  return url?.protocol === protocol && url.host === host ? url.href : null
}

/** The cues in the order of their times. Malformed ones are left out. */
export const cuesFromHash = (hash: string): Cue[] =>
  urlDecoded(parameter(hash, 'cues') ?? '')
    .split(',')
    .flatMap((entry) => {
      const [, at, name] = /^\s*(\d+(?:\.\d+)?)\s*:\s*([a-z-]+)\s*$/.exec(entry) ?? []
      return name ? { name, at: Number(at) } : []
    })
    .sort((a, b) => a.at - b.at)

/** How long the video pauses at each cue. */
export const holdFromHash = (hash: string): number =>
  Math.min(Number(/^\d+$/.exec(parameter(hash, 'hold') ?? '')?.[0] ?? 0), HOLD_MAX_MS)
