/*
 * Connects the loop's IPC channels to the host, the confirm bridge and the controls. Each channel
 * is registered with the callers it accepts, and some also with a schema for their arguments.
 * Handlers without a schema receive unknown values, so they either check these themselves or hand
 * them on as they came. The handlers keep no state of their own between calls.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../../platform/messages.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { LOOP_IPC } from '../../../shared/ipc/loop.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { NO_PAGE, TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Outflow } from '../../safety/outflow/outflow.ts'
import type { LoopBridge } from '../loop/confirm/bridge.ts'
import type { LoopControls } from './controls/controls.ts'
import type { LiveHost } from './live/live-host.ts'

const fromTask = { callers: TASK_PAGES }
const fromNone = { callers: NO_PAGE }

const HEARD_MAX = 2000
const ASK_ID_MAX = 120

/**
 * Gives '' for anything that can't be an ask id, which the callers answer with null. The length is
 * measured before trimming, so padding counts towards the limit.
 */
const askIdOf = (given: unknown) =>
  typeof given === 'string' && given.length <= ASK_ID_MAX ? given.trim() : ''

interface LoopIpcDeps {
  messages: MessageEndpoint
  bridge: Pick<LoopBridge, 'onConfirmReply' | 'withdraw'>
  host: Pick<LiveHost, 'run' | 'stop' | 'prewarm' | 'heard'>
  controls: LoopControls
  holdInput(isHeld: boolean): void
  outflow(askId: string): Pick<Outflow, 'read' | 'check'>
}

export function registerLoopIpc({ messages, bridge, host, controls, holdInput, outflow }: LoopIpcDeps): void {
  const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.loop)
  handle(LOOP_IPC.run, fromTask, (_event, request) => host.run(request))
  handle(LOOP_IPC.prewarm, fromTask, () => host.prewarm())
  handle(LOOP_IPC.heard, fromTask, (_event, text) => {
    // Longer text is dropped whole, not cut: 2000 characters pass and 2001 do not.
    if (typeof text === 'string' && text.length <= HEARD_MAX) host.heard(text)
  })
  handle(LOOP_IPC.stop, fromTask, (_event, askId, cause) => {
    if (typeof askId !== 'string') return false
    const stopped = host.stop(askId, textOr(cause, undefined))
    // The bridge is told even when the host reports that it stopped nothing, so the result of
    // `stop` is kept aside and returned afterwards.
    bridge.withdraw(askId)
    return stopped
  })
  handle(LOOP_IPC.hold, { callers: ['character'], args: [z.boolean()] }, (_event, isHeld) =>
    holdInput(isHeld),
  )
  handle(LOOP_IPC.confirm, fromTask, (_event, reply) => bridge.onConfirmReply(reply))
  handle(LOOP_IPC.scope, fromTask, () => controls.scope())
  handle(LOOP_IPC.toggleScreenSight, fromNone, () => controls.toggleScreenSight())
  handle(LOOP_IPC.receipt, fromTask, (_event, askId) => {
    const id = askIdOf(askId)
    return id ? controls.receipt(id) : null
  })
  handle(LOOP_IPC.picture, { callers: ['character'] }, (_event, askId) => {
    const id = askIdOf(askId)
    return id ? controls.picture(id) : null
  })
  const seen = z.array(z.object({ text: z.string(), from: z.string() }))
  handle(
    LOOP_IPC.mayOpen,
    { callers: ['character'], args: [z.string().min(1), z.string(), seen] },
    async (_event, askId, address, texts) => {
      const { read, check } = outflow(askId)
      // The texts must be read before the check, because both work on the same ask's outflow and
      // the verdict could not reflect texts that come later. A truthy verdict means that the
      // address may not be opened, hence the negation.
      for (const text of texts) read(text)
      return !(await check({ to: 'address', address }))
    },
  )
  handle(LOOP_IPC.grantStanding, fromTask, (_event, grant) => {
    const proposal = asObject(grant)
    // Throwing makes the page's call fail with this message, where returning would look like an
    // answer.
    if (!proposal) throw new Error('Choose a valid standing approval.')
    return controls.grantStanding(proposal)
  })
  handle(LOOP_IPC.standingGrants, fromTask, () => controls.standingGrants())
  handle(LOOP_IPC.revokeStanding, fromTask, (_event, id) => controls.revokeStanding(String(id)))
}
