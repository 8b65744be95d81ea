/*
 * Maps request paths to the modules that answer them. Each value is a function that imports its
 * module when called, so a module is not loaded just because the table is. The modules export
 * handlers named after HTTP methods, such as GET and POST, so the methods do not appear here.
 */
import type { EndpointTable } from '../http/endpoint.ts'

/**
 * Several paths may lead to one module: "desktop-answer" and "desktop-answer-next" share theirs,
 * and an import that has succeeded is not run again. The longer path "desktop-intent-next/loop"
 * has a module of its own, different from that of "desktop-intent-next". The memory endpoint is
 * listed twice, because its bare path takes operations from the body, while the entry with the
 * star is for routes below it such as "/goal". When a module is moved or renamed, its import here
 * must change as well.
 */
export const ENDPOINTS: EndpointTable = {
  '/auth/v1/logout': () => import('./auth/logout.ts'),
  '/auth/v1/oauth/authorize': () => import('./auth/oauth-authorize.ts'),
  '/auth/v1/oauth/token': () => import('./auth/oauth-token.ts'),
  '/auth/v1/recover': () => import('./auth/recover.ts'),
  '/auth/v1/resend': () => import('./auth/resend.ts'),
  '/auth/v1/signup': () => import('./auth/signup.ts'),
  '/auth/v1/token': () => import('./auth/token.ts'),
  '/auth/v1/user': () => import('./auth/user.ts'),
  '/auth/v1/verify': () => import('./auth/verify.ts'),

  '/rest/v1/jarn_user_skills': () => import('./rest/user-skills.ts'),
  '/rest/v1/rpc/is_admin': () => import('./rest/is-admin.ts'),
  '/rest/v1/users': () => import('./rest/users.ts'),

  '/functions/v1/desktop-answer': () => import('./functions/desktop-answer.ts'),
  '/functions/v1/desktop-answer-next': () => import('./functions/desktop-answer.ts'),
  '/functions/v1/desktop-ax-ground': () => import('./functions/desktop-ax-ground.ts'),
  '/functions/v1/desktop-computer-turn': () => import('./functions/desktop-computer-turn.ts'),
  '/functions/v1/desktop-install-attribution': () => import('./functions/desktop-install-attribution.ts'),
  '/functions/v1/desktop-intent': () => import('./functions/desktop-intent.ts'),
  '/functions/v1/desktop-intent-next': () => import('./functions/desktop-intent.ts'),
  '/functions/v1/desktop-intent-next/loop': () => import('./functions/desktop-loop.ts'),
  '/functions/v1/desktop-judge': () => import('./functions/desktop-judge.ts'),
  '/functions/v1/desktop-lifecycle': () => import('./functions/desktop-lifecycle.ts'),
  '/functions/v1/desktop-loop/loop': () => import('./functions/desktop-loop.ts'),
  '/functions/v1/desktop-problem-report': () => import('./functions/desktop-problem-report.ts'),
  '/functions/v1/desktop-session-claim': () => import('./functions/desktop-session-claim.ts'),
  '/functions/v1/desktop-signup-attribution': () => import('./functions/desktop-signup-attribution.ts'),
  '/functions/v1/desktop-vibe-memory': () => import('./functions/desktop-vibe-memory.ts'),
  '/functions/v1/desktop-vibe-memory/*': () => import('./functions/desktop-vibe-memory.ts'),
  '/functions/v1/extension-track-event': () => import('./functions/extension-track-event.ts'),

  '/reset-password': () => import('./auth/reset-password.ts'),
  '/s2/favicons': () => import('./favicons.ts'),
}
