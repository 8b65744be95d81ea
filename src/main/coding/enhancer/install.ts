/*
 * Builds one enhancer from the app's services and offers it in two ways: over IPC to the task
 * pages, and as a returned function to code in the main process. The channel is registered when
 * the lifecycle starts, and its requests are described by a schema that limits the size of the
 * texts.
 */
import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { CallAsUser } from '../../backend/call-as-user.ts'
import type { Perception } from '../../desktop/perception/install.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { createEnhancer } from './enhance.ts'

/**
 * Applies to the idea and to the memory separately, in characters.
 */
const TEXT_MAX = 10_000
const Request = z.object({
  idea: z.string().min(1).max(TEXT_MAX),
  options: z.object({
    style: z.enum(['detailed', 'concise']),
    includeUI: z.boolean(),
    includeSteps: z.boolean(),
    includeTech: z.boolean(),
  }),
  site: z.string().min(1).max(100).optional(),
  includeScreen: z.boolean().optional(),
  memory: z.string().max(TEXT_MAX).optional(),
  skills: z
    .array(z.object({ name: z.string(), content: z.string() }))
    .max(10)
    .optional(),
})

interface EnhancerDeps {
  platform: Pick<Platform, 'messages'>
  lifecycle: Lifecycle
  callAsUser: CallAsUser
  perception: Pick<Perception, 'captureAskScreen'>
}

/** Improves prompts for coding tools, for the menus and the pages. */
export function installEnhancer({ platform, lifecycle, callAsUser, perception }: EnhancerDeps) {
  const runEnhance = createEnhancer({
    callAsUser,
    // An absent screenshot becomes an empty string, which createEnhancer takes as no picture and
    // leaves out of the request.
    captureScreen: async () => (await perception.captureAskScreen()).screenshot ?? '',
  })
  lifecycle.onStart('prompt enhancer', () => {
    const ipc = createDomainIpcShim(platform.messages, IPC_DOMAIN.background)
    ipc.handle('jarn:enhance', { callers: TASK_PAGES, args: [Request] }, (_event, request) =>
      runEnhance(request),
    )
  })
  // The same function that the channel calls. The schema belongs to the channel, so callers of
  // this one rely on the request's type alone.
  return { runEnhance }
}
