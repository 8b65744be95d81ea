/*
 * Turns the path of a request into the module that answers it. A table maps paths to functions
 * that import a file, so nothing is loaded until a path is called, and several paths may share one
 * file, as "/mail" and "/control/mail" do. findEndpoint looks for the exact path first and then
 * for an open-ended one. It knows nothing of methods: the module it returns has an endpoint for
 * each method it supports, and the choice among them is left to the caller.
 */
import type { EndpointModule } from './endpoint.ts'

/** Every path of the service. "*" stands for what may follow; each file is loaded when it is first called. */
const endpoints: Record<string, () => Promise<EndpointModule>> = {
  '/auth/v1/authorize': () => import('./endpoints/auth/authorize.ts'),
  '/auth/v1/logout': () => import('./endpoints/auth/logout.ts'),
  '/auth/v1/oauth/authorize': () => import('./endpoints/auth/oauth-authorize.ts'),
  '/auth/v1/oauth/token': () => import('./endpoints/auth/oauth-token.ts'),
  '/auth/v1/recover': () => import('./endpoints/auth/recover.ts'),
  '/auth/v1/resend': () => import('./endpoints/auth/resend.ts'),
  '/auth/v1/signup': () => import('./endpoints/auth/signup.ts'),
  '/auth/v1/token': () => import('./endpoints/auth/token.ts'),
  '/auth/v1/user': () => import('./endpoints/auth/user.ts'),
  '/auth/v1/verify': () => import('./endpoints/auth/verify.ts'),

  '/rest/v1/jarn_user_skills': () => import('./endpoints/rest/user-skills.ts'),
  '/rest/v1/rpc/is_admin': () => import('./endpoints/rest/is-admin.ts'),
  '/rest/v1/users': () => import('./endpoints/rest/users.ts'),

  '/functions/v1/desktop-answer': () => import('./endpoints/functions/desktop-answer.ts'),
  '/functions/v1/desktop-answer-next': () => import('./endpoints/functions/desktop-answer.ts'),
  '/functions/v1/desktop-ax-ground': () => import('./endpoints/functions/desktop-ax-ground.ts'),
  '/functions/v1/desktop-computer-turn': () => import('./endpoints/functions/desktop-computer-turn.ts'),
  '/functions/v1/desktop-install-attribution': () =>
    import('./endpoints/functions/desktop-install-attribution.ts'),
  '/functions/v1/desktop-intent': () => import('./endpoints/functions/desktop-intent.ts'),
  '/functions/v1/desktop-intent-next': () => import('./endpoints/functions/desktop-intent.ts'),
  '/functions/v1/desktop-intent-next/learn': () => import('./endpoints/functions/desktop-loop-learn.ts'),
  '/functions/v1/desktop-intent-next/loop': () => import('./endpoints/functions/desktop-loop.ts'),
  '/functions/v1/desktop-lifecycle': () => import('./endpoints/functions/desktop-lifecycle.ts'),
  '/functions/v1/desktop-loop/learn': () => import('./endpoints/functions/desktop-loop-learn.ts'),
  '/functions/v1/desktop-loop/loop': () => import('./endpoints/functions/desktop-loop.ts'),
  '/functions/v1/desktop-problem-report': () => import('./endpoints/functions/desktop-problem-report.ts'),
  '/functions/v1/desktop-session-claim': () => import('./endpoints/functions/desktop-session-claim.ts'),
  '/functions/v1/desktop-signup-attribution': () =>
    import('./endpoints/functions/desktop-signup-attribution.ts'),
  '/functions/v1/desktop-vibe-memory': () => import('./endpoints/functions/desktop-vibe-memory.ts'),
  '/functions/v1/desktop-vibe-memory/*': () => import('./endpoints/functions/desktop-vibe-memory.ts'),
  '/functions/v1/desktop-voice-clip': () => import('./endpoints/functions/desktop-voice-clip.ts'),
  '/functions/v1/extension-guide': () => import('./endpoints/functions/extension-guide.ts'),
  '/functions/v1/extension-track-event': () => import('./endpoints/functions/extension-track-event.ts'),
  '/functions/v1/realtime-token': () => import('./endpoints/functions/realtime-token.ts'),
  '/functions/v1/stt': () => import('./endpoints/functions/stt.ts'),
  '/functions/v1/stt-token': () => import('./endpoints/functions/stt-token.ts'),
  '/functions/v1/tts': () => import('./endpoints/functions/tts.ts'),

  '/api/*': () => import('./endpoints/telemetry/error-envelope.ts'),
  '/batch/': () => import('./endpoints/telemetry/analytics-batch.ts'),
  '/i/v1/logs': () => import('./endpoints/telemetry/logs.ts'),

  '/': () => import('./endpoints/pages/start.ts'),
  '/mail': () => import('./endpoints/pages/mail.ts'),
  '/provider': () => import('./endpoints/pages/provider.ts'),
  '/records': () => import('./endpoints/pages/records.ts'),
  '/reset-password': () => import('./endpoints/pages/reset-password.ts'),
  '/site': () => import('./endpoints/pages/site.ts'),
  '/updates/*': () => import('./endpoints/updates.ts'),

  '/control/access-tokens': () => import('./endpoints/control/access-tokens.ts'),
  '/control/mail': () => import('./endpoints/pages/mail.ts'),
  '/control/outages': () => import('./endpoints/control/outages.ts'),
  '/control/records': () => import('./endpoints/pages/records.ts'),
  '/control/requests': () => import('./endpoints/control/requests.ts'),
  '/control/reset': () => import('./endpoints/control/reset.ts'),
}

/**
 * Collected once, when this module loads, in the order of the table. The first match wins, so if
 * one open-ended path ever lies within another, the longer must stand first. As it is, none of
 * them overlap.
 */
const openEnded = Object.keys(endpoints).filter((path) => path.endsWith('/*'))

/**
 * Expects the path alone, without its query, since keys are compared as they stand: "/batch/" is
 * found, "/batch" is not. Gives undefined for a path that nothing answers, and rejects if the
 * module fails to load.
 */
export async function findEndpoint(path: string): Promise<EndpointModule | undefined> {
  const load = endpoints[path] ?? endpoints[openEnded.find((key) => path.startsWith(key.slice(0, -1))) ?? '']
  // The runtime caches imported modules, so later calls get the same instance, along with any
  // state it holds.
  return load?.()
}
