import { KNOWN_SITE_URLS, WEB_TOOL_URLS } from '../../../../shared/asks/mentions/sites.ts'
import type { LoopPlace } from '../../../../shared/loop/request.ts'
import { rankScores } from '../../../../shared/ranking/bm25.ts'

const PUBLIC_URLS: ReadonlySet<string> = new Set([
  ...Object.values(KNOWN_SITE_URLS),
  ...Object.values(WEB_TOOL_URLS),
])

const isPublic = ({ from, url }: LoopPlace) => (from === 'site' || from === 'tool') && PUBLIC_URLS.has(url)

/** The user's own places, and the public sites that the ask names. A model knows the others. */
export function placesForModel(said: string, places: readonly LoopPlace[] = []): LoopPlace[] {
  const scores = rankScores(said, places, ({ name }) => name)
  return places.filter((place, index) => !isPublic(place) || scores[index]! > 0)
}
