/*
 * Builds the parts that let phones reach this computer and ties them to the app's lifecycle, in
 * development builds only. Events from a phone go from the companion to the acts, and what the
 * acts have to say goes back out through the companion's `emit`. The desk and the last answer are
 * shared state, fed by island updates once the app has started. Nothing connects while the parts
 * are being built: that waits for the start hook.
 */
import { rm } from 'node:fs/promises'
import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { AgentWork } from '../coding/agent-work.ts'
import type { AgentSessions } from '../coding/sessions/install.ts'
import { isDevBuild } from '../config/development-build.ts'
import type { Apps } from '../desktop/apps/install.ts'
import type { Perception } from '../desktop/perception/install.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { perAccount } from '../lifecycle/kept.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { KeyValueStores } from '../storage/key-value-store.ts'
import { screenCaptureAllowed } from '../storage/privacy-gate.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { onDiagAsk } from '../telemetry/diag/events.ts'
import type { PhoneBackend } from './pair-api.ts'
import { createPhoneActs } from './phone-acts.ts'
import { createOpenPhoneChannel } from './phone-channel.ts'
import { createPhoneCompanion, type PhoneCompanion } from './phone-companion.ts'
import { registerPhoneIpc } from './phone-ipc.ts'
import { createLastAnswer } from './runs/answer-card.ts'
import { createDesk } from './runs/desk.ts'
import type { FrontApp } from './runs/place.ts'
import { createPhoneCapture } from './screen/capture.ts'

interface PhoneDeps {
  platform: Platform
  lifecycle: Lifecycle
  backend: PhoneBackend
  storage: { openStore: KeyValueStores['open'] }
  surfaces: Pick<Surfaces, 'dialogs' | 'getCharacterWindow' | 'handOver' | 'onIslandUpdate'>
  apps: Pick<Apps, 'resolveUserFrontmostApp' | 'frontmostBrowserUrl'>
  perception: { frames: Pick<Perception['frames'], 'privateAreasNow'> }
  coding: Pick<AgentSessions, 'getAgentSessions'>
  agentWork: Pick<AgentWork, 'sendProjectFollowUp'>
}

/** Lets the user's phones reach this computer. Returns null in a release, where none can. */
export function startPhoneCompanion(deps: PhoneDeps): PhoneCompanion | null {
  const { platform, lifecycle, backend, storage, surfaces, apps } = deps
  const { application, messages, os, screen, secrets } = platform
  if (!isDevBuild(platform)) return null
  const desk = createDesk()
  const lastAnswer = createLastAnswer()

  // Gives null when no app is found or the lookup fails. A failed address lookup only leaves `url`
  // empty, so the app's name still gets through.
  async function front(): Promise<FrontApp | null> {
    const name = (await apps.resolveUserFrontmostApp().catch(() => null))?.name
    return name ? { name, url: await apps.frontmostBrowserUrl(name).catch(() => '') } : null
  }

  // The callback reads `logPath` itself, so it may run only after `keep` has returned the path.
  // With `force`, a log that was never written is no error.
  const logPath: string = lifecycle.keep('phoneLog', { memory: () => rm(logPath, { force: true }) })
  const companion: PhoneCompanion = createPhoneCompanion({
    backend,
    store: perAccount(lifecycle.keepApart('phone'), storage.openStore),
    secrets,
    dialogs: surfaces.dialogs,
    os,
    logPath,
    openChannel: createOpenPhoneChannel(backend),
    // `acts` is declared below, because it needs the companion's `emit`. The arrow function looks
    // it up only when an event arrives; passing `acts.onPhone` directly would throw here.
    onPhone: (event) => acts.onPhone(event),
  })
  const acts = createPhoneActs({
    desk,
    lastAnswer,
    emit: companion.emit,
    connectedName: companion.connectedName,
    front,
    submitAsk: (text) => surfaces.handOver('guide:ask', text),
    submitReply: (text) => surfaces.handOver('guide:answer', text),
    stopAsk: () =>
      emitDomainEvent(surfaces.getCharacterWindow(), IPC_DOMAIN.island, 'notch:close', {
        userInitiated: true,
      }),
    capture: createPhoneCapture({
      screen,
      screenCaptureAllowed,
      privateAreas: () => deps.perception.frames.privateAreasNow({ required: true }),
    }),
    screenCaptureAllowed,
    getAgentSessions: deps.coding.getAgentSessions,
    sendFollowUp: deps.agentWork.sendProjectFollowUp,
  })

  // Connecting comes last, so the IPC handlers and the listeners that keep the desk current are in
  // place before a phone can write.
  lifecycle.onStart('phone', () => {
    registerPhoneIpc(messages, companion)
    onDiagAsk(desk.noteAsk)
    // Any page can report this, so only the character window's page counts. Without that window
    // the comparison is with undefined and nothing is noted.
    application.on('page-process-gone', (page) => {
      if (page.id === surfaces.getCharacterWindow()?.page.id) desk.notePageGone()
    })
    surfaces.onIslandUpdate((update) => {
      desk.noteIsland(update)
      lastAnswer.noteIsland(update)
    })
    void companion.connect()
  })
  // The acts forget their runs before the companion learns of the new account.
  lifecycle.onAccountChange('phone', (signedIn) => {
    acts.accountChanged()
    companion.accountChanged(signedIn)
  })
  lifecycle.onCleanUp('before-quit', 'phone-companion', companion.stop)
  return companion
}
