/*
 * Builds the job store and the two ways to steer it, and ties them to the application's life. A
 * typed ask goes through `ask`, which hands what it recognizes to `command`, and that works on the
 * store. Notices travel the other way, from the store through `jobNotice` to `notify`. Loading,
 * the channels for the pages and the first wake wait for the start of the lifecycle, so the
 * returned objects exist before any jobs are loaded.
 */
import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import type { TrustRung } from '../../../shared/daily/scheduled-job.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { JOBS_IPC } from '../../../shared/ipc/jobs.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import type { SessionStore } from '../../account/session-store.ts'
import type { Media } from '../../desktop/media/install.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { BlockedFolders } from '../../safety/blocked-folders/blocked-folders.ts'
import type { BackgroundTaskManager } from '../../tasks/contract/task-manager.ts'
import type { NotifyRequest } from '../notifications/router.ts'
import { eraseJobResults, type JobResults } from './erase-results.ts'
import { createJobAsks } from './job-asks.ts'
import { createJobCommands } from './job-commands.ts'
import { jobNotice } from './job-notice.ts'
import { JobStore } from './job-store.ts'

interface JobsDeps {
  platform: Pick<Platform, 'messages' | 'os' | 'power'>
  lifecycle: Lifecycle
  tasks: BackgroundTaskManager
  hub: JobResults['hub']
  mailbox: JobResults['mailbox']
  media: Pick<Media, 'otherAppPlayingAudio'>
  account: { auth: { sessions: Pick<SessionStore, 'read'> } }
  blockedFolders: Pick<BlockedFolders, 'isBlockedPath'>
  notify(request: NotifyRequest): void
}

export type Jobs = ReturnType<typeof installJobs>

/** Asks that run by themselves: at their times, or for each new file in a folder. */
export function installJobs({
  platform,
  lifecycle,
  tasks,
  hub,
  mailbox,
  media,
  account,
  blockedFolders,
  notify,
}: JobsDeps) {
  const { messages, os, power } = platform
  // The `memory` callback refers to `store` while it is still being built, so it must not be
  // called before the constructor has returned.
  const store = new JobStore({
    storagePath: lifecycle.keep('jobs', { memory: () => store.eraseResults() }),
    homeFolder: os.homeFolder,
    knownFolders: os.knownFolders,
    isBlocked: blockedFolders.isBlockedPath,
    tasks,
    notify: (notice) => notify(jobNotice(notice)),
  })
  const command = createJobCommands(store, {
    homeFolder: os.homeFolder,
    knownFolders: os.knownFolders,
    isBlocked: blockedFolders.isBlockedPath,
    eraseResults: (jobId) => eraseJobResults({ tasks, hub, mailbox }, jobId),
  })
  const ask = createJobAsks({
    store,
    command,
    // Any answer other than `true` counts as not playing.
    isPlaying: async () => (await media.otherAppPlayingAudio()) === true,
    // Runs of jobs are left out, because this decides whether "pause it" may mean some other task.
    isWorking: () =>
      tasks.list().some(({ status, job }) => !job && (status === 'running' || status === 'queued')),
  })

  async function accountChanged(): Promise<void> {
    // A session that cannot be read counts as no account, so the store gets `undefined` and the
    // start goes on.
    const session = await account.auth.sessions.read().catch(() => null)
    store.setAccount(session?.user.id)
  }

  function registerJobIpc(): void {
    const callers = { callers: TASK_PAGES }
    const { background } = IPC_DOMAIN
    registerDomainOp(
      messages,
      background,
      JOBS_IPC.ask,
      { ...callers, args: [z.string(), z.object({ surface: z.literal('desk').optional() }).optional()] },
      (_event, text, options) => ask(text, options),
    )
    registerDomainOp(messages, background, JOBS_IPC.list, callers, () => store.list())
    registerDomainOp(messages, background, JOBS_IPC.setRung, callers, (_event, request) => {
      const { jobId, rung, paused } = asObject(request) ?? {}
      const id = textOr(jobId, '').trim()
      // `includes` compares strictly, so the text "2" is rejected just as the number 5 is.
      if (!id || ![1, 2, 3, 4].includes(rung as number))
        throw new Error('Choose a valid job and trust rung (1 to 4).')
      // A `paused` that is no boolean is passed on as `undefined` and does not fail the request.
      return store.setTrustRung(id, rung as TrustRung, typeof paused === 'boolean' ? paused : undefined)
    })
  }

  // The store learns of the new account before it resumes or wakes anything.
  lifecycle.onAccountChange('jobs', async () => {
    await accountChanged()
    void store.resumeRuns()
    store.wake('resume')
  })
  // The account is set before the jobs are loaded, and the channels open after that, so no page
  // can reach a store that is still empty.
  lifecycle.onStart('jobs', async () => {
    await accountChanged()
    store.load()
    registerJobIpc()
    const stopWatchingSleep = power.on('resume', () => store.wake('resume'))
    lifecycle.onCleanUp('will-quit', 'jobs', () => {
      stopWatchingSleep()
      store.dispose()
    })
    // What has ended or gone since the last time comes first, so that its jobs can run again.
    store.onTasks(tasks.list())
    // Not awaited, so a slow resumption does not hold up the wake that follows.
    void store.resumeRuns()
    store.wake('launch')
  })
  return { store, command, ask }
}
