import { normalizeSpeechKey } from '../../../../../shared/speech/delivery/speech-key.ts'

/** The examples and phrases of the beat styles, as speech keys. */
const PARROTABLE_BEATS = new Set(['on it highlighting that tab', 'two warm words agreeing to go and look'])

/** Only names that are not everyday words. */
const BEAT_APP_NAMES =
  'safari,chrome,firefox,slack,spotify,gmail,youtube,figma,discord,whatsapp,xcode,vs code,github,finder,powerpoint,photoshop'.split(
    ',',
  )

/** Whether a narration beat repeats its own instructions, or names an app that nobody mentioned. */
export function isParrotedBeat(
  transcript: string,
  context: string,
  runningApps: readonly string[] = [],
): boolean {
  const said = normalizeSpeechKey(transcript)
  if (PARROTABLE_BEATS.has(said)) return true
  const known = normalizeSpeechKey([context, ...runningApps].join(' '))
  const names = (text: string, app: string) => ` ${text} `.includes(` ${app} `)
  return BEAT_APP_NAMES.some((app) => names(said, app) && !names(known, app))
}
