/*
 * Tries to settle an ask without a planned turn, in two independent ways. `instant` works from the
 * wording and looks in turn for a media verb, a web search, a Spotify request and a name to open;
 * `judge` sends a list of options to `deps.judge` and acts on its pick. Both run inside
 * `deciding`, which turns away future schedules and turns an error into an empty result. The
 * outcome is a plan or an action not yet started, and the `note` is filled along the way.
 */
import { stripRequestWords } from '../../../shared/asks/lead-ins.ts'
import type { WirePlan } from '../../../shared/loop/plan/wire-plan.ts'
import type { Situation } from '../../../shared/loop/situation.ts'
import { hasFutureScheduleCue } from '../loop/plan/future-schedule.ts'
import { type InstantInputs, runningAppNames } from './instant/candidates.ts'
import { parseMediaVerb, parseSpotifyPlay } from './instant/media-asks.ts'
import { mediaPickBlockedByContext } from './instant/media-context.ts'
import { nameScore } from './instant/name-score.ts'
import { instantPick, instantPlan } from './instant/pick.ts'
import { askWords } from './instant/words.ts'
import { type LaneOption, laneOptions, type MediaVerbs } from './judge/options.ts'
import { type LaneVerdict, lanePick, safeJudgeThrownDetail } from './judge/verdicts.ts'
import { type LaneRun, type MediaResult, type MediaVerbDeps, runMediaVerb } from './media-verb.ts'
import { focusPlan } from './plans.ts'
import { instantWebPlan, type WebSearchDeps } from './web/search-plan.ts'

interface JudgeQuestion {
  ask: string
  frontApp: string
  /**
   * Only the id and the text go out. The act behind an option stays here and is found again
   * through `lanePick`.
   */
  options: Pick<LaneOption, 'id' | 'text'>[]
}

interface JudgeReply {
  status: string
  /** A pick counts only in the mode "live". */
  mode: string
  /**
   * When this is absent, `judge` measures the time itself, including the building of the options.
   */
  ms?: number
  detail?: string
  answers: { lane_action?: LaneVerdict }
}

/**
 * The optional members switch parts off: without `media` no media verb is read from the wording,
 * without `runMedia` a media pick yields no action, and without `playSpotify` a Spotify request
 * goes on to the name match.
 */
export interface FastLaneDeps extends Omit<MediaVerbDeps, 'runMedia'>, WebSearchDeps {
  instantInputs(): Promise<Omit<InstantInputs, 'sit'>>
  judge(question: JudgeQuestion, options: { askId: string; signal: AbortSignal }): Promise<JudgeReply>
  media?: MediaVerbs
  runMedia?: MediaVerbDeps['runMedia']
  /**
   * Read afresh: the Situation's list may be some seconds old, or missing when its read was slow. Empty when this read
   * was too slow.
   */
  runningApps?(): Promise<string[]>
  /** Which of these running players is playing. */
  playingPlayer?(apps: readonly string[]): Promise<string | undefined>
  playSpotify?(query: string, signal: AbortSignal): Promise<MediaResult>
}

/** Diagnostics. No member quotes the ask or the screen. */
export interface LaneNote {
  why?: string
  options?: number
  judge_status?: string
  judge_mode?: string
  judge_ms?: number
  judge_detail?: string
  judge_p?: number
  judge_pick?: string
}

/** A plan for the loop to run, a media verb to call, or neither when the planner must take the ask. */
interface Taken {
  plan?: WirePlan
  /**
   * Nothing is played or paused until this is called, with a signal separate from the one used
   * while deciding.
   */
  act?(signal: AbortSignal): Promise<LaneRun>
}

export interface LaneDecision extends Taken {
  decider: 'none' | 'instant' | 'judge'
  ms: number
  note: LaneNote
}

/** "Play Queen, no, Abba on Spotify" would be searched as a whole. */
const TAKES_BACK_RE = /[,.…-] *(?:no|not|wait|sorry|actually|i mean)\b/i

export type FastLane = ReturnType<typeof createFastLane>

/** Decides the asks that need no planned turn. No decider rejects. */
export function createFastLane(deps: FastLaneDeps) {
  const { now, media, runMedia, playSpotify } = deps

  // Only a block by the context is written to the note. A missing `runMedia` gives the same empty
  // result without a reason.
  function mediaAct(situation: Situation, verb: string, app: string, note: LaneNote, prefix = ''): Taken {
    const blocked = mediaPickBlockedByContext(situation.ask.said, situation, app, verb)
    if (blocked) note.why = prefix + blocked
    return runMedia && !blocked
      ? { act: (signal) => runMediaVerb({ ...deps, runMedia }, verb, app, signal) }
      : {}
  }

  async function instant(situation: Situation, note: LaneNote): Promise<Taken> {
    const { said } = situation.ask
    const words = askWords(stripRequestWords(said))
    const asked = media && parseMediaVerb(words)
    // A recognised media verb is settled in this block: if no player fits, the ask is not tried as
    // a search or a name.
    if (asked) {
      const isMeant = (app: string) =>
        media(app) && (asked.player.length === 0 || nameScore(asked.player, app) > 0)
      const running = (await deps.runningApps?.()) ?? []
      const players = (running.length > 0 ? running : runningAppNames(situation)).filter(isMeant)
      // A player that only runs is not the source of the sound when a browser plays the music.
      const meansWhatPlays = asked.player.length === 0 && !['play', 'now_playing'].includes(asked.verb)
      // "pause" without a player means whatever is playing, so even a single running player is
      // checked, while "play" takes a single one unasked. If several fit and `playingPlayer` is
      // missing, nothing is taken.
      const player = players.length > 1 || meansWhatPlays ? await deps.playingPlayer?.(players) : players[0]
      return player ? mediaAct(situation, asked.verb, player, note) : {}
    }
    const search = await instantWebPlan(situation, deps)
    if (search) return { plan: search }
    // Read only now, so media verbs and web searches do not wait for it.
    const inputs = { ...(await deps.instantInputs()), sit: situation }
    const music = TAKES_BACK_RE.test(said) ? null : parseSpotifyPlay(words)
    if (music && playSpotify && [...runningAppNames(situation), ...inputs.installed].includes('Spotify')) {
      // Takes the place of `runMedia`, so a Spotify request goes through the same steps of
      // `runMediaVerb`. The verb and the app are ignored because the query is already bound.
      const play: MediaVerbDeps['runMedia'] = (_verb, _app, signal) => playSpotify(music.query, signal)
      return { act: (signal) => runMediaVerb({ ...deps, runMedia: play }, music.verb, 'Spotify', signal) }
    }
    const pick = instantPick(said, inputs)
    return pick ? { plan: instantPlan(pick) } : {}
  }

  async function judge(situation: Situation, note: LaneNote, signal: AbortSignal): Promise<Taken> {
    const startedAt = now()
    const options = laneOptions(situation, media)
    Object.assign(note, { options: options.length, ...(options.length === 0 && { why: 'judge_no_options' }) })
    if (options.length === 0) return {}
    const question = {
      ask: situation.ask.said,
      frontApp: situation.front.app,
      options: options.map(({ id, text }) => ({ id, text })),
    }
    const {
      status,
      mode,
      ms = now() - startedAt,
      detail,
      answers,
    } = await deps.judge(question, { askId: situation.ask_id, signal })
    const pick = status === 'ok' ? lanePick(answers.lane_action, options) : { why: status }
    // Written before the mode is checked, so a pick outside "live" is recorded although it is not
    // carried out. A probability of 0.87654 is noted as 0.877.
    Object.assign(note, {
      judge_status: status,
      judge_mode: mode,
      judge_ms: Math.round(ms),
      judge_detail: detail ?? (status === 'timeout' ? status : undefined),
      judge_p: pick.p && Number(pick.p.toFixed(3)),
      ...('why' in pick
        ? { why: `judge_${pick.why}` }
        : { judge_pick: pick.option.act.kind, ...(mode !== 'live' && { why: 'judge_shadow' }) }),
    })
    if ('why' in pick || mode !== 'live') return {}
    const { act } = pick.option
    if (act.kind === 'focus') return { plan: focusPlan(pick.option) }
    // The judge does not know which player plays.
    const isSilent = act.verb === 'pause' && !(await deps.playingPlayer?.([act.app]))
    // A pause is dropped when the app is not playing, and also when `playingPlayer` is missing and
    // cannot confirm it.
    return isSilent ? {} : mediaAct(situation, act.verb, act.app, note, 'judge_')
  }

  const deciding =
    (decider: 'instant' | 'judge', decide: typeof judge) =>
    async (situation: Situation, signal: AbortSignal): Promise<LaneDecision> => {
      if (hasFutureScheduleCue(situation.ask.said))
        return { decider: 'none', ms: 0, note: { why: 'future_schedule' } }
      const startedAt = now()
      const note: LaneNote = {}
      // Both deciders are async, so even an early throw arrives here as a rejection. The note is
      // added to and not replaced: the number of options, for example, survives a failed call to
      // the judge.
      const taken = await decide(situation, note, signal).catch((error): Taken => {
        Object.assign(note, { why: `${decider}_error`, judge_detail: safeJudgeThrownDetail(error) })
        return {}
      })
      return { ...taken, decider: taken.plan || taken.act ? decider : 'none', ms: now() - startedAt, note }
    }

  return { instant: deciding('instant', instant), judge: deciding('judge', judge) }
}
