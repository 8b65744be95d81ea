/*
 * Words a project's roadmap for the profile. `projectLine` gives a full line within a length
 * limit, and `staleEntry` a short phrase on stage and age alone. Both take the stage and the age
 * from the same helpers.
 */
import { countOf } from '../../../../shared/util/words.ts'

const PROJECT_LINE_MAX = 260
const PHASES_PER_SIDE = 3

/** What the profile reads of a project's roadmap. */
export interface ProfileProject {
  name: string
  stage: string
  freshness: 'fresh' | 'drifted' | 'stale'
  framework: string
  hosting: string
  summary: string
  liveHost: string
  done: string[]
  missing: string[]
  ageDays: number
  /** Commits since the roadmap was made. */
  ahead: number
}

const STAGE_SENTENCES = new Map([
  ['idea', 'still an idea'],
  ['prototype', 'an early prototype'],
  ['deployed', 'deployed'],
  ['launched', 'launched'],
  ['live', 'live'],
])
/**
 * An unlisted stage reads as "being built".
 */
const stageOf = ({ stage }: ProfileProject) => STAGE_SENTENCES.get(stage) ?? 'being built'

function agoPhrase({ ageDays, ahead }: ProfileProject): string {
  const parts = [ageDays > 0 && countOf(ageDays, 'day'), ahead > 0 && countOf(ahead, 'commit')].filter(
    Boolean,
  )
  // Without a positive count, an age of 0 gives "earlier today" and a negative one "a while back".
  return parts.length > 0 ? `${parts.join(' and ')} ago` : ageDays === 0 ? 'earlier today' : 'a while back'
}

export const staleEntry = (project: ProfileProject): string =>
  `${project.name} was ${stageOf(project)} ${agoPhrase(project)}`

/**
 * The summary is used only when framework and hosting are both empty.
 */
function stackOf({ framework, hosting, summary }: ProfileProject): string {
  if (framework && hosting) return `${framework}, on ${hosting}`
  return framework || (hosting ? `Hosted on ${hosting}` : summary)
}

/** Only a fresh roadmap may say what is done and what is not. */
export function projectLine(project: ProfileProject): string {
  const isFresh = project.freshness === 'fresh'
  const phases = (label: string, titles: string[]) =>
    isFresh && titles.length > 0 && label + titles.slice(0, PHASES_PER_SIDE).join(', ')
  const fragments = [
    stackOf(project),
    project.liveHost && `Live at ${project.liveHost}`,
    phases('Done: ', project.done),
    phases('Not yet: ', project.missing),
  ]
  // The tail is built before the fragments are added, because its length counts towards the limit.
  const tail = isFresh ? '' : ` Assessed ${agoPhrase(project)}, so it may have changed.`
  // This sentence and the tail are kept in any case. A fragment that does not fit is skipped, and
  // a shorter one after it may still be added.
  let line = `${project.name}: ${stageOf(project)}.`
  for (const fragment of fragments)
    if (fragment && `${line} ${fragment}.${tail}`.length <= PROJECT_LINE_MAX) line += ` ${fragment}.`
  return line + tail
}
