const HOW_QUESTION_RE =
  /^(?:please\s+)?(?:how\b|(?:show|tell|teach)\s+me\s+how\b|explain\b|what\s+(?:is|does)\b)/i
const NOT_TO_RUN_RE = /\b(?:draft|unsent|unsubmitted|do not run|don['’]t run|without running)\b/i

const PROJECT_JOB_RES = [
  { job: 'test', re: /\b(?:re-?)?run\s+(?:\S+\s+){0,3}tests?\b/i },
  { job: 'lint', re: /\blint(?:er)?\b/i },
  { job: 'build', re: /\b(?:run\s+(?:the|a)\s+build|(?:re)?build\s+(?:\S+\s+){1,2}(?:project|repo))\b/i },
  { job: 'serve', re: /\b(?:(?:re)?start|run)\s+(?:\S+\s+){0,2}dev(?:elopment)?\s+server\b/i },
  { job: 'install', re: /\binstall\s+(?:\S+\s+){0,2}dependencies\b/i },
]
/** The first capture of each is the project's name. */
const DELEGATE_RE = /\b(?:ask|tell|have|get)\s+(?:the\s+)?([\w.-]+)\s+(?:project\s+)?(?:agent|session)\b/i
const PROJECT_REF_RE = /\b([\w.-]+)\s+(?:project|repo(?:sitory)?)\b/i
const GENERIC_NAME = /^(?:this|that|the|my|our|same|current|whole|new)$/i

export interface ProjectCommand {
  job: string
  /** Empty when the ask names none. */
  project: string
  /** The ask hands the job to someone else. */
  delegated: boolean
}

/** Reads a job such as "run the tests in the shop project" out of an ask. */
export function projectCommandOf(given: string): ProjectCommand | null {
  const ask = given.trim()
  if (HOW_QUESTION_RE.test(ask) || NOT_TO_RUN_RE.test(ask)) return null
  const job = PROJECT_JOB_RES.find(({ re }) => re.test(ask))?.job
  if (!job) return null
  const delegation = DELEGATE_RE.exec(ask)
  const name = (delegation ?? PROJECT_REF_RE.exec(ask))?.[1] ?? ''
  const project = GENERIC_NAME.test(name) ? '' : name
  return { job, project, delegated: delegation !== null && project !== '' }
}
