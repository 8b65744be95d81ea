import type { ChildProcessGone } from '../../platform/application.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { emitToWindows, type WindowTarget } from '../ipc/domain-events.ts'

interface AudioServiceGoneDeps {
  /** Drops what is known of the audio output. */
  invalidateOutput(): void
  windows(): Iterable<WindowTarget>
  log?(line: string): void
}

/** The web engine's name of the process that plays and records for all pages. */
const AUDIO_SERVICE = 'audio.mojom.AudioService'

/** Tells every page to reopen its audio devices after the audio service died. Returns how many were notified. */
export function onChildProcessGoneForAudio(
  details: Partial<ChildProcessGone>,
  { invalidateOutput, windows, log = console.warn }: AudioServiceGoneDeps,
): number {
  if (details.serviceName !== AUDIO_SERVICE) return 0
  try {
    invalidateOutput()
  } catch {
    // The pages are notified regardless.
  }
  const told = emitToWindows(windows(), IPC_DOMAIN.voice, 'audio:serviceGone')
  log(
    `[jarn-audio] the audio service died (${details.reason || '?'}); told ${told} window(s) to reopen their devices`,
  )
  return told
}
