import type { LoopEvent } from '../../../../shared/loop/events.ts'
import type { LoopOutcome, LoopRunReply, StopCause } from '../../../../shared/loop/outcome.ts'
import type { LoopPlace, LoopRequest } from '../../../../shared/loop/request.ts'
import type { SignInTabDeps } from '../../loop/watchers/sign-in-tab.ts'
import { cleanInput } from '../base/clean-request.ts'
import type { LoopHost } from '../base/loop-host.ts'
import { createSignInResume } from './sign-in-resume.ts'

interface LiveHostDeps extends SignInTabDeps {
  emit(event: LoopEvent): void
  /** The local dev servers that are running, from a cache. */
  devServerPlaces(): LoopPlace[]
  withPointing(request: LoopRequest): LoopRequest
}

/** The address in a form that is the same for all names of this computer. */
function normalizePlaceUrl({ url }: LoopPlace): string {
  const text = url.trim().toLowerCase()
  const address = URL.parse(text)
  if (!address) return text
  const { protocol, hostname, port, pathname, search } = address
  const host = /^(?:127\.0\.0\.1|\[::1\])$/.test(hostname) ? 'localhost' : hostname
  return `${protocol}//${host}:${port}${pathname.replace(/\/+$/, '')}${search}`
}

/** The dev servers come first, so that they are kept when the list is cut. */
function mergePlacesWithDevServers(request: LoopRequest, list: LiveHostDeps['devServerPlaces']): LoopRequest {
  try {
    const servers = list()
    const taken = new Set(servers.map(normalizePlaceUrl))
    const others = request.places?.filter((place) => !taken.has(normalizePlaceUrl(place))) ?? []
    return servers.length > 0 ? { ...request, places: [...servers, ...others] } : request
  } catch {
    return request
  }
}

/** Every outcome other than "done" names a stop cause. A recorded cause says more than the user's plain stop. */
function withStopCause(outcome: LoopOutcome, recorded: StopCause | undefined): LoopOutcome {
  if (outcome.status === 'done') return outcome
  const specific = recorded === 'user_stop' ? undefined : recorded
  return { ...outcome, stopCause: specific ?? outcome.stopCause ?? recorded ?? 'model_error' }
}

export type LiveHost = ReturnType<typeof wrapLoopHost>

/** Adds what depends on the running application: dev servers as places, pointing, stop causes, and the sign-in resume. */
export function wrapLoopHost(base: LoopHost, deps: LiveHostDeps) {
  const { emit, frontUrl, strips, devServerPlaces, withPointing } = deps
  const signIn = createSignInResume({
    emit,
    frontUrl,
    strips,
    run: runLiveAsk,
    isBusy: () => base.runningIds().length > 0,
  })

  async function runLiveAsk(given: unknown): Promise<LoopRunReply> {
    const request = cleanInput(given)
    if (!request) return { ok: false, error: 'bad_request' }
    signIn.cancel()
    const reply = await base.run(mergePlacesWithDevServers(withPointing(request), devServerPlaces))
    if (!reply.ok) return reply
    if (base.runningIds().length === 0) void signIn.armIfPaused(request, reply.outcome)
    return { ok: true, outcome: withStopCause(reply.outcome, reply.recordedCause) }
  }

  function stop(askId: string, cause?: string): boolean {
    signIn.cancel()
    return base.stop(askId, cause)
  }

  return {
    run: runLiveAsk,
    stop,
    prewarm: base.prewarm,
    heard: base.heard,

    /** Stops whatever is running or paused. Returns whether there was anything. */
    stopActive(cause: StopCause = 'user_stop'): boolean {
      signIn.cancel()
      const newest = base.runningIds().at(-1)
      return newest !== undefined && base.stop(newest, cause)
    },
  }
}
