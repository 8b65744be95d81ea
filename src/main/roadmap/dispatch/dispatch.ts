/*
 * Takes a page's request to start a roadmap step, finds that step in the store, composes the text
 * and runs it as an ask. Each request is first reduced to checked fields, then passes the refusals
 * in turn before anything is run. The closure remembers the send in progress and the last
 * successful one, which is how double presses are recognised.
 */
import type { DispatchRefusal, RoadmapDispatchReply } from '../../../shared/roadmap/dispatch.ts'
import type { RoadmapStore } from '../../../shared/roadmap/roadmap.ts'
import { asObject } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { track } from '../../telemetry/analytics/track.ts'
import { composeDispatchTask } from './compose-ask.ts'
import { type DispatchTarget, resolveDispatchTarget } from './find-target.ts'

/** A double press within this time sends the step once. */
const REPEAT_MS = 4000

const cleanLine = (value: unknown, most: number): string =>
  typeof value === 'string' ? oneLine(value, most) : ''

/**
 * A bare string is taken as the step id. Fields of the wrong type fall back to an empty string,
 * `do`, `step` or false, so later code need not check types. The node keeps only lowercase letters
 * and underscores: `Phase-2` becomes `phase`.
 */
function readRequest(payload: unknown) {
  const request = typeof payload === 'string' ? { step: payload } : (asObject(payload) ?? {})
  return {
    repo: cleanLine(request.repo, 200),
    node: cleanLine(request.node, 40)
      .toLowerCase()
      .replace(/[^a-z_]/g, ''),
    step: cleanLine(request.step, 120),
    mode: request.mode === 'show' ? ('show' as const) : ('do' as const),
    scope: request.scope === 'phase' ? ('phase' as const) : ('step' as const),
    ask: cleanLine(request.ask, 900),
    title: cleanLine(request.title, 64),
    force: request.force === true,
  }
}
type Request = ReturnType<typeof readRequest>

/**
 * Places are counted among unfinished steps. With five steps and the first two done, the fourth is
 * `step 2 of 3 left`. Fewer than two unfinished steps, or a step that is already done, give no
 * text.
 */
function positionOf({ phase }: DispatchTarget, { scope, step }: Request): string {
  const pending = phase?.steps.filter(({ status }) => status !== 'done') ?? []
  if (pending.length < 2) return ''
  if (scope === 'phase') return `${pending.length} steps left in this phase`
  const place = pending.findIndex(({ id }) => id === step) + 1
  return place > 0 ? `step ${place} of ${pending.length} left` : ''
}

/**
 * The ask and title that came with the request win over the stored ones. Keys that start with
 * `local:` or `idea:` name no repository, so they are left out of the text.
 */
function askOf(target: DispatchTarget, request: Request): string {
  const { project, phase, step } = target
  const { repo, stack } = project ?? {}
  const key = repo?.full_name ?? ''
  return composeDispatchTask({
    ask: request.ask || cleanLine(step?.ask, 900),
    mode: request.mode,
    phaseTitle: cleanLine(phase?.title, 48) || request.node.replaceAll('_', ' '),
    stepTitle: request.title || cleanLine(step?.title, 64),
    position: positionOf(target, request),
    folder: cleanLine(repo?.project_path, 400),
    repo: /^(?:local|idea):/.test(key) ? '' : cleanLine(key, 120),
    stack: [stack?.framework, stack?.hosting]
      .map((name) => cleanLine(name?.replace(/ \((?:recommended|planned)\)$/, ''), 24))
      .filter((name) => name && !/^unknown$/i.test(name))
      .join(' on '),
  })
}

interface DispatchDeps {
  store(): RoadmapStore | null
  isGuideActive(): boolean
  /** Returns whether the user is signed in, and opens the sign-in when not. */
  requireSignIn(): Promise<boolean>
  /** Runs the text as an ask of the user's. Returns false when there is no character page. */
  runAsk(text: string): boolean
}

/** Returns the function that hands a step of a roadmap to Jarn. */
export function createDispatch({ store, isGuideActive, requireSignIn, runAsk }: DispatchDeps) {
  let isSending = false
  let sent = { key: '', at: Number.NEGATIVE_INFINITY }
  const refused = (reason: DispatchRefusal): RoadmapDispatchReply => ({ ok: false, reason })

  // The order matters: `requireSignIn` may open the sign-in, so it comes after the checks that can
  // refuse quietly, and `runAsk` comes last because it starts the work. `sent` is set only after
  // success, so a refused press can be tried again at once.
  async function send(request: Request, key: string): Promise<RoadmapDispatchReply> {
    const { mode, scope, node, force } = request
    if (isGuideActive() && !force) return refused('session_active')
    const ask = askOf(resolveDispatchTarget(store(), request), request)
    if (!ask) return refused('unknown_step')
    if (!(await requireSignIn())) return refused('signed_out')
    if (!runAsk(ask)) return refused('no_window')
    sent = { key, at: Date.now() }
    track('roadmap_step_dispatched', { mode, scope, phase: node, force })
    return { ok: true, ask }
  }

  return async (payload: unknown): Promise<RoadmapDispatchReply> => {
    const request = readRequest(payload)
    const { repo, node, step, mode, scope, force } = request
    // A named project must be in the store, so with no store loaded it is refused too.
    if (repo && !store()?.projects[repo]) return refused('unknown_project')
    if (!node && !step) return refused('no_target')
    const key = [repo, node, step, mode, scope].join('|')
    const isRepeat = key === sent.key && Date.now() - sent.at < REPEAT_MS
    // `force` gets past the repeat check, but not past a send that is still running.
    if (isSending || (isRepeat && !force)) return { ok: true, deduped: true }
    isSending = true
    try {
      return await send(request, key)
    } finally {
      isSending = false
    }
  }
}
