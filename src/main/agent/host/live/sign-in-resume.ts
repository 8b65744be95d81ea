import { randomUUID } from 'node:crypto'
import type { LoopEvent } from '../../../../shared/loop/events.ts'
import type { LoopOutcome, LoopRunReply } from '../../../../shared/loop/outcome.ts'
import type { LoopRequest } from '../../../../shared/loop/request.ts'
import { maskToldSecrets } from '../../../../shared/memory/looks-secret.ts'
import { followSignInTab, type SignInTabDeps } from '../../loop/watchers/sign-in-tab.ts'
import { SignInWatcher } from '../../loop/watchers/sign-in-watcher.ts'

export const SIGN_IN_RESUME_PREFIX = 'Signed in — continue: '
const RESUME_LINE = 'Signed in — picking back up.'

interface SignInResumeDeps extends SignInTabDeps {
  emit(event: LoopEvent): void
  isBusy(): boolean
  run(request: LoopRequest): Promise<LoopRunReply>
}

/** Runs an ask again once the user has signed in to the site at which it stopped. */
export function createSignInResume({ frontUrl, strips, emit, isBusy, run }: SignInResumeDeps) {
  const watcher = new SignInWatcher()
  let cancelCount = 0

  async function resume(request: LoopRequest, landedUrl: string): Promise<void> {
    if (isBusy()) return
    const ask_id = randomUUID().slice(0, 8)
    emit({ ask_id, kind: 'resumed', said: request.said })
    emit({ ask_id, kind: 'say', line: { at: Date.now(), kind: 'ack', text: RESUME_LINE } })
    // The query of an address reached after a sign-in often holds a token.
    const { host, pathname } = new URL(landedUrl)
    const page = `${host}${pathname}`.slice(0, 120)
    const shown = request.secret ? 'a password' : maskToldSecrets(request.said).slice(0, 80)
    console.log(`[jarn-loop] sign-in completed (${page}); auto-resuming ask: ${shown}`)
    // The files that the user attached belong to the paused ask and to one that follows it.
    const follows = request.ask_id
    const { outcome } = await run({ ...request, ask_id, follows, said: SIGN_IN_RESUME_PREFIX + request.said })
    if (outcome) emit({ ask_id, kind: 'ended', outcome })
  }

  return {
    cancel(): void {
      cancelCount++
      watcher.cancel()
    },

    /** Starts watching if the ask can go on only after the user has signed in. Never rejects. */
    async armIfPaused(request: LoopRequest, { status, lacks }: LoopOutcome): Promise<void> {
      if (request.said.startsWith(SIGN_IN_RESUME_PREFIX) || (status !== 'done' && status !== 'needs_user'))
        return
      if (lacks !== 'sign_in') return
      const before = cancelCount
      const signInUrl = await frontUrl().catch(() => undefined)
      if (!signInUrl) return
      const readUrl = await followSignInTab(signInUrl, { strips, frontUrl })
      if (cancelCount !== before) return
      watcher.arm({
        askId: request.ask_id,
        originalAsk: request.said,
        signInUrl,
        readUrl,
        onResume: ({ landedUrl }) => void resume(request, landedUrl).catch(() => {}),
      })
      if (watcher.active) console.log(`[jarn-loop] watching for the sign-in at ${new URL(signInUrl).host}`)
    },
  }
}
