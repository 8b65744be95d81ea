import { isActingTool } from '../../../../shared/loop/steps.ts'
import type { PermissionServices } from '../../../permissions/permissions.ts'
import type { Surfaces } from '../../../surfaces/install.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import { type ActionLogEntry, type EntryOf, entriesOf, keptSteps } from '../../loop/action-log/entries.ts'
import type { AskHook } from '../base/deps.ts'

interface DeniedAskAreas {
  permissions: Pick<PermissionServices, 'isInSettings' | 'retryAskWhenAllowed'>
  surfaces: Pick<Surfaces, 'handOver'>
}

interface DeniedAskParts {
  log: Pick<ActionLog, 'entries'>
  hasAttachments(askId: string): boolean
  /** Brings an application to the front for an ask. */
  activateApp(askId: string, name: string): Promise<{ ok: boolean }>
}

const wasDenied = ({ result }: EntryOf<'step'>) => result.error === 'input_denied'
const onlyOpened = ({ result, input }: EntryOf<'step'>) => result.tool === 'open' && !input?.close

/** Whether the ask can run again without doing anything twice. */
function onlyOpenedThings(entries: readonly ActionLogEntry[], cutShort: boolean): boolean {
  const actsOf = (steps: EntryOf<'step'>[]) => steps.filter(({ result }) => isActingTool(result.tool))
  const last = actsOf(keptSteps(entries)).at(-1)
  const isCut = cutShort && last?.result.tool === 'computer' && last.result.state === 'cancelled'
  if (!last || !(isCut || wasDenied(last))) return false
  // A page's controls can be pressed without the permission.
  const pressed = entriesOf(entries, 'hand').some(({ acts }) => acts.length > 0)
  return (
    !pressed &&
    actsOf(entriesOf(entries, 'step')).every((act) => act === last || wasDenied(act) || onlyOpened(act))
  )
}

/** Asks again what macOS kept Jarn from doing, once the user has allowed it. */
export function deniedAskHook(
  { permissions, surfaces }: DeniedAskAreas,
  { log, hasAttachments, activateApp }: DeniedAskParts,
): AskHook {
  /** The ask that was stopped because the user went to System Settings. */
  let leftForSettings = ''
  let latest = ''
  return {
    beforeAsk({ ask_id }) {
      latest = ask_id
    },
    onUserStop(askId) {
      if (permissions.isInSettings()) leftForSettings = askId
    },
    async afterAsk({ request: { ask_id, said, own, secret }, outcome, situation: { front } }) {
      const cutShort = leftForSettings === ask_id
      if ((outcome.status === 'stopped' && !cutShort) || secret || hasAttachments(ask_id)) return
      if (!onlyOpenedThings(await log.entries(ask_id), cutShort)) return
      permissions.retryAskWhenAllowed(async () => {
        // System Settings is in front now, and "type it here" means the app in which the user was.
        const isBack = !front.app || (await activateApp(ask_id, front.app)).ok
        if (isBack && latest === ask_id) surfaces.handOver('guide:ask', said, own)
      })
    },
  }
}
