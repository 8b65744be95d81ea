/*
 * Decides whether an ask wants background work and turns it into one request. The parser tries the
 * narrow readings first: a named agent, another machine or GitHub, then a goal scoped to a
 * project. Failing those, it cuts off one background marker and parses what is left again, or
 * falls back to a direct request. Each level writes its own ask over the inner one, so the result
 * carries the user's full wording.
 */
import { crewAskOf } from '../../../../shared/asks/crew-ask.ts'
import { stripLeadFiller } from '../../../../shared/asks/lead-ins.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { directRequest, reportRequest } from './direct-requests.ts'
import { GITHUB_SEARCH, machineOrGithubAsk } from './machines.ts'
import {
  BACKGROUND_PREFIX_RE,
  BACKGROUND_SCOPED_RE,
  BACKGROUND_SUFFIX_RE,
  backgroundMarkerSplit,
  DELEGATION_LEAD_RE,
  IN_BACKGROUND,
  POLITE_RE,
} from './marker.ts'
import type { BackgroundProjectRequest, BackgroundTrigger } from './request.ts'

const AGENT_RE = phrase`^(?:run|use|start|launch)\s+(codex|claude code)(?=[\s:]|$)(\s+${IN_BACKGROUND})?([\s\S]*)$`
/** Groups: the agent and the goal. "Tell Codex to stop" is about one that runs. */
const HAVE_AGENT_RE = phrase`
  ^(?:have|get|let|ask|tell) (codex|claude code|claude) (?!(?:to )?(?:stop|pause|wait|cancel|continue|keep|resume)\b)(?:to )?([\s\S]+)$`
/**
 * The target ends at the first ": " or " to ", so "in my app to fix the build" gives "my app" and
 * "fix the build". A colon with no space after it, as in "C:\work", does not split.
 */
const TARGET_AND_GOAL_RE = /^(?:for|in|on|at)\s+(\S.{0,300}?)(?::\s|\sto\s)([\s\S]+)$/i
/** An ask may repeat its marker, but not without end. */
const MAX_MARKERS = 3

function targetAndGoal(rest: string): Pick<BackgroundProjectRequest, 'target' | 'goal'> | null {
  if (!rest) return { target: '' }
  const both = TARGET_AND_GOAL_RE.exec(rest)
  if (both) return { target: both[1]!.trim(), goal: both[2]!.trim() }
  const target = /^(?:for|in|on|at)\s+(\S.*)$/i.exec(rest)?.[1]
  if (target) return { target: target.replace(/[.!?]$/, '') }
  const goal = /^(?:to\s|:)([\s\S]+)$/i.exec(rest)?.[1]
  return goal ? { target: '', goal: goal.trim() } : null
}

/** Reads an ask to run Codex or Claude Code in the background. */
function parseConfiguredBackgroundAsk(ask: string): BackgroundProjectRequest | null {
  const said = ask.trim().replace(POLITE_RE, '')
  const text = (BACKGROUND_PREFIX_RE.exec(said)?.[1] ?? said).replace(BACKGROUND_SUFFIX_RE, '')
  // Politeness is already gone from both strings, so only a removed marker can make them differ.
  const isMarked = text !== said
  const [, agent, inBackground, rest = ''] = AGENT_RE.exec(text) ?? []
  // Without a marker, "ask Claude to review this" is not taken for a background task.
  const [, worker, goal = ''] = (isMarked && HAVE_AGENT_RE.exec(text)) || []
  const work = worker
    ? { target: '', goal: goal.trim() }
    : agent && (inBackground || isMarked) && targetAndGoal(rest.trim())
  if (!work) return null
  const provider = /^codex$/i.test(worker ?? agent!) ? 'codex' : 'claude'
  return { kind: 'agent-task', ...work, provider, ask }
}

function parse(ask: string, markers: number): BackgroundProjectRequest | null {
  const special = parseConfiguredBackgroundAsk(ask) ?? machineOrGithubAsk(ask)
  if (special) return special

  const [, target, scopedGoal] = BACKGROUND_SCOPED_RE.exec(stripLeadFiller(ask).trim()) ?? []
  if (target) {
    // The scoped match has used up the marker, and the agent parser needs one, so one is put in
    // front. The real target and ask are then spread last to replace the made-up ones.
    const forAgent = parseConfiguredBackgroundAsk(`in the background, ${scopedGoal}`)
    return { ...(forAgent ?? { kind: 'agent-task', goal: scopedGoal }), target, ask }
  }

  // Counting starts at 0, so three markers at most are cut; the fourth level goes straight to the
  // direct request.
  const goal = markers < MAX_MARKERS ? backgroundMarkerSplit(ask)?.goal : undefined
  if (!goal) return directRequest(ask)
  const inner = reportRequest(goal) ?? parse(goal, markers + 1) ?? { kind: 'agent-task', target: '' }
  // An inner request's own goal comes first: that of a GitHub search carries the instruction to only read.
  return { goal, ...inner, ask }
}

/** Turns an ask into a request for background work, or returns null when it is none. */
export const parseBackgroundProjectAsk = (ask: string): BackgroundProjectRequest | null => parse(ask, 0)

export const isBackgroundProjectAsk = (ask: string): boolean => parseBackgroundProjectAsk(ask) !== null

/**
 * Never answers "none": an ask that matches nothing here counts as 'repo_request', so check first
 * that it is a background ask.
 */
export function backgroundTriggerOf(ask: string): BackgroundTrigger {
  if (crewAskOf(ask)) return 'crew'
  if (parseConfiguredBackgroundAsk(ask)) return 'cli'
  if (machineOrGithubAsk(ask)) return GITHUB_SEARCH.test(ask) ? 'github_search' : 'remote_machine'
  const text = stripLeadFiller(ask).trim()
  if (DELEGATION_LEAD_RE.test(text)) return 'handoff_phrase'
  return BACKGROUND_SCOPED_RE.test(text) || BACKGROUND_PREFIX_RE.test(text) || backgroundMarkerSplit(text)
    ? 'explicit'
    : 'repo_request'
}
