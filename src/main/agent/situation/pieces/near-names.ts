import type { Situation } from '../../../../shared/loop/situation.ts'
import { type KnownName, nearNames } from '../../names/near-names.ts'

/** Every span is compared with every name, so a long ask is read only this far. */
const SAID_MAX = 300

/** "What is" sounds like the start of several names. */
const QUESTION_WORDS =
  /^(?:what|who|when|where|why|how|that|there|this|it)(?: (?:is|are|was|were|has|does|do))?$/i

interface Known extends Pick<Situation, 'windows' | 'tabs' | 'sessions' | 'places'> {
  running: readonly string[]
  installed: readonly string[]
}

/** The apps, projects and places that words of the ask sound like. A word that is on the screen was not misheard. */
export function nearNameRows(
  said: string,
  { running, installed, places = [], sessions, windows, tabs }: Known,
): Situation['near_names'] {
  const named = (names: readonly string[], kind: string, weight: number): KnownName[] =>
    names.map((name) => ({ id: `${kind}:${name}`, name, kind, weight }))
  const names = [
    ...named(running, 'app', 1),
    ...named(
      installed.map((name) => name.replace(/\.app$/i, '')),
      'app',
      0.3,
    ),
    ...named(
      sessions.flatMap(({ project }) => project ?? []),
      'project',
      1,
    ),
    ...named(
      places.map(({ name }) => name),
      'site',
      0.6,
    ),
  ]
  const known = [...windows, ...tabs].map(({ title }) => title)
  return nearNames(said.slice(0, SAID_MAX), names, { known })
    .filter(({ heard }) => !QUESTION_WORDS.test(heard))
    .map(({ heard, candidates }) => ({
      heard,
      candidates: candidates.map(({ name, kind }) => ({ name, kind })),
    }))
}
