/*
 * Routes dictation messages between the pages. A start request gets a capture id and goes to the
 * character page, and the text that comes back under that id is stamped with the asker's scope and
 * goes to the island. The reply scope links the two directions, so both must use the same
 * instance.
 */
import { randomUUID } from 'node:crypto'
import type { Platform } from '../../../platform/platform.ts'
import { DICTATION_ENDS, type DictationEnd } from '../../../shared/ipc/dictation.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import { createSessionReplyScope } from './reply-scope.ts'

const PHASES = ['start', 'partial', 'final', 'cancel'] as const

interface DictationDeps {
  platform: Pick<Platform, 'messages'>
  lifecycle: Lifecycle
  surfaces: Pick<Surfaces, 'getCharacterWindow' | 'getIslandWindow' | 'onIslandGone'>
}

/**
 * Carries a dictation request to the character page, which owns the microphone, and its text to the island. A dictation
 * ends when the island leaves the screen.
 */
export function installDictation({ platform, lifecycle, surfaces }: DictationDeps): void {
  const { voice } = IPC_DOMAIN
  const scopes = createSessionReplyScope(randomUUID)

  const end = (captureId: string | null, how: DictationEnd) =>
    emitDomainEvent(surfaces.getCharacterWindow(), voice, 'dictation:end', captureId, how)

  lifecycle.onStart('dictation', () => {
    surfaces.onIslandGone(() => end(null, 'review'))
    const ipc = createDomainIpcShim(platform.messages, voice)
    ipc.handle('jarn:dictation:start', { callers: TASK_PAGES }, (_event, scope) => {
      emitDomainEvent(surfaces.getCharacterWindow(), voice, 'dictation:start', scopes.dictateAsked(scope))
    })
    ipc.handle('jarn:dictation:end', { callers: TASK_PAGES }, (_event, scope, wanted) => {
      // Only a scope with an open dictation gets an id here. The entry stays after this, because
      // the relayed text that follows still needs its scope; a 'final' or 'cancel' removes it.
      const captureId = scopes.dictationOf(scope)
      // Looking the value up in the known list drops unknown endings and gives the result its
      // type.
      const how = DICTATION_ENDS.find((known) => known === wanted)
      if (captureId && how) end(captureId, how)
    })
    ipc.handle('jarn:dictation:relay', { callers: TASK_PAGES }, (_event, payload) => {
      const sent = asObject(payload) ?? {}
      // A payload that is no object has no phase either, and is dropped here.
      const phase = PHASES.find((known) => known === sent.phase)
      if (!phase) return
      // Built from three fields only, so nothing else that the sender put in the payload reaches
      // the island.
      const relay = { captureId: textOr(sent.captureId, ''), phase, text: textOr(sent.text, '') }
      emitDomainEvent(surfaces.getIslandWindow(), voice, 'dictation:update', scopes.dictationRelayed(relay))
    })
  })
}
