/*
 * Connects the task mailbox to the pages, the character window and the lifecycle. Posts and
 * answers come in over IPC, and stored messages go out as events to the character window. An
 * answer to an ask takes a longer way: the engine route sends it to that window and waits until
 * the page acknowledges it. Routes are set at once, while loading, the subscription and the
 * handlers wait for the start.
 */
import { z } from 'zod'
import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { MAILBOX_IPC } from '../../shared/ipc/mailbox.ts'
import { MAILBOX_KINDS, mailboxTaskId } from '../../shared/mailbox/messages.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import { frameAlive } from '../ipc/page-send.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { createEngineRoute } from './routes.ts'
import { TaskMailbox } from './task-mailbox.ts'

interface MailboxDeps {
  platform: Pick<Platform, 'messages'>
  lifecycle: Lifecycle
  surfaces: { getCharacterWindow(): AppWindow | null }
}

/** Every question of work that runs out of the user's sight, and the way of the answer back to it. */
export function installMailbox({ platform, lifecycle, surfaces }: MailboxDeps): TaskMailbox {
  // The erase callbacks refer to the mailbox while it is still being constructed, so they may run
  // only after this statement has finished.
  const mailbox = new TaskMailbox({
    storagePath: lifecycle.keep('mailbox', {
      // Without ids, undefined reaches the mailbox, which then erases for all tasks. An empty list
      // erases nothing. Open questions stay in both cases.
      asks: (askIds) => mailbox.erase(askIds?.map((id) => mailboxTaskId('engine', id))),
      memory: () => mailbox.erase(),
    }),
    account: lifecycle.accountId,
  })
  const { background } = IPC_DOMAIN
  const engine = createEngineRoute({
    send(answer) {
      const window = surfaces.getCharacterWindow()
      // Returning false settles the answer at once and reopens the question, where a send to a
      // missing page would leave the user waiting for the time-out.
      if (!window || window.isDestroyed() || !frameAlive(window.page)) return false
      emitDomainEvent(window, background, MAILBOX_IPC.askAnswered, answer)
      return true
    },
  })
  mailbox.route('engine', engine.route)

  lifecycle.onStart('mailbox', () => {
    // Loading replaces the messages in memory and resets the next number, so it has to come before
    // the handlers that let pages post.
    mailbox.load()
    mailbox.subscribe((message) => {
      if (mailbox.isOwn(message))
        emitDomainEvent(surfaces.getCharacterWindow(), background, MAILBOX_IPC.message, message)
    })

    const ipc = createDomainIpcShim(platform.messages, background)
    ipc.handle(
      MAILBOX_IPC.answer,
      { callers: TASK_PAGES, args: [z.string(), z.string()] },
      async (_event, taskId, text) => {
        const { delivered, detail } = await mailbox.answer(taskId, text)
        return { delivered, detail }
      },
    )
    // The page names only the run. The task id and the source are set here, and the schema strips
    // other keys, so the page cannot post for another owner or account.
    ipc.handle(
      MAILBOX_IPC.postForAsk,
      {
        callers: ['character'],
        args: [
          z.object({
            runId: z.string().min(1),
            kind: z.enum(MAILBOX_KINDS),
            text: z.string(),
            options: z.array(z.string()).optional(),
          }),
        ],
      },
      (_event, { runId, ...message }) =>
        mailbox.post({ ...message, taskId: mailboxTaskId('engine', runId), source: 'engine' }),
    )
    ipc.handle(
      MAILBOX_IPC.ack,
      { callers: ['character'], args: [z.string(), z.boolean()] },
      (_event, ackId, woke) => engine.ack(ackId, woke),
    )
  })
  lifecycle.onCleanUp('will-quit', 'mailbox', () => mailbox.dispose())
  return mailbox
}
