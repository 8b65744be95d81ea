import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'

const DOTS = '••••'
const MIN_SHOWN = 10

/** The only form of a pasted key that a page sees. Of a key with several values it shows the one that names the key. */
export function keyMask(pasted: string): string {
  const values = asObject(parseJson(pasted))
  const named = textOr(values?.keyId, '') || textOr(values?.key, '')
  const key = (named || pasted).trim()
  return key.length >= MIN_SHOWN ? `${DOTS} ${key.slice(-4)}` : DOTS
}
