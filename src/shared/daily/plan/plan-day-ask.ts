import { askForms } from '../../asks/ask-forms.ts'
import { phrase } from '../../util/phrase-pattern.ts'

const ASK_MAX_CHARS = 160

/** What an ask to plan the day singles out. */
export interface PlanDayFocus {
  /** Pull requests, reviews or merges. */
  prs: boolean
  /** Checks, builds or tests. */
  ci: boolean
  /** Deploys or releases. */
  deploys: boolean
  /** In lower case; empty when the ask names none. */
  project: string
}

export const NO_FOCUS: PlanDayFocus = { prs: false, ci: false, deploys: false, project: '' }

// The patterns below match forms of an ask: lower case, without marks.
const COURTESY = phrase`(?:(?:can|could|would|will) you|please|just|help me(?: to)?|lets|let us|i (?:want|need|would like)(?: you)? to|id like(?: you)? to|time to) `
const DAY = phrase`(?:(?:work ?)?day|today|morning|afternoon|evening)`
const LIST = phrase`(?:tasks?|to ?dos?|work|list|priorities|(?:task|to ?do) list)`
const SOON = phrase`(?:today|first|next|now|this (?:morning|afternoon|evening))`
const PLANS = [
  phrase`
    (?:(?:(?:re ?)?plan|organi[sz]e|structure|map|sort)(?: out)?|lay out|set up) 
    (?:(?:my|the|our|todays) )?(?:(?:rest|remainder) of (?:(?:my|the) )?)?${DAY}`,
  phrase`(?:give|make|write|build|create)(?: me)? (?:a|my|the) plan (?:for|of) (?:(?:my|the) )?${DAY}`,
  phrase`(?:re)?prioriti[sz]e (?:(?:my|the|our|todays) )?(?:open )?(?:${LIST}|${DAY})`,
  phrase`(?:organi[sz]e|sort out) (?:my|our|todays) (?:open )?(?:tasks|to ?dos)`,
  phrase`what (?:should|shall|do) i (?:(?:be )?(?:work(?:ing)?|focus(?:ing)?) on|tackle|prioriti[sz]e|start with)`,
  phrase`what (?:should|shall) i (?:do|get done) (?:first )?(?:today|this (?:morning|afternoon|evening))`,
  phrase`what do i (?:need|have) to (?:do|get done|finish|work on) (?:today|this (?:morning|afternoon|evening))`,
  phrase`tell me what (?:to|i should) (?:work on|focus on|tackle|start with)`,
  phrase`(?:what|which) task (?:should|do) i (?:do|work on|focus on|tackle|start(?: with)?)`,
  phrase`where (?:should|shall|do) i (?:start|begin) (?:today|this (?:morning|afternoon|evening))`,
  phrase`(?:whats|what is|what are|(?:give|tell) me) (?:my|todays|the (?=top|main)) ?(?:top |main )?priorit(?:y|ies)`,
  phrase`(?:whats|what is) (?:my|the) (?:game )?plan (?:for )?(?:today|the day|this (?:morning|afternoon))`,
  phrase`(?:whats|what is) (?:the |my )?most (?:important|urgent)(?: (?:thing|task))?(?: for me)?(?: (?:to|i should) (?:do|work on))? today`,
  phrase`what (?:matters most|needs my attention) (?:today|this (?:morning|afternoon))`,
  phrase`(?:walk|talk) me through (?:my day|today)`,
  phrase`(?:whats|what is) on my plate`,
  phrase`todays plan`,
  phrase`(?:re)?prioriti[sz]e$`,
]
const TAIL = phrase`(?: (?:for (?:me|today|the day)|${SOON}|right now|again|please|thanks|thank you))*`
const PLAN = phrase`^${COURTESY}*(?:${PLANS.map(({ source }) => source)})${TAIL}`
const ASK_RE = phrase`${PLAN}$`

/** An ask to prioritize other things than tasks names them in place of a list: "prioritize my pull requests". */
const OTHER_LIST = phrase`^${COURTESY}*(?:re)?prioriti[sz]e (?=(?:my|our) )`
const QUALIFIER_START = phrase`^(?:around|with|for|on|in|about|by|given|based on|considering|so (?:that )?i|starting with|to|my|the|our) `

const WORK_RE = phrase`
  \b(?:prs?|pull requests?|reviews?|merg(?:e|es|ing)|ci|checks?|builds?|tests?|failing|deploy\w*|releases?|ship(?:ping)?|launch|
  staging|prod|production|repos?|repositor(?:y|ies)|projects?|code(?:base)?|branch(?:es)?|commits?|bugs?|issues?|tickets?|tasks?|
  meetings?|calendar|deadlines?|goals?|work|apps?|sites?|features?)\b`
/** What the plan knows nothing of: places, other days, and what the user points at. */
const WORLD_RE = phrase`
  \b(?:weather|trips?|travel\w*|vacation|holidays?|sightseeing|visit\w*|restaurants?|dinner|lunch|flights?|hotels?|party|wedding|gym|
  workouts?|diet|meals?|shopping|groceries|kids?|tomorrow|next|week|month|(?:mon|tues|wednes|thurs|fri|satur|sun)days?|
  this|(?<!^so )that|these|those|here|game)\b`

/** A project's name with a hyphen, a dot or a slash in it, such as "shop-api", after the word that leads to it. */
const SLUG_RE =
  /(?<=^|\s)(?:on|in|for|about|with|around|of)\s+(?:the\s+)?([a-z\d]\w*(?:[-./]\w+)+)(?=$|[\s,.!?])/
const NAMED_RE =
  /\b(?:on|in|for|about|with|around|of) (?:(?:the|my) )?(?!(?:the|my|our|a) )([a-z\d]+) (?:project|repo|app|site|codebase)\b/

/** What the form says the plan is about; empty when it says nothing of it. */
function qualifierOf(form: string): string {
  const rest = PLAN.test(form) ? form.replace(PLAN, '').trim() : form.replace(OTHER_LIST, '')
  return rest !== form && QUALIFIER_START.test(rest) ? rest : ''
}

/** Whether the user asks for a plan of their day, or what to work on. */
export function isPlanDayAsk(ask: string): boolean {
  const forms = askForms(ask)
  if (!forms[0] || forms[0].length > ASK_MAX_CHARS) return false
  if (forms.some((form) => ASK_RE.test(form))) return true
  const namesProject = SLUG_RE.test(ask.toLowerCase())
  return forms
    .map(qualifierOf)
    .some((about) => about && !WORLD_RE.test(about) && (namesProject || WORK_RE.test(about)))
}

export function planDayFocus(ask: string): PlanDayFocus {
  const about = askForms(ask).map(qualifierOf).find(Boolean)
  if (!about) return NO_FOCUS
  const speaksOf = (words: RegExp) => words.test(about)
  return {
    prs: speaksOf(/\b(?:prs?|pull requests?|reviews?|merg(?:es?|ing))\b/),
    ci: speaksOf(/\b(?:ci|checks?|builds?|tests?|failing|red)\b/),
    deploys: speaksOf(
      /\b(?:deploy(?:s|ments?|ing)?|releases?|ship(?:ping)?|launch|staging|production|prod|pushes)\b/,
    ),
    project: SLUG_RE.exec(ask.toLowerCase())?.[1] ?? NAMED_RE.exec(about)?.[1] ?? '',
  }
}
