/*
 * Connects the messages of the setup's pages to the objects that do the work: the live setup, its
 * endings, the character and the drag card. Each registration names the pages that may call it
 * and, where arguments are checked, a schema for them. Requests that move or change the character
 * mostly go through the stage's whileOpen wrapper, while the handlers for the state and the
 * endings are registered without it.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../platform/messages.ts'
import type { LiveSetupState } from '../../shared/ipc/boot-args.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { DisplaySide } from '../../shared/ipc/setup.ts'
import type { StarterChip } from '../../shared/setup/starter-tasks.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { EVERY_PAGE } from '../ipc/own-pages.ts'
import type { SetupCharacter } from './character.ts'
import type { Endings } from './endings.ts'
import type { LiveSetup } from './live-setup.ts'
import type { DragCard } from './windows/drag-card/drag-card.ts'
import type { Stage } from './windows/stage/stage-window.ts'

const fromStage = { callers: ['stage'] } as const
const fromCard = { callers: ['drag-card'] } as const
const ok = { ok: true }

const text = z.string().max(2000)
const point = z.object({ x: z.number(), y: z.number() })
/**
 * All fields are optional, but a single one that is too long fails the whole object, which the
 * complete request then treats as no options.
 */
const endOptions = z.object({
  starter: z.string().max(80).optional(),
  detail: text.optional(),
  said: text.optional(),
})

export interface SetupOpsDeps {
  messages: MessageEndpoint
  liveSetup: LiveSetup
  endings: Endings
  character: SetupCharacter
  dragCard: DragCard
  stage: Pick<Stage, 'whileOpen' | 'isOpenPage'>
  contextChips(): Promise<StarterChip[]>
  replayTour(): void
  /** Helps with a permission's list in System Settings; null ends that. */
  helpWithPermission(permission: 'mic' | 'screen' | 'ax' | null): Promise<DisplaySide | null>
}

/** Registers the requests of the setup's pages about the setup itself and the character. */
export function registerSetupOps(deps: SetupOpsDeps): void {
  const { liveSetup, endings, character, dragCard } = deps
  const ipc = createDomainIpcShim(deps.messages, IPC_DOMAIN.setup)

  ipc.handle('jarn:setup:get', { callers: EVERY_PAGE }, (): LiveSetupState => liveSetup.getLiveSetupState())
  // The stage arrives unchecked because setLiveSetupStage takes any value: it clamps it and
  // ignores what is not ahead of the current stage.
  ipc.handle('jarn:setup:stage', fromStage, (_event, stage) => liveSetup.setLiveSetupStage(stage))
  // Words that don't match must not keep the user on the stage.
  ipc.handle(
    'jarn:setup:complete',
    { ...fromStage, args: [endOptions.optional().catch(undefined)] },
    (_event, options) => endings.complete(options),
  )
  ipc.handle('jarn:setup:starterContext', fromStage, deps.contextChips)
  ipc.handle('jarn:setup:afterSignIn', fromStage, endings.afterSignIn)
  ipc.handle('jarn:setup:later', fromStage, () => endings.leave('the user puts it off'))
  // Comes from the island and not from the stage, as the tour can be asked for again when the
  // setup is over.
  ipc.handle('jarn:setup:replayTour', { callers: ['island'] }, () => {
    deps.replayTour()
    return ok
  })

  // Wraps the handlers that act on the character for the stage, so that the rule about an open
  // stage is kept in one place.
  const tell = deps.stage.whileOpen
  // Null is a valid argument here and is passed on to flyTo, unlike a missing point, which the
  // schema refuses.
  ipc.handle('jarn:setup:flyTo', { ...fromStage, args: [point.nullable()] }, tell(character.flyTo))
  ipc.handle(
    'jarn:setup:scale',
    { ...fromStage, args: [z.number().min(0.1).max(4)] },
    tell(character.setScale),
  )
  ipc.handle('jarn:setup:visible', { ...fromStage, args: [z.boolean()] }, tell(character.setVisible))
  ipc.handle(
    'jarn:setup:art',
    { ...fromStage, args: [z.string().max(80).nullable()] },
    tell(character.setArt),
  )
  ipc.handle('jarn:setup:spot', { ...fromStage, args: [z.enum(['center', 'settings'])] }, (_event, name) =>
    character.spot(name),
  )

  ipc.handle(
    'jarn:setup:dragHelper',
    { ...fromStage, args: [z.enum(['mic', 'screen', 'ax']).nullable()] },
    async (event, permission) => {
      // A closed stage may only end the help.
      if (permission !== null && !deps.stage.isOpenPage(event)) return { settingsSide: null }
      // The page gets the side only once the help has been set up. For a null permission this same
      // call ends the help, and the answer still has the same shape.
      return { settingsSide: await deps.helpWithPermission(permission) }
    },
  )
  ipc.on('jarn:setup:dragApp', fromCard, dragCard.dragApp)
  ipc.on('jarn:setup:dragHelperClose', fromCard, dragCard.hideDragHelper)
  // This message has no reply to carry an error, so a rejection is dropped here; otherwise it
  // would surface as an unhandled one.
  ipc.on('jarn:setup:showAppInFinder', fromCard, () => void dragCard.showAppInFinder().catch(() => {}))
}
