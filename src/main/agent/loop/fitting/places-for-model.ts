import { KNOWN_SITE_URLS, WEB_TOOL_URLS } from '../../../../shared/asks/mentions/sites.ts'
import type { LoopPlace } from '../../../../shared/loop/request.ts'
import { singularStem, wordsOf } from '../../../../shared/ranking/words.ts'

const PUBLIC_URLS: ReadonlySet<string> = new Set([
  ...Object.values(KNOWN_SITE_URLS),
  ...Object.values(WEB_TOOL_URLS),
])

const isPublic = ({ from, url }: LoopPlace) => (from === 'site' || from === 'tool') && PUBLIC_URLS.has(url)

/** People say "my docs" for Google Docs. */
const spokenName = (name: string) => name.replace(/^google (?=.)/, '')

/** The user's own places, and the public sites that the ask names. A model knows the others. */
export function placesForModel(said: string, places: readonly LoopPlace[] = []): LoopPlace[] {
  const words = new Set(wordsOf(said).flatMap((word) => [word, singularStem(word) ?? word]))
  const isNamed = ({ name }: LoopPlace) => wordsOf(spokenName(name)).every((word) => words.has(word))
  return places.filter((place) => !isPublic(place) || isNamed(place))
}
