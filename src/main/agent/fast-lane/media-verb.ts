/*
 * Runs one music verb and reports it as a finished one-step plan with its checks. runMediaVerb
 * first needs the player's own confirmation; outcomeOf then picks the line to speak, and for play
 * and now_playing may also consult the audio output. Failures come back as a failed step,
 * including a rejected player call, so a caller reads the result's state.
 */
import { type WirePlan, wirePlan, wireStep } from '../../../shared/loop/plan/wire-plan.ts'
import type { StepCheck, StepResult } from '../../../shared/loop/steps.ts'

const AUDIO_WAIT_MS = 1500
const AUDIO_POLL_MS = 250

/** A step that the fast lane ran by itself. */
export interface LaneRun {
  plan: WirePlan
  result: StepResult
  say?: string
}

export interface MediaResult {
  ok: boolean
  verified: boolean
  /** Fields separated by tabs. */
  out?: string
  error?: string
  /** The line to speak, from a verb that words its own. */
  say?: string
}

export interface MediaVerbDeps {
  now(): number
  sleep(ms: number): Promise<unknown>
  runMedia(verb: string, app: string, signal: AbortSignal): Promise<MediaResult>
  /** Null when the audio output cannot be read. */
  audioPlaying?(): Promise<boolean | null>
}

/**
 * Holds either a line to say or an error, which decides between a verified and a failed step at
 * the end.
 */
type Outcome = { audio?: StepCheck } & ({ say: string } | { error: string })

const titled = (track: string, artist?: string) => `"${track}"${artist ? ` by ${artist}` : ''}`

function audioCheck(pass: boolean, heard: boolean | null, ifHeard: string): StepCheck {
  // Null means that the output could not be read, which is kept apart from silence.
  const observed = heard === null ? 'unread' : heard ? ifHeard : 'silent'
  return { kind: 'task_state', target: 'audio-out', value: '', owner: 'tool', pass, observed }
}

async function nowPlaying(
  { audioPlaying }: MediaVerbDeps,
  app: string,
  [state, track, artist]: string[],
): Promise<Outcome> {
  // The player's output is read as state, track and artist here, whereas the skip verbs give track
  // and artist without a state.
  if (!track) return { error: 'nothing_playing' }
  if (state !== 'paused')
    return { say: artist ? `${titled(track, artist)}.` : `${titled(track)} is playing on ${app}.` }
  // There are three kinds of answer: undefined without a reader, null when reading failed, and
  // otherwise whether sound was heard.
  const heard = await audioPlaying?.().catch(() => null)
  // For a paused player, silence is the pass. An unread output passes too, so only sound that is
  // really heard turns the answer into an error.
  const audio = heard === undefined ? undefined : audioCheck(!heard, heard, 'other_playing')
  return heard
    ? { audio, error: 'other_audio_playing' }
    : { audio, say: `${app} is paused on ${titled(track, artist)}.` }
}

async function playing(
  { audioPlaying, sleep }: MediaVerbDeps,
  app: string,
  signal: AbortSignal,
): Promise<Outcome> {
  const say = `Playing in ${app}.`
  if (!audioPlaying) return { say }
  // Sound may start a little after the player says that it plays. The output is read at 0, 250 and
  // so on up to 1500 ms of sleep, so seven times at most. The time that the reads take is not
  // counted.
  for (let waitedMs = 0; ; waitedMs += AUDIO_POLL_MS) {
    const heard = await audioPlaying().catch(() => null)
    // Stricter than for a paused player: an unread output does not pass, and ends as not_verified
    // if it stays so.
    const audio = audioCheck(heard === true, heard, 'playing')
    if (heard) return { audio, say }
    // Tested after a read, so an abort still gets one last look at the output and ends without
    // another sleep.
    if (waitedMs >= AUDIO_WAIT_MS || signal.aborted) return { audio, error: 'not_verified' }
    await sleep(AUDIO_POLL_MS)
  }
}

async function outcomeOf(
  deps: MediaVerbDeps,
  verb: string,
  app: string,
  out: string,
  signal: AbortSignal,
): Promise<Outcome> {
  const fields = out.split('\t').map((field) => field.trim())
  if (verb === 'now_playing') return nowPlaying(deps, app, fields)
  if (verb === 'play') return playing(deps, app, signal)
  if (verb !== 'next_track' && verb !== 'previous_track') return { say: `Paused ${app}.` }
  const [track, artist] = fields
  const isNext = verb === 'next_track'
  if (track) return { say: `${isNext ? 'Skipped to' : 'Back to'} ${titled(track, artist)}.` }
  return { say: `${isNext ? 'Skipped to the next' : 'Went back to the previous'} track in ${app}.` }
}

/** Runs a verb in a music player, and checks it against the player and the audio output. */
export async function runMediaVerb(
  deps: MediaVerbDeps,
  verb: string,
  app: string,
  signal: AbortSignal,
): Promise<LaneRun> {
  const startedAt = deps.now()
  // A rejected call becomes an ordinary failed result, so the plan and the timing are still
  // reported.
  const {
    ok,
    verified,
    error,
    out = '',
    say,
  } = await deps
    .runMedia(verb, app, signal)
    .catch((): MediaResult => ({ ok: false, verified: false, error: 'script-failed' }))
  const pass = ok && verified
  const readback: StepCheck = {
    kind: 'service_readback',
    target: app,
    value: '',
    owner: 'tool',
    pass,
    observed: error ?? (verified ? verb : 'no'),
  }
  // A line from the verb itself is used as it is and skips the audio check. An unconfirmed verb
  // never reaches outcomeOf.
  const outcome: Outcome = pass
    ? say
      ? { say }
      : await outcomeOf(deps, verb, app, out, signal)
    : { error: error ?? 'not_verified' }
  const plan = wirePlan({
    reading: `${verb} ${app}`,
    steps: [wireStep({ id: 's1', tool: 'run', target: app, action: `media.${verb}` })],
  })
  // The readback can pass while the step fails, for example when the player reports playing but no
  // sound is heard.
  const step = {
    id: 's1',
    tool: 'run',
    ms: deps.now() - startedAt,
    checks: outcome.audio ? [readback, outcome.audio] : [readback],
  }
  return 'say' in outcome
    ? { plan, result: { ...step, state: 'verified', out: outcome.say }, say: outcome.say }
    : { plan, result: { ...step, state: 'failed', error: outcome.error } }
}
