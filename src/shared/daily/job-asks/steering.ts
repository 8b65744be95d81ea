import { stripLeadFiller, stripRequestWords } from '../../asks/lead-ins.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import { ROUTINE_PRESETS, type RoutinePreset } from '../routine-presets.ts'
import type { JobCommand, JobRefKind } from '../scheduled-job.ts'

const JOB = phrase`(?:(?:scheduled|recurring|repeating|automatic) )?(?:jobs?|routines?|automations?)|scheduled tasks?`
export const ONE_JOB = phrase`(?:(?:scheduled|recurring) )?(?:job|routine|automation)|scheduled task`
const NAMES_JOB_RE = phrase`\b(?:${JOB})\b`

/** Whether the words name a job as such. "Pause it" may be about anything. */
export const namesJob = (text: string): boolean => NAMES_JOB_RE.test(text)

/** "What's my job?" asks for a profession. */
const LIST = [
  phrase`^(?!what(?:'s| is) my job$)(?:(?:what|which) (?:are|is)|what's|list|show(?: me)?|see|check|read(?: me)?)(?: all)?(?: of)? my ${JOB}$`,
  phrase`^(?:list|show(?: me)?) (?:all )?(?:the |my )?(?:scheduled|recurring) (?:jobs|tasks)$`,
  phrase`^(?:what|which|how many|any) ${JOB} (?:do I have|have I (?:got|set up)|are (?:scheduled|set up|on))(?: now| right now)?$`,
  phrase`^(?:do I have|have I got) any ${JOB}$`,
  phrase`^(?:what have I|what did I|what do I have) scheduled(?: with you)?$`,
]

const VERBS: Record<string, JobRefKind> = {
  pause: 'pause',
  stop: 'pause',
  suspend: 'pause',
  'turn off': 'pause',
  'switch off': 'pause',
  disable: 'pause',
  resume: 'resume',
  unpause: 'resume',
  restart: 'resume',
  'turn on': 'resume',
  'turn back on': 'resume',
  'switch on': 'resume',
  'switch back on': 'resume',
  're-enable': 'resume',
  reenable: 'resume',
  enable: 'resume',
  keep: 'confirm',
  run: 'run',
  delete: 'delete',
  remove: 'delete',
  cancel: 'delete',
  drop: 'delete',
  scrap: 'delete',
  'get rid of': 'delete',
}

const verbKind = (verb: string): JobRefKind => VERBS[verb.toLowerCase()]!

const VERB = phrase`(?<verb>${Object.keys(VERBS)})`
const NOW = phrase`(?: (?:now|right now|again|for now|once|please))*`
/** A verb alone is not enough: "run the tests" is no command to a job that runs the tests every night. */
const ABOUT_JOB = [
  phrase`^${VERB} (?:(?:doing|running) )?(?<ref>it|this|that|this one|that one)${NOW}$`,
  phrase`^${VERB} (?<ref>(?!all\b|both\b|every\b).{0,100}?\b${ONE_JOB})${NOW}$`,
  phrase`^${VERB} (?<ref>(?:the|my|that) ${ONE_JOB} (?:that|which|for|about|called|named) .{2,100})$`,
  // Right after the jobs were spoken of.
  phrase`^${VERB} (?<ref>(?:the|that) (?:(?!one\b).{1,60}? one|one (?:at|on|for|about|that) .{1,60}?))${NOW}$`,
]
const WAY = / off| on| back on/
/** "Turn the mail job back on" */
const PARTED = phrase`^(?<verb>turn|switch) (?<ref>it|that|.{0,100}?\b${ONE_JOB})(?<way>${WAY})${NOW}$`
const APPLY = phrase`^(?:(?:yes|yeah|yep|sure|go ahead(?: and)?)[, ]*)?do (?:the|that) (?:rename|move)(?: (?:for|of) (?<ref>.{2,100}))?${NOW}$`
const AGREED = phrase`^(?:yes|yeah|yep|sure|great|good|perfect|nice|looks good)[,.! ]+(?:please )?(?=keep )`

/** What a deletion also takes: "delete the mail job and its results". */
const WITH_RESULTS = phrase`,? (?:and|with|including) (?:(?:all )?(?:of )?(?:its|the) (?:results|reports)|(?:everything|all|what)(?: that)? it(?:'s| has)? found)$`

/** "End-of-day wrap" is also said as "end of day wrap". */
const TITLES = ROUTINE_PRESETS.flatMap((preset): [RegExp, RoutinePreset][] => {
  const title = phrase`(?:the |my )?${[preset.title.replace(/ \(.*/, '').replaceAll('-', '[- ]')]}`
  return [
    [phrase`^${VERB} ${title}${NOW}$`, preset],
    [phrase`^(?<verb>turn|switch) ${title}(?<way>${WAY})${NOW}$`, preset],
  ]
})

/** Reads a command about a ready-made routine by its title, such as "stop the morning brief". */
export function routineSteering(
  ask: string,
): { kind: JobRefKind; preset: RoutinePreset; withResults?: true } | null {
  const said = stripRequestWords(stripLeadFiller(ask))
  const text = said.replace(WITH_RESULTS, '')
  for (const [pattern, preset] of TITLES) {
    const { verb, way = '' } = pattern.exec(text)?.groups ?? {}
    const kind = verb && verbKind(`${verb}${way}`)
    if (kind && text === said) return { kind, preset }
    if (kind === 'delete') return { kind, preset, withResults: true }
  }
  return null
}

/** Reads a command about the jobs that there are, such as "pause the mail job". */
export function steering(said: string): JobCommand | null {
  if (LIST.some((pattern) => pattern.test(said))) return { kind: 'list' }
  const apply = APPLY.exec(said)
  if (apply) return { kind: 'apply', ref: apply.groups!.ref ?? '' }
  const bare = said.replace(WITH_RESULTS, '')
  if (bare !== said) {
    const deletion = steering(bare)
    return deletion?.kind === 'delete' ? { ...deletion, withResults: true } : null
  }
  const text = said.replace(AGREED, '')
  const parted = PARTED.exec(text)?.groups
  if (parted) return { kind: verbKind(`${parted.verb}${parted.way}`), ref: parted.ref! }
  for (const pattern of ABOUT_JOB) {
    const groups = pattern.exec(text)?.groups
    if (groups) return { kind: verbKind(groups.verb!), ref: groups.ref! }
  }
  return null
}
