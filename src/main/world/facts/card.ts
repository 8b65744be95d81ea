import { SYSTEM_LABELS, type SystemName } from '../../../platform/operating-system.ts'
import { mergeById } from '../../../shared/ranking/facts.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { readableAliases } from './aliases.ts'
import type { WorldFact } from './fact.ts'
import { weightOfUse } from './names.ts'

const LINE_MAX = 200

/** Page titles and descriptions are left out: strangers write them, and the card is in every prompt. */
const SECTIONS: { kinds: string[]; attrs: string[]; max: number }[] = [
  { kinds: ['self'], attrs: ['name', 'email'], max: 1 },
  { kinds: ['default'], attrs: ['app', 'name'], max: 3 },
  { kinds: ['account'], attrs: ['name', 'login', 'account', 'access', 'signed_out'], max: 8 },
  { kinds: ['workspace'], attrs: ['service', 'name', 'aliases'], max: 6 },
  { kinds: ['repo', 'project'], attrs: ['name', 'aliases', 'path', 'site'], max: 10 },
  { kinds: ['link'], attrs: ['name', 'aliases'], max: 8 },
]

export interface Machine {
  home: string
  appVersion: string
  platform: SystemName
}

/**
 * The planner's summary of the user, with each fact's id in square brackets. It is part of the cached prompt,
 * so it has no counts or times, and a section's lines are in the order of their ids.
 */
export function userCard(all: readonly WorldFact[], { home, appVersion, platform }: Machine, now: number) {
  const facts = mergeById(all)
  const lines = SECTIONS.flatMap(({ kinds, attrs, max }) =>
    facts
      .filter((fact) => kinds.includes(fact.kind) && attrs.some((key) => fact.attrs[key]))
      .sort((a, b) => weightOfUse(b, now) - weightOfUse(a, now))
      .slice(0, max)
      .map((fact) => {
        const details = attrs.flatMap((key) => (fact.attrs[key] ? `${key}=${fact.attrs[key]}` : []))
        return `[${oneLine(fact.id)}] ${oneLine(readableAliases(details.join(', ')), LINE_MAX)}`
      })
      .sort(),
  )
  return [`Jarn ${appVersion} on ${SYSTEM_LABELS[platform]}, home folder ${home}`, ...lines].join('\n')
}
