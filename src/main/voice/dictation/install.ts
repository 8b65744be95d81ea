import { randomUUID } from 'node:crypto'
import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { createTaskSurfaces } from '../../surfaces/task-surfaces.ts'
import { createSessionReplyScope } from './reply-scope.ts'

const PHASES = ['start', 'partial', 'final', 'cancel'] as const

interface DictationDeps {
  platform: Pick<Platform, 'messages'>
  lifecycle: Lifecycle
  surfaces: Parameters<typeof createTaskSurfaces>[0]
}

/** Carries a dictation request to the character page, which owns the microphone, and its text to the island. */
export function installDictation({ platform, lifecycle, surfaces }: DictationDeps): void {
  const { voice } = IPC_DOMAIN
  const scopes = createSessionReplyScope(randomUUID)
  const { requireTaskSurface } = createTaskSurfaces(surfaces)

  lifecycle.onStart('dictation', () => {
    const ipc = createDomainIpcShim(platform.messages, voice)
    ipc.handle('jarn:dictation:toggle', (event, scope) => {
      requireTaskSurface(event)
      emitDomainEvent(surfaces.getCharacterWindow(), voice, 'dictation:toggle', scopes.dictateAsked(scope))
    })
    ipc.handle('jarn:dictation:relay', (event, payload) => {
      requireTaskSurface(event)
      const sent = asObject(payload) ?? {}
      const phase = PHASES.find((known) => known === sent.phase)
      if (!phase) return
      const relay = { captureId: textOr(sent.captureId, ''), phase, text: textOr(sent.text, '') }
      emitDomainEvent(surfaces.getIslandWindow(), voice, 'dictation:update', scopes.dictationRelayed(relay))
    })
  })
}
